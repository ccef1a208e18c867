// Turns laid-out lines into the runs that are written onto the page.
import { simulatedItalicShear } from '../../../shared/text/ownBoxes';
import { concat, point } from '../../base/geometry';
import type { InsertTextSpec } from '../../edit/writing/insertText';
import type { FontChoice } from '../fonts/chooseFont';
import { scaledGlyphs } from '../layout/laidRuns';
import type { LaidRun, ParagraphLayout } from '../layout/layoutParagraph';
import type { LayoutBasis } from '../../paragraphs/layoutBasis';
import type { ShapedGlyph } from '../shaping/shape';

interface Chunk {
  /** None where each glyph tells its own. */
  text?: string;
  glyphs: ShapedGlyph[];
  /** From the run's left end. */
  offset: number;
}

/** Spaces and hyphens other than the keyboard's. MuPDF misplaces the letters behind a glyph that reads as another character. */
const BORROWS_GLYPH = /[^\S ]|[\u00ad\u2010\u2011]/;

export function runsToWrite({ lines }: ParagraphLayout, { layoutToUser, textToUser }: LayoutBasis): InsertTextSpec[] {
  return lines.flatMap(({ baseline, runs }) => {
    const turned = runs.filter(run => run.direction === 'rtl');
    const tellsItself = turned.length > 0 && turned.every(isTold);
    const chunks = runs.flatMap(run =>
      logicalChunks(run, tellsItself).map(chunk => ({ ...chunk, run, x: run.x + chunk.offset })),
    );
    // Readers look for the blanks between words that they turn themselves from left to right.
    if (tellsItself) chunks.sort((a, b) => a.x - b.x);
    return chunks.map(({ text, glyphs, x, run: { font, style, direction, widthScale } }) => {
      const slant = style.italic && !font.italic ? simulatedItalicShear : 0;
      return {
        font: { program: font.program, name: nameOf(font) },
        size: style.size,
        color: style.color,
        origin: point([x, baseline], layoutToUser),
        rise: style.rise,
        matrix: concat([widthScale, 0, slant, 1, 0, 0], textToUser),
        actualText: text,
        glyphs: scaledGlyphs(glyphs, 1 / widthScale),
        charSpacing: style.charSpacing,
        direction,
      };
    });
  });
}

/** Whether its glyphs tell all its letters. Of a half-space, for which some fonts have no glyph, a text beside it may do so. */
const isTold = ({ text, glyphs }: LaidRun) =>
  glyphs.every(({ reads, cluster }) => reads || /[\u200c\u200d]/.test(text[cluster]!));

/** By the program's own style: the name serves all text in that program, also where italic is only simulated. */
export function nameOf({ family, bold, italic }: FontChoice): string {
  const style = (bold ? 'Bold' : '') + (italic ? 'Italic' : '');
  return style ? `${family}-${style}` : family;
}

/**
 * Cuts a run so that readers can tell which glyph is which letter: a ligature, or a letter of several glyphs, stands alone.
 * The chunks come in logical order.
 */
function logicalChunks({ text, glyphs, direction }: LaidRun, tellsItself: boolean): Chunk[] {
  const clusters = new Map<number, Omit<Chunk, 'text'>>();
  let offset = 0;
  for (const glyph of glyphs) {
    if (!clusters.has(glyph.cluster)) clusters.set(glyph.cluster, { glyphs: [], offset });
    clusters.get(glyph.cluster)!.glyphs.push(glyph);
    offset += glyph.advance;
  }

  const starts = [...clusters.keys()].sort((a, b) => a - b);
  const chunks: Chunk[] = [];
  let open: Chunk | undefined;
  starts.forEach((start, index) => {
    const cluster = { ...clusters.get(start)!, text: text.slice(start, starts[index + 1]) };
    if (tellsItself && direction === 'rtl' && !BORROWS_GLYPH.test(cluster.text) && cluster.glyphs.every(({ reads }) => reads)) {
      // Readers turn such letters themselves, when they are drawn from left to right.
      if (open) Object.assign(open, { glyphs: [...cluster.glyphs, ...open.glyphs], offset: cluster.offset });
      else chunks.push((open = { glyphs: cluster.glyphs, offset: cluster.offset }));
      return;
    }
    const isSimple = cluster.glyphs.length === 1 && [...cluster.text].length === 1 && !BORROWS_GLYPH.test(cluster.text);
    const isSpace = !cluster.text.trim();
    if (isSimple && open?.text !== undefined && !isSpace) {
      open.text += cluster.text;
      open.glyphs.push(...cluster.glyphs);
      return;
    }
    chunks.push(cluster);
    // Readers take all that one span says for one word.
    open = isSimple && !isSpace && direction === 'ltr' ? cluster : undefined;
  });
  return chunks;
}
