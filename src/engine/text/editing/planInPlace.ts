// Decides whether an edit is a correction that one run can take in its own font, so that nothing else on the page moves.
import type { PDFDocument } from 'mupdf';
import { commonEnds } from '../../../shared/text/commonEnds';
import { familyOf } from '../../../shared/text/fontNames';
import { growthAnchor } from '../../../shared/text/growth';
import type { TextStyle } from '../../../shared/text/paragraphs';
import type { PageModel, TextRun } from '../../content/model';
import { encodeText, measureCodes } from '../../fonts/encodeText';
import type { FontInfo } from '../../fonts/types';
import { embeddedProgram } from '../fonts/catalogue';
import { lineEnds } from '../layout/growthRoom';
import { sourcesOf, type Source } from '../layout/styles';
import type { TextEdit } from '../layout/textEdit';
import { COLUMN_GAP } from '../paragraphs/columns';
import { layoutBasis } from '../paragraphs/layoutBasis';
import { asRead, WORD_GAP } from '../paragraphs/lineText';
import { colourGap, glyphSpans, isLetter, styleOf, type PageLine, type PageParagraph } from '../paragraphs/runs';
import { isOpenType } from '../shaping/fontTables';
import { loadShaper } from '../shaping/shape';

/** `text` is the run's whole new text; `added` is the part of it that is new. */
export interface RunReplacement {
  run: TextRun;
  text: string;
  added: string;
}
export type InPlacePlan = RunReplacement | 'unchanged';

/** In a text, `added` takes the place of what lies from `start` up to `end`. */
interface Change {
  start: number;
  end: number;
  added: string;
}

/** In text sizes: a change of width that nobody sees. */
const UNSEEN = 0.02;
/** In text sizes: a line that came closer to the next text would be read as one with it. */
const KEPT_CLEAR = COLUMN_GAP + 0.2;

/** Nothing when the paragraph must be set anew. A plan may still fail its trial. */
export async function planInPlace(pdf: PDFDocument, model: PageModel, edit: TextEdit): Promise<InPlacePlan | undefined> {
  const { paragraph, text, width, style, alignment, leading } = edit;
  if (!paragraph || width !== undefined || style || alignment || leading || !keepsStyles(model, paragraph, edit))
    return undefined;
  if (text === paragraph.text) return 'unchanged';
  const changed = paragraph.boxTag ? undefined : changedLine(paragraph, text);
  if (!changed || changed === 'unchanged') return changed;
  const found = changedRun(changed.line, changed.change);
  if (!found || !found.run.editability.replace) return undefined;

  const { run, change } = found;
  const { added } = change;
  const [head, removed, tail] = [
    run.text.slice(0, change.start),
    run.text.slice(change.start, change.end),
    run.text.slice(change.end),
  ];
  const font = model.fonts.get(run.fontKey)!;
  const advances = [...added].map(character => advanceOf(pdf, font, run, character));
  if (!advances.every(advance => advance > 0) || hasGapInside(run, change)) return undefined;
  if (await formsLigature(pdf, font, head.slice(-1) + added + tail.slice(0, 1))) return undefined;

  const longer = advances.reduce((sum, advance) => sum + advance, 0) - advanceOf(pdf, font, run, removed);
  if (Math.abs(longer) <= UNSEEN * run.userSize) return { run, text: head + added + tail, added };
  const mayEndElsewhere = !tail.trim() && endsItsLine(changed.line, run) && isHeldAtStart(paragraph, edit);
  const fits = longer < 0 || longer <= roomAfter(model, edit, changed.line, run);
  // A trailing space would keep its old place, amid the new letters.
  return mayEndElsewhere && fits ? { run, text: head + added, added } : undefined;
}

/** Whether every letter has the style of the run that drew it. */
function keepsStyles(model: PageModel, paragraph: PageParagraph, { spans, text }: TextEdit): boolean {
  const sources = sourcesOf(paragraph, text);
  let offset = 0;
  return spans.every(span => {
    const start = offset;
    offset += span.text.length;
    const drawnBy = new Set(Array.from(span.text.matchAll(/\S/g), ({ index }) => sources[start + index]));
    return !span.style || [...drawnBy].every(source => source && isOwnStyle(model, span.style!, source));
  });
}

function isOwnStyle(model: PageModel, asked: Partial<TextStyle>, { run, rise: ownRise }: Source): boolean {
  const own = styleOf(model, run);
  const { fontKey = own.fontKey, size = own.size, color = own.color, charSpacing = own.charSpacing, rise = ownRise } = asked;
  const { bold = own.bold, italic = own.italic, family } = asked;
  return (
    fontKey === own.fontKey &&
    bold === own.bold &&
    italic === own.italic &&
    Math.abs(size - own.size) <= 0.01 &&
    Math.abs(rise - ownRise) <= 0.01 &&
    Math.abs(charSpacing - own.charSpacing) <= 0.001 &&
    colourGap(color, own.color) <= 1 / 254 &&
    (family === undefined || isFamilyOf(model.fonts.get(run.fontKey)!, family))
  );
}

/** Reading a family's name once more may take another word off it. */
const isFamilyOf = ({ baseName }: FontInfo, family: string) => [family, familyOf(family)].includes(familyOf(baseName));

function changeBetween(before: string, after: string): Change {
  const { prefix, suffix } = commonEnds(before, after);
  return { start: prefix, end: before.length - suffix, added: after.slice(prefix, after.length - suffix) };
}

/** The text comes line by line, as the editor shows it, or in one piece. Nothing unless the change lies in one line. */
function changedLine(
  { lines, text }: PageParagraph,
  typed: string,
): { line: PageLine; change: Change } | 'unchanged' | undefined {
  const typedLines = typed.split(/\r\n?|\n/);
  if (typedLines.length === lines.length) {
    const [line, another] = lines.filter((old, index) => old.text.trimEnd() !== typedLines[index]!.trimEnd());
    if (!line) return 'unchanged';
    return another ? undefined : { line, change: changeBetween(line.text.trimEnd(), typedLines[lines.indexOf(line)]!.trimEnd()) };
  }
  if (typedLines.length > 1) return undefined;
  const found = partHolding(lines, text, changeBetween(text, typed));
  return found && { line: found.part, change: found.change };
}

/** The first of the parts of a text that holds the whole change, and the change as seen from that part. */
function partHolding<Part extends { text: string }>(parts: readonly Part[], whole: string, { start, end, added }: Change) {
  let cursor = 0;
  for (const part of parts) {
    const at = whole.indexOf(part.text, cursor);
    cursor = at + part.text.length;
    if (at <= start && end <= cursor) return { part, change: { start: start - at, end: end - at, added } };
  }
  return undefined;
}

/** The change as seen from the run's own text, which lacks the spaces that are only gaps. */
function changedRun(line: PageLine, inLine: Change): { run: TextRun; change: Change } | undefined {
  const found = partHolding(line.pieces, line.text, inLine);
  const run = line.runs.find(({ id }) => id === found?.part.runId);
  if (!found || !run || run.actualText !== undefined) return undefined;
  const own = asRead(run.text);
  const offsets = [0];
  for (const unit of found.part.text.split('')) {
    const at = offsets.at(-1)!;
    if (unit !== own[at] && unit !== ' ') return undefined;
    offsets.push(unit === own[at] ? at + 1 : at);
  }
  const { start, end, added } = found.change;
  const change = { start: offsets[start]!, end: offsets[end]!, added };
  const touchesGap = change.end - change.start !== end - start;
  return touchesGap || offsets.at(-1) !== run.text.length ? undefined : { run, change };
}

/** A gap beside a drawn space, as for a tab, would close. */
function hasGapInside(run: TextRun, { start, end }: Change): boolean {
  const spans = glyphSpans(run);
  const widest = WORD_GAP * run.userSize + Math.max(0, run.charSpacing * run.userScale[0]);
  let offset = 0;
  return run.glyphs.some(({ unicode }, index) => {
    const isInside = offset > start && offset < end;
    offset += unicode.length;
    return isInside && spans[index]![0] - spans[index - 1]![1] > widest;
  });
}

/** In points; 0 for what the font can't write. */
function advanceOf(pdf: PDFDocument, font: FontInfo, run: TextRun, text: string): number {
  const { codes } = encodeText(pdf, font, text);
  return measureCodes(pdf, font, codes, run.size, run.charSpacing, run.wordSpacing, run.hScale) * run.userScale[0];
}

/** Most subsets can't be shaped. They are written letter by letter, and the trial tells whether that shows. */
async function formsLigature(pdf: PDFDocument, font: FontInfo, text: string): Promise<boolean> {
  const program = embeddedProgram(pdf, font);
  if (!program || !isOpenType(program)) return false;
  const shaper = await loadShaper();
  return shaper.supports(program, text) && shaper.shape(program, text, 12, 'ltr').glyphs.length !== [...text].length;
}

function endsItsLine({ runs }: PageLine, run: TextRun): boolean {
  const start = glyphSpans(run)[0]![0];
  const liesBeyond = (other: TextRun) =>
    glyphSpans(other).some(([at], index) => at > start + 0.01 && isLetter(other.glyphs[index]!));
  return !runs.some(other => other !== run && liesBeyond(other));
}

function isHeldAtStart({ alignment, direction }: PageParagraph, { growth }: TextEdit): boolean {
  return growthAnchor(alignment, direction) === 'left' && (growth !== undefined || direction === 'ltr');
}

function roomAfter(model: PageModel, { growth, frame }: TextEdit, line: PageLine, run: TextRun): number {
  if (!growth) return frame[2] + 0.01 - lineEnds(line, layoutBasis(model).userToLayout)[1];
  return Math.min(growth.right, (growth.textRight ?? Infinity) - KEPT_CLEAR * run.userSize) - growth.to;
}
