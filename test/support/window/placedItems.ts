// What tests ask of a saved file after something was placed on its first page, and a picture to place.
import { expect } from 'vitest';
import { destroyAfter } from '../../../src/mupdf/destroyAfter';
import { mupdf } from '../../../src/mupdf/library';
import { withSecondReader } from '../secondReader';

/** What pdf.js finds on the first page. Boxes are in points of the page as it is seen in a view with that turn. */
export function commentsIn(bytes: Uint8Array, viewTurn = 0) {
  return withSecondReader(bytes, async document => {
    const page = await document.getPage(1);
    const viewport = page.getViewport({ scale: 1, rotation: page.rotate + viewTurn });
    const comments = (await page.getAnnotations({ intent: 'any' })).filter(
      ({ subtype }) => subtype !== 'Popup' && subtype !== 'Widget',
    );
    return comments.map(({ subtype, contentsObj, inReplyTo, rect, color, quadPoints }) => {
      const [x0, y0] = viewport.convertToViewportPoint(rect[0], rect[1]);
      const [x1, y1] = viewport.convertToViewportPoint(rect[2], rect[3]);
      return {
        type: subtype as string,
        text: contentsObj.str as string,
        isReply: Boolean(inReplyTo),
        color: color && Buffer.from(color).toString('hex'),
        lines: (quadPoints?.length ?? 0) / 8,
        box: [Math.min(x0, x1), Math.min(y0, y1), Math.max(x0, x1), Math.max(y0, y1)],
      };
    });
  });
}

/** Matches a box whose sides each lie within `tolerance` of these. */
export function near(box: number[], tolerance = 4) {
  return box.map(side => expect.toSatisfy(value => Math.abs(value - side) <= tolerance, `near ${side}`));
}

export function firstPagePixels(bytes: Uint8Array): Uint8ClampedArray {
  return destroyAfter(mupdf.Document.openDocument(bytes, 'pdf'), document =>
    destroyAfter(document.loadPage(0).toPixmap(mupdf.Matrix.identity, mupdf.ColorSpace.DeviceRGB), pixmap =>
      pixmap.getPixels().slice(),
    ),
  );
}

/** 200 by 100 pixels. */
export function greyPng(): Uint8Array {
  return destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, [0, 0, 200, 100], false), pixmap => {
    pixmap.clear(0x40);
    return pixmap.asPNG().slice();
  });
}
