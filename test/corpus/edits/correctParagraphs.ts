// Makes the small corrections that people make most, and measures whether the paragraph looks as if it had always been so.
import { ok, strictEqual } from 'node:assert';
import { area, intersect, type Rect } from '../../../src/engine/base/geometry';
import { ARABIC_OR_HEBREW } from '../../../src/engine/base/scripts';
import { paragraphContent } from '../../../src/renderer/plugins/edit-text/editor/paragraphContent';
import {
  marksAt,
  plainText,
  replaced,
  spansOf,
  type StyledText,
} from '../../../src/renderer/plugins/edit-text/editor/styledText';
import type { PageInfo } from '../../../src/shared/documents';
import type { PageParagraphs, TextSpan } from '../../../src/shared/operations/text';
import type { Paragraph, ParagraphLine } from '../../../src/shared/text/paragraphs';
import { type FileTrial } from '../frame/FileTrial';
import type { JudgedFile, Word } from '../frame/JudgedFile';
import { changedPixels } from '../frame/Picture';

const PAGES_SEARCHED = 3;
const PARAGRAPHS_A_PAGE = 3;
const LONGEST_PARAGRAPH = 1500;
/** With its marks, and the joiner or half-space behind it. */
const LETTER = /\p{L}[\p{M}\u200c\u200d]*/gu;
const LETTERS = `(?:${LETTER.source}){4,12}`;
export const USUAL_WORD = new RegExp(`^${LETTERS}$`, 'u');
/** Chinese and Japanese have no blanks between words. */
const WORD_OR_PIECE = new RegExp(`(?<=\\s)${LETTERS}(?=\\s)|[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}]{4}`, 'gu');
/** Pixels along the page's longer side. */
const PICTURE_SIZE = 1600;
/** Of a word's own width. */
const SAME_WIDTH = 0.02;
/** In letters: shorter words say nothing of their line's direction, since the boxes of many fonts are higher than those are wide. */
const TELLING_LENGTH = 6;
/** The part of a word that another must cover for the two to collide. */
const COLLIDING = 0.3;

/** The stretch of the text from `from` to `to` gets another text. */
interface Correction {
  name: string;
  from: number;
  to: number;
  text: string;
}

/** What the editor sends. */
export function corrected(content: StyledText, { from, to, text }: Omit<Correction, 'name'>): TextSpan[] {
  const range = { from, to };
  return spansOf(replaced(content, range, plainText(text, marksAt(content, range))));
}

export async function correctParagraphs(trial: FileTrial): Promise<void> {
  for (const page of trial.info.pages.slice(0, PAGES_SEARCHED)) {
    let read: PageParagraphs | undefined;
    await trial.attempt('find paragraphs to correct', async () => {
      read = await trial.act('text.paragraphs', { docId: trial.docId, pageId: page.id });
    });
    const chosen = read?.paragraphs.filter(isCorrectable).sort((a, b) => b.text.length - a.text.length) ?? [];
    for (const paragraph of chosen.slice(0, PARAGRAPHS_A_PAGE)) {
      const content = paragraphContent(paragraph, read!.fonts);
      for (const correction of correctionsOf(content.text)) {
        await trial.attempt(correction.name, async () => {
          await correct(trial, page, paragraph, corrected(content, correction), correction);
        });
      }
    }
    if (chosen.length > 0) return;
  }
}

function isCorrectable({ readOnly, invisible, text }: Paragraph): boolean {
  return !readOnly && !invisible && text.length <= LONGEST_PARAGRAPH && correctionsOf(text).length > 0;
}

/** All letters are ones that the paragraph has. */
function correctionsOf(text: string): Correction[] {
  const words = [...text.matchAll(WORD_OR_PIECE)];
  const word = words[words.length >> 1];
  if (!word) return [];
  const [[letters], from] = [word, word.index];
  const [first, second] = letters.match(LETTER)!;
  const [start, end] = [from + first!.length, from + first!.length + second!.length];
  const blank = /^\s/.test(text.slice(from + letters.length)) ? ' ' : '';
  return [
    { name: 'one letter more', from: end, to: end, text: second! },
    { name: 'one letter less', from: start, to: end, text: '' },
    { name: 'one word more', from, to: from, text: `${letters}${blank}` },
    { name: 'one word less', from, to: from + letters.length + blank.length, text: '' },
  ];
}

async function correct(
  trial: FileTrial,
  page: PageInfo,
  paragraph: Paragraph,
  spans: TextSpan[],
  { name, from }: Correction,
): Promise<void> {
  const { engine } = trial;
  const onPage = { docId: trial.docId, pageId: page.id };
  const { revision } = await engine.call('core.history', onPage);
  const request = { ...onPage, paragraphId: paragraph.id, expectedRevision: revision, spans };
  const plan = await trial.act('text.fonts', request);
  const result = await trial.act('text.commit', request);
  strictEqual(result.journal.position, 1, 'The edit was not one undo step.');
  strictEqual(plan.lines?.length, result.lineCount, 'The editor was told of other lines.');
  const [before, after] = [await trial.unchanged(), await trial.save()];
  /** Each miss is printed at once, with the place where a person can look at it. */
  const measure = (figure: string, value: number | boolean) => {
    trial.report.measure(figure, value);
    const place = `p. ${page.index + 1}, "${paragraph.text.slice(Math.max(0, from - 20), from + 20)}"`;
    if (Number(value) < 1) console.log(`MISSED  ${trial.file.name}, ${place}, ${name}: ${figure} (${after.path})`);
  };
  // A person would take it back.
  trial.report.measure('corrections that the program warned of', result.overlap);
  if (result.overlap) return;
  const [fonts, fontsBefore] = [await after.fontNames(page.index), await before.fontNames(page.index)];
  measure(
    'share of corrections that keep their font',
    [...fonts].every(name => fontsBefore.has(name)),
  );
  measure('share of corrections without a new line', result.lineCount <= paragraph.lines.length);

  const { paragraphs } = await engine.call('text.paragraphs', onPage);
  const due = spans.map(({ text }) => text).join('');
  // Others misread these scripts where they were set anew, also on a page that is right.
  if (ARABIC_OR_HEBREW.test(paragraph.text)) {
    const isRight = paragraphs.some(({ text }) => signsOf(text) === signsOf(due));
    measure('share of corrections that change no other letter', isRight);
  } else {
    const near = ({ box }: Word) => area(intersect(box, paragraph.bbox)) > 0;
    const [words, wordsBefore] = [await after.words(page.index), await before.words(page.index)];
    measure('share of corrections clear of other text', collisions(words) <= collisions(wordsBefore));
    const widths = widthsKept(wordsBefore.filter(near), words.filter(near));
    if (widths !== undefined) measure('share of words that keep their width', widths);
    const reads = (all: Word[], text: string) => signsOf(all.map(word => word.text).join('')).includes(signsOf(text));
    if (reads(wordsBefore, paragraph.text)) measure('share of corrections that change no other letter', reads(words, due));
  }
  const now = paragraphs.flatMap(found => found.lines);
  for (const line of paragraph.lines)
    if (now.some(other => isSameLine(line, other)))
      measure('share of lines left alone that look the same', await looksSame(before, after, page.index, line));
  ok(now.length > 0, 'The page has no text any more.');
}

const signsOf = (text: string) => text.normalize('NFKC').replace(/[^\p{L}\p{M}\p{N}\u200c]/gu, '');

function isSameLine(a: ParagraphLine, b: ParagraphLine): boolean {
  const isNear = (value: number, other: number) => Math.abs(value - other) < 0.05;
  return (
    a.text.trim() === b.text.trim() && isNear(a.layoutBaseline, b.layoutBaseline) && isNear(a.layoutBBox[0], b.layoutBBox[0])
  );
}

/** Without the parts into which the lines above and below may reach. */
async function looksSame(before: JudgedFile, after: JudgedFile, index: number, { bbox }: ParagraphLine): Promise<boolean> {
  const [left, top, right, bottom] = bbox;
  const isLevel = right - left > bottom - top;
  const [across, down] = [isLevel ? 0 : 0.35 * (right - left), isLevel ? 0.35 * (bottom - top) : 0];
  const inside: Rect = [left + across, top + down, right - across, bottom - down];
  const pictures = await Promise.all([before, after].map(file => file.picture(index, PICTURE_SIZE)));
  return changedPixels(pictures[0]!, pictures[1]!, { inside }).count === 0;
}

/** By what lies in the middle of their lines: the boxes of close lines reach into each other. */
export function collisions(words: Word[]): number {
  const isWide = ({ box: [left, top, right, bottom] }: Word) => right - left > bottom - top;
  const long = words.filter(({ text }) => text.length >= TELLING_LENGTH);
  const isLevelPage = long.filter(isWide).length >= long.length / 2;
  const cores = words.map((word): Rect => {
    const [left, top, right, bottom] = word.box;
    const isLevel = word.text.length >= TELLING_LENGTH ? isWide(word) : isLevelPage;
    const [across, down] = isLevel ? [0, 0.3 * (bottom - top)] : [0.3 * (right - left), 0];
    return [left + across, top + down, right - across, bottom - down];
  });
  return cores.filter((core, place) =>
    cores.some((other, index) => index !== place && area(intersect(core, other)) > COLLIDING * area(core)),
  ).length;
}

/** Among the words that stand once in both. */
function widthsKept(before: Word[], after: Word[]): number | undefined {
  const once = (words: Word[]) =>
    new Map(words.filter(word => words.filter(({ text }) => text === word.text).length === 1).map(word => [word.text, word]));
  const widthOf = ({ box: [left, top, right, bottom] }: Word) => Math.max(right - left, bottom - top);
  const [old, now] = [once(before), once(after)];
  const both = [...old].filter(([text]) => now.has(text));
  if (both.length === 0) return undefined;
  const kept = both.filter(
    ([text, word]) => Math.abs(widthOf(now.get(text)!) - widthOf(word)) <= SAME_WIDTH * widthOf(word) + 0.1,
  );
  return kept.length / both.length;
}
