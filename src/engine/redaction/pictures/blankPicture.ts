// Makes a copy of a picture in which the pixels under marks are all alike, and so are those of its masks.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import type { Point } from '../../base/geometry';
import { get, isPresent, numbers } from '../../base/pdfObjects';
import { WHITE, type Colour } from '../paintOver';
import { streamLike } from '../streams';
import { coveredSpans, isCoarse, withoutSpans, type Span } from './coveredSpans';
import { isWhole, readSamples, rowLength, shownSamples, writeSamples, type Samples } from './samples';

export interface Blanking {
  /** Convex, in the picture's unit square with the origin at its first pixel. */
  shapes: Point[][];
  /** Another such shape, in which all pixels stay. */
  spared?: Point[];
  /** The picture's width and height on the page, in points. */
  size: Point;
  paper?: Colour;
}

export interface BlankedPicture {
  picture: PDFObject;
  /** All that the marks cover shows the paper's colour. */
  showsPaper: boolean;
}

/** In a soft mask. */
export const TRANSPARENT: Colour = [0, 0, 0];
/** Of 255: a colour that is off by no more in any part counts as reached. */
const NEAR_ENOUGH = 6;

/** Nothing when no pixel lies under the marks. */
export function blankPicture(pdf: PDFDocument, picture: PDFObject, blanking: Blanking): BlankedPicture | undefined {
  const masks = ['SMask', 'Mask'].flatMap(key => {
    const mask = get(picture, key);
    const blanked = mask.isStream() && blankSamples(pdf, mask, blanking, TRANSPARENT);
    return blanked ? [{ key, mask: blanked.picture }] : [];
  });
  const blanked = blankSamples(pdf, picture, blanking, blanking.paper ?? WHITE);
  if (!blanked && !masks.length) return undefined;
  const copy = blanked?.picture ?? copyOf(pdf, picture);
  for (const { key, mask } of masks) copy.put(key, mask);
  const isMasked = isPresent(get(picture, 'SMask')) || isPresent(get(picture, 'Mask'));
  return { picture: copy, showsPaper: !isMasked && blanked?.showsPaper === true };
}

function copyOf(pdf: PDFDocument, picture: PDFObject): PDFObject {
  return writeSamples(pdf, picture, readSamples(pdf, picture), true);
}

function blankSamples(pdf: PDFDocument, picture: PDFObject, blanking: Blanking, colour: Colour): BlankedPicture | undefined {
  const samples = readSamples(pdf, picture);
  const { shapes, spared, size } = blanking;
  const covered = shapes.flatMap(shape => coveredSpans(shape, samples, size));
  const spans = spared ? withoutSpans(covered, coveredSpans(spared, samples)) : covered;
  if (!spans.length) return undefined;
  const { values, isReached } = get(picture, 'ImageMask').asBoolean()
    ? { values: [numbers(get(picture, 'Decode'))[0] === 1 ? 0 : 1], isReached: false }
    : nearestPixel(pdf, picture, samples, colour);
  for (const span of spans) fill(samples, span, values);
  return {
    picture: writeSamples(pdf, picture, samples, !blanking.paper),
    showsPaper: isReached && isWhole(samples) && !isCoarse(samples, blanking.size).includes(true),
  };
}

/** The samples that come nearest to a colour. What samples mean, the library tells: it shows a picture of the candidates. */
function nearestPixel(pdf: PDFDocument, picture: PDFObject, samples: Samples, colour: Colour) {
  const candidates = candidatesFor(samples, colour);
  const strip = { ...samples, width: candidates.length, height: 1 };
  strip.data = new Uint8Array(rowLength(strip));
  candidates.forEach((values, at) => fill(strip, { row: 0, from: at, to: at + 1 }, values));
  const probe = streamLike(pdf, picture, strip.data);
  for (const key of ['SMask', 'Mask', ...(samples.shownIn ? ['Decode'] : [])]) probe.delete(key);
  const entries = { Width: strip.width, Height: 1, BitsPerComponent: strip.bits };
  for (const [key, value] of Object.entries(entries)) probe.put(key, value);
  if (samples.shownIn) probe.put('ColorSpace', samples.shownIn);

  const { data } = destroyAfter(pdf.loadImage(probe), image => shownSamples(image, false));
  const errors = candidates.map((_, at) => Math.max(...colour.map((part, place) => Math.abs(part - data[3 * at + place]!))));
  const least = Math.min(...errors);
  return { values: candidates[errors.indexOf(least)]!, isReached: least <= NEAR_ENOUGH };
}

function candidatesFor({ components, bits }: Samples, colour: Colour): number[][] {
  const most = 2 ** bits - 1;
  const scaled = (byte: number) => Math.round((byte / 255) * most);
  if (components === 1) return Array.from({ length: 256 }, (_, byte) => [scaled(byte)]);
  const flat = [0, most].map(value => Array<number>(components).fill(value));
  const whiteInLab = [255, 128, 128];
  return components === 3 ? [colour.map(scaled), ...flat, whiteInLab.map(scaled)] : flat;
}

function fill(samples: Samples, { row, from, to }: Span, values: number[]): void {
  const { data, bits, components } = samples;
  const rowStart = row * rowLength(samples);
  for (let sample = from * components; sample < to * components; sample++) {
    const value = values[sample % components]!;
    const at = rowStart + Math.floor((sample * bits) / 8);
    if (bits > 8) [data[at], data[at + 1]] = [value >> 8, value];
    else {
      const shift = 8 - bits - ((sample * bits) % 8);
      data[at] = (data[at]! & ~((2 ** bits - 1) << shift)) | (value << shift);
    }
  }
}
