// One comment of every kind, each drawn within a given box.
import type { AnnotationSpec, RGB } from '../../src/shared/operations/annots';
import type { Point, Quad, Rect } from '../../src/shared/pageSpaces';

/** A BMP file of two by two pixels: the top left one is red, the others are blue. */
function cornerPicture(): Uint8Array {
  // Zero filled, so header fields that are not written below stay zero, which for the compression
  // field means plain pixels. The 70 bytes are 54 of headers and 16 of pixels.
  const file = Buffer.alloc(70);
  file.write('BM');
  // Keys are byte offsets. The last entry packs two 16-bit fields into one write: 1 plane in the
  // low half and 24 bits per pixel in the high half.
  const header = { 2: 70, 10: 54, 14: 40, 18: 2, 22: 2, 26: 1 + (24 << 16) };
  for (const [offset, value] of Object.entries(header)) file.writeUInt32LE(value, Number(offset));
  // BMP stores the bottom row first and each pixel as blue, green, red. Two pixels take 6 bytes,
  // and 2 zero bytes pad the row to a multiple of four. Hence the red pixel, 0000ff, opens the
  // second row.
  file.write('ff0000ff00000000' + '0000ffff00000000', 54, 'hex');
  return new Uint8Array(file);
}

/**
 * The box must be more than 50 wide and at least 24 high, or the callout's text box, which starts
 * at `left + 50`, leaves it.
 */
export function annotationSpecs(rect: Rect<'shown'>) {
  const [left, top, right, bottom] = rect;
  const color: RGB = [0.9, 0.1, 0.1];
  const quads: Quad<'shown'>[] = [[left, top, right, top, left, top + 14, right, top + 14]];
  const corners: Point<'shown'>[] = [
    [left, top],
    [right, top],
    [left, bottom],
  ];
  // Without `as const` the type would widen to string, and the two specs that spread this would no
  // longer satisfy `AnnotationSpec`.
  const textBox = { type: 'FreeText', contents: 'Text', fontSize: 14, textColor: color } as const;
  return {
    highlight: { type: 'Highlight', quads, color },
    underline: { type: 'Underline', quads, color },
    strikeOut: { type: 'StrikeOut', quads, color },
    squiggly: { type: 'Squiggly', quads, color },
    note: { type: 'Text', rect, color, contents: 'A note' },
    textBox: { ...textBox, rect },
    callout: {
      ...textBox,
      rect: [left + 50, top, right, top + 24],
      intent: 'FreeTextCallout',
      borderWidth: 1,
      callout: [
        [left, bottom],
        [left + 20, top + 12],
        [left + 50, top + 12],
      ],
    },
    rectangle: { type: 'Square', rect, color },
    ellipse: { type: 'Circle', rect, color },
    line: {
      type: 'Line',
      line: [
        [left, top],
        [right, bottom],
      ],
      color,
    },
    polyline: { type: 'PolyLine', vertices: corners, color },
    polygon: { type: 'Polygon', vertices: corners, color },
    drawing: { type: 'Ink', ink: [corners], color },
    stamp: { type: 'Stamp', rect, icon: 'Approved', color },
    picture: { type: 'Stamp', rect, image: cornerPicture() },
  } satisfies Record<string, AnnotationSpec>;
}
