import { expect, test } from 'vitest';
import type { Engine } from '../../../engine-client/types';
import { useApp } from '../../../state/store';
import type { DocumentTab } from '../../../state/types';
import type { Annotation } from './annotationStore';
import { listAnnotations, noteChange } from './listAnnotations';

const onPages = (contents: string, pageIds = [1, 2, 3]) =>
  pageIds.map(pageId => ({ pageId, pageIndex: pageId - 1, contents }) as Annotation);
const engine = {
  call: async (_: string, { pageId }: { pageId?: number }) => ({ items: onPages('new', pageId ? [pageId] : undefined) }),
} as unknown as Engine;

test.each([
  { why: 'after our change only its page is read', heldAt: 5, now: 6, listed: ['old', 'new', 'old'] },
  { why: 'a change before ours may have touched any page', heldAt: 4, now: 6, listed: ['new', 'new', 'new'] },
  { why: 'so may an undo after it', heldAt: 5, now: 7, listed: ['new', 'new', 'new'] },
])('$why', async ({ heldAt, now, listed }) => {
  useApp.setState({ tabs: [{ info: { docId: 'a', revision: now } } as DocumentTab] });
  noteChange('a', { revision: 6, changedPages: [2] });
  const items = await listAnnotations(engine, 'a', { docId: 'a', revision: heldAt, items: onPages('old') });
  expect(items.map(item => item.contents)).toEqual(listed);
});
