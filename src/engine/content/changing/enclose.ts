// Encloses a page's content so that what is written behind it is drawn by every reader, and in the page's first state.
//
// Sound content stands between saves and restores. At a fault, though, each reader gives up in a place of its own, or takes what
// follows for part of a string. So damaged content moves into a form: of a form they lose the rest, and go on with the page.
import type { PDFDocument, PDFObject } from 'mupdf';
import { joinBytes } from '../../../shared/joinBytes';
import { pageNumbersText } from '../../../shared/plural';
import { copyEntries, copyStream, deleteEntries, ownResourceList } from '../../base/dictionaries';
import { get, isPresent, rectOf } from '../../base/pdfObjects';
import type { JoinedContent } from '../contentStreams';
import type { ParsedContent } from '../syntax/parseContent';
import { operandCounts, PATH_CONSTRUCTION, PATH_PAINTING, understood } from '../syntax/vocabulary';
import { surveyContent, wrappingFor } from './contentBalance';
import { DAMAGED_PREFIX, STAMP_KEY } from './ownMarks';
import { pruneResources } from './pruneResources';

/** The page's content is to be `open`, the `streams`, `close`, and then what is added. */
export interface Enclosure {
  open: string;
  streams: PDFObject[];
  close: string;
  /** Where damaged content has moved. */
  form?: PDFObject;
}

/** At so many, MuPDF leaves out the rest of a page. */
const TOO_MANY_UNKNOWN_OPERATORS = 100;
/** The box of the form, where the page has none that could serve. */
const EVERYWHERE = [-32767, -32767, 32767, 32767];
/** Of content that breaks off we cannot tell what it draws, only that it draws none of these. */
const ADDED_BY_US = /^(Pellix|Baked)/;
const PATH_STEPS = new Set([...PATH_CONSTRUCTION, ...PATH_PAINTING]);

/** Other readers would lose the page's content, or what is added to it. */
export class TooDamagedError extends Error {
  constructor(readonly pageNumbers: number[]) {
    const [pagesAre, them] = pageNumbers.length === 1 ? ['Page # is', 'it'] : ['Pages # are', 'them'];
    const named = pagesAre.replace('#', pageNumbersText(pageNumbers));
    super(`${named} so damaged that other programs would not show what is added to ${them}.`);
  }
}

export function enclose(pdf: PDFDocument, page: PDFObject, streams: PDFObject[]): Enclosure {
  const { balance, content } = surveyContent(streams);
  if (!content || !isDamaged(content.parsed)) {
    const { open, close } = wrappingFor(balance);
    // The line break ends a comment with which the content may end.
    return { open, streams, close: `\n${close}` };
  }
  const form = formOf(pdf, page, content);
  const name = DAMAGED_PREFIX + form.asIndirect();
  ownResourceList(pdf, page, 'XObject').put(name, form);
  // In pdf.js a form's stray restores and open sections reach the page. Its own end undoes the rest.
  const { open, close } = wrappingFor({ ...balance, depth: 0, inText: false });
  // MuPDF hands a path that the form leaves unpainted on to the page, where it would be painted with the next one.
  return { open, streams: [...streams.filter(isStamp), pdf.addStream(`/${name} Do n\n`, {})], close, form };
}

function isDamaged({ operations, warnings }: ParsedContent): boolean {
  const lastPathStep = operations.findLast(({ operator }) => PATH_STEPS.has(operator));
  return (
    warnings.length > 0 ||
    // poppler stops there.
    operations.some(({ operator, operands }) => operands.length < (operandCounts.get(operator) ?? 0)) ||
    operations.filter(({ operator }) => !understood.has(operator)).length >= TOO_MANY_UNKNOWN_OPERATORS ||
    // A path that is never painted would become part of the next one.
    PATH_CONSTRUCTION.includes(lastPathStep?.operator ?? '')
  );
}

/** Our stamps stay on the page, where they can be taken off again. */
function isStamp(stream: PDFObject): boolean {
  return isPresent(get(stream, STAMP_KEY));
}

/** A single stream keeps its stored bytes. Several have to be joined. */
function formOf(pdf: PDFDocument, page: PDFObject, { parsed, parts, breaksOff }: JoinedContent): PDFObject {
  const own = parts.filter(part => !isStamp(part.ref));
  if (breaksOff && own.length > 1) throw new TooDamagedError([numberOf(pdf, page)]);
  const form =
    own.length === 1
      ? copyStream(pdf, own[0]!.ref, key => key === 'Filter' || key === 'DecodeParms')
      : pdf.addStream(joinBytes(own.map(({ start, end }) => parsed.bytes.subarray(start, end + 1))), {});
  const resources = copyEntries(pdf, page.getInheritable('Resources'));
  const entries = { Type: 'XObject', Subtype: 'Form', BBox: boxFor(page), Resources: resources };
  for (const [key, value] of Object.entries(entries)) form.put(key, value);
  // What is being added must not stay in the file through the form when it is taken off again.
  if (breaksOff) deleteEntries(ownResourceList(pdf, form, 'XObject'), name => ADDED_BY_US.test(name));
  else pruneResources(pdf, form);
  return form;
}

function numberOf(pdf: PDFDocument, page: PDFObject): number {
  const object = page.asIndirect();
  let index = 0;
  while (index < pdf.countPages() - 1 && pdf.findPage(index).asIndirect() !== object) index++;
  return index + 1;
}

function boxFor(page: PDFObject): number[] {
  const box = rectOf(page.getInheritable('MediaBox'));
  return box && box[0] < box[2] && box[1] < box[3] ? box : EVERYWHERE;
}
