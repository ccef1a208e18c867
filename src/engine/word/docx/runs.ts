// Joins a paragraph's lines into one flow of runs, and writes them with their looks and links.
import type { IRunOptions, ParagraphChild } from 'docx';
import { HYPHEN_OF_ADDRESS, SECOND_PARTS } from '../../../shared/text/softEnds';
import { UNSPACED } from '../../../shared/text/unspacedWords';
import type { Draft, WordLine, WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { width } from '../../base/boxes';
import { stretches } from '../../base/groups';
import { sum } from '../../base/numbers';
import { fitInto, narrowingOf, type Fit, type Room } from '../fit/narrowing';
import { runsBetween } from '../layout/paragraphs/runCuts';
import { isMeasured, type LetterWidths } from '../fit/LetterWidths';
import { CJK, lineText } from '../measures/texts';
import type { Hyphens } from './Hyphens';
import { footnoteSign } from './footnoteSign';
import { imageInLine } from './pictures';
import { halfPoints, hex, twips, xmlSafe } from './units';
import type { Writer } from './writer';

const LOOK = ['font', 'size', 'bold', 'italic', 'smallCaps', 'underline', 'strike', 'script', 'link', 'rtl', 'pitch'] as const;

/** In points. */
const HALF_TWIP = 1 / 40;
/** Of a text's width. */
const LEAST_SPREAD = 0.1;
const NATURAL: Fit = { narrowing: 1, shrinking: 1, spacing: 0 };

/** A list item comes without its sign, which the numbering writes. */
export function flow({ lines, list, marker }: WordParagraph, hyphens: Hyphens): WordRun[] {
  const joined: Draft<WordRun>[] = [];
  lines.forEach((line, index) => {
    const strip = index === 0 && list ? (marker?.strip ?? 0) : 0;
    const runs = runsBetween(line, strip, Infinity);
    const last = joined.at(-1);
    if (last && !last.field && runs.length)
      last.text = endBefore(last.text, lineText(line), lineText(lines[index - 1]!), hyphens);

    for (const run of runs.map(withDrawnHyphens)) {
      const before = joined.at(-1);
      if (before && areAlike(before, run)) before.text += run.text;
      else joined.push(run);
    }
  });
  return joined;
}

/** Word hides soft hyphens within a line. Those that the page draws there have a width. */
function withDrawnHyphens(run: WordRun): WordRun {
  const { text, xs, x1, size } = run;
  if (!xs || !text.includes('\u00ad')) return run;
  const isDrawn = (at: number) => (xs[at + 1] ?? x1) - xs[at]! > 0.1 * size;
  return { ...run, text: text.replace(/\u00ad/g, (hyphen, at: number) => (isDrawn(at) ? '-' : hyphen)) };
}

/** As in "Vor- und Nachteile". */
const LEAVES_WORD_OPEN = /[\p{L}\p{N}]-$/u;
const OPENS_SECOND = new RegExp(`^(?:${SECOND_PARTS}|or|et|en|of|eller)\\s`);
/** As in "0800-555", "1914–18" and a mail address. */
const JOINS_WORDS = /[\p{L}\p{N}][-\u2010\u2013\u2014@]$/u;
/** As in "and/or". */
const PLAIN_SLASH = /(^|\s)\p{L}+\/$/u;
const PART_OF_ADDRESS = /^[\w-]+[./?=#&][\w/]/;

function joinsNext(above: string, next: string): boolean {
  if (!/^[\p{L}\p{N}]/u.test(next)) return false;
  const goesOn = above.endsWith('://') || PLAIN_SLASH.test(above) || PART_OF_ADDRESS.test(next);
  return JOINS_WORDS.test(above) || (above.endsWith('/') && goesOn);
}

/** `text` ends the line `above`. Answers it as it must be for `next` to follow at once. */
function endBefore(text: string, next: string, above: string, hyphens: Hyphens): string {
  if (LEAVES_WORD_OPEN.test(above.trimEnd()) && OPENS_SECOND.test(next)) return `${text.trimEnd()} `;
  const [, before, letters, sign] = /(^|\P{L})(\p{L}+)([-\u2010\u00ad])$/u.exec(above.trimEnd()) ?? [];
  if (letters && sign && /^\p{L}/u.test(next) && text.trim()) {
    const isOwn = HYPHEN_OF_ADDRESS.test(text.trimEnd()) || !hyphens.onlyForTheLine(letters, sign, next, before === '-');
    return isOwn ? text.trimEnd() : text.trimEnd().slice(0, -1);
  }
  if (text.trim() && joinsNext(above.trimEnd(), next)) return text.trimEnd();
  const [end, start] = [text.at(-1) ?? '', next[0]!];
  const isInLetters = [CJK, UNSPACED].some(script => script.test(end) && script.test(start));
  return /\s/.test(end + start) || isInLetters ? text : `${text} `;
}

function areAlike(a: WordRun, b: WordRun): boolean {
  return (
    !b.startsColumn &&
    !a.field &&
    !b.field &&
    !a.shows &&
    !b.shows &&
    a.footnote === b.footnote &&
    LOOK.every(key => a[key] === b[key]) &&
    hex(a.color) === hex(b.color) &&
    a.shading?.join() === b.shading?.join()
  );
}

export function inlines(writer: Writer, paragraph: WordParagraph, room: Room): ParagraphChild[] {
  const { docx, hyphens, widths } = writer;
  const flowing = isAsWide(paragraph) ? [...paragraph.lines[0]!.runs] : flow(paragraph, hyphens);
  const fitOf = fitsOf(paragraph, flowing, room, widths);

  function textRun(run: WordRun) {
    const options = runOptions(run, paragraph.heading !== undefined, fitOf(run));
    if (run.shows) {
      const behind = run.text.slice(1) ? [new docx.TextRun({ ...options, text: run.text.slice(1) })] : [];
      return [imageInLine(writer, run.shows.picture, run.shows.below), ...behind];
    }
    if (run.field)
      return new docx.TextRun({ ...options, children: [docx.PageNumber[run.field === 'page' ? 'CURRENT' : 'TOTAL_PAGES']] });
    if (run.pitch) return inBoxes(run, run.pitch).map(letter => new docx.TextRun({ ...options, ...letter }));
    if (run.footnote) return new docx.TextRun({ ...options, children: footnoteSign(writer, run.footnote, xmlSafe(run.text)) });
    // Behind a tab, that of light words would look like a redaction.
    const withoutGround = { ...options, shading: undefined };
    // A text among a run's children that spells a field's name would be taken for the field.
    return xmlSafe(run.text)
      .split(/(\t)/)
      .filter(Boolean)
      .map(text => new docx.TextRun(text === '\t' ? { ...withoutGround, children: [new docx.Tab()] } : { ...options, text }));
  }
  function inBoxes(run: WordRun, pitch: number): IRunOptions[] {
    const letters = [...xmlSafe(run.text)].map(text => ({ text, width: widths.width(text, run) }));
    return letters.map(({ text, width }, index) => {
      const next = letters[index + 1];
      return { text, ...(next && { characterSpacing: twips(pitch - (width + next.width) / 2) }) };
    });
  }
  return stretches(flowing, (run, [first]) => run.link === first!.link).flatMap((runs): ParagraphChild[] => {
    const { link } = runs[0]!;
    const children = runs.flatMap(run => [...(run.startsColumn ? [new docx.ColumnBreak()] : []), textRun(run)].flat());
    return link ? [new docx.ExternalHyperlink({ link: xmlSafe(link), children })] : children;
  });
}

/** Its runs are the pieces between its tabs. */
const isAsWide = ({ keepsWidth, lines, list }: WordParagraph) => keepsWidth === true && lines.length === 1 && !list;

function fitsOf(paragraph: WordParagraph, runs: WordRun[], room: Room, widths: LetterWidths): (run: WordRun) => Fit {
  const { lines, side, onPicture, field, rtl, hang, tabs } = paragraph;
  const isInPlace = isAsWide(paragraph) || (side && onPicture && lines.length === 1 && !field && !rtl && !tabs);
  if (!isInPlace) {
    const narrowing = narrowingOf(paragraph, hang === undefined ? runs : afterLabel(runs), room, widths);
    const isWrapped = side && onPicture && lines.length > 1 && narrowing === 1;
    return () => ({ ...NATURAL, narrowing, spacing: isWrapped ? spreadOf(lines, runs, widths) : 0 });
  }
  // Some programs draw a blank anywhere below the words before it.
  const starts = runs.map(({ text, x0 }, index) => (/^\s/.test(text) ? Math.max(x0, runs[index - 1]?.x1 ?? x0) : x0));
  const ends = runs.map((run, index) => {
    const next = runs[index + 1];
    return !next ? lines[0]!.bbox[2] : next.text === '\t' ? run.x1 : starts[index + 1]!;
  });
  const fits = new Map(
    runs.map((run, index) => {
      const { text, xs, pitch } = run;
      // A single word ends with its last letter, wherever the next word begins.
      const isWord = index === runs.length - 1 && /^\S{2,}$/.test(text) && xs?.length === text.length;
      const [end, before] = isWord ? [xs.at(-1)!, { ...run, text: text.slice(0, -1) }] : [ends[index]!, run];
      return [run, pitch ? undefined : fitInto(end - starts[index]!, before, widths)];
    }),
  );
  return run => fits.get(run) ?? NATURAL;
}

/** In points, between the letters of a text that was set so wide that it would have fewer lines. */
function spreadOf(lines: readonly WordLine[], runs: WordRun[], widths: LetterWidths): number {
  const own = sum(runs.map(run => widths.width(run.text, run)));
  const spare = sum(lines.map(({ bbox }) => width(bbox))) - own;
  const isSpread = runs.every(({ font }) => isMeasured(font)) && spare > LEAST_SPREAD * own;
  return isSpread ? ((1 - LEAST_SPREAD) * spare) / sum(runs.map(({ text }) => text.length)) : 0;
}

function afterLabel(runs: WordRun[]): WordRun[] {
  const index = runs.findIndex(({ text }) => text.includes('\t'));
  return runs.slice(index).map((run, place) => (place === 0 ? { ...run, text: run.text.replace(/^.*?\t/s, '') } : run));
}

/** An explicit run says "not bold" and "black" too, so that a heading's style does not show through. */
function runOptions(run: WordRun, isExplicit: boolean, { narrowing, shrinking, spacing }: Fit): IRunOptions {
  const scale = Math.floor(100 * narrowing + 1e-6);
  const font = xmlSafe(run.font);
  const size = halfPoints(run.size * shrinking);
  // Of a long line, each letter adds what is rounded up.
  const apart = twips(spacing - HALF_TWIP);
  return {
    font: { ascii: font, hAnsi: font, cs: font, eastAsia: font },
    size,
    sizeComplexScript: size,
    ...(scale !== 100 && { scale }),
    ...(spacing !== 0 && apart !== 0 && { characterSpacing: apart }),
    ...((run.bold || isExplicit) && { bold: run.bold, boldComplexScript: run.bold }),
    ...((run.italic || isExplicit) && { italics: run.italic, italicsComplexScript: run.italic }),
    ...((isExplicit || run.color.some(channel => channel > 0.02)) && { color: hex(run.color) }),
    ...(run.shading && { shading: { type: 'clear', color: 'auto', fill: hex(run.shading) } }),
    ...(run.underline && { underline: { type: 'single' } }),
    ...(run.strike && { strike: true }),
    ...(run.smallCaps && { smallCaps: true }),
    ...(run.script === 'super' && { superScript: true }),
    ...(run.script === 'sub' && { subScript: true }),
    ...(run.rtl && { rightToLeft: true }),
  };
}
