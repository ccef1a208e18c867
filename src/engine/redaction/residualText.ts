// Looks under the marks once more after they were applied. Where it can't see, it says so.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { RedactionResidual } from '../../shared/operations/redact';
import { concat, transformRect } from '../base/geometry';
import { latinBytes } from '../base/latinText';
import { get, isPresent, n } from '../base/pdfObjects';
import { drawingOf, usedNames } from '../content/drawings';
import type { PageModel } from '../content/model';
import { hasType, name, type Operand } from '../content/operands';
import { getPageDetails, type ContentSource, type ObjectDetail } from '../content/pageDetails';
import { parseContent } from '../content/parseContent';
import { understood } from '../content/vocabulary';
import { holds, intersects, patchesOf, quadCenter, type Patch, type RedactionArea } from './areas';
import { centreOf, glyphCorners, glyphsUnderMarks, isNear, type GlyphChoice } from './page/glyphsUnderMarks';
import { readExactly } from './page/readExactly';
import { isBlank, linesAround } from './textLines';

const IN_PATTERN = '[text or a picture in a pattern or a mask]';
const UNREADABLE = '[content that could not be read]';
/** The parser's warnings behind which text may be lost. */
const LOSES_CONTENT = /^(Damaged stream|Truncated|Nesting limit|Inline image boundary)/;
/** The interpreter's. */
const LOSES_TEXT = /text without a font|^Form depth limit|operator \d+ \((Do|Tf|Tj|TJ|'|")\)/;
/** In pixels. A smaller picture in a pattern is a texture; a larger one may be a scan. */
const LARGE_PICTURE = 300 * 300;

/** At most two: what the PDF library still extracts, then what the content still draws or may draw. */
export function residualText(pdf: PDFDocument, pageIndex: number, areas: RedactionArea[]): RedactionResidual[] {
  const patches = patchesOf(areas);
  const model = readExactly(pdf, pageIndex, patches);
  const found: RedactionResidual[] = [
    { pageIndex, text: extractedText(pdf, pageIndex, patches), source: 'extraction' },
    { pageIndex, text: drawnText(pdf, model, patches) || unseenText(model, patches), source: 'content' },
  ];
  return found.filter(({ text }) => text !== '');
}

function extractedText(pdf: PDFDocument, index: number, patches: Patch[]): string {
  return linesAround(pdf, index, patches)
    .flatMap(({ chars, bbox }) => {
      const near = patches.filter(patch => intersects(patch.box, bbox));
      return chars.filter(({ c, quad }) => near.some(patch => holds(patch, quadCenter(quad))) && !isBlank(c));
    })
    .map(char => char.c)
    .join('');
}

function drawnText(pdf: PDFDocument, model: PageModel, patches: Patch[]): string {
  const byCentres = patches.map(patch => ({ ...patch, isFromText: true }));
  let choose: GlyphChoice | undefined;
  let text = '';
  for (const detail of getPageDetails(model).objects.values()) {
    const { object: run, after } = detail;
    if (run.kind !== 'text' || !after.font) continue;
    const near = patches.filter(patch => isNear(run, patch, model));
    const toPage = concat(run.ctm, model.userToPage);
    const centres = near.length ? run.glyphs.map(glyph => centreOf(glyphCorners(glyph, run, after.font!, toPage))) : [];
    if (!centres.some(centre => near.some(patch => holds(patch, centre)))) continue;
    // Only now, since it has the library read the page once more.
    const isUnder = (choose ??= glyphsUnderMarks(pdf, model, byCentres))(detail, run);
    text += run.glyphs.map((glyph, at) => (isUnder[at] ? (glyph.unicode || '\ufffd').trim() : '')).join('');
  }
  return text;
}

function unseenText(model: PageModel, patches: Patch[]): string {
  const { sources, objects } = getPageDetails(model);
  const underMarks = [...objects.values()].filter(({ object }) => {
    const box = transformRect(object.clipBBox ?? object.bbox, model.userToPage);
    return patches.some(patch => intersects(patch.box, box));
  });
  const liesUnderMarks = ({ parent }: ContentSource) =>
    !parent || underMarks.some(({ source, object }) => source === parent.source && object.ops.last === parent.op);
  if (model.warnings.some(warning => LOSES_TEXT.test(warning))) return UNREADABLE;
  if (sources.some(source => isDamaged(source) && liesUnderMarks(source))) return UNREADABLE;
  const visited = new Set<number>();
  return underMarks.some(detail => paintsWithText(detail, visited)) ? IN_PATTERN : '';
}

function isDamaged({ parsed }: ContentSource): boolean {
  const holdsString = (operand: Operand) => hasType(operand, 'string');
  return (
    parsed.warnings.some(warning => LOSES_CONTENT.test(warning)) ||
    parsed.operations.some(({ operator, operands }) => !understood.has(operator) && operands.flat().some(holdsString))
  );
}

function paintsWithText({ object, before, source }: ObjectDetail, visited: Set<number>): boolean {
  const paint = object.kind === 'path' ? object.paint : { fill: object.kind !== 'form', stroke: false };
  const isPicture = object.kind === 'image' && !object.isMask;
  const commands = isPicture ? [] : [paint.fill ? before.fillCommand : '', paint.stroke ? before.strokeCommand : ''];
  const patterns = commands.flatMap(patternName).map(pattern => lookUp(source, 'Pattern', pattern));
  const masks = before.maskBBox ? before.extStates.map(state => lookUp(source, 'ExtGState', state)) : [];
  return (
    patterns.some(pattern => mayShowText(pattern, source.resources, visited, true)) ||
    masks.some(mask => mayShowText(mask, source.resources, visited, false))
  );
}

function patternName(command: string): string[] {
  if (!/scn$/i.test(command)) return [];
  const pattern = name(parseContent(latinBytes(command)).operations.at(-1)?.operands.at(-1));
  return pattern ? [pattern] : [];
}

/** A form takes its colours and masks over from what draws it. */
function lookUp(source: ContentSource, category: string, key: string): PDFObject {
  const found = get(get(source.resources, category), key);
  return isPresent(found) || !source.parent ? found : lookUp(source.parent.source, category, key);
}

function mayShowText(resource: PDFObject, around: PDFObject, visited: Set<number>, countsPictures: boolean): boolean {
  const drawing = drawingOf(resource, around);
  if (!drawing) return countsPictures && n(get(resource, 'Width')) * n(get(resource, 'Height')) >= LARGE_PICTURE;
  if (visited.has(drawing.holder.asIndirect())) return false;
  visited.add(drawing.holder.asIndirect());
  const { Font, ...others } = usedNames(drawing);
  const inner = Object.entries(others).flatMap(([category, keys]) =>
    [...keys].map(key => get(get(drawing.resources, category), key)),
  );
  return Font.size > 0 || inner.some(next => mayShowText(next, drawing.resources, visited, countsPictures));
}
