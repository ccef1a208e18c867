// Writes a picture: in the text, or at its own place on the page.
import type { IFloating, ImageRun, IRunOptions } from 'docx';
import type { WordPicture } from '../../../shared/word/pageLayout';
import { height, width } from '../../base/boxes';
import { emu, halfPoints } from './units';
import type { Writer } from './writer';

const PIXELS_PER_POINT = 96 / 72;
/** More than a document has pictures. */
const OVER_OTHERS = 1e6;

export function inlineImage(writer: Writer, picture: WordPicture, room: number): ImageRun {
  return image(writer, picture, room > 10 ? Math.min(1, room / width(picture.bbox)) : 1);
}

/** It reaches `below` the line, in points. Word itself writes this in half points, without a unit. */
export function imageInLine(writer: Writer, picture: WordPicture, below: number): ImageRun {
  return image(writer, picture, 1, undefined, { position: String(-halfPoints(below)) as `${number}pt` });
}

export function floatingImage(writer: Writer, picture: WordPicture): ImageRun {
  const { TextWrappingType, TextWrappingSide } = writer.docx;
  const wraps = picture.float && !picture.behind;
  const distance = wraps ? emu(picture.distance ?? 0) : 0;
  return image(writer, picture, 1, {
    horizontalPosition: { relative: 'page', offset: emu(picture.bbox[0]) },
    verticalPosition: { relative: 'page', offset: emu(picture.bbox[1]) },
    zIndex: levelOf(writer, picture),
    allowOverlap: true,
    lockAnchor: true,
    behindDocument: picture.behind ?? false,
    wrap: wraps ? { type: TextWrappingType.SQUARE, side: TextWrappingSide.BOTH_SIDES } : { type: TextWrappingType.NONE },
    margins: { top: 0, bottom: 0, left: distance, right: distance },
  });
}

/**
 * The higher of two pictures covers the other. Left to the builder, it would be the taller one. Those beside text are written in its
 * order, but numbered in the one in which the page paints them.
 */
const levelOf = ({ counts }: Writer, { float, id }: WordPicture) => (float ? OVER_OTHERS + id : counts.pictures + 1);

function image(
  { docx, counts }: Writer,
  { bbox, data, format, crop, drawing }: WordPicture,
  scale: number,
  floating?: IFloating,
  run?: IRunOptions,
) {
  const name = drawing ? 'Drawing' : 'Picture';
  counts.pictures++;
  return new docx.ImageRun({
    type: format,
    data,
    transformation: { width: width(bbox) * scale * PIXELS_PER_POINT, height: height(bbox) * scale * PIXELS_PER_POINT },
    crop: crop && { left: crop.left * 100, top: crop.top * 100, right: crop.right * 100, bottom: crop.bottom * 100 },
    floating,
    run,
    altText: { name, description: name, title: '' },
  });
}
