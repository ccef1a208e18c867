// On which paper a page is printed at its own size.

/** In points, as papers are named: the short side first. */
export type Paper = [short: number, long: number];

/** What printers have at hand: A0 to A6, Letter, Legal, Tabloid, Executive, Statement, B5, and envelopes. */
const KNOWN: Paper[] = (
  '2384x3370 1684x2384 1191x1684 842x1191 595x842 420x595 298x420 ' +
  '612x792 612x1008 792x1224 522x756 396x612 499x709 312x624 459x649 297x684 288x432'
)
  .split(' ')
  .map(size => size.split('x').map(Number) as Paper);
/** What lies on both A4 and Letter. */
const USUAL: Paper = [595, 792];
/** The pages of a scan differ slightly. */
const TOLERANCE = 12;

const isNear = (one: Paper, other: Paper) => one.every((side, index) => Math.abs(side - other[index]!) <= TOLERANCE);

/** Undefined for a page that has no paper of its own, but lies on the usual one. */
function paperFor(size: number[]): Paper | undefined {
  const paper = size.map(Math.round).sort((a, b) => a - b) as Paper;
  const distanceTo = (common: Paper) => Math.max(...paper.map((side, index) => Math.abs(side - common[index]!)));
  const known = KNOWN.filter(common => isNear(common, paper)).sort((a, b) => distanceTo(a) - distanceTo(b))[0];
  return known ?? (paper.every((side, index) => side <= USUAL[index]!) ? undefined : paper);
}

/** Pages that follow each other and need the same paper. */
export interface Run {
  paper?: Paper;
  /** Their places. */
  pages: number[];
}

export function runsOfOnePaper(sizes: [width: number, height: number][], pages: number[]): Run[] {
  const runs: Run[] = [];
  for (const page of pages) {
    const paper = paperFor(sizes[page]!);
    const last = runs.at(-1);
    const isSame = last && (paper && last.paper ? isNear(last.paper, paper) : paper === last.paper);
    if (isSame) last.pages.push(page);
    else runs.push({ paper, pages: [page] });
  }
  return runs;
}
