// The fonts that draw letters where MuPDF doesn't look when it cuts fonts down: it would take those letters away.
import type { PDFDocument, PDFObject } from 'mupdf';
import { annotationsOf, entries, firstVisits, get, identityOf, n, pageRefs } from '../base/pdfObjects';
import { allDrawings, drawingOf, drawingOfPage, usedNames, type Drawing } from '../content/drawings';
import { appearanceStreams } from '../resources/scanResources';

const INVISIBLE_OR_HIDDEN = 0b11;

export function overlookedFonts(pdf: PDFDocument): PDFObject[] {
  const lists = resourceLists(pdf);
  const ofGraphicsStates = lists.flatMap(resources => listed(resources, 'ExtGState').map(state => get(state, 'Font').get(0)));
  const drawn = fontsDrawnBy([...lists.flatMap(patternsMasksAndGlyphs), ...appearancesNotShown(pdf)]);
  return [...ofGraphicsStates, ...drawn].filter(font => font.isDictionary());
}

function resourceLists(pdf: PDFDocument): PDFObject[] {
  const lists = [...allDrawings(pdf)].map(drawing => drawing.resources).filter(resources => resources.isDictionary());
  return [...new Map(lists.map(resources => [identityOf(resources), resources])).values()];
}

function listed(resources: PDFObject, category: string): PDFObject[] {
  return entries(get(resources, category)).map(([, resource]) => resource);
}

function patternsMasksAndGlyphs(resources: PDFObject): Drawing[] {
  const found = ['Pattern', 'ExtGState', 'Font'].flatMap(category => listed(resources, category));
  return found.flatMap(resource => drawingOf(resource, resources) ?? []);
}

/** Such as the tick of a box that is not ticked, or a field that a script brings to light. */
function appearancesNotShown(pdf: PDFDocument): Drawing[] {
  const pages = pageRefs(pdf);
  return pages.flatMap(page => {
    const streams = annotationsOf(page).flatMap(annotation =>
      showsItsOnlyLook(annotation) ? [] : appearanceStreams(annotation),
    );
    return streams.flatMap(stream => drawingOf(stream, drawingOfPage(page).resources) ?? []);
  });
}

function showsItsOnlyLook(annotation: PDFObject): boolean {
  const looks = get(annotation, 'AP');
  return entries(looks).length === 1 && get(looks, 'N').isStream() && !(n(get(annotation, 'F')) & INVISIBLE_OR_HIDDEN);
}

/** Also by the forms that they draw. */
function fontsDrawnBy(drawings: Drawing[]): PDFObject[] {
  const isNew = firstVisits();
  const fonts: PDFObject[] = [];
  const waiting = [...drawings];
  for (const drawing of waiting) {
    if (!isNew(drawing.holder)) continue;
    const used = usedNames(drawing);
    const named = (category: 'Font' | 'XObject') => [...used[category]].map(name => get(get(drawing.resources, category), name));
    fonts.push(...named('Font'));
    waiting.push(...named('XObject').flatMap(form => drawingOf(form, drawing.resources) ?? []));
  }
  return fonts;
}
