// Counts what was tried, done, refused and harmed, and prints it.

const LONGEST_REMARK = 300;

interface Tally {
  done: number;
  refused: number;
  harmed: number;
}

export class Report {
  private readonly tallies = new Map<string, Tally>();
  private readonly refusals = new Map<string, string[]>();
  private readonly figures = new Map<string, number[]>();

  get isClean(): boolean {
    return [...this.tallies.values()].every(({ harmed }) => harmed === 0);
  }

  done(action: string): void {
    this.tally(action).done++;
  }

  refused(action: string, fileName: string, sentence: string): void {
    this.tally(action).refused++;
    const key = sentence.slice(0, LONGEST_REMARK);
    this.refusals.set(key, [...(this.refusals.get(key) ?? []), fileName]);
  }

  /** Printed at once, since a run is long. */
  harmed(action: string, fileName: string, complaint: string): void {
    this.tally(action).harmed++;
    console.log(`HARMED  ${fileName}, ${action}: ${complaint.slice(0, LONGEST_REMARK)}`);
  }

  /** One value of a figure whose mean, median and extremes are printed. True counts as 1, so that a mean is a share. */
  measure(figure: string, value: number | boolean): void {
    this.figures.set(figure, [...(this.figures.get(figure) ?? []), Number(value)]);
  }

  print(): void {
    const columns = (...cells: (string | number)[]) => cells.map(cell => String(cell).padStart(8)).join('');
    console.log(`\n${columns('tried', 'done', 'refused', 'harmed')}`);
    for (const [action, { done, refused, harmed }] of this.tallies) {
      console.log(`${columns(done + refused + harmed, done, refused, harmed)}  ${action}`);
    }
    if (this.refusals.size) console.log('\nRefused:');
    for (const [sentence, files] of [...this.refusals].sort((a, b) => b[1].length - a[1].length)) {
      console.log(`${columns(files.length)}  ${sentence} (first in ${files[0]})`);
    }
    if (this.figures.size) console.log(`\n${columns('values', 'mean', 'median', 'least', 'most')}`);
    for (const [figure, values] of this.figures) {
      const sorted = values.toSorted((a, b) => a - b);
      const mean = values.reduce((sum, value) => sum + value) / values.length;
      const shown = [mean, sorted[sorted.length >> 1]!, sorted[0]!, sorted.at(-1)!].map(value => Number(value.toPrecision(3)));
      console.log(`${columns(values.length, ...shown)}  ${figure}`);
    }
  }

  private tally(action: string): Tally {
    if (!this.tallies.has(action)) this.tallies.set(action, { done: 0, refused: 0, harmed: 0 });
    return this.tallies.get(action)!;
  }
}
