// Estimates what a page weighs in a file of its own, from the objects that a copy takes along and their stated lengths.
import type { PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { lib, textAt } from '../../../mupdf/library';
import { annotationsOf, catalogOf, get, n, subtypeOf } from '../../base/pdfObjects';
import { lineageOf } from '../../forms/fieldTree';
import type { SourceDocument } from '../copying/SourceDocument';

const OBJECT_BYTES = 120;
const MOST_OBJECTS = 100_000;
/** They lead up to the tree of pages, or over to other pages; but a picture or a pattern may have such a name, too. */
const NOT_FOLLOWED = ['Parent', 'P', 'Popup', 'IRT', 'Dest', 'A', 'Kids'];

/** Bytes by object number. */
export type Footprint = Map<number, number>;

interface Weighed {
  bytes: number;
  references: number[];
}

export interface FootprintReader {
  ofPage(page: PDFObject): Footprint;
  ofFile(spec: PDFObject): Footprint;
}

/** What pages share is looked at once. */
export function footprintReader({ pdf, resources, leftOut }: SourceDocument): FootprintReader {
  const formResources = referencesIn(get(get(catalogOf(pdf), 'AcroForm'), 'DR'));
  const weighed = new Map<number, Weighed>();

  function weigh(number: number): Weighed {
    return destroyAfter(pdf.newIndirect(number), object => ({
      bytes: OBJECT_BYTES + (object.isStream() ? n(object.get('Length')) : 0),
      references: referencesIn(resources.standIns.get(number) ?? object.resolve()),
    }));
  }

  /** What comes along with a page's fields: those above them, and the fonts of the form. */
  function formPartsOf(page: PDFObject): number[] {
    const widgets = annotationsOf(page).filter(annotation => subtypeOf(annotation) === 'Widget');
    const fields = widgets.flatMap(widget => lineageOf(widget).slice(1)).filter(field => field.isIndirect());
    return widgets.length > 0 ? [...formResources, ...fields.map(field => field.asIndirect())] : [];
  }

  function follow(waiting: number[]): Footprint {
    const footprint: Footprint = new Map();
    for (let number = waiting.pop(); number !== undefined && footprint.size < MOST_OBJECTS; number = waiting.pop()) {
      if (footprint.has(number) || leftOut.has(number)) continue;
      const object = weighed.get(number) ?? weigh(number);
      weighed.set(number, object);
      footprint.set(number, object.bytes);
      for (const reference of object.references) waiting.push(reference);
    }
    return footprint;
  }

  return {
    ofPage: page =>
      follow([...[page.get('Contents'), resources.of(page), page.get('Annots')].flatMap(referencesIn), ...formPartsOf(page)]),
    ofFile: spec => follow(referencesIn(spec)),
  };
}

/** The object numbers that a value holds in place. Works on pointers, since the tables of fonts are long. */
function referencesIn(object: PDFObject): number[] {
  const references: number[] = [];
  const waiting: number[] = [object.pointer];
  for (let value = waiting.pop(); value !== undefined; value = waiting.pop()) {
    if (lib._wasm_pdf_is_indirect(value)) {
      references.push(lib._wasm_pdf_to_num(value));
      continue;
    }
    for (let index = lib._wasm_pdf_array_len(value) - 1; index >= 0; index--) waiting.push(lib._wasm_pdf_array_get(value, index));
    for (let index = lib._wasm_pdf_dict_len(value) - 1; index >= 0; index--) {
      const key = textAt(lib._wasm_pdf_to_name(lib._wasm_pdf_dict_get_key(value, index)));
      const entry = lib._wasm_pdf_dict_get_val(value, index);
      if (!NOT_FOLLOWED.includes(key) || lib._wasm_pdf_is_stream(entry)) waiting.push(entry);
    }
  }
  return references;
}
