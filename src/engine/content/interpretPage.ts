// Turns a page's content into objects. It never changes the document, and refuses no content: doubts become warnings.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { normaliseRotation } from '../../shared/pageSpaces';
import { IDENTITY, UNSTATED_BOX, type Matrix } from '../base/geometry';
import { n, objectId, rectOf } from '../base/pdfObjects';
import { tellBlanksInWords } from './blanksInWords';
import { markClimbingText } from './climbingText';
import { parseFormContent, parsePageContent } from './contentStreams';
import type { Drawing } from './drawings';
import { fingerprint } from './fingerprint';
import { initial } from './graphicsState';
import { harden } from './harden';
import type { PageModel } from './model';
import { PageBudget } from './PageBudget';
import { keepPageDetails, type ContentSource, type PageDetails } from './pageDetails';
import { passPageGate } from './pageGate';
import { PageReading, type ReadingOptions } from './PageReading';
import { applyTextFallback, nameAsDrawn } from './textFallback';
import { walk } from './walk';
import { Walker } from './Walker';

export interface InterpretOptions extends ReadingOptions {
  /** False leaves codes without text as they are, and saves the PDF library's reading of the page. */
  fallback?: boolean;
  maxFormDepth?: number;
}

const MAX_FORM_DEPTH = 12;

/** Fails for a page that its gate refuses or that is too complex, and when one of the page's own streams can't be read. */
export function interpretPage(doc: PDFDocument, pageIndex: number, options: InterpretOptions = {}): PageModel {
  const { fallback = true, maxFormDepth = MAX_FORM_DEPTH } = options;
  const budget = new PageBudget(passPageGate(doc, pageIndex));
  return destroyAfter(doc.loadPage(pageIndex), page => {
    const pageObject = page.getObject();
    const model = emptyModel(page.getTransform(), pageObject, pageIndex);
    const pageKey = `page${objectId(pageObject) ?? `@${pageIndex}`}`;
    const reading = new PageReading(doc, pageKey, model, budget, Math.min(maxFormDepth, MAX_FORM_DEPTH), options);
    const end = walkContent(reading, pageObject);

    model.revision = fingerprint(reading.sources.map(source => source.parsed.bytes));
    for (const { object, source } of reading.details) {
      const { first, last } = object.ops;
      object.id = `r${model.revision}/p${pageIndex}/${source.tag}/o${first}-${last}`;
    }
    const objects = new Map(reading.details.map(detail => [detail.object.id, detail]));
    harden(reading.details);
    keepPageDetails(model, { sources: reading.sources, objects, ...end });

    if (end.stackDepth > 0) reading.warn(`Page ends with ${end.stackDepth} unbalanced q operators`);
    if (end.endState.inText) reading.warn('Page ends inside BT');
    if (fallback) {
      applyTextFallback(page, model);
      nameAsDrawn(page, model);
      markClimbingText(model);
      tellBlanksInWords(page, model);
    }
    return model;
  });
}

/** The content of a page, a form, a pattern or an appearance by itself, in its own space and without what its forms hold. */
export function interpretDrawing(doc: PDFDocument, { holder, resources }: Drawing): Pick<PageReading, 'sources' | 'details'> {
  const model = emptyModel(IDENTITY, holder, 0);
  const reading = new PageReading(doc, `drawing${objectId(holder)}`, model, new PageBudget(), 0);
  if (holder.isStream()) walkSource(reading, { ref: holder, parsed: parseFormContent(holder, reading.budget), resources });
  else walkContent(reading, holder);
  return reading;
}

/** The boxes as the page states them: not sorted, and the one not cut to the other. */
export function statedBoxes(pageObject: PDFObject): Pick<PageModel, 'mediaBox' | 'cropBox'> {
  const mediaBox = rectOf(pageObject.getInheritable('MediaBox')) ?? UNSTATED_BOX;
  return { mediaBox: [...mediaBox], cropBox: rectOf(pageObject.getInheritable('CropBox')) ?? [...mediaBox] };
}

function emptyModel(userToPage: Matrix, pageObject: PDFObject, pageIndex: number): PageModel {
  return {
    revision: '',
    pageIndex,
    userToPage,
    ...statedBoxes(pageObject),
    rotate: normaliseRotation(n(pageObject.getInheritable('Rotate'))),
    streams: [],
    objects: [],
    fonts: new Map(),
    warnings: [],
  };
}

function walkContent(reading: PageReading, pageObject: PDFObject): Pick<PageDetails, 'endState' | 'stackDepth'> {
  const { model, budget } = reading;
  const { parsed, parts } = parsePageContent(pageObject, budget);
  model.streams = parts.map(({ ref, start, end }) => ({ objNum: objectId(ref), length: end - start }));
  if (!parts[0]) return { endState: initial(), stackDepth: 0 };
  return walkSource(reading, { ref: parts[0].ref, parsed, resources: pageObject.getInheritable('Resources'), parts });
}

function walkSource(reading: PageReading, content: Pick<ContentSource, 'ref' | 'parsed' | 'resources' | 'parts'>) {
  const source: ContentSource = { ...content, index: 0, tag: 's0', formPath: [], initialCTM: [...IDENTITY] };
  const walker = new Walker(reading, source, reading.model.objects, initial());
  walk(walker);
  return { endState: walker.state, stackDepth: walker.stack.length };
}
