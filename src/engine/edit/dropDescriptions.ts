// A tagged page says in words what its sections show. When the last object of a section is deleted, those words go too.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteEntries } from '../base/dictionaries';
import { firstVisits, get, isPresent, n, textOf } from '../base/pdfObjects';
import { namesPageContent } from '../content/changing/oldContent';
import { getPageDetails, type ContentSource, type ObjectDetail } from '../content/pageDetails';
import { hasType, name } from '../content/syntax/operands';
import { DESCRIPTION_KEYS } from '../content/syntax/vocabulary';
import type { EditSession } from './session/EditSession';
import { drawsNothing } from './session/mapIds';
import { contentId, contentsOf, tagsOfPage } from './tags';

/** Marked content with properties. */
export interface Section {
  source: ContentSource;
  /** The index of its BDC. */
  open: number;
  /** Its marked-content id, by which the structure tree names it. */
  id: number | undefined;
  /** What the session deletes of it. */
  lost: ObjectDetail[];
}

/** The sections in which nothing is drawn once the session's targets are gone, be it since now or from before. */
export function emptySections(session: EditSession, source: ContentSource): Section[] {
  const details = [...getPageDetails(session.model).objects.values()];
  const drawn = details.filter(detail => detail.source === source && !drawsNothing(detail.object));
  const paintedAt = new Map(drawn.map(detail => [detail.object.ops.last, detail]));
  const empty = new Set<Section>();
  const around: Section[] = [];
  source.parsed.operations.forEach(({ operator }, index) => {
    if (operator === 'BMC' || operator === 'BDC') around.push({ source, open: index, id: idAt(source, index), lost: [] });
    if (operator === 'BDC') empty.add(around.at(-1)!);
    if (operator === 'EMC') around.pop();
    const painted = paintedAt.get(index);
    if (!painted) return;
    for (const section of around) {
      if (session.covers(painted)) section.lost.push(painted);
      else empty.delete(section);
    }
  });
  return [...empty];
}

function idAt({ parsed, resources }: ContentSource, index: number): number | undefined {
  const properties = parsed.operations[index]!.operands[1];
  const id = hasType(properties, 'dict')
    ? properties.entries.get('MCID')
    : n(get(get(get(resources, 'Properties'), name(properties)), 'MCID'), -1);
  return typeof id === 'number' && id >= 0 ? id : undefined;
}

/** `empty` are sections of the page's own content. A tag that still has other content keeps its words. */
export function dropTagDescriptions(pdf: PDFDocument, page: PDFObject, empty: readonly Section[]): void {
  const emptied = empty.flatMap(({ id, lost }) => (lost.length > 0 ? (id ?? []) : []));
  if (emptied.length === 0) return;
  const emptyIds = new Set(empty.map(({ id }) => id));
  const tags = tagsOfPage(pdf, page);
  const isFirstVisit = firstVisits();
  const isEmpty = (content: PDFObject) => contentId(content) >= 0 && emptyIds.has(contentId(content));
  for (const id of emptied) {
    for (let tag = tags[id]; tag?.isDictionary() && isFirstVisit(tag); tag = get(tag, 'P')) {
      if (!holdsOnly(tag, page, isEmpty)) break;
      deleteEntries(tag, key => DESCRIPTION_KEYS.includes(key));
    }
  }
}

/**
 * A tag may also state what its text reads as, of a whole paragraph or table at once. Where some of that text changes or goes, other
 * readers would still hear and copy the old words. Some programs repeat them as the tag's title, too, or as what they are short for.
 */
export function dropStatedText(pdf: PDFDocument, page: PDFObject, changed: readonly ObjectDetail[]): void {
  const own = changed.filter(({ source, object }) => !source.parent && object.kind === 'text');
  const ids = own.length ? sectionsAround(own[0]!.source, new Set(own.map(({ object }) => object.ops.first))) : new Set();
  const tags = ids.size ? tagsOfPage(pdf, page) : [];
  const old = lettersOf(own.map(({ object }) => (object.kind === 'text' ? object.text : '')).join(''));
  const repeats = (words: string) =>
    words === old || (Math.min(words.length, old.length) >= TELLING && (words.includes(old) || old.includes(words)));
  const isFirstVisit = firstVisits();
  // By what each tag says that it holds: some programs list the page's tags in another order.
  for (const changedTag of tags.filter(tag => contentsOf(tag).some(content => ids.has(contentId(content))))) {
    for (let tag = changedTag; tag.isDictionary() && isFirstVisit(tag); tag = get(tag, 'P'))
      deleteEntries(tag, (key, value) => key === 'ActualText' || (REPEATING.includes(key) && repeats(lettersOf(textOf(value)))));
  }
}

const REPEATING = ['T', 'E', 'Alt'];
/** Fewer letters stand within any words. */
const TELLING = 3;

const lettersOf = (text: string) => text.normalize('NFKC').replace(/[^\p{L}\p{N}]+/gu, '');

/** The marked-content ids of all sections in which one of the operations stands. */
function sectionsAround(source: ContentSource, operations: ReadonlySet<number>): Set<number> {
  const ids = new Set<number>();
  const around: (number | undefined)[] = [];
  source.parsed.operations.forEach(({ operator }, index) => {
    if (operator === 'BMC' || operator === 'BDC') around.push(operator === 'BDC' ? idAt(source, index) : undefined);
    if (operator === 'EMC') around.pop();
    if (operations.has(index)) for (const id of around) if (id !== undefined) ids.add(id);
  });
  return ids;
}

/** Whether all content below the tag lies in the page's own content, and passes the test. */
function holdsOnly(tag: PDFObject, page: PDFObject, passes: (content: PDFObject) => boolean): boolean {
  const isFirstVisit = firstVisits();
  const waiting = [tag];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    const itsPage = get(node, 'Pg').asIndirect();
    const kids = get(node, 'K');
    if ((itsPage && itsPage !== page.asIndirect()) || (isPresent(get(node, 'Stm')) && !namesPageContent(node))) return false;
    if (!isPresent(get(node, 'S')) && !passes(node)) return false;
    if (isPresent(kids) && isFirstVisit(node)) for (const kid of contentsOf(node)) waiting.push(kid);
  }
  return true;
}
