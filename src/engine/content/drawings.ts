// Everything in a document that has content of its own: pages, forms, patterns, soft masks, appearances, Type3 glyphs.
import type { PDFDocument, PDFObject } from 'mupdf';
import { readErrorCount } from '../../mupdf/diagnostics';
import { annotationsOf, entries, firstVisits, get, latin, subtypeOf } from '../base/pdfObjects';
import { appearanceStreams } from '../resources/scanResources';
import { contentRefs } from './contentStreams';

export interface Drawing {
  /** The page, stream or Type3 font that has, or could have, the /Resources. */
  holder: PDFObject;
  streams: PDFObject[];
  /** Its own, else those of what draws it. */
  resources: PDFObject;
}

/** The kinds of resource through which content can lead to more content, or to a picture. */
export const DRAWING_CATEGORIES = ['XObject', 'Pattern', 'ExtGState', 'Font'] as const;
/** With those that lead no further, and may still show or tell something. */
export const CATEGORIES = [...DRAWING_CATEGORIES, 'Shading', 'Properties'] as const;
export type Category = (typeof CATEGORIES)[number];
export type UsedNames = Record<Category, Set<string>>;

const GAP = String.raw`(?:[\0\t\n\f\r ]|%[^\r\n]*[\r\n])+`;
const USE = new RegExp(String.raw`/([^\0\t\n\f\r ()<>[\]{}/%]*)${GAP}(?:(Do|scn|SCN|gs|sh|BDC|DP)|[-+.\d]+${GAP}Tf)`, 'g');
export const CATEGORY_OF_OPERATOR: Record<string, Category | undefined> = {
  Do: 'XObject',
  scn: 'Pattern',
  SCN: 'Pattern',
  gs: 'ExtGState',
  Tf: 'Font',
  sh: 'Shading',
  BDC: 'Properties',
  DP: 'Properties',
};

export function drawingOfPage(page: PDFObject): Drawing {
  return { holder: page, streams: contentRefs(page), resources: page.getInheritable('Resources') };
}

/** The form that a graphics state sets as the soft mask; the null object for none. */
export function maskOf(state: PDFObject): PDFObject {
  return get(get(state, 'SMask'), 'G');
}

/** What a resource draws, if it has content. `around` are the resources in which it was found. */
export function drawingOf(resource: PDFObject, around: PDFObject): Drawing | undefined {
  const group = maskOf(resource);
  const holder = group.isStream() ? group : resource;
  const subtype = subtypeOf(holder);
  if (subtype !== 'Type3' && (subtype === 'Image' || !holder.isStream())) return undefined;
  const streams = subtype === 'Type3' ? entries(get(holder, 'CharProcs')).map(([, glyph]) => glyph) : [holder];
  const own = get(holder, 'Resources');
  return { holder, streams, resources: own.isDictionary() ? own : around };
}

/** The page, then the appearances of its annotations. */
export function drawingsOnPage(page: PDFObject): Drawing[] {
  const content = drawingOfPage(page);
  const appearances = annotationsOf(page).flatMap(appearanceStreams);
  return [content, ...appearances.flatMap(stream => drawingOf(stream, content.resources) ?? [])];
}

/** Every drawing that the pages' resources and annotations list, drawn or not, each once. */
export function* allDrawings(pdf: PDFDocument): Generator<Drawing> {
  const isNewHolder = firstVisits();
  const listed = new Set<number>();
  for (let index = 0, count = pdf.countPages(); index < count; index++) {
    const waiting = drawingsOnPage(pdf.findPage(index));
    for (const drawing of waiting) {
      if (!isNewHolder(drawing.holder)) continue;
      yield drawing;
      for (const category of DRAWING_CATEGORIES) {
        const list = get(drawing.resources, category);
        // By its address, since pages may inherit one list that is no object of its own.
        if (listed.has(list.pointer)) continue;
        listed.add(list.pointer);
        for (const [, resource] of entries(list)) {
          const inner = drawingOf(resource, drawing.resources);
          if (inner) waiting.push(inner);
        }
      }
    }
  }
}

export function noNames(): UsedNames {
  return Object.fromEntries(CATEGORIES.map(category => [category, new Set()])) as UsedNames;
}

/**
 * The resources that the drawing's own content names, with one character per byte.
 * It searches instead of parsing: that is fast enough for whole documents, sees behind damage, and errs towards too many.
 */
export function usedNames({ streams, resources }: Drawing): UsedNames {
  const used = noNames();
  const errorsBefore = readErrorCount();
  for (const [, name = '', operator = 'Tf'] of streams.map(latin).join('\n').matchAll(USE)) {
    const unescaped = name.replace(/#([\da-f]{2})/gi, (_, digits: string) => String.fromCharCode(parseInt(digits, 16)));
    used[CATEGORY_OF_OPERATOR[operator]!].add(unescaped);
  }
  // Other readers may unpack more of a stream that breaks off, and would show none of its text without the fonts.
  if (readErrorCount() > errorsBefore) for (const [name] of entries(get(resources, 'Font'))) used.Font.add(name);
  return used;
}
