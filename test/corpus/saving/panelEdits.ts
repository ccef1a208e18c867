// What the document panels do to a file: read everything, change everything, undo and redo.
import { deepStrictEqual, strictEqual } from 'node:assert';
import type { DocumentInfo, OutlineEntry } from '../../../src/shared/documents';
import type { OutlineNode } from '../../../src/shared/operations/outline';
import type { EngineCaller } from '../../support/engineCaller';

/**
 * Reads what the panels show, edits it, and checks that the edits show, can be undone and can be
 * redone. Bookmark trees from the panels and from MuPDF have different shapes, so both are
 * flattened to lines of depth, title and page, which can be compared directly. One reading is
 * taken before the edits and one after, and moving through the history must bring back first the
 * one and then the other. The document is left in its edited state, and callers can use the same
 * reading to compare it with a saved copy.
 */
type Line = [depth: number, title: string, pageIndex: number | null];

/**
 * Lists a parent before its children, one level deeper each time: A on page 0 with a child B that
 * has no page gives [0, 'A', 0] and [1, 'B', null].
 */
const linesOf = (tree: OutlineNode[], depth = 0): Line[] =>
  tree.flatMap(node => [[depth, node.title, node.pageIndex] as Line, ...linesOf(node.children, depth + 1)]);
const linesOfMuPDF = (outline: OutlineEntry[], depth = 0): Line[] =>
  outline.flatMap(entry => [[depth, entry.title, entry.page ?? null] as Line, ...linesOfMuPDF(entry.children ?? [], depth + 1)]);

/** What the panels show and a saved file must keep. */
export async function panelContents(engine: EngineCaller, docId: string) {
  const { title, author, subject, keywords, creator, created, fonts } = await engine.call('metadata.get', { docId });
  const attachments = await engine.call('attachments.list', { docId });
  return {
    bookmarks: linesOf(await engine.call('outline.get', { docId })),
    attachments: attachments.toSorted((a, b) => a.id.localeCompare(b.id)),
    layers: await engine.call('layers.list', { docId }),
    fields: { title, author, subject, keywords },
    // What an edit has brought is cut to its letters by the save.
    facts: { creator, created, fonts: fonts.map(font => ({ ...font, subset: undefined })) },
  };
}

/** MuPDF takes an empty destination for the first page. */
function assertSameBookmarks(ours: Line[], outline: OutlineEntry[], failure: string): void {
  // Turns a 0 into null only where our line at the same place has null. A 0 beside our 2 stays and
  // fails, and a line beyond the end of ours is left as it is.
  const theirs = linesOfMuPDF(outline).map(([depth, title, page], index) => [
    depth,
    title,
    page === 0 && ours[index]?.[2] === null ? null : page,
  ]);
  deepStrictEqual(ours, theirs, failure);
}

/** Leaves the edits in the document. Fails when one of them does not show, or is not undone. */
export async function editInPanels(engine: EngineCaller, opened: DocumentInfo): Promise<void> {
  const { docId, pages, outline, encrypted } = opened;
  const before = await panelContents(engine, docId);
  if (outline.length) assertSameBookmarks(before.bookmarks, outline, 'MuPDF reads other bookmarks.');
  strictEqual((await engine.call('security.status', { docId })).encrypted, encrypted);
  // Each layer is set back at once, so the comparisons with `before` still hold. These calls must
  // add no step to the journal, as the count below leaves no room for them.
  for (const { index, visible } of before.layers) {
    await engine.call('layers.setVisible', { docId, index, visible: !visible });
    await engine.call('layers.setVisible', { docId, index, visible });
  }

  // Reverses the top level only and puts it under one new bookmark: A, B becomes the new one at
  // depth 0, then B and A at depth 1. Their own children keep their order.
  const children = (await engine.call('outline.get', { docId })).reverse();
  const tree = [{ id: 'new', title: 'Über alles', pageIndex: 0, pageId: pages[0]!.id, open: true, children }];
  const fields = { ...before.fields, title: 'Ένας τίτλος' };
  await engine.call('outline.set', { docId, tree });
  await engine.call('metadata.set', { docId, fields });
  await engine.call('attachments.add', { docId, name: 'added.bin', bytes: new ArrayBuffer(7) });
  // Holds one attachment or none, so a file without attachments goes through the same steps.
  const removed = before.attachments.slice(0, 1);
  for (const { id } of removed) await engine.call('attachments.remove', { docId, id });

  const edited = await panelContents(engine, docId);
  deepStrictEqual(edited.bookmarks, linesOf(tree), 'The bookmarks are not those that were written.');
  assertSameBookmarks(edited.bookmarks, await engine.call('core.getOutline', { docId }), 'MuPDF reads others back.');
  deepStrictEqual(edited.fields, fields, 'The description is not the one that was written.');
  const others = edited.attachments.filter(({ name }) => name !== 'added.bin');
  deepStrictEqual(others, before.attachments.slice(1), 'The other attachments have changed.');

  const { journal } = await engine.call('core.gotoHistory', { docId, position: 0 });
  // Outline, description and added attachment make three steps, and a removal makes a fourth. A
  // step that was undone before these edits must be gone from the journal by now.
  strictEqual(journal.steps.length, 3 + removed.length, `The edits made these steps: ${journal.steps.join(', ')}`);
  deepStrictEqual(await panelContents(engine, docId), before, 'Undo did not give back what the panels showed.');
  await engine.call('core.gotoHistory', { docId, position: journal.steps.length });
  deepStrictEqual(await panelContents(engine, docId), edited, 'Redo did not give back what the panels showed.');
}
