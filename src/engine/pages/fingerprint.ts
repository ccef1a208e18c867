// A short text that changes when what a page draws changes. Nothing is decoded, and pictures, fonts and forms count by their
// object numbers alone: an edit writes new objects for those.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { elements, get, isPresent, resolved } from '../base/pdfObjects';
import { contentRefs } from '../content/contentStreams';
import { layerVisibility } from '../document/layerVisibility';
import { redrawsForSight } from '../forms/drawing/drawForSight';
import { hashBytes, hashString } from './hash';

/** What all fingerprints of a document start from: which layers it shows, and whether its fields were drawn anew for sight. */
export function viewSeed(pdf: PDFDocument): number | undefined {
  const [layers, redraws] = [layerVisibility(pdf), redrawsForSight(pdf)];
  return layers.length || redraws ? hashString(`layers:${layers.map(Number).join('')} ${redraws}`) : undefined;
}

function normalAppearance(annotation: PDFObject): PDFObject {
  const normal = get(get(annotation, 'AP'), 'N');
  const state = get(annotation, 'AS');
  return !normal.isStream() && normal.isDictionary() && state.isName() ? normal.get(state) : normal;
}

const printed = (object: PDFObject) => resolved(object).toString();

/** A stream that can't be read adds nothing: one damaged page must not cost its neighbours their thumbnails. */
function withStream(hash: number, stream: PDFObject): number {
  if (!stream.isStream()) return hash;
  return attempt(() => destroyAfter(stream.readRawStream(), raw => hashBytes(raw.asUint8Array(), hash))) ?? hash;
}

export function fingerprint(page: PDFObject, seed?: number): string {
  let hash = hashString(printed(page), seed);
  const resources = attempt(() => page.getInheritable('Resources'));
  for (const dictionary of resources ? [resources, get(resources, 'XObject')] : []) {
    if (isPresent(dictionary)) hash = hashString(printed(dictionary), hash);
  }
  for (const stream of contentRefs(page)) hash = withStream(hash, stream);
  for (const annotation of elements(get(page, 'Annots'))) {
    hash = withStream(hashString(printed(annotation), hash), normalAppearance(annotation));
  }
  return hash.toString(36);
}
