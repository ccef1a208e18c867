// --comments: a file's own comments are listed as pdf.js lists them, and come to no harm when changed, flattened or deleted.
import assert from 'node:assert/strict';
import { NEVER_FLATTENED, type AnnotationSummary } from '../../../src/shared/operations/annots';
import { Unjudged, type FileTrial } from '../frame/FileTrial';
import { assertSamePixels } from '../frame/Picture';
import { assertNoneLeft } from '../pages/absentPages';
import { makeEveryKind } from './makeEveryKind';
import { restyleForeign } from './restyleForeign';
import { writeEveryScript } from './writeEveryScript';

const PAGES_TRIED = 2;
/** Edges are smoothed differently in page content. */
const LOOKS_ALIKE = { tolerance: 80 };
const STRAY_PIXELS = 30;
/** MuPDF knows no geometry of theirs. */
const UNMOVABLE = ['Screen', 'Movie', 'RichMedia', '3D', 'PrinterMark', 'TrapNet', 'Watermark'];

/**
 * The listing is taken once, before anything is changed, and every later step works from it. The
 * ids, bounds and contents used below are therefore those of the opened file.
 */
export async function checkComments(trial: FileTrial): Promise<void> {
  const { docId } = trial;
  const { items } = await trial.engine.call('annots.list', { docId });
  // These are the first pages that have comments, not the first pages of the file. `tried` holds
  // every listed comment on them, which the count after deleting relies on.
  const indexes = [...new Set(items.map(item => item.pageIndex))].slice(0, PAGES_TRIED);
  const tried = items.filter(item => indexes.includes(item.pageIndex));

  await trial.attempt('list', async () => {
    if (trial.info.incomplete) throw new Unjudged('The engine has said that it cannot read all of the file.');
    const ours = items.map(item => `${item.pageIndex} ${item.type}`);
    // Both lists are sorted as text, so the order of the comments doesn't matter, but a missing or
    // doubled one does. That "10 Ink" sorts before "2 Ink" is harmless, since both sides sort
    // alike.
    assert.equal(ours.sort().join(), (await listedBySecondReader(trial)).sort().join());
  });
  await makeEveryKind(trial);
  await writeEveryScript(trial, items);
  await restyleForeign(trial, tried);
  // The steps above also run for a file without comments. Those below have nothing to try without
  // one.
  if (!tried.length) return;

  await trial.attempt('sign and move there and back', async () => {
    for (const { id, pageId, type } of tried) {
      await trial.engine.call('annots.update', { docId, pageId, id, patch: { author: 'Someone else' } });
      if (UNMOVABLE.includes(type)) continue;
      // The two moves cancel out: 8 to the right and down, then 8 back. They must run one after
      // the other, and what remains is a comment rewritten in its old place.
      for (const by of [8, -8]) await trial.act('annots.transform', { docId, pageId, ids: [id], matrix: [1, 0, 0, 1, by, by] });
    }
    const [before, after] = [await trial.unchanged(), await trial.save()];
    for (const index of indexes) {
      const [old, now] = [await before.picture(index), await after.picture(index)];
      // The two comparisons complement each other. This one forgives differences in shade but is
      // given no allowance of stray pixels, and the next has no tolerance of its own but lets a
      // few pixels differ.
      assertSamePixels(old, now, 'A comment has changed', LOOKS_ALIKE);
      // A rectangle may come back with another last digit.
      assertSamePixels(old, now, 'A comment has another shade', {}, STRAY_PIXELS);
    }
  });

  await trial.attempt('flatten', async () => {
    await trial.act('annots.flatten', { docId, scope: 'comments' });
    const [before, after] = [await trial.unchanged(), await trial.save()];
    const outside = await madeUpByReaders(trial, tried);
    for (const index of indexes) {
      // Only the areas around comments that readers draw in their own way are left out. The rest
      // of the page must still look alike.
      const comparison = { ...LOOKS_ALIKE, outside: outside.filter(item => item.pageIndex === index).map(surroundings) };
      assertSamePixels(
        await before.picture(index),
        await after.picture(index),
        'The page looks different',
        comparison,
        STRAY_PIXELS,
      );
    }
  });

  await trial.attempt('delete', async () => {
    const text = 'Only in this comment';
    // A comment without contents would leave nothing to search for after deletion, so it is given
    // a known text first.
    for (const { id, pageId } of tried.filter(item => !item.contents))
      await trial.act('annots.update', { docId, pageId, id, patch: { contents: text } });
    await trial.act('annots.delete', { docId, items: tried });
    const saved = await trial.save();
    const { pages, bookmarks } = await saved.facts();
    const left = indexes.flatMap(index => pages[index]!.comments);
    assert.equal(left.length, 0, 'A deleted comment is still on its page');
    // The comments may be gone from their pages while their words are still stored elsewhere, so
    // the saved file is searched for the text given above and for the contents from the first
    // listing.
    await assertNoneLeft(saved, [text, ...tried.map(item => item.contents)], [pages, bookmarks], 'a deleted comment');
  });
}

/** The page index and the type of each comment. */
async function listedBySecondReader(trial: FileTrial): Promise<string[]> {
  // pdf.js counts pages from 1, while the listing counts from 0. Links, popups and form fields are
  // left out because the comparison is about comments only.
  const listing = trial.original.ask(async document => {
    const listed: string[] = [];
    for (let index = 0; index < document.numPages; index++) {
      const annotations = await (await document.getPage(index + 1)).getAnnotations({ intent: 'any' });
      for (const { subtype } of annotations)
        if (!['Link', 'Popup', 'Widget'].includes(subtype)) listed.push(`${index} ${subtype}`);
    }
    return listed;
  });
  // Any failure of the second reader makes the file unjudged, so that it isn't held against the
  // engine.
  return listing.catch(() => Promise.reject(new Unjudged('pdf.js cannot read the file.')));
}

/** Comments without a stored appearance, which every reader draws in its own way, and icons, whose size readers choose. */
async function madeUpByReaders(trial: FileTrial, items: AnnotationSummary[]): Promise<AnnotationSummary[]> {
  // pdf.js gives an id such as "12R", from which `parseInt` takes 12, to be compared with the
  // engine's numeric ids.
  const drawn = await trial.original.ask(async document => {
    const pages = await Promise.all([...new Set(items.map(item => item.pageIndex))].map(index => document.getPage(index + 1)));
    const theirs = (await Promise.all(pages.map(page => page.getAnnotations({ intent: 'any' })))).flat();
    return new Set(theirs.filter(({ hasAppearance }) => hasAppearance).map(({ id }) => parseInt(id)));
  });
  // A `Text` comment counts even if it has an appearance, being an icon. Types in
  // `NEVER_FLATTENED` don't count, so their places stay in the comparison.
  return items.filter(item => !NEVER_FLATTENED.includes(item.type) && (item.type === 'Text' || !drawn.has(item.id)));
}

/**
 * The margin is wider to the right and below: [100, 100, 120, 120] becomes [88, 88, 144, 144].
 */
function surroundings({ bounds: [left, top, right, bottom] }: AnnotationSummary): AnnotationSummary['bounds'] {
  return [left - 12, top - 12, right + 24, bottom + 24];
}
