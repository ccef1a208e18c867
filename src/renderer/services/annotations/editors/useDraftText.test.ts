// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { engineAnswers } from '../../../../../test/support/fakeEngineClient';
import { openTab, operations, resetWindow } from '../../../../../test/support/fakeWindow';
import type { Rect } from '../../../../shared/pageSpaces';
import { host } from '../../../state/host';
import { commitDrafts, discardsOf, takeText, endEditors, unsentChanges } from '../../../state/openEditors';
import { activateTab } from '../../../state/store';
import {
  annotFollower,
  connectAnnotStore,
  reopenEditor,
  select,
  useAnnots,
  type AnnotationDraft,
} from '../store/annotationStore';
import { creation, deleteAnnotation } from '../store/changes';
import { draftTarget, useDraftText } from './useDraftText';

vi.mock('../../../engine-client/createEngineClient', () => import('../../../../../test/support/fakeEngineClient'));

const sent: string[] = [];
let items: object[];
let docId: string;
beforeEach(() => {
  resetWindow();
  sent.length = 0;
  items = [];
  docId = openTab('a.pdf');
  engineAnswers.mockImplementation((method, args) => {
    const { spec, patch } = args as { spec?: { contents: string }; patch?: { contents: string } };
    if (method === 'annots.list') return { revision: 0, items };
    if (method === 'annots.delete') return {};
    if (spec?.contents === 'Refused') throw new Error('No.');
    if (!spec && !patch) return operations[method as keyof typeof operations](args);
    sent.push(`${method} ${(spec ?? patch)!.contents}`);
    return { annotId: 7 };
  });
  return connectAnnotStore(host.ctx);
});

/** `type` types into a new note. */
function openNote() {
  const draft: AnnotationDraft = { kind: 'note', docId, pageId: 1, point: [0, 0], spec: {} };
  useAnnots.setState({ draft });
  const create = async (contents: string) => creation(draft, { type: 'Text', rect: [0, 0, 20, 20], contents });
  const { result, unmount } = renderHook(() => useDraftText(draftTarget(draft, 'Edit note', create)));
  return { draft, unmount, type: (text: string) => act(async () => result.current.setText(text)) };
}

test('a note is saved while it is typed, a copy holds what came since, and both are one note', async () => {
  const { draft, type } = openNote();

  await type('Half');
  expect(await unsentChanges(docId)).toMatchObject([{ method: 'annots.create', args: { spec: { contents: 'Half' } } }]);
  expect(sent).toEqual([]);
  await act(() => takeText(docId));
  expect([sent, useAnnots.getState().draft]).toEqual([['annots.create Half'], draft]);
  expect(await unsentChanges(docId)).toEqual([]);

  await type('Half a thought');
  expect(await unsentChanges(docId)).toMatchObject([
    { method: 'annots.update', args: { id: 7, patch: { contents: 'Half a thought' } } },
  ]);
  await act(() => endEditors(docId));
  expect([sent, useAnnots.getState().draft]).toEqual([['annots.create Half', 'annots.update Half a thought'], null]);
});

test.each([
  { why: 'a new note is selected', chosen: undefined, selected: 7 },
  { why: 'but not in place of the comment that was clicked to end its text', chosen: 1, selected: 1 },
])('$why', async ({ chosen, selected }) => {
  items = [1, 7].map(id => ({ id, pageId: 1, bounds: [0, 0, 9, 9] }));
  await annotFollower.refresh();
  const { type, unmount } = openNote();
  await type('New');
  unmount();
  if (chosen) select({ docId, pageId: 1, id: chosen });
  await endEditors(docId);
  await vi.waitFor(() => expect(useAnnots.getState().selected?.id).toBe(selected));
  expect(sent).toEqual(['annots.create New']);
});

test('nor is it selected in place of a picture that was clicked in another mode', async () => {
  items = [{ id: 7, pageId: 1, bounds: [0, 0, 9, 9] }];
  await annotFollower.refresh();
  const { type, unmount } = openNote();
  await type('New');
  unmount();
  const picture = { id: 'a', providerId: 'objects', kind: 'object', docId, pageId: 1, bounds: [0, 0, 9, 9] as Rect<'page'> };
  host.ctx.selection.set([picture]);
  await endEditors(docId);
  await act(async () => {});
  expect([sent, host.ctx.selection.get()]).toEqual([['annots.create New'], [picture]]);
});

test('an editor that was opened while another comment is being deleted stays open', async () => {
  items = [1, 7].map(id => ({ id, pageId: 1, bounds: [0, 0, 9, 9] }));
  await annotFollower.refresh();
  const [gone, other] = [1, 7].map(id => ({ docId, pageId: 1, id }));
  select(gone!);
  const deleted = deleteAnnotation(gone!);
  useAnnots.setState({ selected: other, editing: other });
  items.shift();
  await deleted;
  expect(useAnnots.getState()).toMatchObject({ selected: other, editing: other });
});

test('refused text stays in its editor when the document is settled, and closing can give it up', async () => {
  const { draft, type } = openNote();
  await type('Refused');
  expect(await act(() => endEditors(docId))).toBe(false);
  expect(useAnnots.getState().draft).toBe(draft);
  const discards = discardsOf(docId);
  expect(discards).toHaveLength(1);
  act(() => discards![0]!());
  expect([useAnnots.getState().draft, await endEditors(docId)]).toEqual([null, true]);
});

test('text that was refused while its document left the front comes back with it, and closing asks about it', async () => {
  const { draft, type, unmount } = openNote();
  await type('Refused');
  openTab('b.pdf');
  await act(async () => unmount());
  await annotFollower.refresh();
  await vi.waitFor(async () => expect([useAnnots.getState().draft, await endEditors(docId)]).toEqual([null, true]));
  await commitDrafts(docId);
  expect(discardsOf(docId)).toHaveLength(1);

  activateTab(docId);
  await annotFollower.refresh();
  const refused = { ...draft, refusedText: 'Refused' };
  expect(useAnnots.getState().draft).toEqual(refused);
  renderHook(() => useDraftText(draftTarget(refused, 'Edit note', undefined)));
  await commitDrafts(docId);
  expect(discardsOf(docId)).toEqual([]);
});

test('closing does not ask about refused text of a comment that is gone', async () => {
  await annotFollower.refresh();
  reopenEditor(docId, { editing: { docId, pageId: 1, id: 7, refusedText: 'Refused' } });
  await commitDrafts(docId);
  expect(discardsOf(docId)).toEqual([]);
});
