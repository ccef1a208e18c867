// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { TextEditing } from '../TextEditing';
import { joined, plainText } from '../editor/styledText';
import { requestFor } from './editRequest';
import type { TextSession } from './TextSession';

/** What the engine isn't told of a letter stays as the page draws it. */
test.each([
  {
    why: 'is sent as plain where bold was taken away',
    original: joined([plainText('a '), plainText('b', { bold: true })]),
    style: {},
  },
  { why: 'says nothing where there was no style', original: plainText('a b'), style: undefined },
])('text $why', async ({ original, style }) => {
  const page = { docId: 'doc', pageId: 1 };
  const editing = {
    readings: { read: async () => ({ revision: 3, paragraphs: [] }) },
    systemFonts: { registerNeeded: async () => {} },
  } as unknown as TextEditing;
  const box = { bbox: [0, 0, 10, 10], autoWidth: true };
  const toPage = [1, 0, 0, 1, 0, 0];
  const session = { ...page, page, box, toPage, original, content: plainText('a b'), style: { size: 10 }, fonts: [] };
  const { spans } = await requestFor(editing, session as unknown as TextSession);
  expect(spans).toEqual([{ text: 'a b', style }]);
});
