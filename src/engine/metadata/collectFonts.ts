// Lists the fonts that the pages' resources name, without running any page.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { FontSummary } from '../../shared/operations/metadata';
import { entries, firstVisits, nameOf } from '../base/pdfObjects';
import { fontFile, SUBSET_PREFIX } from '../fonts/describeFont';

const DEEPEST_LEVEL = 12;

export function collectFonts(pdf: PDFDocument, limit = 500): { fonts: FontSummary[]; truncated: boolean } {
  const fonts: FontSummary[] = [];
  for (const font of fontsOfPages(pdf)) {
    if (fonts.length === limit) return { fonts: byName(fonts), truncated: true };
    fonts.push(fontSummary(font));
  }
  return { fonts: byName(fonts), truncated: false };
}

const byName = (fonts: FontSummary[]) => fonts.toSorted((a, b) => a.name.localeCompare(b.name));

function* fontsOfPages(pdf: PDFDocument): Generator<PDFObject> {
  const isFirstVisit = firstVisits();

  function* fontsOf(resources: PDFObject, depth: number): Generator<PDFObject> {
    if (!resources.isDictionary() || depth > DEEPEST_LEVEL || !isFirstVisit(resources)) return;
    for (const font of unvisited(resources.get('Font'))) {
      if (!font.isDictionary()) continue;
      yield font;
      if (nameOf(font.get('Subtype')) === 'Type3') yield* fontsOf(font.get('Resources'), depth + 1);
    }
    for (const form of unvisited(resources.get('XObject'))) {
      if (form.isStream() && nameOf(form.get('Subtype')) === 'Form') yield* fontsOf(form.get('Resources'), depth + 1);
    }
  }

  // Each once: ten forms that name one another would otherwise be visited ten to the twelfth times.
  function unvisited(table: PDFObject): PDFObject[] {
    return isFirstVisit(table) ? entries(table).flatMap(([, value]) => (isFirstVisit(value) ? value : [])) : [];
  }

  for (let index = 0, count = pdf.countPages(); index < count; index++) {
    yield* fontsOf(pdf.findPage(index).getInheritable('Resources'), 0);
  }
}

function fontSummary(font: PDFObject): FontSummary {
  const subtype = nameOf(font.get('Subtype')) || 'Unknown';
  const baseName = nameOf(font.get('BaseFont')) || (subtype === 'Type3' ? 'Type 3 font' : 'Unnamed font');
  const descendant = subtype === 'Type0' ? font.get('DescendantFonts', 0) : undefined;
  const descendantType = descendant && nameOf(descendant.get('Subtype'));
  return {
    name: baseName.replace(SUBSET_PREFIX, ''),
    type: descendantType ? `${subtype} (${descendantType})` : subtype,
    embedded: subtype === 'Type3' || fontFile((descendant ?? font).get('FontDescriptor')) !== undefined,
    subset: SUBSET_PREFIX.test(baseName),
    encoding: encodingText(font.get('Encoding'), subtype),
  };
}

function encodingText(encoding: PDFObject, subtype: string): string {
  if (encoding.isName()) return encoding.asName();
  if (encoding.isDictionary() && !encoding.isStream()) return 'Custom';
  return subtype === 'Type0' ? 'CMap' : 'Built-in';
}
