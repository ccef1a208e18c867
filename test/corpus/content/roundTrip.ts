// Parses a page's content and writes it back: unchanged it must be the same bytes, and written anew it must draw the same.
import type { PDFDocument, PDFObject } from 'mupdf';
import { latinBytes } from '../../../src/engine/base/latinText';
import { interpretPage } from '../../../src/engine/content/interpretPage';
import { getPageDetails, type ContentSource } from '../../../src/engine/content/pageDetails';
import { serializeName, serializeValue } from '../../../src/engine/content/syntax/operands';
import { serializeContent, type ContentOperation } from '../../../src/engine/content/syntax/parseContent';
import { destroyAfter } from '../../../src/mupdf/destroyAfter';
import { draw } from '../../../src/mupdf/drawing/draw';
import { mupdf } from '../../../src/mupdf/library';
import { joinBytes } from '../../../src/shared/joinBytes';

export type RoundTrip = 'same pixels' | 'same bytes; has syntax warnings' | 'OTHER BYTES' | 'OTHER PIXELS';

const LONGEST_SIDE = 900;

/** `copy` is a second opening of the same file. The page and its forms are rewritten in it. */
export function roundTrip(original: PDFDocument, copy: PDFDocument, pageIndex: number): RoundTrip {
  const { sources } = getPageDetails(interpretPage(original, pageIndex, { fallback: false }));
  // This comparison comes before anything is written to `copy`. One source that doesn't give its
  // own bytes back decides the outcome for the whole page.
  if (sources.some(({ parsed }) => Buffer.compare(serializeContent(parsed), parsed.bytes) !== 0)) return 'OTHER BYTES';
  // Content with warnings stops here: it isn't written anew, and its pixels aren't compared.
  if (sources.some(({ parsed }) => parsed.warnings.length > 0)) return 'same bytes; has syntax warnings';
  for (const source of sources) rewrite(source, copy, copy.findPage(pageIndex));
  return Buffer.compare(pixelsOf(original, pageIndex), pixelsOf(copy, pageIndex)) === 0 ? 'same pixels' : 'OTHER PIXELS';
}

/**
 * The operations were parsed from the original, and are spread into new objects so that the
 * replacements don't get into its parsed content.
 */
function rewrite({ parsed, parent }: ContentSource, copy: PDFDocument, page: PDFObject): void {
  const operations = parsed.operations.map(operation => ({ ...operation, replacement: writtenAnew(operation) }));
  const bytes = serializeContent({ ...parsed, operations });
  // A form is overwritten under its own object number, which is the same in both openings, so
  // whatever refers to it in `copy` draws the new bytes. The page gets a new stream instead.
  if (parent) copy.newIndirect(parent.ref.asIndirect()).writeStream(bytes);
  else page.put('Contents', copy.addStream(bytes, {}));
}

/**
 * Operands 1 0 0 1 20 30 with the operator cm become "1 0 0 1 20 30 cm" and a line break, which
 * keeps the operator apart from the next operation's first operand.
 */
function writtenAnew({ operands, operator, inlineImage }: ContentOperation): Uint8Array {
  const words = [...operands.map(serializeValue), operator];
  if (!inlineImage) return latinBytes(`${words.join(' ')}\n`);
  // For an inline image the operator is already in `words`, so its keys and values follow it, and
  // then ID. The data is joined as bytes and never passes through text.
  for (const [key, value] of inlineImage.dict) words.push(serializeName(key), serializeValue(value));
  return joinBytes([latinBytes(`${words.join(' ')} ID `), inlineImage.data, latinBytes('\nEI\n')]);
}

function pixelsOf(doc: PDFDocument, pageIndex: number): Uint8Array {
  return destroyAfter(doc.loadPage(pageIndex), page => {
    const [, , width, height] = page.getBounds();
    // A page of 600 by 800 is scaled by 900 / 800 = 1.125, and is drawn 675 by 900 pixels large.
    const scale = LONGEST_SIDE / Math.max(width, height);
    return new Uint8Array(draw(page, mupdf.Matrix.scale(scale, scale), { annots: false, forms: false }).pixels.buffer);
  });
}
