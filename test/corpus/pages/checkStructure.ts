// Rearranges a file, takes pages out of it and joins it with others.
import { indexesBetween } from '../../../src/shared/pages/pageRange';
import { tangledPdf } from '../../support/fixtures/tangledPdf';
import { assertEqual } from '../frame/comparing';
import type { FileTrial } from '../frame/FileTrial';
import type { JudgedFile } from '../frame/JudgedFile';
import { saveAndUndo } from '../frame/saveAndUndo';
import { assertNothingLeft } from './absentPages';
import { assertSameBookmarks, assertSameLayers, assertSamePages, type Origin } from './samePages';

/**
 * Each action performs one operation on the open document or makes new files from it, and then
 * describes the outcome as origins: which pages of which file should now lie where. The shared
 * assertions compare the result with that description. All actions get the same `whole`, the
 * unchanged file with all its page indexes, and derive their expectations from copies of it. Those
 * that rearrange the document go through `saveAndUndo`, so the page ids in `trial.info` still fit
 * for the next one.
 */
type Action = (trial: FileTrial, whole: Origin) => Promise<void>;

const idsAt = ({ info }: FileTrial, indexes: number[]) => indexes.map(index => info.pages[index]!.id);
/**
 * Indexes count from 0, so `first` 0 picks pages 1, 3 and 5 of five, and 1 picks pages 2 and 4.
 */
const everySecond = (whole: Origin, first: number) => ({ ...whole, indexes: whole.indexes.filter(index => index % 2 === first) });

/**
 * The origins must account for every page of the file, and each needs its own `at` when it doesn't
 * begin at the front. Layers are compared once for all origins together, as a layer may stem from
 * any of them.
 */
async function assertKept(made: JudgedFile, ...origins: Origin[]): Promise<void> {
  const pageCount = origins.reduce((sum, { indexes }) => sum + indexes.length, 0);
  assertEqual((await made.facts()).pages.length, pageCount, 'The page count differs');
  for (const origin of origins) {
    await assertSamePages(made, origin);
    await assertSameBookmarks(made, origin);
  }
  await assertSameLayers(made, ...origins.map(origin => origin.file));
}

/** For a new file of some pages, each of which keeps its label. */
async function assertExtracted(made: JudgedFile, origin: Origin): Promise<void> {
  const { labels } = await origin.file.facts();
  // Empty ones say nothing.
  const isLabelled = await origin.file.ask(async document => (await document.getPageLabels())?.some(Boolean));
  await assertKept(made, origin);
  if (isLabelled)
    assertEqual(
      (await made.facts()).labels,
      origin.indexes.map(index => labels[index]),
      'The labels differ',
    );
  await assertNothingLeft(made, origin.file, origin.indexes);
}

const reverse: Action = async (trial, whole) => {
  const saved = await saveAndUndo(trial, () => trial.act('pages.reverse', { docId: trial.docId }));
  // Of three pages the indexes become 2, 1, 0. `toReversed` makes a new array, which matters
  // because later actions use `whole` too.
  await assertKept(saved, { ...whole, indexes: whole.indexes.toReversed(), drawsAll: true });
  // Labels belong to positions, not to pages: the list stays as it was while the pages change
  // places.
  assertEqual((await saved.facts()).labels, (await whole.file.facts()).labels, 'The labels have moved');
};

const deleteOdd: Action = async (trial, whole) => {
  const pageIds = idsAt(trial, everySecond(whole, 0).indexes);
  const saved = await saveAndUndo(trial, () => trial.act('pages.delete', { docId: trial.docId, pageIds }));
  const kept = everySecond(whole, 1);
  await assertKept(saved, kept);
  await assertNothingLeft(saved, whole.file, kept.indexes);
};

const extractOdd: Action = async (trial, whole) => {
  const odd = everySecond(whole, 0);
  const { files } = await trial.act('pages.extract', { docId: trial.docId, pageIds: idsAt(trial, odd.indexes) });
  await assertExtracted(await trial.judge(files[0]!.bytes), { ...odd, drawsAll: true });
};

const splitInThree: Action = async (trial, whole) => {
  // Seven pages give 3 per file, hence files of 3, 3 and 1. Four pages give 2 per file and so only
  // two files, which is why the expected number is worked out and not fixed at three.
  const every = Math.ceil(whole.indexes.length / 3);
  const { files } = await trial.act('pages.split', { docId: trial.docId, mode: 'every', every });
  assertEqual(files.length, Math.ceil(whole.indexes.length / every), 'The number of files differs');
  for (const [part, { bytes }] of files.entries()) {
    await assertExtracted(await trial.judge(bytes), { ...whole, indexes: whole.indexes.slice(part * every, (part + 1) * every) });
  }
};

const duplicateAll: Action = async (trial, whole) => {
  const { docId } = trial;
  const saved = await saveAndUndo(trial, () => trial.act('pages.duplicate', { docId, pageIds: idsAt(trial, whole.indexes) }));
  await assertSamePages(saved, whole);
  // The copies follow as a block behind the originals. Their links still lead to the originals,
  // hence `linksAt` 0: with three pages, a link to the second leads to index 1 from its copy as
  // well, not to 4.
  await assertSamePages(saved, { ...whole, at: whole.indexes.length, renames: true, linksAt: 0 });
};

const insertAnother: Action = async (trial, whole) => {
  const bytes = tangledPdf();
  const other = { file: await trial.judge(bytes), indexes: [0, 1, 2, 3], renames: true, hasUndrawnFields: true };
  const args = { docId: trial.docId, at: 0, sources: [{ bytes }], bookmarks: true };
  const saved = await saveAndUndo(trial, () => trial.act('pages.insertFrom', args));
  // The other form's fields are drawn, so these get our own ticks in place of those that each reader has.
  const hasUndrawnFields = (await whole.file.unpacked()).includes('/NeedAppearances true');
  // The four inserted pages come first, so the file's own pages are expected from index 4 on.
  await assertKept(saved, other, { ...whole, at: other.indexes.length, hasUndrawnFields });
};

const combineWithItself: Action = async (trial, whole) => {
  const sources = [{ useOpenDocument: true }, { bytes: await (trial.info.encrypted ? whole.file : trial.original).bytes() }];
  const { bytes } = await trial.act('pages.combine', { docId: trial.docId, sources });
  // Unlike duplicated pages, the second half is a document of its own: without `linksAt`, its
  // links and bookmarks are expected to lead to pages within that half.
  await assertKept(await trial.judge(bytes), whole, { ...whole, at: whole.indexes.length, renames: true });
};

const ON_ANY_FILE = {
  'extract every second page': extractOdd,
  'duplicate all pages': duplicateAll,
  'insert another file': insertAnother,
  'combine with itself': combineWithItself,
};
/**
 * With a single page, deleting every second one would leave none, and there would be nothing to
 * reverse or split.
 */
const ON_SEVERAL_PAGES = { reverse: reverse, 'delete every second page': deleteOdd, 'split in three': splitInThree };

export async function checkStructure(trial: FileTrial): Promise<void> {
  const whole = { file: await trial.unchanged(), indexes: indexesBetween(0, trial.info.pageCount) };
  const actions = { ...ON_ANY_FILE, ...(whole.indexes.length > 1 && ON_SEVERAL_PAGES) };
  for (const [name, action] of Object.entries(actions)) await trial.attempt(name, () => action(trial, whole));
}
