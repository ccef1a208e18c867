// How long it takes to turn a page into objects.
import type { PDFDocument } from 'mupdf';
import { latinBytes } from '../../src/engine/base/latinText';
import { interpretPage } from '../../src/engine/content/interpretPage';
import { parseContent } from '../../src/engine/content/syntax/parseContent';
import { invalidateFontCache } from '../../src/engine/fonts/resolveFont';
import { attempt } from '../../src/mupdf/attempt';
import { startMuPDFInNode } from '../../src/mupdf/node';
import { documentOf, form, formChain } from '../support/fixtures/contentFixture';
import { medianOf, timed, type Figures } from './measure';

const OBJECTS = 33_000;
const repeated = (count: number, piece: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => piece(index)).join('\n');

/** Fifty kerned lines of ninety characters. */
const LINE = `[${'(The quick br) 12 (own fo) -8 (x jumps on. ) '.repeat(3)}] TJ T*`;
const TEXT = `BT /F1 10 Tf 14 TL 50 770 Td ${repeated(50, () => LINE)} ET`;

const placed = (index: number) => `.97 .24 -.24 .97 ${(index % 200) * 2.9} ${Math.floor(index / 200) * 4.7} cm`;
const SHAPE = '0 0 m 1.25 2.5 l 2 3.1 4.2 3.3 5.5 0 c h B';
const DRAWING = repeated(OBJECTS, index => `q ${placed(index)} /G gs ${(index % 10) / 10} .5 .2 rg ${SHAPE} Q`);
const STAMPS = repeated(OBJECTS / 2, index => `q ${placed(index)} /X Do Q`);
const sketch = { resources: '/ExtGState<</G<</ca .5>>>>/XObject<</X 10 0 R>>', objects: [form(SHAPE)] };

/** With the fonts resolved anew, as after every edit. */
function readingMs(doc: PDFDocument): Promise<number> {
  invalidateFontCache(doc);
  return timed(() => interpretPage(doc, 0));
}

export default async function measure(): Promise<Figures> {
  await startMuPDFInNode();
  const [text, drawing, stamps] = [documentOf(TEXT), documentOf(DRAWING, sketch), documentOf(STAMPS, sketch)];
  const drawingBytes = latinBytes(DRAWING);
  const bomb = documentOf('/X0 Do', formChain(12, 10));
  return {
    firstTextPageMs: await readingMs(text),
    textPageMs: await medianOf(21, () => readingMs(text)),
    paths33000Ms: await medianOf(3, () => readingMs(drawing)),
    paths33000ParseMs: await medianOf(3, () => timed(() => parseContent(drawingBytes))),
    formsAndPaths33000Ms: await medianOf(3, () => readingMs(stamps)),
    endlessFormsRefusedMs: await timed(() => attempt(() => interpretPage(bomb, 0))),
  };
}
