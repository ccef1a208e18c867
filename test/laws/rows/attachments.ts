import { numberedPages } from '../../support/fixtures/pdfFile';
import { law, type Subject } from '../law';

const file = () => numberedPages(1);
const newFile = ({ docId }: Subject) => ({ docId, name: 'data.bin', bytes: new ArrayBuffer(7) });
const prepare = (subject: Subject) => subject.call('attachments.add', newFile(subject));
const firstFile = async ({ call, docId }: Subject) => ({ docId, id: (await call('attachments.list', { docId }))[0]!.id });

export const laws = [
  law('attachments.list', { file, prepare, args: ({ docId }) => ({ docId }) }),
  law('attachments.add', { file, args: newFile }),
  law('attachments.read', { file, prepare, args: firstFile }),
  law('attachments.remove', { file, prepare, args: firstFile }),
];
