// Court papers, bills and drafts count their lines. This tells them from lists and tables, whose numbers belong to what they say.

/** So many of the lines go on in mid-sentence on the next. The rows of a table don't. */
const RUNNING = 0.25;
/** And so many of those had no room for the next word. The entries of a list are of any length. */
const FULL = 0.6;

interface CountedLine {
  text: string;
  left: number;
  right: number;
}

/** Whether their sentences go on from line to line. Shorter lines than `fewestWords` tell nothing. */
export function areOfOneText(lines: readonly CountedLine[], fewestWords: number): boolean {
  const goOn = lines.flatMap((line, index) => {
    const next = /^\s*(\p{Ll}\S*)/u.exec(lines[index + 1]?.text ?? '')?.[1];
    const isUnfinished = /[\p{L},-]\s*$/u.test(line.text) && line.text.trim().split(/\s+/).length >= fewestWords;
    return next && isUnfinished ? [{ ...line, next }] : [];
  });
  // The longest may have a stamp behind it.
  const [, edge = 0] = lines.map(({ right }) => right).sort((a, b) => b - a);
  const full = goOn.filter(({ text, left, right, next }) => right + ((right - left) / text.length) * (next.length + 1) > edge);
  return goOn.length >= RUNNING * lines.length && full.length >= FULL * goOn.length;
}
