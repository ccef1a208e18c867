import { FIELD, formPdf as file } from '../../support/fixtures/formPdf';
import { law, type Subject } from '../law';

const args = ({ docId }: Subject) => ({ docId });
const filling = (value: string) => (subject: Subject) => ({ ...args(subject), pageId: subject.pageId, id: FIELD.name, value });

export const laws = [
  law('forms.list', { file, args }),
  law('forms.setValue', { why: 'Latin', file, args: filling('Ada') }),
  law('forms.setValue', { why: 'Polish', file, args: filling('Łódź') }),
  law('forms.setValue', { why: 'further fonts', file, args: filling('Việt علي 山') }),
  law('forms.reset', { file, args }),
  law('forms.calculate', { file, args }),
  law('forms.flatten', { file, args }),
];
