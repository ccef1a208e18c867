// What the editor needs to stand in for a paragraph: the page without it, and fonts that show its letters.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { drawAndTake, type Picture } from '../../mupdf/drawing/draw';
import { mupdf, trapped } from '../../mupdf/library';
import { clamp } from '../../shared/clamp';
import { INDIC } from '../../shared/text/indic';
import type { PreviewFace, TextPreview } from '../../shared/operations/text';
import type { Rect } from '../base/geometry';
import { assertFullScope, eraseRuns } from './editing/removeParagraphs';
import { withScratchPage } from './editing/scratchPage';
import { noticesFor } from './fonts/notices';
import { previewFont } from './fonts/previewFont';
import { growsAlongLine, growthFrame } from '../paragraphs/growthRoom';
import { assertEditable, type PageState } from './pageState';
import { paragraphRuns, type PageParagraph } from '../paragraphs/runs';

export async function preview(state: PageState, paragraph: PageParagraph, scale: number, area?: Rect): Promise<TextPreview> {
  const started = performance.now();
  assertEditable(paragraph);
  assertFullScope(state.model, [paragraph]);
  const picture = withScratchPage(state, paragraphRuns(paragraph), ({ pdf, model, ids }) => {
    eraseRuns(pdf, model, ids);
    return drawWithout(pdf, state, clamp(scale, 0.25, 4), area);
  });
  return {
    ...picture,
    ...(await facesOf(state, paragraph)),
    ...(growsAlongLine(paragraph) && { grow: growthFrame(state.model, state.paragraphs, paragraph) }),
    elapsedMs: performance.now() - started,
  };
}

/** The content of the copy, under the annotations and fields of the real page. */
function drawWithout(scratch: PDFDocument, { pdf, index }: PageState, scale: number, asked?: Rect) {
  const toPixels = mupdf.Matrix.scale(scale, scale);
  return destroyAfter(pdf.loadPage(index), page => {
    const [left, top, right, bottom] = mupdf.Rect.transform(asked ?? page.getBounds(), toPixels);
    const bounds: Rect = [Math.floor(left), Math.floor(top), Math.ceil(right), Math.ceil(bottom)];
    const picture = destroyAfter(scratch.loadPage(0), content => drawAndTake(page, toPixels, { content, bounds }, asPng));
    return { ...picture, area: bounds.map(edge => edge / scale) as Rect };
  });
}

function asPng({ pixels, width, height }: Picture): Pick<TextPreview, 'png' | 'width' | 'height'> {
  // Copied first: making the pixmap may grow the heap in which they lie.
  const rgba = pixels.slice();
  return destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, [0, 0, width, height], true), pixmap => {
    pixmap.getPixels().set(rgba);
    return { png: new Uint8Array(pixmap.asPNG()), width, height };
  });
}

/** A font that nothing can show is left out. */
async function facesOf({ pdf, model }: PageState, paragraph: PageParagraph): Promise<Pick<TextPreview, 'faces' | 'notices'>> {
  const texts = new Map<string, string>();
  for (const { fontKey, actualText, text } of paragraphRuns(paragraph))
    texts.set(fontKey, (texts.get(fontKey) ?? '') + (actualText ?? text));
  const faces: PreviewFace[] = [];
  const notices = new Set<string>();
  // Chinese and Korean text often has dozens of fonts, which one large font of the computer stands in for.
  const copies = new Map<Uint8Array, PreviewFace['bytes']>();
  for (const [fontKey, text] of texts) {
    try {
      const font = await previewFont(pdf, model, model.fonts.get(fontKey)!, text);
      const { family, source, bold, italic } = font;
      const bytes = copies.get(font.program) ?? font.program.slice();
      copies.set(font.program, bytes);
      faces.push({ fontKey, family, source, bold, italic, bytes });
      for (const notice of noticesFor([{ text, font }])) notices.add(notice);
    } catch (error) {
      // In any other font such a text would be nonsense.
      if (trapped(error) || INDIC.test(text)) throw error;
    }
  }
  return { faces, notices: [...notices] };
}
