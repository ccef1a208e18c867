// Joins the pieces of one line that were read apart.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { height, overlapY } from '../../../base/boxes';
import { union } from '../../../base/geometry';
import { joinPairs } from '../../../base/groups';
import { isNear } from '../../../base/numbers';
import { inkCount, lineText, withSpaceBehind } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { endOf, isPlainText, startOf } from './lineMeasures';

/** In text sizes: pieces that stand closer are parts of one word. */
const NARROWEST_SPACE = 0.1;

const isSingle = (paragraph: WordParagraph) => paragraph.lines.length === 1 && isPlainText(paragraph);

/** Single lines that stand on slightly different baselines. */
export function joinPieces(paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  function join(first: WordParagraph, second: WordParagraph): WordParagraph | undefined {
    if (overlapY(first.bbox, second.bbox) <= 0 || !isSingle(first) || !isSingle(second) || first.rtl !== second.rtl)
      return undefined;
    const a = first.lines[0]!;
    const b = second.lines[0]!;
    const gap = startOf(b, first.rtl) - endOf(a, first.rtl);
    if (gap < -0.5 || gap > 0.5 * Math.max(first.size, second.size)) return undefined;
    if (isNear(a.baseline, b.baseline, 1) || !isNear(first.size, second.size, 0.25 * first.size)) return undefined;
    if (overlapY(a.bbox, b.bbox) < 0.6 * Math.min(height(a.bbox), height(b.bbox))) return undefined;

    const { baseline } = inkCount(lineText(b)) > inkCount(lineText(a)) ? b : a;
    const line = { ...joinedLine(a, b, first.size), baseline };
    return { ...first, id: nextId(), bbox: union(first.bbox, second.bbox), lines: [line] };
  }
  return joinPairs(paragraphs, join, 'any order');
}

/** With a space between them, where the page leaves room for one. */
export function joinedLine(a: WordLine, b: WordLine, size: number): WordLine {
  const gap = startOf(b, a.rtl) - endOf(a, a.rtl);
  const needsSpace = gap > NARROWEST_SPACE * size && !/\s$/.test(lineText(a)) && !/^\s/.test(lineText(b));
  const runs = [...(needsSpace ? a.runs.with(-1, withSpaceBehind(a.runs.at(-1)!)) : a.runs), ...b.runs];
  return { ...a, bbox: union(a.bbox, b.bbox), runs };
}
