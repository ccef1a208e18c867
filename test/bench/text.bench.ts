// How long paragraphs take to be found, shown and changed, on a page of 5,000 letters.
import { interpretPage } from '../../src/engine/content/interpretPage';
import { invalidateFontCache } from '../../src/engine/fonts/resolveFont';
import { linesAt, TextPage, textPage } from '../support/fixtures/textFixture';
import { startTestEngine } from '../support/testEngine';
import { median, medianOf, timed, type Figures } from './measure';

/**
 * Times the reading, preview and commit of paragraphs directly in the engine, without a window.
 * Most figures are medians over freshly opened pages, so that no run profits from what an earlier
 * one left on its page. Two are not: the first commit is taken before all else, while the engine
 * is new, and a series of commits on one page shows whether they grow slower.
 */
const LINE =
  'In 2023 the quick br) 12 (own fo) -8 (x jumps over the lazy dog, and it goes on doing so until the end of this long line.';
const PARAGRAPHS = [0, 1, 2, 3, 4].map(index => linesAt(40, 60 + 140 * index, ...Array<string>(10).fill(LINE))).join('');

export default async function measure(): Promise<Figures> {
  const engine = await startTestEngine();
  const open = async () => new TextPage(engine, { docId: (await engine.open(textPage(PARAGRAPHS))).docId, pageId: 1 });
  const onFreshPage = (work: (page: TextPage) => Promise<number>) => medianOf(9, async () => work(await open()));
  // The engine's own elapsedMs is used, so reading the paragraphs for the new text isn't counted.
  const retyped = async (page: TextPage, from: string, to: string) =>
    (await page.retype((await page.paragraphs())[0]!.text.replace(from, to))).elapsedMs;

  const firstCommitMs = await retyped(await open(), 'quick', 'quickest');
  const { pdf } = engine.context.get((await open()).page.docId);
  // The font cache is emptied before each reading; otherwise only the first of the nine would
  // resolve the fonts.
  const readingMs = await medianOf(9, () => timed(() => (invalidateFontCache(pdf), interpretPage(pdf, 0))));
  const paragraphsMs = await onFreshPage(page => timed(() => page.paragraphs()));
  const again = await open();
  const commits: number[] = [];
  // Each turn finds "quick" again and puts one more full stop after it: "quick.", then "quick..".
  // So all 21 commits are real changes, and the last three can be compared with the first three.
  for (let turn = 0; turn < 21; turn++) commits.push(await retyped(again, 'quick', 'quick.'));
  return {
    paragraphsMs,
    paragraphsToReadingRatio: paragraphsMs / readingMs,
    previewMs: await onFreshPage(async page => {
      const paragraphId = (await page.paragraphs())[0]!.id;
      return (await engine.call('text.preview', { ...page.page, paragraphId })).elapsedMs;
    }),
    commitInPlaceMs: await onFreshPage(page => retyped(page, '2023', '2024')),
    firstCommitMs,
    commitOfTenLinesMs: await onFreshPage(page => retyped(page, 'quick', 'quickest')),
    reflowOfTenLinesMs: await onFreshPage(async page => (await page.retype(LINE, { alignment: 'centre' })).elapsedMs),
    twentiethCommitRatio: median(commits.slice(-3)) / median(commits.slice(0, 3)),
  };
}
