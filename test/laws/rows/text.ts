import type { TextEditRequest } from '../../../src/shared/operations/text';
import { letter, linesAt, textPage } from '../../support/fixtures/textFixture';
import { law, type Subject } from '../law';

const file = letter;

async function firstParagraph({ call, docId, pageId }: Subject) {
  const { paragraphs } = await call('text.paragraphs', { docId, pageId });
  return paragraphs[0]!;
}

const retyped =
  (retype: (text: string) => string) =>
  async (subject: Subject): Promise<TextEditRequest> => {
    const { docId, pageId, revision } = subject;
    const { id, text } = await firstParagraph(subject);
    return { docId, pageId, expectedRevision: revision, paragraphId: id, spans: [{ text: retype(text) }] };
  };
const corrected = retyped(text => text.replace('2023', '2024'));
const rewritten = retyped(text => `Ж ${text}`);

const onFirst = async (subject: Subject) => ({
  docId: subject.docId,
  pageId: subject.pageId,
  paragraphIds: [(await firstParagraph(subject)).id],
});
const prepare = async (subject: Subject) => subject.call('text.commit', await rewritten(subject));

export const laws = [
  law('text.paragraphs', { file, args: ({ docId, pageId }) => ({ docId, pageId }) }),
  law('text.lacking', { file, args: ({ docId }) => ({ docId, text: 'Ann' }) }),
  law('text.room', { file, args: ({ docId, pageId }) => ({ docId, pageId, bbox: [50, 400, 230, 420] }) }),
  law('text.preview', {
    file,
    args: async subject => ({ docId: subject.docId, pageId: subject.pageId, paragraphId: (await firstParagraph(subject)).id }),
  }),
  law('text.fonts', { why: 'in place', file, args: corrected }),
  law('text.fonts', { why: 'set anew', file, args: rewritten }),
  law('text.commit', { why: 'in place', file, args: corrected }),
  law('text.commit', { why: 'set anew', file, args: rewritten }),
  law('text.commit', {
    why: 'in another font',
    file: () =>
      textPage(`${linesAt(50, 100, 'Signed on 12 March 2023 in Bern')}BT /F2 10 Tf 50 300 Td (2023) Tj ET`, {
        fonts: '/F2 10 0 R',
        objects: ['<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold/Encoding/WinAnsiEncoding>>'],
      }),
    args: async subject => ({
      ...(await corrected(subject)),
      spans: [{ text: 'Signed on 12 March ' }, { text: '2023', style: { bold: true } }, { text: ' in Bern' }],
    }),
  }),
  law('text.commit', { why: 'an own box', file, prepare, args: rewritten }),
  law('text.commit', {
    why: 'a new box',
    file,
    args: ({ docId, pageId, revision }) => ({
      docId,
      pageId,
      expectedRevision: revision,
      box: { bbox: [50, 400, 230, 420], autoWidth: true },
      spans: [{ text: 'New مرحبا' }],
    }),
  }),
  law('text.transform', {
    why: 'move',
    file,
    prepare,
    args: async subject => ({ ...(await onFirst(subject)), matrix: [1, 0, 0, 1, 9, 9] }),
  }),
  law('text.transform', {
    why: 'resize',
    file,
    args: async subject => ({ ...(await onFirst(subject)), matrix: [0.5, 0, 0, 1, 0, 0] }),
  }),
  law('text.delete', { file, prepare, args: onFirst }),
];
