// Which of its old clips newly set text does without. A cell's clip that only framed the old text must not swallow the new.
import { bounds, contains, expand, transformRect, type Rect } from '../../base/geometry';
import { clipPoints } from '../../content/clips';
import type { PageModel, TextRun } from '../../content/model';
import { detailOf } from '../../edit/session/EditSession';
import type { ParagraphLayout } from '../layout/layoutParagraph';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { isLetter } from '../../paragraphs/runs';
import { laidLetters } from './overlap';

/** Those that hid none of the old letters, and that would hide new ones or served only a part of the paragraph. */
export function waivedClips(model: PageModel, runs: readonly TextRun[], layout: ParagraphLayout): Set<string> {
  const { userToLayout } = layoutBasis(model);
  const lettersOf = (run: TextRun) => run.glyphs.filter(isLetter).map(glyph => coreOf(transformRect(glyph.bbox, userToLayout)));
  const clipsOf = (run: TextRun) => detailOf(model, run.id).before.clips;
  const newLetters = laidLetters(layout);
  const isWaived = (clip: string) => {
    const area = expand(transformRect(bounds(clipPoints(clip)), userToLayout), 0.5);
    const hides = (letters: Rect[]) => letters.some(letter => !contains(area, letter));
    const clipped = runs.filter(run => clipsOf(run).includes(clip));
    return !hides(clipped.flatMap(lettersOf)) && (clipped.length < runs.length || hides(newLetters));
  };
  return new Set([...new Set(runs.flatMap(clipsOf))].filter(isWaived));
}

/** A letter's box reaches past its ink, and tight cells cut that margin off. */
function coreOf([left, top, right, bottom]: Rect): Rect {
  const [across, down] = [0.2 * (right - left), 0.3 * (bottom - top)];
  return [left + across, top + down, right - across, bottom - down];
}
