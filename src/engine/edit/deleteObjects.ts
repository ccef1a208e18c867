// Deletes objects, and with them what would keep their words or pixels in the saved file.
import type { PDFDocument } from 'mupdf';
import { get, isPresent } from '../base/pdfObjects';
import { flattenObjects, type ContentObject } from '../content/model';
import { hasType, name } from '../content/syntax/operands';
import { DESCRIPTION_KEYS } from '../content/syntax/vocabulary';
import { dropProperties, dropUnusedNames } from './dropProperties';
import { dropStatedText, dropTagDescriptions, emptySections, type Section } from './dropDescriptions';
import { spansAround, type TextSpan } from './markedContent';
import { retireUndrawn } from './retireUndrawn';
import { deletion } from './rewriteForms';
import { detailOf, type ContentEditOptions, type ContentEditResult, type EditSession } from './session/EditSession';
import { drawsNothing } from './session/mapIds';
import { checkedSession } from './validateTextTargets';

/** All that the span of an own text box holds as it is written. */
const BOX_OPERATORS = ['BT', 'Tf', 'Tr', 'Tc', 'Ts', 'Tm', 'Tj', 'TJ', 'ET'];

export function deleteObjects(
  doc: PDFDocument,
  pageIndex: number,
  ids: readonly string[],
  options: ContentEditOptions = {},
): ContentEditResult {
  const session = checkedSession(doc, pageIndex, ids, 'delete', options);
  const deleted = replaceTargets(session);
  const result = session.finish();
  retire(doc, deleted);
  for (const { id } of deleted) result.newIds.set(id, []);
  return result;
}

/** Doesn't read the page again. */
export function eraseObjects(doc: PDFDocument, pageIndex: number, ids: readonly string[], options: ContentEditOptions): void {
  const session = checkedSession(doc, pageIndex, ids, 'delete', options);
  const deleted = replaceTargets(session);
  session.write();
  retire(doc, deleted);
}

function retire(doc: PDFDocument, deleted: ContentObject[]): void {
  retireUndrawn(doc, new Map(deleted.flatMap(object => ('objNum' in object ? [[object.objNum, undefined]] : []))));
}

/** Answers all that is deleted, also inside the forms among the targets. */
function replaceTargets(session: EditSession): ContentObject[] {
  const { doc, pageIndex, model, targets } = session;
  for (const target of targets) session.replace(target, deletion(target));

  const deleted = flattenObjects(targets.map(({ object }) => object));
  const details = deleted.map(({ id }) => detailOf(model, id));
  // A span inside a deleted form goes with the form.
  const goesWhole = ({ source, runs }: TextSpan) =>
    !session.coversSource(source) && runs.every(run => session.covers(run) || drawsNothing(run.object));
  const spans = spansAround(model, details).filter(goesWhole);
  for (const span of spans) dropProperties(session, span, ['ActualText']);
  for (const span of spans.filter(isUntouchedBox)) emptyBox(session, span);
  const marked = targets.filter(({ object }) => object.markedContent.length > 0);
  const empty = [...new Set(marked.map(({ source }) => source))].flatMap(source => emptySections(session, source));
  const figures = empty.filter(isDescribedFigure);
  for (const figure of figures) dropProperties(session, figure, DESCRIPTION_KEYS);
  if (spans.length + figures.length > 0) dropUnusedNames(session, [...spans, ...figures]);
  const emptyOnPage = empty.filter(({ source }) => !source.parent);
  dropTagDescriptions(doc, doc.findPage(pageIndex), emptyOnPage);
  dropStatedText(doc, doc.findPage(pageIndex), details);

  if (deleted.some(object => 'objNum' in object)) session.dropUndrawn();
  return deleted;
}

function isDescribedFigure({ source, open, lost }: Section): boolean {
  const properties = source.parsed.operations[open]!.operands[1];
  const has = (key: string) =>
    hasType(properties, 'dict')
      ? properties.entries.has(key)
      : isPresent(get(get(get(source.resources, 'Properties'), name(properties)), key));
  return lost.some(({ object }) => object.kind !== 'text') && DESCRIPTION_KEYS.some(has);
}

/** Nothing behind such a box relies on its text state, since a Q follows. */
function isUntouchedBox({ source, open, close, isOwnBox }: TextSpan): boolean {
  if (!isOwnBox || close === undefined) return false;
  const { operations } = source.parsed;
  let next = close;
  while (operations[next]?.operator === 'EMC') next++;
  return (
    operations[next]?.operator === 'Q' &&
    operations.slice(open + 1, close).every(({ operator }) => BOX_OPERATORS.includes(operator))
  );
}

/** Keeping the place of every glyph would make the page slower to read with every retyping. */
function emptyBox(session: EditSession, { source, open, close = open }: TextSpan): void {
  for (let index = open + 1; index < close; index++) session.replaceOperation(source, index, '');
}
