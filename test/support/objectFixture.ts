// A page with objects of every kind, and picture files to put on it.
import { createCanvas } from '@napi-rs/canvas';
import { form, IMAGE } from './contentFixture';
import { pageObject, pdfOfPages } from './pdfFile';

export function mixedPage(): Uint8Array<ArrayBuffer> {
  const content = [
    '1 0 0 rg 300 300 50 50 re f 0 0 1 rg 320 320 50 50 re f',
    'q 100 0 0 100 100 100 cm /Im Do Q',
    'q 1 0 0 1 400 500 cm /Fm Do Q',
    'q 20 0 0 20 50 400 cm BI /W 1 /H 1 /CS /G /BPC 8 ID \x40 EI Q',
  ].join('\n');
  const resources = `/XObject<</Im ${pageObject(1)} 0 R/Fm ${pageObject(1) + 1} 0 R>>`;
  return pdfOfPages([{ text: 'Objects', content, resources }], { objects: [IMAGE, form('10 10 30 30 re f 50 50 30 30 re S')] });
}

/** Red on the left, green on the right. */
function halves(width: number, height: number) {
  const canvas = createCanvas(width, height);
  const context = canvas.getContext('2d');
  context.fillStyle = '#f00';
  context.fillRect(0, 0, width, height);
  context.fillStyle = '#0f0';
  context.fillRect(width / 2, 0, width, height);
  return canvas;
}

/** With an alpha channel. */
export function pngOf(width: number, height: number): Uint8Array<ArrayBuffer> {
  return new Uint8Array(halves(width, height).toBuffer('image/png'));
}

/** `orientation` is its EXIF rotation tag. */
export function jpegOf(width: number, height: number, orientation = 1): Uint8Array<ArrayBuffer> {
  const plain = halves(width, height).toBuffer('image/jpeg');
  const exif = Buffer.from(
    `ffe10022457869660000 4d4d002a00000008 0001 0112000300000001000${orientation}0000 00000000`.replaceAll(' ', ''),
    'hex',
  );
  return new Uint8Array(Buffer.concat([plain.subarray(0, 2), exif, plain.subarray(2)]));
}
