// Joins the pieces of one line that were read apart.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { union } from '../../../base/geometry';
import { WIDEST_SPACE } from '../../../paragraphs/columns';
import { height, overlapY } from '../../measures/boxes';
import { joinPairs } from '../../measures/groups';
import { isNear } from '../../measures/numbers';
import { inkCount, lineText, withSpaceBehind } from '../../measures/texts';
import type { NextId, Rule } from '../../scan/primitives';
import { endOf, isPlainText, isRuledBetween, remake, startOf } from './lineMeasures';

/** In text sizes: pieces that stand closer are parts of one word. */
const NARROWEST_SPACE = 0.1;

const isSingle = (paragraph: WordParagraph) => paragraph.lines.length === 1 && isPlainText(paragraph);

/** Single lines that stand on slightly different baselines, and Arabic words that were torn where their font changes. */
export function joinPieces(paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  function join(first: WordParagraph, second: WordParagraph): WordParagraph | undefined {
    if (overlapY(first.bbox, second.bbox) <= 0 || !isSingle(first) || !isSingle(second) || first.rtl !== second.rtl)
      return undefined;
    const a = first.lines[0]!;
    const b = second.lines[0]!;
    const gap = startOf(b, first.rtl) - endOf(a, first.rtl);
    if (gap < -0.5 || gap > 0.5 * Math.max(first.size, second.size)) return undefined;
    const isTorn = first.rtl && gap < NARROWEST_SPACE * first.size;
    if ((isNear(a.baseline, b.baseline, 1) && !isTorn) || !isNear(first.size, second.size, 0.25 * first.size)) return undefined;
    if (overlapY(a.bbox, b.bbox) < 0.6 * Math.min(height(a.bbox), height(b.bbox))) return undefined;

    const { baseline } = inkCount(lineText(b)) > inkCount(lineText(a)) ? b : a;
    const line = { ...joinedLine(a, b, first.size), baseline };
    return { ...first, id: nextId(), bbox: union(first.bbox, second.bbox), lines: [line] };
  }
  return joinPairs(paragraphs, join, 'any order');
}

/** The end of a line that was read as a paragraph of its own goes back to it: apart, it would follow the whole paragraph. */
export function joinStrayPieces(paragraphs: WordParagraph[], rules: Rule[], nextId: NextId): WordParagraph[] {
  function goesOnIn(line: WordLine, piece: WordLine, size: number): boolean {
    const [from, to] = [line.bbox[2], piece.bbox[0]];
    if (!isNear(line.baseline, piece.baseline, 1) || to - from < -0.5 || to - from > WIDEST_SPACE * size) return false;
    return /\p{L}/u.test(lineText(line)) && /^\s*\p{Ll}/u.test(lineText(piece)) && !isRuledBetween(line, piece, rules);
  }

  function join(whole: WordParagraph, stray: WordParagraph): WordParagraph | undefined {
    const { lines, size } = whole;
    if (lines.length < 2 || !isSingle(stray) || [whole, stray].some(part => part.rtl || !isPlainText(part))) return undefined;
    const index = lines.findIndex(line => goesOnIn(line, stray.lines[0]!, size));
    return index < 0 ? undefined : remake(whole, lines.with(index, joinedLine(lines[index]!, stray.lines[0]!, size)), nextId());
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
