// Tells which figures a page raises behind others, as in 10⁵, m² and s⁻¹: without that, they are other numbers.
import type { TextChar, TextLine } from '../../shared/operations/core';

/** Of the size of what they stand behind. Some are raised by hand, and hardly smaller. */
const [SMALLER, HIGHER, HIGHEST] = [0.92, 0.2, 0.8];
const FIGURE = /^[\d+/\-\u2010-\u2015\u2212]$/;
/** Behind a longer word, it is the number of a note. */
const RAISED_TO_POWER = /(?:[\d)\]⟩]|(?<!\p{L})\p{L}{1,2})$/u;
const LONGEST_BASE = 3;
/** No note has it, so it stands behind any unit: mol⁻¹, min⁻¹. */
const BELOW_ZERO = /^[-\u2010-\u2015\u2212]\d/;

export function withRaisedFigures(line: TextLine): TextLine {
  const raised = new Set<TextChar>();
  let base = -1;
  line.chars.forEach((char, at) => {
    if (base < 0 || !isRaisedBehind(line, line.chars[base]!, char)) return void (base = at);
    const before = line.chars.slice(Math.max(0, base + 1 - LONGEST_BASE), base + 1).map(({ c }) => c);
    const power = line.chars.slice(base + 1, base + 3).map(({ c }) => c);
    if (RAISED_TO_POWER.test(before.join('')) || BELOW_ZERO.test(power.join(''))) raised.add(char);
  });
  return raised.size ? { ...line, chars: line.chars.map(char => (raised.has(char) ? { ...char, isRaised: true } : char)) } : line;
}

function isRaisedBehind({ direction: [dx, dy] }: TextLine, base: TextChar, { c, size, origin }: TextChar): boolean {
  if (size > SMALLER * base.size || !FIGURE.test(c)) return false;
  const rise = (origin[0] - base.origin[0]) * dy - (origin[1] - base.origin[1]) * dx;
  return rise > HIGHER * base.size && rise < HIGHEST * base.size;
}
