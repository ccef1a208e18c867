// Looks under the marks once more after they were applied. Where it can't see, it says so.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { joinBytes } from '../../shared/joinBytes';
import type { TextChar, TextLine } from '../../shared/operations/core';
import type { RedactionResidual } from '../../shared/operations/redact';
import { distance, IDENTITY, transformRect } from '../base/geometry';
import { latinBytes } from '../base/latinText';
import { annotationsOf, get, subtypeOf, textOf } from '../base/pdfObjects';
import type { PageModel } from '../content/model';
import { getPageDetails, lookUp, type ContentSource, type ObjectDetail } from '../content/pageDetails';
import { hasType, name, type Operand } from '../content/syntax/operands';
import { parseContent, type ContentOperation } from '../content/syntax/parseContent';
import { quadCenter } from '../base/quads';
import { overlaidLines } from '../sight/overlaidLines';
import { coreOf, holds, intersects, mappedCorners, patchesOf, touches, type Patch, type RedactionArea } from './areas';
import {
  glyphsUnderMarks,
  NO_WIDTH,
  toleranceOf,
  touchesLetter,
  widthOf,
  type GlyphChoice,
  type InkAt,
} from './page/glyphsUnderMarks';
import { holdsContent, paintsOf } from './page/paints';
import { readExactly } from './page/readExactly';
import { SHOWS } from './page/removeGlyphs';
import { annotationRect } from './removeAnnotations';
import { isBlank, linesAround } from './textLines';

const IN_PATTERN = '[text or a picture in a pattern]';
const UNREADABLE = '[content that could not be read]';
/** The parser's warnings behind which text may be lost. */
const LOSES_CONTENT = /^(Damaged stream|Truncated|Nesting limit|Inline image boundary)/;
/** The interpreter's. */
const LOSES_TEXT = /text without a font|^Form depth limit|operator \d+ \((Do|Tf|Tj|TJ|'|")\)/;
const NUMBERS_THAT_PLACE = new Map(Object.entries({ cm: 6, Tm: 6, Td: 2, TD: 2 }));

/**
 * At most two: what the PDF library still extracts, then what the content still draws or may draw. `inkAt` may know the page as it was:
 * what stays there stays in its place.
 */
export function residualText(
  pdf: PDFDocument,
  pageIndex: number,
  areas: RedactionArea[],
  keptAnnotations: boolean,
  inkAt: InkAt,
): RedactionResidual[] {
  const patches = patchesOf(areas);
  const model = readExactly(pdf, pageIndex, patches);
  const choose = glyphsUnderMarks(pdf, model, patches, {}, inkAt);
  const extracted = extractedText(linesAround(pdf, pageIndex, patches), patches, inkAt);
  const onTop = keptAnnotations
    ? extractedText(destroyAfter(pdf.loadPage(pageIndex), overlaidLines), patches) + notesUnder(pdf, model, patches)
    : '';
  const found: RedactionResidual[] = [
    { pageIndex, text: extracted + onTop, source: 'extraction' },
    { pageIndex, text: drawnText(model, choose) || unseenText(model, patches), source: 'content' },
  ];
  return found.filter(({ text }) => text !== '');
}

/** A drawn area decides by a letter's ink, where that is known: the middle of a full stop's box lies far above it. */
function extractedText(lines: TextLine[], patches: Patch[], inkAt: InkAt = () => []): string {
  function liesUnder(patch: Patch, chars: TextChar[], at: number): boolean {
    if (patch.isFromText) return holds(patch, quadCenter(letterOf(chars, at).quad));
    const { c, origin, quad } = chars[at]!;
    const inks = inkAt(origin, toleranceOf(widthOf(quad)), c);
    const isTouched = !inks.length || inks.some(({ ink }) => touches(patch, ink));
    return isTouched && (inks.some(({ isIgnored }) => !isIgnored) || holds(patch, quadCenter(quad)));
  }
  return lines
    .flatMap(({ chars, bbox }) => {
      const near = patches.filter(patch => intersects(patch.box, bbox));
      return chars.filter((char, at) => !isBlank(char.c) && near.some(patch => liesUnder(patch, chars, at)));
    })
    .map(char => char.c)
    .join('');
}

/**
 * For a sign without width, or a letter below another one as in Khmer, the letter before it, if it touches that. Also for the last
 * letter of a joined "ti", whose first one has all the width.
 */
function letterOf(chars: TextChar[], at: number): TextChar {
  const sign = chars[at]!;
  if (!standsStill(sign)) return sign;
  const before = chars.slice(0, at).findLastIndex(char => !standsStill(char));
  const letter = chars[before];
  if (!letter || isBlank(letter.c)) return sign;
  const [, , , , left, leftY, right, rightY] = letter.quad;
  const isJoined = distance([right, rightY], [sign.quad[4], sign.quad[5]]) < NO_WIDTH;
  // Some fonts state no width for any letter.
  if (!isJoined && !/^\p{M}/u.test(chars[before + 1]!.c)) return sign;
  return touchesLetter(sign.origin, [left, leftY], [right, rightY], sign.size) ? letter : sign;
}

const standsStill = ({ quad }: TextChar) => widthOf(quad) < NO_WIDTH;

/** What a comment says in its pop-up note. A text box shows its words on the page, where they were read. */
function notesUnder(pdf: PDFDocument, { pageIndex, userToPage }: PageModel, patches: Patch[]): string {
  const notes = annotationsOf(pdf.findPage(pageIndex)).filter(annotation => {
    const rect =
      !['FreeText', 'Widget', 'Popup', 'Redact'].includes(subtypeOf(annotation)) && annotationRect(annotation, userToPage);
    return rect && patches.some(patch => touches(coreOf(patch), mappedCorners(rect, IDENTITY)));
  });
  return notes.map(note => textOf(get(note, 'Contents')).trim()).join('');
}

function drawnText(model: PageModel, choose: GlyphChoice): string {
  let text = '';
  for (const detail of getPageDetails(model).objects.values()) {
    const { object: run } = detail;
    if (run.kind !== 'text') continue;
    const stays = choose(detail, run);
    text += run.glyphs.map((glyph, at) => (stays[at] ? (glyph.unicode || '\ufffd').trim() : '')).join('');
  }
  return text;
}

function unseenText(model: PageModel, patches: Patch[]): string {
  const { sources, objects } = getPageDetails(model);
  const underMarks = [...objects.values()].filter(({ object }) => {
    const box = transformRect(object.clipBBox ?? object.bbox, model.userToPage);
    return patches.some(patch => intersects(patch.box, box));
  });
  const liesUnderMarks = ({ parent, isInMask }: ContentSource) =>
    !parent || isInMask || underMarks.some(({ source, object }) => source === parent.source && object.ops.last === parent.op);
  if (model.warnings.some(warning => LOSES_TEXT.test(warning))) return UNREADABLE;
  if (sources.some(source => isDamaged(source) && liesUnderMarks(source))) return UNREADABLE;
  return paintsWithContent(underMarks) ? IN_PATTERN : '';
}

function isDamaged(source: ContentSource): boolean {
  const { warnings, operations, bytes, tailStart } = source.parsed;
  return (
    warnings.some(warning => LOSES_CONTENT.test(warning)) ||
    parseContent(joinBytes([bytes.subarray(tailStart), latinBytes('\nn')])).operations.some(hasUnshownString) ||
    operations.some(operation => hasUnshownString(operation) || placesInDoubt(operation) || drawsUnknown(operation, source))
  );
}

function hasUnshownString({ operator, operands }: ContentOperation): boolean {
  const last = operands.at(-1);
  const showsLast = SHOWS.has(operator) && (operator === 'TJ' || !Array.isArray(last));
  return (showsLast ? operands.slice(0, -1) : operands).some(holdsString);
}

function holdsString(operand: Operand): boolean {
  return Array.isArray(operand) ? operand.some(holdsString) : hasType(operand, 'string');
}

/** Each reader puts what follows somewhere else. */
function placesInDoubt({ operator, operands }: ContentOperation): boolean {
  const count = NUMBERS_THAT_PLACE.get(operator);
  return count !== undefined && (operands.length !== count || operands.some(operand => typeof operand !== 'number'));
}

function drawsUnknown({ operator, operands }: ContentOperation, source: ContentSource): boolean {
  if (operator !== 'Do') return false;
  const xobject = lookUp(source, 'XObject', name(operands[0]));
  return xobject.isStream() && !['Image', 'Form'].includes(subtypeOf(xobject));
}

function paintsWithContent(details: ObjectDetail[]): boolean {
  const visited = new Set<number>();
  return details.some(detail => {
    const { source } = detail;
    const patterns = paintsOf(detail).filter(paint => paint.category === 'Pattern');
    return patterns.some(paint => holdsContent(lookUp(source, 'Pattern', paint.name), source.resources, visited));
  });
}
