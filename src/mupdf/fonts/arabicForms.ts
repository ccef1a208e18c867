// Arabic letters have up to four shapes, by how they join their neighbours, and each shape has a character of its own. Many files tell
// only the letter, though each of its shapes has a code.

/** A code that reads as some text, and how wide it is, in thousandths of the font's size. */
export interface ToldCode {
  code: number;
  text: string;
  width: number;
}

let shapes: Map<string, string[]> | undefined;

/** Of a letter, or of a pair such as "لا": alone, at a word's end, at its beginning, and within it. */
function shapesOf(text: string): string[] {
  if (!shapes) {
    shapes = new Map();
    for (let codePoint = 0xfb50; codePoint <= 0xfefc; codePoint++) {
      const shape = String.fromCodePoint(codePoint);
      const told = shape.normalize('NFKC');
      if (told !== shape) shapes.set(told, [...(shapes.get(told) ?? []), shape].slice(0, 4));
    }
  }
  return shapes.get(text) ?? [];
}

/**
 * Fonts hold a letter's shapes in this order, and those that begin a word or stand within it are narrow. `widthOf` answers the width of a
 * shape's character in the font that stands in, if it has one. The answer holds the characters to draw, by code.
 */
export function arabicShapes(codes: readonly ToldCode[], widthOf: (shape: string) => number | undefined): Map<number, string> {
  const letters = new Map<string, ToldCode[]>();
  const toldShapes = new Set(codes.map(({ text }) => text));
  for (const told of codes) if (shapesOf(told.text).length) letters.set(told.text, [...(letters.get(told.text) ?? []), told]);

  const groups = [...letters].map(([text, told]) => ({
    told: told.toSorted((a, b) => a.code - b.code),
    shapes: shapesOf(text).flatMap(shape => {
      const width = toldShapes.has(shape) ? undefined : widthOf(shape);
      return width === undefined ? [] : [{ shape, width }];
    }),
  }));
  const mean = (widths: number[]) => widths.reduce((sum, width) => sum + width, 0) / widths.length;
  const scale =
    mean(groups.flatMap(group => group.shapes.map(({ width }) => width))) /
    mean(groups.flatMap(group => group.told.map(({ width }) => width)));

  const chosen = new Map<number, string>();
  for (const { told, shapes } of groups) {
    if (!shapes.length) continue;
    const unlikeness = (order: number[]) =>
      order.reduce((sum, shape, at) => sum + Math.abs(told[at]!.width * scale - shapes[shape]!.width), 0);
    const [best = told.map(({ width }) => nearestOf(shapes, width * scale))] = ordersOf(told.length, shapes.length).sort(
      (a, b) => unlikeness(a) - unlikeness(b),
    );
    best.forEach((shape, at) => chosen.set(told[at]!.code, shapes[shape]!.shape));
  }
  return chosen;
}

const nearestOf = (shapes: { width: number }[], width: number) =>
  shapes.reduce((best, shape, at) => (Math.abs(shape.width - width) < Math.abs(shapes[best]!.width - width) ? at : best), 0);

/** Every way to take that many of the shapes in their order. None when there are more codes than shapes. */
function ordersOf(codes: number, shapes: number, from = 0): number[][] {
  if (!codes) return [[]];
  return Array.from({ length: shapes - from }, (_, step) => from + step).flatMap(first =>
    ordersOf(codes - 1, shapes, first + 1).map(rest => [first, ...rest]),
  );
}
