// Rewrites the lines of a table of contents as title, tab and page, with a tab stop that draws the dots.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { boxAround, width } from '../../../base/boxes';
import { union } from '../../../base/geometry';
import { stretches } from '../../../base/groups';
import { best, isNear } from '../../../base/numbers';
import { lineText, tabBefore } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { cutParagraph, isPlainText, lineSize, remake, withLines } from './lineMeasures';
import { runsBetween } from './runCuts';

const PAGE = '[\\divxlcdm][\\divxlcdm.\\-–]{0,7}';
const DOT = '[.·…_]';
const leaderOfDots = (fewest: number) => new RegExp(`^(.*?\\S)\\s*(?:${DOT}\\s?){${fewest},}\\s*(${PAGE})$`, 'i');
const LEADER = leaderOfDots(4);
/** Beside others, that of a long title. */
const SHORT_LEADER = leaderOfDots(2);
const ENDS_IN_PAGE = new RegExp(`${DOT}\\s*${PAGE}$`, 'i');
const ENDS_IN_DOTS = new RegExp(`(${DOT}\\s?){4}$`);
const IS_PAGE = new RegExp(`^${PAGE}$`, 'i');
/** In text sizes: how far behind the last dot the page may stand. */
const REACH = 4;

function leaderOf(line: WordLine, leader = LEADER): RegExpExecArray | null {
  const text = lineText(line).trimEnd();
  // The quick look spares a long line of dots the slow one.
  return ENDS_IN_PAGE.test(text) ? leader.exec(text) : null;
}

/** Page numbers that were read as a column of their own go back behind their dots. */
export function joinPageNumbers(paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  const lines = paragraphs.filter(paragraph => isPlainText(paragraph) && !paragraph.rtl).flatMap(({ lines }) => lines);
  const pages = lines.filter(line => IS_PAGE.test(lineText(line).trim()));
  const moved = new Set<WordLine>();
  const joined = new Map<WordLine, WordLine>();
  for (const line of lines.filter(line => ENDS_IN_DOTS.test(lineText(line).trimEnd()))) {
    const gapTo = (page: WordLine) => page.bbox[0] - line.bbox[2];
    const behind = pages.filter(
      page => isNear(page.baseline, line.baseline, 2) && gapTo(page) >= -0.5 && gapTo(page) <= REACH * lineSize(line),
    );
    const page = best(behind, page => -gapTo(page));
    if (!page || moved.has(page)) continue;
    moved.add(page);
    joined.set(line, { ...line, runs: [...line.runs, ...page.runs], bbox: union(line.bbox, page.bbox) });
  }
  return paragraphs
    .flatMap(paragraph => cutParagraph(paragraph, (line, above) => moved.has(line) !== moved.has(above), nextId))
    .filter(({ lines }) => !moved.has(lines[0]!))
    .map(paragraph => {
      const whole = withLines(paragraph, line => joined.get(line) ?? line);
      return whole === paragraph ? paragraph : { ...whole, bbox: boxAround(whole.lines) };
    });
}

export function splitLeaders(paragraph: WordParagraph, nextId: NextId): WordParagraph[] {
  if (paragraph.rtl || !isPlainText(paragraph) || !paragraph.lines.some(line => leaderOf(line))) return [paragraph];
  return stretches(paragraph.lines, (_, part) => !leaderOf(part.at(-1)!, SHORT_LEADER)).map((lines): WordParagraph => {
    const part = remake(paragraph, lines, nextId());
    const last = lines.at(-1)!;
    const leader = leaderOf(last, SHORT_LEADER);
    if (!leader) return paragraph.align === 'justified' ? { ...part, align: 'left' } : part;

    const [whole, title = '', page = ''] = leader;
    // Letters whose places aren't known are about as wide as each other.
    const placeOf = (offset: number) => last.bbox[0] + (width(last.bbox) * offset) / whole.length;
    const number = runsBetween(last, whole.length - page.length, whole.length).map(run =>
      run.xs ? run : { ...run, x0: Math.max(run.x0, placeOf(whole.length - page.length)) },
    );
    const entry = runsBetween(last, 0, title.length).map(run =>
      run.xs ? run : { ...run, x1: Math.min(run.x1, placeOf(title.length)) },
    );
    const runs = [...entry, tabBefore(number[0]!), ...number];
    return {
      ...part,
      lines: lines.with(-1, { ...last, runs }),
      align: 'left',
      tabs: [{ x: last.bbox[2], align: 'right', leader: 'dot' }],
    };
  });
}
