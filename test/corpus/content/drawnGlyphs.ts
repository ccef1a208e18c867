// The glyphs that MuPDF's own interpreter draws for a page, in their order.
import type { Matrix, PDFDocument, Text } from 'mupdf';
import { invert, point, type Point } from '../../../src/engine/base/geometry';
import { listen } from '../../../src/mupdf/drawing/listen';

export interface DrawnGlyph {
  text: string;
  /** In user space. */
  origin: Point;
  font: string;
}

/** Without the text inside soft masks and patterns, which is no part of the page's own content. */
export function drawnGlyphs(doc: PDFDocument, pageIndex: number): DrawnGlyph[] {
  const glyphs: DrawnGlyph[] = [];
  let depthAside = 0;
  let previous: Text | undefined;

  function collect(text: Text, ctm: Matrix, asClip: boolean): void {
    // Text that is filled and stroked comes twice. Holding the previous one keeps its address from being given out again.
    if (depthAside === 0 && text.pointer !== previous?.pointer) {
      // Text that is painted and clips comes once more, at the end of its text object.
      const painted = new Set(asClip ? glyphs.map(placeOf) : []);
      for (const glyph of glyphsOf(text, ctm)) if (!painted.has(placeOf(glyph))) glyphs.push(glyph);
    }
    previous?.destroy();
    previous = text;
  }
  const paint = (text: Text, ctm: Matrix) => collect(text, ctm, false);
  const stepAside = () => void depthAside++;
  const stepBack = () => void depthAside--;

  const page = doc.loadPage(pageIndex);
  const listener = listen({
    fillText: paint,
    ignoreText: paint,
    strokeText: (text: Text, _stroke: unknown, ctm: Matrix) => paint(text, ctm),
    clipText: (text: Text, ctm: Matrix) => collect(text, ctm, true),
    clipStrokeText: (text: Text, _stroke: unknown, ctm: Matrix) => collect(text, ctm, true),
    beginMask: stepAside,
    endMask: stepBack,
    beginTile() {
      stepAside();
      return 0; // not in a cache: have it drawn
    },
    endTile: stepBack,
  });
  try {
    page.runPageContents(listener.device, invert(page.getTransform()));
  } finally {
    page.destroy();
    listener.finish();
  }
  return glyphs;
}

const placeOf = ({ text, origin }: DrawnGlyph) => `${text} ${origin}`;

function glyphsOf(text: Text, ctm: Matrix): DrawnGlyph[] {
  const glyphs: DrawnGlyph[] = [];
  text.walk({
    showGlyph(font, placement, glyphId, codePoint) {
      // Some files tell only half of a character.
      const isWhole = codePoint >= 0 && codePoint <= 0x10ffff && !/\p{Surrogate}/u.test(String.fromCodePoint(codePoint));
      const character = isWhole ? String.fromCodePoint(codePoint) : '\ufffd';
      // The further letters of a ligature come without a glyph.
      if (glyphId >= 0) glyphs.push({ text: character, origin: point([placement[4], placement[5]], ctm), font: font.getName() });
      else if (glyphs.length > 0) glyphs.at(-1)!.text += character;
    },
  });
  return glyphs;
}
