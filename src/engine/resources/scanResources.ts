// Finds the entries of a resource dictionary that lead to a font or picture which an undo has taken away.
import type { PDFObject } from 'mupdf';
import { isPresent, nameOf } from '../base/pdfObjects';

export interface Problem {
  /** The Font or XObject dictionary that holds the entry. */
  container: PDFObject;
  name: string;
  kind: 'font' | 'xobject';
}

const DEEPEST_FORM = 8;

/**
 * Looks only at objects numbered from `base`, which undo can reach. What it has taken away is null: anything else, however
 * odd, came so from a file. `seen` holds the XObjects that were opened already.
 */
export function scanResources(resources: PDFObject, base: number, seen: Set<number>, out: Problem[], depth = 0): void {
  if (!resources.isDictionary()) return;

  const fonts = resources.get('Font');
  for (const [name, font] of entriesSince(fonts, base)) if (!isPresent(font)) out.push({ container: fonts, name, kind: 'font' });

  const xobjects = resources.get('XObject');
  for (const [name, xobject] of entriesSince(xobjects, base)) {
    if (!isPresent(xobject)) {
      out.push({ container: xobjects, name, kind: 'xobject' });
    } else if (depth < DEEPEST_FORM && !seen.has(xobject.asIndirect())) {
      seen.add(xobject.asIndirect());
      if (nameOf(xobject.get('Subtype')) === 'Form') scanResources(xobject.get('Resources'), base, seen, out, depth + 1);
    }
  }
}

/** The streams of an annotation's normal, pressed and rollover appearances, with all their states. */
export function appearanceStreams(annotation: PDFObject): PDFObject[] {
  const streams: PDFObject[] = [];
  for (const kind of ['N', 'D', 'R']) {
    const appearance = annotation.get('AP', kind);
    if (appearance.isStream()) streams.push(appearance);
    else if (appearance.isDictionary()) appearance.forEach(state => streams.push(state));
  }
  return streams.filter(stream => stream.isStream());
}

function entriesSince(dictionary: PDFObject, base: number): [name: string, reference: PDFObject][] {
  const entries: [string, PDFObject][] = [];
  if (!dictionary.isDictionary()) return entries;
  dictionary.forEach((value, name) => {
    if (value.isIndirect() && value.asIndirect() >= base) entries.push([String(name), value]);
  });
  return entries;
}
