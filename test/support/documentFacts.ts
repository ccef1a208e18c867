// What pdf.js reads of a document's pages and of what ties them together.
import { textOfPieces, textPieces, type PDFDocumentProxy } from './secondReader';

/** Of longer documents only the pages at both ends are read for their text. */
const PAGES_READ_AT_EACH_END = 15;

/** The text of a page that pdf.js fails on. */
export const UNREADABLE = '(unreadable)';

export interface PageFacts {
  /** As shown, in points. */
  size: number[];
  text?: string;
  /** The index of the page that each link within the document leads to. */
  links: number[];
  comments: string[];
  fields: { name: string; value: unknown; type?: string }[];
  /** What the page's buttons and lists offer. */
  choices: string[];
}

export interface Bookmark {
  title: string;
  page?: number;
  children: Bookmark[];
}

export interface DocumentFacts {
  pages: PageFacts[];
  labels: string[];
  bookmarks: Bookmark[];
  /** Each layer's name, and whether it is shown. */
  layers: [name: string, shown: boolean][];
}

/** What this check looks at in pdf.js's untyped answers. */
interface Annotation {
  subtype: string;
  dest?: unknown;
  contentsObj?: { str: string };
  fieldName?: string;
  fieldValue?: unknown;
  fieldType?: string;
  options?: { exportValue: string }[];
  exportValue?: string;
  buttonValue?: string;
}
interface OutlineItem {
  title: string;
  dest: unknown;
  items: OutlineItem[];
}

export async function factsOf(document: PDFDocumentProxy): Promise<DocumentFacts> {
  const indexes = [...Array(document.numPages).keys()];
  const layers = [...(await document.getOptionalContentConfig())] as [string, { name: string; visible: boolean }][];
  // One after another, so that a damaged file is read the same way each time.
  const pages: PageFacts[] = [];
  for (const index of indexes) pages.push(await pageFacts(document, index));
  return {
    pages,
    labels: (await document.getPageLabels()) ?? indexes.map(index => String(index + 1)),
    bookmarks: await bookmarksOf(document, (await document.getOutline()) ?? []),
    layers: layers.map(([, { name, visible }]) => [name, visible]),
  };
}

async function pageFacts(document: PDFDocumentProxy, index: number): Promise<PageFacts> {
  const page = await document.getPage(index + 1);
  const { width, height } = page.getViewport({ scale: 1 });
  const annotations: Annotation[] = await page.getAnnotations({ intent: 'any' });
  const ofKind = (kind: string) => annotations.filter(({ subtype }) => subtype === kind);
  const links = await Promise.all(ofKind('Link').map(link => pageOf(document, link.dest)));
  const isRead = Math.min(index, document.numPages - 1 - index) < PAGES_READ_AT_EACH_END;
  return {
    size: [width, height].map(Math.round),
    text: isRead ? await textPieces(document, index).then(textOfPieces, () => UNREADABLE) : undefined,
    links: links.filter(target => target !== undefined),
    comments: annotations
      .filter(({ subtype }) => !['Link', 'Widget', 'Popup'].includes(subtype))
      .map(({ contentsObj }) => contentsObj?.str ?? ''),
    fields: ofKind('Widget').map(({ fieldName = '', fieldValue, fieldType }) => ({
      name: fieldName,
      value: fieldValue,
      type: fieldType,
    })),
    choices: ofKind('Widget').flatMap(
      ({ options, exportValue, buttonValue }) => options?.map(option => option.exportValue) ?? exportValue ?? buttonValue ?? [],
    ),
  };
}

function bookmarksOf(document: PDFDocumentProxy, items: OutlineItem[]): Promise<Bookmark[]> {
  const read = async ({ title, dest, items }: OutlineItem) => ({
    title,
    page: await pageOf(document, dest),
    children: await bookmarksOf(document, items),
  });
  return Promise.all(items.map(read));
}

async function pageOf(document: PDFDocumentProxy, destination: unknown): Promise<number | undefined> {
  const array = typeof destination === 'string' ? await document.getDestination(destination).catch(() => null) : destination;
  if (!Array.isArray(array) || array[0] === null) return undefined;
  const index = Number.isInteger(array[0]) ? array[0] : await document.getPageIndex(array[0]).catch(() => undefined);
  return index >= 0 && index < document.numPages ? index : undefined;
}
