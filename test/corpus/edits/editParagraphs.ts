// Takes one paragraph of a real file through what people do to text, and asks other readers what came of it.
import { deepStrictEqual, ok, strictEqual } from 'node:assert';
import { distance, expand, transformRect, union, type Rect } from '../../../src/engine/base/geometry';
import { CJK, RIGHT_TO_LEFT } from '../../../src/engine/base/scripts';
import { paragraphContent } from '../../../src/renderer/plugins/edit-text/editor/paragraphContent';
import { marksAt, plainText, replaced, spansOf } from '../../../src/renderer/plugins/edit-text/editor/styledText';
import type { PageInfo } from '../../../src/shared/documents';
import type { TextCommitResult, TextEditRequest } from '../../../src/shared/operations/text';
import type { Paragraph } from '../../../src/shared/text/paragraphs';
import { Refusal, Unjudged, type FileTrial } from '../frame/FileTrial';
import type { JudgedFile } from '../frame/JudgedFile';
import { assertSamePixels, changedPixels, type Picture } from '../frame/Picture';

const PAGES_SEARCHED = 3;
const LONGEST_PARAGRAPH = 1500;
/** Pixels along the page's longer side: enough to see two small letters change places. */
const PICTURE_SIZE = 1600;
/** A glyph on the border of two pixels falls to either side when its place is rounded anew, but not at two sizes. */
const SECOND_SIZE = 1511;
/** In text sizes: letters reach so far beyond the box that their font states. */
const OVERHANG = 0.3;

/**
 * Compatibility forms are folded first, so a ligature counts as its letters. Single letters are
 * dropped but single digits stay: "a ﬁne x2" gives "fine" and "2".
 */
const wordsOf = (text: string): string[] => text.normalize('NFKC').match(/\p{L}{2,}|\p{N}+/gu) ?? [];
const timesIn = (words: string[], word: string) => words.filter(other => other === word).length;
const lettersIn = (paragraphs: Paragraph[]) => paragraphs.reduce((sum, { text }) => sum + text.replace(/\s/g, '').length, 0);

/**
 * The deletion stands before the word edits because it leaves behind the picture of the page
 * without the paragraph, against which they check that the new word is drawn.
 */
export async function editParagraphs(trial: FileTrial): Promise<void> {
  let chosen: EditedParagraph | undefined;
  await trial.attempt('find paragraphs', async () => {
    // Once a paragraph is chosen the assignment no longer evaluates its right side, so later pages
    // are not read.
    for (const page of trial.info.pages.slice(0, PAGES_SEARCHED)) chosen ??= await EditedParagraph.choose(trial, page);
  });
  const edited = chosen;
  if (!edited) return;
  const { word } = edited;
  // For plain Latin words the trials bring in letters from outside: "garden" becomes "gaþden" and
  // "Quixoticrden". Other words are built from their own letters, so that the script stays the
  // same: "école" becomes "écéle" and "écoleole".
  const [rareLetter, longer] = /^[a-z]+$/i.test(word) ? ['þ', 'Quixotic'] : [word[0]!, word];

  await trial.attempt('preview a paragraph', () => edited.preview());
  await trial.attempt('delete a paragraph', () => edited.delete());
  await trial.attempt('swap two letters', async () => {
    // Changes the second and third letters round, "garden" to "graden". They are known to differ,
    // so the word really changes.
    const { tier } = await edited.replaceWord(word[0]! + word[2] + word[1] + word.slice(3));
    trial.report.measure('share of swaps that stay in their own font', tier === 1);
  });
  await trial.attempt('put in a rare letter', () => edited.replaceWord(word.slice(0, 2) + rareLetter + word.slice(3)));
  await trial.attempt('make a word longer', () => edited.replaceWord(longer + word.slice(2)));
  await trial.attempt('add a text box', () => edited.addBox('Zephyrs'));
}

/**
 * Holds a paragraph as it was read before any edit. Each edit is committed as one undo step,
 * compared with the unchanged file and taken back by judge, so the stored id, text and boxes fit
 * again for the next one. A new kind of edit has to end in judge too, or the following commit will
 * not be at history position 1.
 */
class EditedParagraph {
  /** The page without the paragraph. None for the text layer of a scan, or for what a picture covers. */
  private without?: Picture;

  private constructor(
    private readonly trial: FileTrial,
    private readonly page: PageInfo,
    private readonly paragraph: Paragraph,
    /** It stands once on the page, and its second and third letters differ. */
    readonly word: string,
    private readonly pageWords: string[],
    private readonly contentRevision: string,
  ) {}

  /** The longest paragraph that has such a word. */
  static async choose(trial: FileTrial, page: PageInfo): Promise<EditedParagraph | undefined> {
    const onPage = { docId: trial.docId, pageId: page.id };
    const { paragraphs } = await trial.act('text.paragraphs', onPage);
    // Also keeps the share below from dividing by zero.
    if (lettersIn(paragraphs) === 0) return undefined;
    const editable = paragraphs.filter(({ readOnly }) => !readOnly);
    trial.report.measure("share of a page's letters that can be edited", lettersIn(editable) / lettersIn(paragraphs));

    // Read-only paragraphs are included, because the word has to be unique on the whole page and
    // not just among the editable text.
    const allText = paragraphs.map(({ text }) => text).join(' ');
    // If the other reader fails, the set is empty, no word serves, and the page yields no
    // paragraph.
    const readByOthers = new Set(wordsOf(await (await trial.unchanged()).text(page.index).catch(() => '')));
    // Splitting at the word gives two pieces exactly when it occurs once, inside longer words too:
    // "garden" is turned down where "gardeners" also stands. The candidate has been normalized and
    // this text has not, so a word written with a ligature is not found and is turned down as
    // well.
    const serves = (word: string) =>
      /^\p{L}{5,20}$/u.test(word) && word[1] !== word[2] && readByOthers.has(word) && allText.split(word).length === 2;
    for (const paragraph of editable
      .filter(({ text }) => text.length <= LONGEST_PARAGRAPH)
      .sort((a, b) => b.text.length - a.text.length)) {
      const word = wordsOf(paragraph.text).find(serves);
      // The content revision is fetched before the first edit, since it is what every undo must
      // lead back to.
      if (word)
        return new EditedParagraph(
          trial,
          page,
          paragraph,
          word,
          wordsOf(allText),
          (await trial.act('objects.inspect', onPage)).contentRevision,
        );
    }
    return undefined;
  }

  private get onPage() {
    return { docId: this.trial.docId, pageId: this.page.id };
  }

  /**
   * Commits nothing, so there is nothing to judge or undo.
   */
  async preview(): Promise<void> {
    const { elapsedMs } = await this.trial.act('text.preview', { ...this.onPage, paragraphId: this.paragraph.id });
    this.trial.report.measure('milliseconds for a preview', elapsedMs);
  }

  /** Sends the text as the editor does: line by line, with the styles of its letters. */
  async replaceWord(newWord: string): Promise<TextCommitResult> {
    const { paragraph, word } = this;
    const { index } = this.page;
    const { fonts } = await this.trial.act('text.paragraphs', this.onPage);
    const content = paragraphContent(paragraph, fonts);
    const from = content.text.indexOf(word);
    const range = { from, to: from + word.length };
    // The new word takes the marks found at the range of the old one, and the text around it keeps
    // its own.
    const spans = spansOf(replaced(content, range, plainText(newWord, marksAt(content, range))));
    const { revision } = await this.trial.engine.call('core.history', this.onPage);
    const request = { ...this.onPage, expectedRevision: revision, paragraphId: paragraph.id, spans };
    // Asked before the commit, with the same spans, for the extent of the lines to come.
    const { lines = [] } = await this.trial.act('text.fonts', request);
    const result = await this.commit({ paragraphId: paragraph.id, spans });

    // Called for its checks alone. It must run before judge, which undoes the edit and with it the
    // paragraph to be found.
    await this.placeOf(result);
    // Without lines these are Infinity and -Infinity, which leave the sides of the box untouched
    // when it is grown.
    const ends: [number, number] = [Math.min(...lines.map(line => line.x)), Math.max(...lines.map(line => line.x + line.width))];
    const addedLines = result.lineCount - paragraph.lines.length;
    // A longer word may push the text into one more line; a word of the same length may add none.
    ok(addedLines <= (newWord.length > word.length ? 1 : 0), `The paragraph has ${addedLines} more lines.`);
    const after = await this.judge(this.grown(paragraph.layoutBBox, addedLines, ends), [word], newWord);
    // Skipped when the deletion was not completed or changed no pixel, because then there is no
    // picture to tell the word from its background.
    if (this.without) await this.assertShows(after, newWord, this.without);
    const fontsBefore = await (await this.trial.unchanged()).fontNames(index);
    // If the paragraph already has every letter, a first-tier edit has no reason to bring in a
    // font, and the font names must stay equal. A "þ" that the paragraph lacks lifts this demand.
    const isSpelledAlready = [...newWord].every(letter => paragraph.text.includes(letter));
    if (result.tier === 1 && isSpelledAlready)
      deepStrictEqual(await after.fontNames(index), fontsBefore, 'The page has other fonts.');
    return result;
  }

  async delete(): Promise<void> {
    const { trial, paragraph } = this;
    await trial.act('text.delete', { ...this.onPage, paragraphIds: [paragraph.id] });
    // The chosen word goes first, as judge demands that it be gone entirely. It is cut out of the
    // remaining text so that it is not counted twice, and the blank keeps its neighbours from
    // growing together.
    const after = await this.judge(paragraph.bbox, [this.word, ...wordsOf(paragraph.text.replace(this.word, ' '))]);
    const [old, now] = await this.pictures(after, PICTURE_SIZE);
    // Kept only if the deletion made a visible difference. The saved file can still be drawn here,
    // although judge has already undone the edit.
    if (changedPixels(old, now).count > 0) this.without = now;
  }

  async addBox(word: string): Promise<void> {
    const [x, y] = [this.page.width / 3, this.page.height / 3];
    const result = await this.commit({
      box: { bbox: [x, y, x + 20, y + 20], autoWidth: true },
      style: { color: [1, 0, 0.5] },
      spans: [{ text: word }],
    });
    // The place comes in layout space and is turned into page space with the matrix of the chosen
    // paragraph.
    const taken = transformRect(await this.placeOf(result), this.paragraph.layoutToPage);
    // Measured from the middle of the box to the corner asked for: with the corner at (200, 300),
    // a box of [200, 300, 260, 320] has its middle about 32 units away and passes.
    ok(distance([(taken[0] + taken[2]) / 2, (taken[1] + taken[3]) / 2], [x, y]) < 50, 'The box stands elsewhere.');
    // Nothing was removed, so the test for a vanished word and the right-to-left exception do not
    // apply.
    const after = await this.judge(taken, [], word);
    // The word is new, so the unchanged page serves as the picture without it.
    const [old] = await this.pictures(after, PICTURE_SIZE);
    await this.assertShows(after, word, old);
  }

  /**
   * The revision is asked for just before each commit, as the history has moved since the last
   * one. Position 1 holds only if the previous edit was undone.
   */
  private async commit(edit: Pick<TextEditRequest, 'paragraphId' | 'box' | 'style' | 'spans'>): Promise<TextCommitResult> {
    const { revision } = await this.trial.engine.call('core.history', this.onPage);
    const result = await this.trial.act('text.commit', { ...this.onPage, expectedRevision: revision, ...edit });
    strictEqual(result.journal.position, 1, 'The edit was not one undo step.');
    this.trial.report.measure(`milliseconds for a commit of tier ${result.tier}`, result.elapsedMs);
    return result;
  }

  /** In layout space. */
  private async placeOf({ paragraphId, overlap }: TextCommitResult): Promise<Rect> {
    const { paragraphs } = await this.trial.engine.call('text.paragraphs', this.onPage);
    // Looks for the id that the commit returned, which need not be the one that was sent.
    const found = paragraphs.find(({ id }) => id === paragraphId);
    ok(found, 'The edited paragraph was not found again.');
    ok(!found.readOnly, `The edited paragraph is read-only: ${found.reason}`);
    // A line past the right or bottom edge is excused only when the result also reported an
    // overlap.
    if (overlap && found.lines.some(({ bbox }) => bbox[2] > this.page.width || bbox[3] > this.page.height))
      throw new Refusal('The word runs off the page, and the user was warned.');
    return found.lines.map(line => line.layoutBBox).reduce(union);
  }

  /** The room of edited text, as shown: it goes down by whole lines, and a line between two typed breaks grows. */
  private grown([left, top, right, bottom]: Rect, addedLines: number, [from, to]: [from: number, to: number]): Rect {
    const { leading, layoutToPage } = this.paragraph;
    // With a leading of 14, one added line and line ends at 45 and 310, [50, 100, 300, 160]
    // becomes [45, 100, 310, 174] before it is turned into page space. The sides never move
    // inwards.
    return transformRect([Math.min(left, from), top, Math.max(right, to), bottom + addedLines * leading], layoutToPage);
  }

  private async pictures(after: JudgedFile, size: number): Promise<[old: Picture, now: Picture]> {
    const before = await this.trial.unchanged();
    return [await before.picture(this.page.index, size), await after.picture(this.page.index, size)];
  }

  /** Where poppler reads the word, it must draw something at both its ends. */
  private async assertShows(after: JudgedFile, word: string, without: Picture): Promise<void> {
    // A reader may give the letters in reverse order, so both spellings are accepted, also within
    // a longer piece that carries punctuation.
    const spelled = [word, [...word].reverse().join('')];
    const words = await after.words(this.page.index);
    const found = words.find(({ text }) => spelled.some(spelling => text.normalize('NFKC').includes(spelling)));
    if (!found && CJK.test(word)) throw new Unjudged('A line may end within the word, of which poppler then makes two.');
    ok(found, `poppler does not read "${word}".`);
    const [x0, y0, x1, y1] = found.box;
    const [x, y] = [(x0 + x1) / 2, (y0 + y1) / 2];
    // Cut across the longer side, so that vertical words are halved too: [100, 50, 160, 62] is
    // divided at x = 130. A word of which just one end is drawn fails.
    const halves: Rect[] =
      x1 - x0 > y1 - y0
        ? [
            [x0, y0, x, y1],
            [x, y0, x1, y1],
          ]
        : [
            [x0, y0, x1, y],
            [x0, y, x1, y1],
          ];
    const now = await after.picture(this.page.index, PICTURE_SIZE);
    for (const inside of halves) ok(changedPixels(without, now, { inside }).count > 0, `"${word}" does not show.`);
  }

  /** Saves, compares with the unchanged file, and undoes. The first of the `removed` words stood on the page once. */
  private async judge(room: Rect, removed: string[], added?: string): Promise<JudgedFile> {
    const { trial, paragraph } = this;
    const { index } = this.page;
    // The file is saved while the edit is in place. The undo at the end does not touch this copy,
    // which callers go on using.
    const [before, after] = [await trial.unchanged(), await trial.save()];
    // Letters of size 12 may change pixels up to 3.6 units outside the room.
    const outside = [expand(room, OVERHANG * paragraph.dominantStyle.size)];
    // The second size is drawn only if the first shows a difference, and the edit fails only if
    // both do.
    if (changedPixels(...(await this.pictures(after, PICTURE_SIZE)), { outside }).count > 0)
      assertSamePixels(...(await this.pictures(after, SECOND_SIZE)), `Page ${index + 1} has changed elsewhere`, { outside });

    // pdf.js goes by the glyphs, and poppler turns the stated text round.
    if (added && RIGHT_TO_LEFT.test(paragraph.text) && removed.length > 0)
      throw new Unjudged('The other readers cannot read right-to-left text that was set anew.');
    const text = (await after.text(index)).normalize('NFKC');
    // Its line may end anywhere in it.
    const spelled =
      added && new RegExp([...added].map(letter => `\\u{${letter.codePointAt(0)!.toString(16)}}`).join('\\s*'), 'u');
    if (spelled) ok(spelled.test(text), `pdf.js does not read "${added}".`);
    // The added word is taken out before counting, so that it cannot stand in for a lost word or
    // leave fragments when a line ends within it.
    const [read, readBefore] = [wordsOf(spelled ? text.replace(spelled, ' ') : text), wordsOf(await before.text(index))];
    if (removed[0]) ok(!read.includes(removed[0]), `pdf.js still reads "${removed[0]}".`);
    // Only as often as both read a word alike: readers differ on where words end, and on which way Hebrew runs.
    const timesDue = (word: string) =>
      Math.min(timesIn(readBefore, word), timesIn(this.pageWords, word)) - timesIn(removed, word);
    // The parts of a divided word may have become one.
    const divided = paragraph.lines.flatMap(({ text: line }, place) =>
      /[-\u00ad\u2010\u3040-\u9fff\uac00-\ud7af]\s*$/.test(line)
        ? [wordsOf(line).at(-1), wordsOf(paragraph.lines[place + 1]?.text ?? '')[0]]
        : [],
    );
    // If pdf.js read a word three times before, the engine twice, and one was removed, one is
    // still due: reading it once passes, and not at all counts as lost.
    const lost = [...new Set(readBefore)].filter(word => !divided.includes(word) && timesIn(read, word) < timesDue(word));
    ok(lost.length === 0, `pdf.js no longer reads the words ${lost.join(' ')}`);

    // Position 0 is the state before the edit. An equal content revision shows that the undo
    // restored the content, which the next edit builds on.
    await trial.engine.call('core.gotoHistory', { ...this.onPage, position: 0 });
    const { contentRevision } = await trial.engine.call('objects.inspect', this.onPage);
    strictEqual(contentRevision, this.contentRevision, 'Undo did not give the content back.');
    return after;
  }
}
