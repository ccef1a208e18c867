// Finds the stamps that pages carry, and takes them off again.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import type { StampInfo, StampKind, StoredStampSpec } from '../../../shared/operations/pageStamps';
import { ownResourceList } from '../../base/dictionaries';
import { entries, get, nameOf, pageRefs, textOf } from '../../base/pdfObjects';
import { STAMP_FONT_KEY, STAMP_JSON_KEY, STAMP_KEY, STAMP_PREFIX, STAMP_SPEC_KEY } from '../../content/changing/ownMarks';
import { ContentsEditor, stampIdOf, type StampedContents } from '../../content/changing/stampedContents';
import { isSubset } from '../../resources/isSubset';

export const KIND_NAME: Record<StampKind, string> = {
  'header-footer': 'HeaderFooter',
  watermark: 'Watermark',
  background: 'Background',
};
const NAME_KIND = new Map(Object.entries(KIND_NAME).map(([kind, name]) => [name, kind as StampKind]));

interface PlacedStamp {
  id: string;
  kind: StampKind | undefined;
  /** In the page's resources. */
  name: string;
  form: PDFObject;
}

export interface StampFilter {
  ids?: string[];
  kind?: StampKind;
}

export function stampsOn(page: PDFObject): PlacedStamp[] {
  return entries(page.get('Resources', 'XObject')).flatMap(([name, form]) => {
    const marker = name.startsWith(STAMP_PREFIX) && get(form, STAMP_KEY);
    if (!marker || !marker.isDictionary()) return [];
    return { id: textOf(marker.get('Id')), kind: NAME_KIND.get(nameOf(marker.get('Kind'))), name, form };
  });
}

/** `pageIds` are those of all pages, in their order. */
export function listStamps(pdf: PDFDocument, pageIds: number[]): StampInfo[] {
  const found = new Map<string, StampInfo>();
  pageRefs(pdf).forEach((page, index) => {
    for (const stamp of stampsOn(page)) {
      if (!found.has(stamp.id)) found.set(stamp.id, describe(stamp));
      found.get(stamp.id)!.pageIds.push(pageIds[index]!);
    }
  });
  return [...found.values()];
}

function describe({ id, kind: markedKind, form }: PlacedStamp): StampInfo {
  const json = textOf(form.get(STAMP_KEY, STAMP_SPEC_KEY, STAMP_JSON_KEY));
  const parsed = attempt(() => JSON.parse(json) as StoredStampSpec | null);
  const stored = parsed && Object.hasOwn(KIND_NAME, parsed.kind) ? parsed : undefined;
  const kind = markedKind ?? stored?.kind ?? 'watermark';
  return { id, kind, spec: stored ?? { kind }, pageIds: [] };
}

/** Answers how many pages have lost a stamp. */
export function removeStamps(pdf: PDFDocument, indices: number[], { ids, kind }: StampFilter): number {
  const editor = new ContentsEditor(pdf);
  let changed = 0;
  for (const page of indices.map(index => pdf.findPage(index))) {
    const going = stampsOn(page).filter(stamp => (ids?.includes(stamp.id) ?? true) && (!kind || stamp.kind === kind));
    if (going.length === 0) continue;
    editor.write(page, takeOff(pdf, page, editor.read(page), going));
    changed++;
  }
  return changed;
}

/** Takes the forms out of the page's resources, and answers the streams that stay. */
function takeOff(
  pdf: PDFDocument,
  page: PDFObject,
  { behind, own, front }: StampedContents,
  going: PlacedStamp[],
): StampedContents {
  const withStream = new Set([...behind, ...front].map(stampIdOf));
  const forms = ownResourceList(pdf, page, 'XObject');
  for (const { id, name } of going) {
    if (withStream.has(id)) forms.delete(name);
    // Another program has joined the page's streams, so the content goes on naming the form.
    else forms.put(name, pdf.addStream('', { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 1, 1] }));
  }
  const stays = (stream: PDFObject) => !going.some(({ id }) => id === stampIdOf(stream));
  return { behind: behind.filter(stays), own, front: front.filter(stays) };
}

/**
 * The stamps that give way, on the pages that its successor gets, to that of a stamp. Beside the stamp itself these are the ones
 * of its kind that share no page with it: combined files bring their own page numbers, and the new ones would lie upon them.
 */
export function replacedWith(pdf: PDFDocument, replaceId: string): string[] {
  const pages = pageRefs(pdf).map(stampsOn);
  const kind = pages.flat().find(({ id }) => id === replaceId)?.kind;
  const beside = new Set(pages.filter(stamps => stamps.some(({ id }) => id === replaceId)).flatMap(idsOf));
  const counterparts = pages.flat().filter(stamp => stamp.kind === kind && !beside.has(stamp.id));
  return [...new Set([replaceId, ...idsOf(counterparts)])];
}

const idsOf = (stamps: PlacedStamp[]) => stamps.map(({ id }) => id);

/** By tag, the fonts of the document's stamps that a new one can share. */
export function liveStampFonts(pdf: PDFDocument): Map<string, PDFObject> {
  const fonts = new Map<string, PDFObject>();
  for (const { form } of pageRefs(pdf).flatMap(stampsOn)) {
    for (const [, font] of entries(form.get('Resources', 'Font'))) {
      const tag = textOf(get(font, STAMP_FONT_KEY));
      if (tag && font.isIndirect() && !fonts.has(tag) && !isSubset(font)) fonts.set(tag, font);
    }
  }
  return fonts;
}
