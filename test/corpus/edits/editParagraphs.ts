// Takes one paragraph of a real file through what people do to text, and asks other readers what came of it.
import { deepStrictEqual, ok, strictEqual } from 'node:assert';
import { expand, union, type Rect } from '../../../src/engine/base/geometry';
import type { PageInfo } from '../../../src/shared/documents';
import type { TextCommitResult, TextEditRequest } from '../../../src/shared/operations/text';
import type { Paragraph } from '../../../src/shared/text/paragraphs';
import { Refusal, type FileTrial } from '../frame/FileTrial';
import type { JudgedFile } from '../frame/JudgedFile';
import { assertSamePixels, changedPixels } from '../frame/Picture';

const PAGES_SEARCHED = 3;
const LONGEST_PARAGRAPH = 1500;
/** Pixels along the page's longer side: enough to see two small letters change places. */
const PICTURE_SIZE = 1600;
/** A glyph on the border of two pixels falls to either side when its place is rounded anew, but not at two sizes. */
const SECOND_SIZE = 1511;

const wordsOf = (text: string): string[] => text.normalize('NFKC').match(/\p{L}{3,}/gu) ?? [];
const lettersIn = (paragraphs: Paragraph[]) => paragraphs.reduce((sum, { text }) => sum + text.replace(/\s/g, '').length, 0);

export async function editParagraphs(trial: FileTrial): Promise<void> {
  let chosen: EditedParagraph | undefined;
  await trial.attempt('find paragraphs', async () => {
    for (const page of trial.info.pages.slice(0, PAGES_SEARCHED)) chosen ??= await EditedParagraph.choose(trial, page);
  });
  const edited = chosen;
  if (!edited) return;
  const { word } = edited;

  await trial.attempt('preview a paragraph', () => edited.preview());
  await trial.attempt('delete a paragraph', () => edited.delete());
  await trial.attempt('swap two letters', async () => {
    const { tier } = await edited.replaceWord(word[0]! + word[2] + word[1] + word.slice(3));
    trial.report.measure('share of swaps that stay in their own font', tier === 1);
  });
  await trial.attempt('put in a rare letter', () => edited.replaceWord(`${word.slice(0, 2)}þ${word.slice(3)}`));
  await trial.attempt('make a word longer', () => edited.replaceWord(`Quixotic${word.slice(2)}`));
  await trial.attempt('add a text box', () => edited.addBox('Zephyrs'));
}

class EditedParagraph {
  /** Not the text layer of a scan, nor what a picture covers. Deleting it tells. */
  private shows = false;

  private constructor(
    private readonly trial: FileTrial,
    private readonly page: PageInfo,
    private readonly paragraph: Paragraph,
    /** It stands once on the page, and its second and third letters differ. */
    readonly word: string,
    private readonly pageWords: Set<string>,
    private readonly contentRevision: string,
  ) {}

  /** The longest paragraph that has such a word. */
  static async choose(trial: FileTrial, page: PageInfo): Promise<EditedParagraph | undefined> {
    const onPage = { docId: trial.docId, pageId: page.id };
    const { paragraphs } = await trial.act('text.paragraphs', onPage);
    if (lettersIn(paragraphs) === 0) return undefined;
    const editable = paragraphs.filter(({ readOnly }) => !readOnly);
    trial.report.measure("share of a page's letters that can be edited", lettersIn(editable) / lettersIn(paragraphs));

    const allText = paragraphs.map(({ text }) => text).join(' ');
    const readByOthers = new Set(wordsOf(await (await trial.unchanged()).text(page.index).catch(() => '')));
    const serves = (word: string) =>
      /^[a-z]{5,}$/i.test(word) && word[1] !== word[2] && readByOthers.has(word) && allText.split(word).length === 2;
    for (const paragraph of editable
      .filter(({ text }) => text.length <= LONGEST_PARAGRAPH)
      .sort((a, b) => b.text.length - a.text.length)) {
      const word = wordsOf(paragraph.text).find(serves);
      if (word)
        return new EditedParagraph(
          trial,
          page,
          paragraph,
          word,
          new Set(wordsOf(allText)),
          (await trial.act('objects.inspect', onPage)).contentRevision,
        );
    }
    return undefined;
  }

  private get onPage() {
    return { docId: this.trial.docId, pageId: this.page.id };
  }

  async preview(): Promise<void> {
    const { elapsedMs } = await this.trial.act('text.preview', { ...this.onPage, paragraphId: this.paragraph.id });
    this.trial.report.measure('milliseconds for a preview', elapsedMs);
  }

  /** Sends the text line by line, as the editor does. */
  async replaceWord(newWord: string): Promise<TextCommitResult> {
    const { id, lines } = this.paragraph;
    const text = lines.map(line => line.text.replace(this.word, newWord)).join('\n');
    const result = await this.commit({ paragraphId: id, spans: [{ text }] });
    const after = await this.judge([this.paragraph.bbox, await this.roomOf(result)], { gone: [this.word], added: newWord });
    if (result.tier === 1) {
      const before = await this.trial.unchanged();
      deepStrictEqual(
        await after.fontNames(this.page.index),
        await before.fontNames(this.page.index),
        'The page has other fonts.',
      );
    }
    return result;
  }

  async delete(): Promise<void> {
    await this.trial.act('text.delete', { ...this.onPage, paragraphIds: [this.paragraph.id] });
    await this.judge([this.paragraph.bbox], { gone: [this.word], mayGo: wordsOf(this.paragraph.text) });
  }

  async addBox(word: string): Promise<void> {
    const [x, y] = [this.page.width / 3, this.page.height / 3];
    const result = await this.commit({
      box: { bbox: [x, y, x + 20, y + 20], autoWidth: true },
      style: { color: [1, 0, 0.5] },
      spans: [{ text: word }],
    });
    await this.judge([await this.roomOf(result)], { gone: [], added: word });
  }

  private async commit(edit: Pick<TextEditRequest, 'paragraphId' | 'box' | 'style' | 'spans'>): Promise<TextCommitResult> {
    const { revision } = await this.trial.engine.call('core.history', this.onPage);
    const result = await this.trial.act('text.commit', { ...this.onPage, expectedRevision: revision, ...edit });
    strictEqual(result.journal.position, 1, 'The edit was not one undo step.');
    this.trial.report.measure(`milliseconds for a commit of tier ${result.tier}`, result.elapsedMs);
    return result;
  }

  private async roomOf({ paragraphId, overlap }: TextCommitResult): Promise<Rect> {
    const { paragraphs } = await this.trial.engine.call('text.paragraphs', this.onPage);
    const found = paragraphs.find(({ id }) => id === paragraphId);
    ok(found, 'The edited paragraph was not found again.');
    ok(!found.readOnly, `The edited paragraph is read-only: ${found.reason}`);
    if (overlap && found.lines.some(({ bbox }) => bbox[2] > this.page.width))
      throw new Refusal('The word runs off the page, and the user was warned.');
    return found.lines.map(line => line.bbox).reduce(union, found.bbox);
  }

  /** Saves, compares with the unchanged file, and undoes. */
  private async judge(rooms: Rect[], words: { gone: string[]; mayGo?: string[]; added?: string }): Promise<JudgedFile> {
    const { trial, paragraph } = this;
    const { index } = this.page;
    const [before, after] = [await trial.unchanged(), await trial.save()];
    const [old, now] = [await before.picture(index, PICTURE_SIZE), await after.picture(index, PICTURE_SIZE)];
    // Letters reach beyond the box that their font states.
    const outside = rooms.map(room => expand(room, 0.5 * Math.max(12, paragraph.dominantStyle.size)));
    if (changedPixels(old, now, { outside }).count > 0) {
      const [first, second] = [await before.picture(index, SECOND_SIZE), await after.picture(index, SECOND_SIZE)];
      assertSamePixels(first, second, `Page ${index + 1} has changed elsewhere`, { outside });
    }
    const hasChanged = changedPixels(old, now).count > 0;
    if (words.added) ok(hasChanged || !this.shows, 'The edit does not show.');
    else this.shows = hasChanged;

    const { gone, mayGo = gone, added } = words;
    const text = (await after.text(index)).normalize('NFKC');
    const read = new Set(wordsOf(added ? text.replace(added, ' ') : text));
    if (added) ok(text.includes(added), `pdf.js does not read "${added}".`);
    for (const word of gone) ok(!read.has(word), `pdf.js still reads "${word}".`);
    // Only words that both read alike count: readers differ on where words end, and on which way Hebrew runs.
    const isLost = (word: string) => this.pageWords.has(word) && !mayGo.includes(word) && !read.has(word);
    const lost = wordsOf(await before.text(index)).filter(isLost);
    ok(lost.length === 0, `pdf.js no longer reads the words ${lost.join(' ')}`);

    await trial.engine.call('core.gotoHistory', { ...this.onPage, position: 0 });
    const { contentRevision } = await trial.engine.call('objects.inspect', this.onPage);
    strictEqual(contentRevision, this.contentRevision, 'Undo did not give the content back.');
    return after;
  }
}
