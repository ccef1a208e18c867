// Corrects each paragraph several times in a row, as people do over the weeks: saved and opened in between. What the program
// warned of is taken back, as a person would, and counted apart. So is what went wrong, so that each correction answers for itself.
import { ARABIC_OR_HEBREW } from '../../../src/engine/base/scripts';
import { paragraphContent } from '../../../src/renderer/plugins/edit-text/editor/paragraphContent';
import type { PageInfo } from '../../../src/shared/documents';
import type { PageParagraphs } from '../../../src/shared/operations/text';
import type { Paragraph } from '../../../src/shared/text/paragraphs';
import { Unjudged, type FileTrial } from '../frame/FileTrial';
import type { JudgedFile } from '../frame/JudgedFile';
import { collisions, corrected, USUAL_WORD } from './correctParagraphs';
import {
  FAULTS,
  faultsOfLook,
  firstLook,
  lettersOf,
  readsInOrder,
  runsTogether,
  wordsOfLook,
  type Faults,
  type FirstLook,
} from './faultsOfLook';

const PAGES_SEARCHED = 3;
const PARAGRAPHS_A_PAGE = 4;
const LONGEST_PARAGRAPH = 1500;
/** Fewer don't show how the paragraph is set. */
const FEWEST_LINES = 3;
const WORDS_A_SENTENCE = 9;

/**
 * `put` gets the word that is replaced and the paragraph's other usual words in reading order,
 * repeats included. An empty answer deletes the word.
 */
interface Round {
  name: string;
  /** Where in the paragraph, from 0 to 1. */
  at: number;
  /** What takes the place of the word there. All letters are ones that the paragraph has. */
  put: (word: string, others: string[]) => string[];
}

/**
 * The order counts, as each round starts from the last file without faults. If all five pass, a
 * paragraph of 100 words goes to 101, 100, 100, 109 and 108 words, given at least nine others to
 * build the sentence from.
 */
const ROUNDS: Round[] = [
  { name: 'a word more', at: 0.5, put: (word, others) => [longestOf(others), word] },
  { name: 'a word less', at: 0.3, put: () => [] },
  { name: 'another word', at: 0.7, put: (_, others) => [longestOf(others)] },
  { name: 'a sentence more', at: 0.4, put: (word, others) => [...others.slice(0, WORDS_A_SENTENCE), word] },
  { name: 'another word less', at: 0.6, put: () => [] },
];

/**
 * Of several equally long words the first wins, and an empty list gives an empty string.
 */
const longestOf = (words: string[]) => words.reduce((longest, word) => (word.length > longest.length ? word : longest), '');

/**
 * The paragraphs found here only supply text, box and style. The corrections themselves are made
 * in separate openings of the file, where each paragraph is looked up again.
 */
export async function correctAgain(trial: FileTrial): Promise<void> {
  for (const page of trial.info.pages.slice(0, PAGES_SEARCHED)) {
    let chosen: Paragraph[] = [];
    await trial.attempt('find paragraphs to correct again', async () => {
      const { paragraphs } = await trial.act('text.paragraphs', { docId: trial.docId, pageId: page.id });
      chosen = paragraphs.filter(isSuited).sort((a, b) => b.text.length - a.text.length);
    });
    for (const paragraph of chosen.slice(0, PARAGRAPHS_A_PAGE))
      await trial.attempt('correct a paragraph five times', () => CorrectedParagraph.correct(trial, page, paragraph));
    // The first page with a suited paragraph is the only one used. A page without any passes the
    // turn to the next, up to `PAGES_SEARCHED`.
    if (chosen.length > 0) return;
  }
}

function isSuited({ readOnly, invisible, turned, direction, layoutToPage, lines, text }: Paragraph): boolean {
  // The first number of the matrix is the cosine of the tilt when nothing is scaled: 10 degrees
  // give 0.985, and the paragraph is left out.
  const isLevel = !turned && direction === 'ltr' && layoutToPage[0] > 0.99;
  const isReadByOthers = !ARABIC_OR_HEBREW.test(text);
  return !readOnly && !invisible && isLevel && isReadByOthers && lines.length >= FEWEST_LINES && text.length <= LONGEST_PARAGRAPH;
}

/** A word that goes takes a blank along. */
function withBlank(text: string, from: number, to: number): { from: number; to: number } {
  // Without "big", "a big cat" loses 2 to 6 and becomes "a cat". At the end of the text no blank
  // follows, so the one before goes: "a cat" without "cat" loses 1 to 5 and becomes "a".
  return text[to] === ' ' ? { from, to: to + 1 } : { from: text[from - 1] === ' ' ? from - 1 : from, to };
}

/**
 * `file` and `due` belong together: the last file without new faults, and the words it must hold.
 * They move on as a pair, and only after a round without faults. `look` stays that of the
 * unchanged file, so small shifts that add up over the rounds are still measured from the start.
 */
class CorrectedParagraph {
  /** What some reader makes of it from the start is no fault of a correction. */
  private earlier: Faults = new Map();

  private constructor(
    private readonly trial: FileTrial,
    private readonly page: PageInfo,
    private readonly look: FirstLook,
    private file: JudgedFile,
    /** The words that readers must find there, in their order. */
    private due: string[],
  ) {}

  static async correct(trial: FileTrial, page: PageInfo, { bbox, dominantStyle, text, lines }: Paragraph): Promise<void> {
    const file = await trial.unchanged();
    const look = firstLook(await file.words(page.index), bbox, dominantStyle.size);
    if (!look) throw new Unjudged('The paragraph is no flowing text.');
    const due = wordsOfLook(look, lines.map(line => line.text).join(''));
    trial.report.measure('again: paragraphs that are read whole at first', lettersOf(due.join('')) === lettersOf(text));
    const paragraph = new CorrectedParagraph(trial, page, look, file, due);
    // `earlier` is still empty during this call, so nothing is taken out of the answer, and it
    // becomes the baseline for all rounds.
    paragraph.earlier = await paragraph.faultsIn(file, due);
    let stands = true;
    // The round stands before `&&` so that it runs even when an earlier one has failed.
    for (const round of ROUNDS) stands = (await paragraph.standsRound(round)) && stands;
    trial.report.measure('again: paragraphs that stand all rounds', stands);
  }

  /**
   * True for a correction without new faults, and also for one that the program warned of.
   */
  private async standsRound({ name, at, put }: Round): Promise<boolean> {
    const { trial, page } = this;
    return this.inOpened(this.file, async (onPage, { paragraphs, fonts, revision }) => {
      const paragraph = this.foundAmong(paragraphs, this.due);
      const content = paragraphContent(paragraph, fonts);
      const { word, place, from } = this.wordNear(at, content.text);
      const words = put(
        word,
        this.due.filter(other => other !== word && USUAL_WORD.test(other)),
      );
      // New words go between the blanks that are already there. Only a deletion has to widen the
      // range.
      const range = words.length > 0 ? { from, to: from + word.length } : withBlank(content.text, from, from + word.length);
      const spans = corrected(content, { ...range, text: words.join(' ') });
      const result = await trial.act('text.commit', { ...onPage, expectedRevision: revision, paragraphId: paragraph.id, spans });
      trial.report.measure('again: corrections that the program warned of', result.overlap);
      // Nothing has been saved at this point, so closing the opened document takes the correction
      // back. `file` and `due` stay as they were for the next round.
      if (result.overlap) return true;

      // `toSpliced` makes a new list: `this.due` must keep the old words for the message below,
      // and for the next round if this one fails.
      const due = this.due.toSpliced(place, 1, ...words);
      const after = await trial.judge((await trial.engine.call('core.save', { docId: onPage.docId })).bytes);
      const faults = await this.faultsIn(after, due);
      trial.report.measure('again: corrections that are right, of the others', faults.size === 0);
      // Each kind is measured whether it occurred or not, so all their shares have the same base.
      for (const fault of FAULTS) trial.report.measure(`again: … ${fault}`, faults.has(fault));
      const where = `${trial.file.name}, p. ${page.index + 1}, "${this.due.slice(Math.max(0, place - 2), place + 3).join(' ')}"`;
      const told = [...faults].map(([fault, words]) => (words ? `${fault} ("${words}")` : fault));
      if (told.length > 0) console.log(`MISSED  ${where}, ${name}: ${told.join(', ')} (${after.path})`);
      if (faults.size === 0) [this.file, this.due] = [after, due];
      return faults.size === 0;
    });
  }

  /**
   * Puts together what the other reader finds in words and pieces, and what the engine finds when
   * it opens the saved file again. Collisions are counted against the last good file, so only
   * additional ones are a fault.
   */
  private async faultsIn(after: JudgedFile, due: string[]): Promise<Faults> {
    const { look, page } = this;
    const [words, before] = [await after.words(page.index), await this.file.words(page.index)];
    const faults = faultsOfLook(look, due, words);
    if (!readsInOrder(look, due, await after.pieces(page.index))) faults.set('words in another order', '');
    if (collisions(words) > collisions(before)) faults.set('text on other text', '');
    const { text } = await this.inOpened(after, async (_, { paragraphs }) => this.foundAmong(paragraphs, due));
    if (lettersOf(text) !== lettersOf(due.join(''))) faults.set('no longer one paragraph', '');
    else if (runsTogether(due, text)) faults.set('words run together', '');
    // Faults are taken out by kind: one that the paragraph had from the start is not reported in
    // any round.
    for (const fault of this.earlier.keys()) faults.delete(fault);
    return faults;
  }

  private async inOpened<T>(
    file: JudgedFile,
    work: (onPage: { docId: string; pageId: number }, read: PageParagraphs) => Promise<T>,
  ): Promise<T> {
    const { engine } = this.trial;
    const { docId, pages } = await engine.open(await file.bytes(), { helper: true });
    // Ids are taken from this opening, so the page is found by its index.
    const onPage = { docId, pageId: pages[this.page.index]!.id };
    try {
      return await work(onPage, await engine.call('text.paragraphs', onPage));
    } finally {
      // Runs after a failure too, so that openings don't pile up over the rounds. An engine that
      // is lost gets no further call.
      if (!engine.isLost) await engine.call('core.close', { docId });
    }
  }

  /** The one that has most of the words. Of two clauses with the same text, the one that begins where it did. */
  private foundAmong(paragraphs: Paragraph[], due: string[]): Paragraph {
    const wanted = new Set(due.filter(word => USUAL_WORD.test(word)));
    const shared = ({ text }: Paragraph) => new Set(text.split(/\s+/).filter(word => wanted.has(word))).size;
    const [left, top] = this.look.box;
    const distance = ({ bbox }: Paragraph) => Math.abs(bbox[0] - left) + Math.abs(bbox[1] - top);
    const near = paragraphs.toSorted((a, b) => distance(a) - distance(b));
    // The nearest come first and only a greater count replaces the best, so with 12 shared words
    // each, the nearer paragraph wins. A word counts once per paragraph, however often it is
    // repeated.
    return near.reduce((best, paragraph) => (shared(paragraph) > shared(best) ? paragraph : best));
  }

  /** One that stands there only once. */
  private wordNear(at: number, text: string): { word: string; place: number; from: number } {
    const { due } = this;
    const found = due.flatMap((word, place) => {
      if (!USUAL_WORD.test(word) || due.indexOf(word) !== due.lastIndexOf(word)) return [];
      // Asks for white space on both sides, so a word at the very start or end of the text, or one
      // that touches a punctuation mark, is passed over.
      const from = text.search(new RegExp(`(?<=\\s)${word}(?=\\s)`, 'u'));
      return from < 0 ? [] : [{ word, place, from }];
    });
    // With 40 words and `at` 0.7 the aim is place 28: a candidate at 30 is 2 away and beats one at
    // 25, which is 3 away.
    const distance = ({ place }: { place: number }) => Math.abs(place - at * due.length);
    const [nearest] = found.sort((a, b) => distance(a) - distance(b));
    if (!nearest) throw new Unjudged('The paragraph has no word that stands there only once.');
    return nearest;
  }
}
