// Joins the pieces of one line that stand on slightly different baselines.
import type { WordParagraph } from '../../../../shared/word/pageLayout';
import { union } from '../../../base/geometry';
import { height, overlapY } from '../../measures/boxes';
import { joinPairs } from '../../measures/groups';
import { isNear } from '../../measures/numbers';
import { inkCount, lineText, withSpaceBehind } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { endOf, startOf } from './lineMeasures';

const isSingle = ({ lines, field, rule }: WordParagraph) => lines.length === 1 && !field && !rule;

export function joinPieces(paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  function join(first: WordParagraph, second: WordParagraph): WordParagraph | undefined {
    if (!isSingle(first) || !isSingle(second) || first.rtl !== second.rtl) return undefined;
    const a = first.lines[0]!;
    const b = second.lines[0]!;
    const gap = startOf(b, first.rtl) - endOf(a, first.rtl);
    if (gap < -0.5 || gap > 0.5 * Math.max(first.size, second.size)) return undefined;
    if (isNear(a.baseline, b.baseline, 1) || !isNear(first.size, second.size, 0.25 * first.size)) return undefined;
    if (overlapY(a.bbox, b.bbox) < 0.6 * Math.min(height(a.bbox), height(b.bbox))) return undefined;

    const needsSpace = gap > 0.1 * first.size && !/\s$/.test(lineText(a)) && !/^\s/.test(lineText(b));
    const runs = [...(needsSpace ? a.runs.with(-1, withSpaceBehind(a.runs.at(-1)!)) : a.runs), ...b.runs];
    const { baseline } = inkCount(lineText(b)) > inkCount(lineText(a)) ? b : a;
    const line = { ...a, bbox: union(a.bbox, b.bbox), runs, baseline };
    return { ...first, id: nextId(), bbox: union(first.bbox, second.bbox), lines: [line] };
  }
  return joinPairs(paragraphs, join, 'any order');
}
