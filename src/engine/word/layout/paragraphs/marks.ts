// Puts on the runs what the page shows around them: underlines, strike-throughs, links and the strokes of a marker.
import type { WordLine, WordParagraph, WordRun } from '../../../../shared/word/pageLayout';
import { middleY, overlap, overlapX } from '../../../base/boxes';
import { sameColour } from '../../../base/colours';
import { isNear, largest } from '../../../base/numbers';
import type { Fill, Rule } from '../../../drawn/drawing';
import { segments } from '../../../drawn/grid';
import { hasInk } from '../../measures/texts';
import type { Link } from '../../scan/primitives';
import { lineSize, withLines } from './lineMeasures';
import { cutAround, wordsOf } from './runCuts';

// In text sizes.
const HIGHEST_STROKE = 1.6;
/** The blank behind the last word may be marked, too. */
const WIDEST_REST = 0.4;
const LONGEST_PAST_WORDS = 4;

/** The paragraphs with their marks and links, and the rules that are such marks. */
export function withMarks(
  paragraphs: WordParagraph[],
  rules: Rule[],
  links: Link[],
): { marked: WordParagraph[]; used: Set<Rule> } {
  const upright = rules.filter(rule => rule.vertical);
  const level = rules.filter(({ vertical, x0, x1 }) => !vertical && x1 - x0 >= 2);
  const used = new Set<Rule>();
  // A row's line may be drawn cell by cell.
  const wholeOf = new Map(
    segments(level, false).flatMap(({ start, end, rules }) => rules.map(rule => [rule, { x0: start, x1: end }] as const)),
  );
  function withRule(line: WordLine, rule: Rule): WordLine {
    const mark = markOf(rule, line);
    if (!mark || isSideOfBox(rule, upright)) return line;
    const { cut, within } = cutAround(line, rule.x0, rule.x1);
    const runs = within.filter(hasInk);
    if (!runs.length || goesOn(wholeOf.get(rule) ?? rule, cut) || isBelowHeading(rule, runs)) return line;
    used.add(rule);
    // Raised letters have their underline where others would be struck through.
    const isUnderRaised = mark === 'strike' && runs.every(({ script }) => script === 'super');
    return withLook(cut, runs, { [isUnderRaised ? 'underline' : mark]: true });
  }
  const marked = paragraphs.map(paragraph => withLines(paragraph, line => links.reduce(withLink, level.reduce(withRule, line))));
  return { marked, used };
}

function withLink(line: WordLine, { rect, uri }: Link): WordLine {
  const middle = middleY(line.bbox);
  if (middle < rect[1] - 2 || middle > rect[3] + 2 || overlapX(line.bbox, rect) < 1) return line;
  const { cut, within } = cutAround(line, rect[0], rect[2]);
  return withLook(cut, within, { link: uri });
}

/** The words behind which a fill begins and ends, as a marker's stroke does. A cell or a button has more room around them. */
export function withHighlights(paragraph: WordParagraph, fills: Fill[]): WordParagraph {
  const highlighted = (line: WordLine, { rect: [x0, top, x1, bottom], color }: Fill): WordLine => {
    const [size, middle] = [lineSize(line), middleY(line.bbox)];
    if (middle < top || middle > bottom || bottom - top > HIGHEST_STROKE * size || line.bbox[2] < x0 || line.bbox[0] > x1)
      return line;
    const { cut, within } = cutAround(line, x0, x1);
    const words = within.filter(hasInk).flatMap(wordsOf);
    const isStroke =
      words.length > 0 && isNear(words[0]!.x0, x0, WIDEST_REST * size) && isNear(words.at(-1)!.x1, x1, WIDEST_REST * size);
    return isStroke
      ? withLook(
          cut,
          within.filter(({ shading }) => !shading),
          { shading: color },
        )
      : line;
  };
  return withLines(paragraph, line => fills.reduce(highlighted, line));
}

const withLook = (line: WordLine, runs: WordRun[], look: Partial<WordRun>): WordLine => ({
  ...line,
  runs: line.runs.map(run => (runs.includes(run) ? { ...run, ...look } : run)),
});

/** Past its words or between them, as a line to write on does, or the one below a table's row. */
function goesOn({ x0, x1 }: Pick<Rule, 'x0' | 'x1'>, line: WordLine): boolean {
  const words = line.runs.flatMap(wordsOf).filter(word => word.x1 > x0 && word.x0 < x1);
  const ends = [x0, ...words.flatMap(word => [word.x0, word.x1]), x1];
  const free = ends.flatMap((from, index) => (index % 2 ? [] : ends[index + 1]! - from));
  return largest(free) > LONGEST_PAST_WORDS * lineSize(line);
}

/** In another colour than its words, and longer than they are. */
function isBelowHeading({ x0, x1, color }: Rule, runs: WordRun[]): boolean {
  const words = runs.flatMap(wordsOf);
  const rest = largest([words[0]!.x0 - x0, x1 - words.at(-1)!.x1]);
  return rest > WIDEST_REST * runs[0]!.size && runs.every(run => !sameColour(run.color, color));
}

/** The foot of a tight cell lies where an underline would. */
function isSideOfBox({ x0, x1, y0: y }: Rule, upright: Rule[]): boolean {
  const reaching = upright.filter(({ y0, y1 }) => y1 - y0 >= 3 && y >= y0 - 2.5 && y <= y1 + 2.5);
  return [x0, x1].every(end => reaching.some(rule => isNear(rule.x0, end, 3.5)));
}

function markOf({ x0, x1, y0 }: Rule, line: WordLine): 'underline' | 'strike' | undefined {
  if (overlap(x0, x1, line.bbox[0], line.bbox[2]) < 0.6 * (x1 - x0)) return undefined;
  const size = lineSize(line);
  // The first line of a table, under its title.
  if (line.bbox[0] - x0 > size && x1 - line.bbox[2] > size) return undefined;
  const emsBelow = (y0 - line.baseline) / size;
  if (emsBelow >= -0.05 && emsBelow <= 0.35) return 'underline';
  return emsBelow >= -0.5 && emsBelow <= -0.15 ? 'strike' : undefined;
}
