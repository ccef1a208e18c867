// The words that somebody has written onto a page with Fill & Sign, or into the fields of its form, as lines beside its own.
import { BASELINE, BOX_PADDING, LINE_HEIGHT, linesOf } from '../../../shared/boxText';
import type { AnnotationSummary } from '../../../shared/operations/annots';
import type { FormWidget } from '../../../shared/operations/forms';
import { overlap, type RowPlace } from '../../../shared/text/tableCells';

const USUAL_SIZE = 12;
/** Of a line's height in a field that leaves the size to the reader, and of the size: how far below the line's middle its letters stand. */
const [SHARE_OF_LINE, BELOW_MIDDLE] = [0.7, 0.35];
/** In sizes. */
const USUAL_LETTER = 0.5;
/** In sizes: by so much a hand sets a word higher or lower than its label. */
const NEAR = 0.6;

interface Written {
  texts: string[];
  start: number;
  letter: number;
  baseline: number;
  size: number;
}

type Lines = readonly (RowPlace | undefined)[];

/** What stands beside a label follows it, and is level with it. The rest comes last. */
export function withWrittenLines(lines: Lines, written: readonly RowPlace[]): Lines {
  const level = lines.flatMap((line, at) => (line?.words.length && line.direction[0] > 0.999 ? { line, at } : []));
  const placed = lines.map(line => [line]);
  const last: RowPlace[] = [];
  for (const word of written) {
    const beside = level.filter(({ line }) => Math.abs(line.baseline - word.baseline) < NEAR * Math.max(line.size, word.size));
    const label = beside.reduce<(typeof level)[0] | undefined>(
      (nearest, own) => (own.line.start < word.start && own.line.start > (nearest?.line.start ?? -Infinity) ? own : nearest),
      undefined,
    );
    if (label && !beside.some(({ line }) => overlap(line, word)))
      placed[label.at]!.push({ ...word, baseline: label.line.baseline });
    else last.push(word);
  }
  return [...placed.flat(), ...last];
}

export function writtenLines(items: readonly AnnotationSummary[], widgets: readonly FormWidget[] = []): RowPlace[] {
  const written = items.filter(({ fillSign, hidden }) => !hidden && (fillSign === 'text' || fillSign === 'date'));
  const filled = widgets.filter(({ hidden, password, turn }) => !hidden && !password && turn === 0);
  return [...written.map(ofItem), ...filled.map(ofField)].flatMap(linesAt).filter(({ words }) => words.length);
}

function ofItem({ bounds: [left, top, right], contents, fontSize: size = USUAL_SIZE }: AnnotationSummary): Written {
  const texts = linesOf(contents);
  const start = left + BOX_PADDING.side;
  const letter = (right - BOX_PADDING.side - start) / Math.max(...texts.map(({ length }) => length), 1);
  return { texts, start, letter, baseline: top + BOX_PADDING.top + BASELINE * size, size };
}

function ofField(widget: FormWidget): Written {
  const { multiline } = widget;
  const [left, top, right, bottom] = widget.rect;
  const texts = textsOf(widget);
  const isOneLine = !multiline && texts.length < 2;
  const size = widget.fontSize || Math.min(USUAL_SIZE, isOneLine ? SHARE_OF_LINE * (bottom - top) : USUAL_SIZE);
  const longest = Math.max(...texts.map(({ length }) => length), 1);
  const letter = Math.min(USUAL_LETTER * size, (right - left - 2 * BOX_PADDING.side) / longest);
  const baseline = isOneLine ? (top + bottom) / 2 + BELOW_MIDDLE * size : top + BOX_PADDING.top + BASELINE * size;
  return { texts, start: left + BOX_PADDING.side, letter, baseline, size };
}

function textsOf({ type, value, values, options = [] }: FormWidget): string[] {
  if (type === 'text') return linesOf(value);
  if (type !== 'combobox' && type !== 'listbox') return [];
  return values.map(chosen => options.find(option => option.value === chosen)?.label ?? chosen);
}

function linesAt({ texts, start, letter, baseline, size }: Written): RowPlace[] {
  return texts.map((text, line): RowPlace => {
    const words = [...text.matchAll(/\S+/g)].map(({ 0: word, index: from }) => {
      const to = from + word.length;
      return { text: word, from, to, start: start + from * letter, end: start + to * letter, isApart: false };
    });
    const letters = { left: 0, right: text.length };
    const end = start + text.length * letter;
    return { text, direction: [1, 0], baseline: baseline + LINE_HEIGHT * line * size, size, start, end, words, letters };
  });
}
