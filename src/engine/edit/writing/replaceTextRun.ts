// Rewrites one run of text in its own font. The glyphs that stay, and all other text on the page, keep their places exactly.
import type { PDFDocument } from 'mupdf';
import { concat, distance, translate } from '../../base/geometry';
import { flattenObjects, type Glyph, type PageModel, type TextRun } from '../../content/model';
import { glyphText } from '../../content/operators/text';
import type { ObjectDetail } from '../../content/pageDetails';
import { serializeValue } from '../../content/syntax/operands';
import { encodeText, measureCodes, type EncodedText } from '../../fonts/encodeText';
import type { ResolvedFont } from '../../fonts/types';
import { number } from '../contentText';
import { ContentEditError, GlyphPositionError } from '../errors';
import { offsetInLine, quotePrefix, textWrapper } from '../rewriteForms';
import { detailOf, EditSession, type ContentEditOptions, type ContentEditResult } from '../session/EditSession';

/**
 * Comes back before anything is replaced in the session, so the content of the page is as it was.
 */
export interface TextRunRefusal {
  ok: false;
  reason: 'invisible-text' | 'actual-text-span' | 'shaping-required' | 'missing-glyphs' | 'uneditable' | 'non-bijective-unicode';
  /** For "missing-glyphs": the characters that the font can't write. */
  missing: string[];
}

export interface TextRunReplaced extends ContentEditResult {
  ok: true;
  /** The new glyphs, in the new model. */
  written: Glyph[];
}

/** How many glyphs at the start and at the end of the run stay. */
interface KeptEnds {
  prefix: number;
  suffix: number;
}

type AddedText = Pick<EncodedText, 'codes' | 'missing'>;

/**
 * Combining marks, Hebrew and Arabic with their neighbours, the Indic blocks up to Myanmar, Khmer
 * and the presentation forms: how their letters look or stand depends on those around them, which
 * one code for each character can't tell.
 */
const NEEDS_SHAPING = /[\p{M}\u0590-\u08ff\u0900-\u109f\u1780-\u17ff\ufb1d-\ufeff]/u;
/** In text sizes. */
const MOST_KERNING = 0.1;
/** In points. */
const TOLERANCE = 0.01;

/**
 * Only the middle of the text is encoded anew; the glyphs that match at both ends keep their
 * codes. The whole run becomes one TJ operation. Its positions can be compared only in the model
 * that comes after the change, so a GlyphPositionError is thrown once the session has finished.
 */
export function replaceTextRun(
  doc: PDFDocument,
  pageIndex: number,
  id: string,
  text: string,
  options: ContentEditOptions = {},
): TextRunReplaced | TextRunRefusal {
  const session = new EditSession(doc, pageIndex, [id], undefined, options.model);
  const detail = session.targets[0]!;
  const { object: run, before } = detail;
  if (run.kind !== 'text' || !before.font) throw new ContentEditError('Expected a text run');
  const kept = keptEnds(run.glyphs, text);
  const [head, tail] = [run.glyphs.slice(0, kept.prefix), run.glyphs.slice(run.glyphs.length - kept.suffix)];
  // For "hello" to "hallo", head is "h" and tail is "llo", so only "a" is encoded.
  const added = encodeLetters(doc, before.font, text.slice(glyphText(head).length, text.length - glyphText(tail).length));
  const reason = refusalOf(run, before.font, text, added, options);
  if (reason) return { ok: false, reason, missing: reason === 'missing-glyphs' ? added.missing : [] };
  // Stands after the refusals: even an unchanged text is refused where the run can't be edited.
  if (text === run.text) return { ok: true, written: [], ...session.finish() };

  const codes = [...head.map(({ code }) => code), ...added.codes, ...tail.map(({ code }) => code)];
  const entries = showEntries(doc, detail, run, codes, kept);
  session.replace(detail, textWrapper(detail, `${quotePrefix(detail)}[${entries.join(' ')}] TJ\n`));
  const result = session.finish();
  if (!positionsHold(session.model, result, run, kept)) throw new GlyphPositionError();
  return { ok: true, written: glyphsAfter(result, run)?.slice(kept.prefix, kept.prefix + added.codes.length) ?? [], ...result };
}

/** One by one: a ligature's code stands for more than one character. */
function encodeLetters(doc: PDFDocument, { info }: ResolvedFont, text: string): AddedText {
  // `Array.from` goes by code points, so a surrogate pair stays one letter.
  const letters = Array.from(text, letter => encodeText(doc, info, letter));
  return { codes: letters.flatMap(({ codes }) => codes), missing: letters.flatMap(({ missing }) => missing) };
}

/**
 * The first reason that applies is the one reported, so the order matters. `codes` and `missing`
 * cover the added letters alone.
 */
function refusalOf(
  run: TextRun,
  font: ResolvedFont,
  text: string,
  { codes, missing }: AddedText,
  { allowInvisible }: ContentEditOptions,
): TextRunRefusal['reason'] | undefined {
  if (run.renderMode === 3 && !allowInvisible) return 'invisible-text';
  if (run.actualTextSpan !== undefined) return 'actual-text-span';
  // The old text counts too: a run that needed shaping can't be taken apart even if the new text
  // is plain.
  if (NEEDS_SHAPING.test(run.text + text)) return 'shaping-required';
  if (missing.length > 0) return 'missing-glyphs';
  if (!run.editable || !run.editability.replace) return 'uneditable';
  // Kept codes aren't asked about. When letters are only deleted, `codes` is empty and this
  // passes.
  return codes.every(code => font.oneToOne(code)) ? undefined : 'non-bijective-unicode';
}

/** By their text, so that they keep their codes whatever else the font has for it. */
function keptEnds(glyphs: Glyph[], text: string): KeptEnds {
  // The start is matched first, and the end gets only what is left of both glyphs and text, so
  // that no glyph or letter counts twice. "aaa" to "aa" gives prefix 2 and suffix 0, as `rest` is
  // empty by then. A glyph without any text matches whatever comes, and stays.
  let [prefix, suffix, rest] = [0, 0, text];
  while (prefix < glyphs.length && rest.startsWith(glyphs[prefix]!.unicode)) rest = rest.slice(glyphs[prefix++]!.unicode.length);
  while (prefix + suffix < glyphs.length && rest.endsWith(glyphs.at(-1 - suffix)!.unicode))
    rest = rest.slice(0, rest.length - glyphs.at(-1 - suffix++)!.unicode.length);
  return { prefix, suffix };
}

/** Whether more than kerning stands before the glyph: the run's own start, or a gap between words. */
function standsApart({ glyphs, userSize, userScale }: TextRun, index: number): boolean {
  const [previous, glyph] = [glyphs[index - 1], glyphs[index]];
  if (!previous || !glyph) return glyph !== undefined;
  // At a text size of 10, the limit is 1: after an advance of 5, a glyph 8 further on stands
  // apart, and one at 5.4 doesn't.
  return Math.abs(distance(previous.origin, glyph.origin) - Math.abs(previous.advance) * userScale[0]) > MOST_KERNING * userSize;
}

/** The elements of the TJ array: the codes, and before each kept glyph the number that leads to its old place. */
function showEntries(doc: PDFDocument, { after }: ObjectDetail, run: TextRun, codes: number[], kept: KeptEnds): string[] {
  const font = after.font!;
  // The old glyph whose place the code at `index` must take, or undefined where it simply follows
  // the code before it.
  const keptAt = (index: number) => {
    if (index < kept.prefix) return run.glyphs[index];
    // Counts from the end, as the middle may have changed its length: with 7 codes and a suffix of
    // 3, index 4 is the third glyph from the end.
    if (index >= codes.length - kept.suffix) return run.glyphs.at(index - codes.length);
    // The first new letter takes the place of the first glyph that goes, but only after a real
    // gap. Mere kerning belonged to the old pair of letters and is dropped.
    const replacesGlyph = index === kept.prefix && index < run.glyphs.length - kept.suffix;
    return replacesGlyph && standsApart(run, index) ? run.glyphs[index] : undefined;
  };
  const entries: string[] = [];
  let cursor = run.textMatrix;
  codes.forEach((code, index) => {
    const target = keptAt(index)?.textMatrix ?? cursor;
    const { along, scale } = offsetInLine({ ...after, tm: target, lm: cursor });
    // TJ subtracts its numbers, hence the minus: to get 6 further along at a scale of 12, it takes
    // -500. If the new letters are wider than the old ones, a positive number leads back to the
    // kept glyph.
    const adjustment = scale === 0 ? '0' : number((-along / scale) * 1000);
    if (Math.abs(Number(adjustment)) > 1e-7) entries.push(adjustment);
    entries.push(serializeValue({ type: 'string', bytes: font.codeBytes(code) }));
    // Goes on from `target`, not from the old cursor, since the number has just led there.
    cursor = concat(advanceOf(doc, font, run, code), target);
  });
  return entries;
}

function advanceOf(doc: PDFDocument, font: ResolvedFont, { size, charSpacing, wordSpacing, hScale }: TextRun, code: number) {
  if (font.info.wmode === 0) return translate(measureCodes(doc, font.info, [code], size, charSpacing, wordSpacing, hScale), 0);
  // PDF adds word spacing only to the single-byte code 32, not to a two-byte code of the same
  // value. Horizontal scaling has no part in vertical writing.
  const isSpace = code === 32 && font.codeBytes(code).length === 1;
  return translate(0, (font.vertical(code).advance / 1000) * size + charSpacing + (isSpace ? wordSpacing : 0));
}

/**
 * Undefined when the run has no successor, or one that isn't text.
 */
function glyphsAfter({ model, newIds }: ContentEditResult, { id }: TextRun): Glyph[] | undefined {
  const [newId] = newIds.get(id) ?? [];
  const object = newId === undefined ? undefined : detailOf(model, newId).object;
  return object?.kind === 'text' ? object.glyphs : undefined;
}

/**
 * The middle of the run may move, so only its kept ends are compared, counted from either end.
 * Every other text on the page must have all its glyphs where they were. `before` must be the
 * session's own model, because `run` is left out by identity.
 */
function positionsHold(before: PageModel, result: ContentEditResult, run: TextRun, kept: KeptEnds): boolean {
  const keptOf = (glyphs: Glyph[]) => [...glyphs.slice(0, kept.prefix), ...glyphs.slice(glyphs.length - kept.suffix)];
  // A run that has lost all of its text has no counterpart.
  if (!standAlike(keptOf(run.glyphs), keptOf(glyphsAfter(result, run) ?? []))) return false;
  return flattenObjects(before.objects).every(
    other => other === run || other.kind !== 'text' || standAlike(other.glyphs, glyphsAfter(result, other)),
  );
}

function standAlike(old: Glyph[], now: Glyph[] | undefined): boolean {
  return now?.length === old.length && old.every(({ origin }, index) => distance(origin, now[index]!.origin) <= TOLERANCE);
}
