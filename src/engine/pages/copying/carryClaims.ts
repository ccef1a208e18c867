// Takes along what a document says of itself as a whole, as far as that goes for the new one too.
import type { PDFDocument, PDFObject } from 'mupdf';
import { catalogOf, elements, get, isPresent, n, textOf } from '../../base/pdfObjects';
import { replaceInStream } from '../../base/replaceInStream';
import type { PageCopier } from './PageCopier';

/** The archive standard's level for tagged documents. The copies have no tags. */
const CLAIM_OF_TAGS = /(pdfaid:conformance\s*(?:>|=\s*["'])\s*)[Aa]/;
const INKS_OF_PRINTERS = 4;

/** Which colours the inks mean: without that, every reader guesses. Where the sources print in different ways, none can tell for all. */
export function carryInkColours(pdf: PDFDocument, copiers: PageCopier[]): void {
  const told = copiers.filter(({ objects }) => isPresent(intentsOf(objects.source.pdf)));
  const ofPrinters = told.filter(({ objects }) => conditionsOf(objects.source.pdf).some(({ inks }) => inks === INKS_OF_PRINTERS));
  const [first, ...others] = ofPrinters.length > 0 ? ofPrinters : told;
  const conditionOf = ({ objects }: PageCopier) => JSON.stringify(conditionsOf(objects.source.pdf));
  if (!first || others.some(other => conditionOf(other) !== conditionOf(first))) return;
  catalogOf(pdf).put('OutputIntents', first.objects.value(intentsOf(first.objects.source.pdf).resolve()));
}

/** For an electronic invoice that comes along whole: programs look there for the kind of its data. */
export function carryInvoiceMetadata(pdf: PDFDocument, { objects, pages }: PageCopier): void {
  const { source } = objects;
  const metadata = catalogOf(source.pdf).get('Metadata');
  if (pages.length < source.pages.length || !isPresent(catalogOf(pdf).get('AF')) || !metadata.isStream()) return;
  const copy = catalogOf(pdf).put('Metadata', objects.value(metadata));
  replaceInStream(copy, text => text.replace(CLAIM_OF_TAGS, '$1U'));
}

const intentsOf = (pdf: PDFDocument): PDFObject => get(catalogOf(pdf), 'OutputIntents');

const conditionsOf = (pdf: PDFDocument) =>
  elements(intentsOf(pdf)).map(intent => ({
    name: textOf(get(intent, 'OutputConditionIdentifier')),
    inks: n(get(get(intent, 'DestOutputProfile'), 'N')),
  }));
