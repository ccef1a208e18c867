// What one page, form, pattern or appearance draws in hidden layers. Only what paints goes: later content needs the
// colours, matrices, clips and text positions that are set there.
import type { PDFDocument, PDFObject } from 'mupdf';
import { entries, get, latin, subtypeOf } from '../../base/pdfObjects';
import { CATEGORY_OF_OPERATOR, maskOf, usedNames, type Drawing } from '../../content/drawings';
import { isHiddenOC, type Groups } from '../../content/hiddenGroups';
import { interpretDrawing } from '../../content/interpretPage';
import { pathOps, type ContentSource } from '../../content/pageDetails';
import { name } from '../../content/syntax/operands';
import { serializeContent, type ContentOperation } from '../../content/syntax/parseContent';
import { OBJECT_OPERATORS } from '../../content/syntax/vocabulary';
import { ContentRewrite, replaceOperation } from '../page/ContentRewrite';
import type { Leftovers } from '../page/Leftovers';
import { removeDescriptions } from '../page/removeDescriptions';
import { removeGlyphs, type Showing } from '../page/removeGlyphs';

interface HiddenOperations {
  /** Their indexes, with those of the operations that open and close hidden sections. */
  indexes: Set<number>;
  /** The groups and membership dictionaries that hide them. */
  references: PDFObject[];
}

const MARKING = new Set(['BMC', 'BDC', 'EMC', 'MP', 'DP']);
const PLACING = new Set(['Do', 'BI', 'sh', 'Tj', 'TJ', "'", '"']);

const paints = ({ operator }: ContentOperation) => OBJECT_OPERATORS.has(operator) && operator !== 'n';

/** The glyphs of a font are not stripped, nor is content with a picture that has no end: nobody knows where its sections close. */
export function hiddenContentOf(
  pdf: PDFDocument,
  drawing: Drawing,
  hidden: Groups,
): { references: PDFObject[]; isReadable: boolean } {
  const listed = () => entries(get(drawing.resources, 'Properties')).map(([, reference]) => reference);
  if (subtypeOf(drawing.holder) === 'Type3') {
    const drawn = [...usedNames(drawing).XObject].map(key => get(get(get(drawing.resources, 'XObject'), key), 'OC'));
    const hasSections = drawing.streams.some(glyph => latin(glyph).includes('/OC'));
    return { references: [...drawn, ...(hasSections ? listed() : [])], isReadable: false };
  }
  const [source] = interpretDrawing(pdf, drawing).sources;
  if (!source) return { references: [], isReadable: true };
  const isReadable = source.parsed.operations.at(-1)?.inlineImage?.boundary !== 'truncated';
  const { references } = hiddenOperations(source, drawing, hidden);
  return { references: [...references, ...(isReadable ? [] : listed())], isReadable };
}

function hiddenOperations({ parsed }: ContentSource, { holder, resources }: Drawing, hidden: Groups): HiddenOperations {
  const found: HiddenOperations = { indexes: new Set(), references: [] };
  function hides(reference: PDFObject): boolean {
    const isHidden = isHiddenOC(reference, hidden);
    if (isHidden) found.references.push(reference);
    return isHidden;
  }
  const isAllHidden = parsed.operations.some(paints) && hides(get(holder, 'OC'));
  const open: boolean[] = [];
  parsed.operations.forEach(({ operator, operands }, index) => {
    const resource = (category: string, place: number) => get(get(resources, category), name(operands[place]));
    if (operator === 'BMC' || operator === 'BDC') open.push(name(operands[0]) === 'OC' && hides(resource('Properties', 1)));
    const isHidden = isAllHidden || open.includes(true) || (operator === 'Do' && hides(get(resource('XObject', 0), 'OC')));
    if (isHidden) found.indexes.add(index);
    if (operator === 'EMC') open.pop();
  });
  return found;
}

export function stripHiddenContent(pdf: PDFDocument, drawing: Drawing, hidden: Groups, leftovers: Leftovers): void {
  const { holder, resources } = drawing;
  const { sources, details } = interpretDrawing(pdf, drawing);
  const rewrite = new ContentRewrite(pdf, sources[0]!);
  const { operations } = rewrite;
  const { indexes } = hiddenOperations(rewrite.source, drawing, hidden);
  const showings = new Map<number, Showing>();

  for (const index of indexes) {
    const operation = operations[index]!;
    if (operation.operator === 'Do')
      leftovers.noteRemoved(get(get(resources, 'XObject'), name(operation.operands[0])), resources);
    if (PLACING.has(operation.operator)) rewrite.remove(index);
  }
  for (const detail of details) {
    const { object, hasClip } = detail;
    const index = object.ops.last;
    const isHidden = indexes.has(index);
    if (object.kind === 'text') showings.set(index, { detail, run: object, goes: object.glyphs.map(() => isHidden) });
    if (object.kind !== 'path' || !isHidden) continue;
    for (const step of hasClip ? [index] : [...pathOps(detail), index]) rewrite.remove(step);
    if (hasClip) replaceOperation(operations[index]!, 'n');
  }
  removeGlyphs(operations, showings);
  for (const id of removeDescriptions(pdf, holder, rewrite)) leftovers.noteSection(holder, id);
  const enclosed = enclosedOperations(operations, indexes);
  for (const index of indexes) {
    const operation = operations[index]!;
    const resource = namedResource(operation, resources);
    for (const part of resource ? [resource, maskOf(resource)] : []) leftovers.noteUnused(part);
    if (MARKING.has(operation.operator) || (resource && enclosed.has(index))) replaceOperation(operation, '');
  }

  // Hidden content is hidden wherever a form is drawn, so the form itself changes.
  if (holder.isStream()) holder.writeStream(serializeContent(rewrite.source.parsed));
  else rewrite.writeToPage(holder, leftovers);
}

/** The hidden operations between a q and a Q that are hidden with all between them: what they set reaches nothing that stays. */
function enclosedOperations(operations: ContentOperation[], hidden: Set<number>): Set<number> {
  const enclosed = new Set<number>();
  let open: number[][] = [];
  operations.forEach(({ operator }, index) => {
    if (!hidden.has(index)) open = [];
    else if (operator === 'q') open.push([]);
    else if (operator === 'Q') for (const inner of open.pop() ?? []) enclosed.add(inner);
    else open.at(-1)?.push(index);
  });
  return enclosed;
}

/** The font, pattern, graphics state and so on that an operation names. */
function namedResource({ operator, operands }: ContentOperation, resources: PDFObject): PDFObject | undefined {
  const category = CATEGORY_OF_OPERATOR[operator];
  const key = name(operands.at(category === 'Font' ? 0 : -1));
  return category && key ? get(get(resources, category), key) : undefined;
}
