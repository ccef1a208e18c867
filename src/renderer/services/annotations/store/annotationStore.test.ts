// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { PluginContext, SelectionItem } from '../../../host/types';
import { useApp } from '../../../state/store';
import type { DocumentTab } from '../../../state/types';
import { host } from '../../../state/host';
import { connectAnnotStore, selectOnceMade, useAnnots, type Annotation } from './annotationStore';
import { deleteAnnotation } from './changes';

const selectNothing = { get: () => [], set: () => {}, subscribe: () => () => {} };

test('a locked comment is deleted only by who insists on it', async () => {
  const confirm = vi.fn().mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  const call = vi.fn(async () => ({ items: [] }));
  const context = { selection: selectNothing, ui: { confirm }, engine: { call } };
  const disconnect = connectAnnotStore(context as unknown as PluginContext);
  const locked = { docId: 'a', pageId: 1, id: 7, locked: true } as Annotation;
  useAnnots.setState({ docId: 'a', items: [locked] });
  await deleteAnnotation(locked);
  expect(call).not.toHaveBeenCalled();
  await deleteAnnotation(locked);
  expect(call).toHaveBeenCalledWith('annots.delete', { docId: 'a', items: [{ pageId: 1, id: 7 }] });
  disconnect();
});

test('a comment that is listed anew stays selected, but takes nothing from what was selected since', () => {
  let selected: SelectionItem[] = [];
  const selection = { get: () => selected, set: (items: SelectionItem[]) => void (selected = items), subscribe: () => () => {} };
  const pages = [{ id: 1, index: 0, width: 100, height: 100, rotation: 0, label: '' }];
  useApp.setState({ tabs: [{ info: { docId: 'a', pages } } as unknown as DocumentTab] });
  const disconnect = connectAnnotStore({ selection } as unknown as PluginContext);
  const comment = { docId: 'a', pageId: 1, id: 7, bounds: [0, 0, 9, 9] } as unknown as Annotation;
  const listAnew = () => useAnnots.setState({ docId: 'a', items: [{ ...comment }] });
  const kinds = () => selected.map(({ kind }) => kind);

  // A new comment is chosen before it is listed.
  useAnnots.setState({ selected: { docId: 'a', pageId: 1, id: 7 } });
  listAnew();
  expect(kinds()).toEqual(['annotation']);
  listAnew();
  expect(kinds()).toEqual(['annotation']);
  selected = [{ kind: 'text' } as SelectionItem];
  listAnew();
  expect(kinds()).toEqual(['text']);
  disconnect();
});

test.each([
  { chosen: 'the paragraph from before, which is listed anew', bounds: [0, 0, 90, 10], isSelected: true },
  { chosen: 'another paragraph', bounds: [0, 50, 90, 60], isSelected: false },
])('a new comment is selected unless another thing was chosen since: $chosen', ({ bounds, isSelected }) => {
  const paragraph = { id: '1', providerId: 'text', kind: 'text', docId: 'a', pageId: 1, bounds: [0, 0, 90, 10] } as SelectionItem;
  const chosen = vi.spyOn(host.ctx.selection, 'get').mockReturnValue([paragraph]);
  const made = { docId: 'a', pageId: 1, id: 8 };
  useAnnots.setState({ docId: 'a', selected: null });
  const selectMade = selectOnceMade();
  chosen.mockReturnValue([{ ...paragraph, id: '2', bounds } as SelectionItem]);
  selectMade(made);
  expect(useAnnots.getState().selected).toEqual(isSelected ? made : null);
  chosen.mockRestore();
});
