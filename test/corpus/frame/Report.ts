// Counts what was tried, done, refused, left unjudged and harmed, and prints it.

const LONGEST_REMARK = 300;

/**
 * Every action adds to exactly one of these counts, so their sum is what `print` shows as tried.
 */
interface Tally {
  done: number;
  refused: number;
  unjudged: number;
  harmed: number;
}

/** By a sentence, the files of which it was said. */
type Remarks = Map<string, string[]>;

/**
 * Its maps keep the order of insertion, so actions, excuses and figures are printed in the order
 * in which they first came up.
 */
export class Report {
  private readonly tallies = new Map<string, Tally>();
  private readonly refusals: Remarks = new Map();
  private readonly excuses: Remarks = new Map();
  private readonly figures = new Map<string, number[]>();

  /**
   * Refused and unjudged actions do not count against a run, and one without any action passes.
   */
  get isClean(): boolean {
    return [...this.tallies.values()].every(({ harmed }) => harmed === 0);
  }

  done(action: string): void {
    this.tally(action).done++;
  }

  refused(action: string, fileName: string, sentence: string): void {
    this.tally(action).refused++;
    addRemark(this.refusals, sentence, fileName);
  }

  unjudged(action: string, fileName: string, reason: string): void {
    this.tally(action).unjudged++;
    addRemark(this.excuses, reason, fileName);
  }

  /** Printed at once, since a run is long. */
  harmed(action: string, fileName: string, complaint: string): void {
    this.tally(action).harmed++;
    console.log(`HARMED  ${fileName}, ${action}: ${complaint.slice(0, LONGEST_REMARK)}`);
  }

  /** One value of a figure whose mean, median and extremes are printed. True counts as 1, so that a mean is a share. */
  measure(figure: string, value: number | boolean): void {
    // The list is made with the first value, so no figure ever has an empty one; `print` relies on
    // that for its mean.
    this.figures.set(figure, [...(this.figures.get(figure) ?? []), Number(value)]);
  }

  print(): void {
    const columns = (...cells: (string | number)[]) => cells.map(cell => String(cell).padStart(9)).join('');
    console.log(`\n${columns('tried', 'done', 'refused', 'unjudged', 'harmed')}`);
    for (const [action, { done, refused, unjudged, harmed }] of this.tallies) {
      console.log(`${columns(done + refused + unjudged + harmed, done, refused, unjudged, harmed)}  ${action}`);
    }
    if (this.refusals.size) console.log('\nRefused:');
    // The most frequent sentence comes first. Sorting a copy leaves the map as it is.
    for (const [sentence, files] of [...this.refusals].sort((a, b) => b[1].length - a[1].length)) {
      console.log(`${columns(files.length)}  ${sentence} (first in ${files[0]})`);
    }
    if (this.excuses.size) console.log('\nNot judged:');
    // The count includes repeats, while each file is named once: two attempts excused on one file
    // show 2 and a single name.
    for (const [reason, files] of this.excuses)
      console.log(`${columns(files.length)}  ${reason} (${[...new Set(files)].join(', ')})`);
    if (this.figures.size) console.log(`\n${columns('values', 'mean', 'median', 'least', 'most')}`);
    for (const [figure, values] of this.figures) {
      // Without the comparison numbers would be sorted as text, 10 before 9.
      const sorted = values.toSorted((a, b) => a - b);
      const mean = values.reduce((sum, value) => sum + value) / values.length;
      // For an even count the median is the upper of the middle two: 1, 2, 3 and 10 give 3, beside
      // a mean of 4. Three digits are kept, so 1234 is shown as 1230.
      const shown = [mean, sorted[sorted.length >> 1]!, sorted[0]!, sorted.at(-1)!].map(value => Number(value.toPrecision(3)));
      console.log(`${columns(values.length, ...shown)}  ${figure}`);
    }
  }

  private tally(action: string): Tally {
    // The tally itself is handed out, not a copy, so that the callers' `++` counts.
    if (!this.tallies.has(action)) this.tallies.set(action, { done: 0, refused: 0, unjudged: 0, harmed: 0 });
    return this.tallies.get(action)!;
  }
}

function addRemark(remarks: Remarks, sentence: string, fileName: string): void {
  // Sentences that differ only after the cut share one entry.
  const key = sentence.slice(0, LONGEST_REMARK);
  remarks.set(key, [...(remarks.get(key) ?? []), fileName]);
}
