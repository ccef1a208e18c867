// Reads the letters of a font that doesn't tell them from all of its shapes together: whoever makes a font puts its letters in the
// order of the alphabet, so a shape that looks like two letters can only be the one that fits between its neighbours.
import { best, smallest, sum } from '../base/numbers';
import { difference, shapesIn, type KnownShape, type Shape } from './glyphShapes';

const between = (first: string, last: string) => {
  const [from, to] = [first.codePointAt(0)!, last.codePointAt(0)!];
  return String.fromCodePoint(...Array.from({ length: to - from + 1 }, (_, index) => from + index));
};
const LETTERS = between('A', 'Z') + between('a', 'z');
/** Some fonts have the digits behind the letters. */
const LETTERS_AND_DIGITS = between('0', '9') + LETTERS + between('0', '9');
const LIGATURES = 'ﬀﬁﬂﬃﬄ';
/** That of the first TrueType fonts, which many have kept. */
const OLD_ORDER = `${between('!', '~')}ÄÅÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü†°¢£§•¶ß®©™´¨≠ÆØ∞±≤≥¥µ∂∑∏π∫ªºΩæø¿¡¬√ƒ≈∆«»…ÀÃÕŒœ–—“”‘’÷◊ÿŸ⁄¤‹›ﬁﬂ‡·‚„‰ÂÊÁËÈÍÎÏÌÓÔÒÚÛÙıˆ˜¯˘˙˚¸˝˛ˇŁłŠšŽž¦ÐðÝýÞþ−×¹²³½¼¾₣ĞğİŞşĆćČčđ`;
/** The number of its first sign: a blank and three that draw nothing come before. */
const FIRST_NUMBER = 4;
/** That of Office's newer ones, where accented letters stand beside their plain ones or behind all. */
const LETTERS_FIRST = `AÀÁÂÃÄÅÆBCÇDEÈÉÊËFGHIÌÍÎÏJKLMNÑOÒÓÔÕÖØŒPQRSTUÙÚÛÜVWXYÝZaàáâãäåæbcçdeèéêëfﬁﬂghiìíîïjklmnñoòóôõöøœpqrsßtuùúûüvwxyýÿz${between('À', 'ÿ')}?!,;:.…‘’“”‚„‹›«»/|\\-–—_•·()[]{}*†‡§^~'"&@©™°#0123456789+×÷=<>±%®€$£¥${between('À', 'ÿ')}`;
/** What fonts hold, in their order. */
const ROWS = [
  `${between('!', '~')}${between('¡', '¬')}${between('®', 'ÿ')}ŒœŠšŸŽžƒ–—‘’‚“”„†‡•…‰‹›€™`,
  OLD_ORDER,
  LETTERS_FIRST,
  `${between('!', '~')}${between('А', 'я')}`,
].map(row => row + LIGATURES);
const FACES = ['Times', 'Helvetica', 'Courier'].flatMap(family => {
  const slanted = family === 'Times' ? 'Italic' : 'Oblique';
  return [family === 'Times' ? 'Times-Roman' : family, ...['Bold', slanted, `Bold${slanted}`].map(style => `${family}-${style}`)];
});

/** Fewer tell nothing, not even where each has the number that it has in most fonts. */
export const FEWEST_SHAPES = 4;
const FEWEST_IN_ORDER = 12;
/** A shape may stand out of the order, at this cost. */
const OUT_OF_ORDER = 0.12;
/** A letter of ASCII is the likelier one, also for Cyrillic letters that look the same. */
const RARENESS = 0.04;
/** Of the shapes, and for each on average. In fonts that do worse, up to half of the letters would be wrong. */
const [LEAST_IN_ORDER, HIGHEST_COST] = [0.9, 0.25];
/** A sign that also has the right number may differ by so much. */
const SOMEWHAT_LIKE = 0.4;

interface Reading {
  signs: string[];
  /** Of those in order. */
  count: number;
  cost: number;
}

/** By their numbers in the font; without those that aren't sure. */
export function lettersInOrder(shapes: Map<number, Shape>): Map<number, string> {
  const read = new Map([...inOrder(shapes), ...atUsualPlaces(shapes)]);
  return new Map(Array.from(read, ([number, sign]) => [number, LIGATURES.includes(sign) ? sign.normalize('NFKC') : sign]));
}

function inOrder(shapes: Map<number, Shape>): Map<number, string> {
  if (shapes.size < FEWEST_IN_ORDER) return new Map();
  const numbers = [...shapes.keys()].sort((a, b) => a - b);
  const ordered = numbers.map(number => shapes.get(number)!);
  const face = best(FACES, one => -cheapestWay(ordered, shapesIn(one, LETTERS_AND_DIGITS)).cost)!;
  const readings = ROWS.map(row => cheapestWay(ordered, shapesIn(face, row)));
  const { signs, count, cost } = best(readings, reading => -reading.cost)!;
  const isSure = count >= LEAST_IN_ORDER * numbers.length && cost <= HIGHEST_COST * numbers.length;
  return new Map(isSure ? numbers.map((number, index) => [number, signs[index]!]) : []);
}

/** Parts of a font often keep the numbers that its signs had in the whole. */
function atUsualPlaces(shapes: Map<number, Shape>): Map<number, string> {
  const placed = Array.from(shapes, ([number, shape]) => ({ number, shape, sign: OLD_ORDER[number - FIRST_NUMBER] ?? '' }));
  const all = placed.map(({ sign }) => sign).join('');
  const readings = FACES.map(face => {
    const known = new Map(shapesIn(face, all).map(({ sign, shape }) => [sign, shape]));
    const signs = placed.map(one => ({
      ...one,
      unlikeness: known.has(one.sign) ? difference(one.shape, known.get(one.sign)!) : 1,
    }));
    const plain = signs.filter(({ sign }) => sign && sign <= '~');
    return { signs, count: plain.length, cost: sum(plain.map(({ unlikeness }) => unlikeness)) };
  });
  const { signs, count, cost } = best(readings, reading => -reading.cost)!;
  if (count < FEWEST_SHAPES || cost > HIGHEST_COST * count) return new Map();
  // Behind those of ASCII, some fonts have an order of their own.
  return new Map(
    signs
      .filter(({ sign, unlikeness }) => sign && (sign <= '~' || unlikeness <= SOMEWHAT_LIKE))
      .map(({ number, sign }) => [number, sign]),
  );
}

/** As two texts are compared: `costs[i][j]` is that of the first i shapes, read as some of the first j signs. */
function cheapestWay(shapes: Shape[], known: KnownShape[]): Reading {
  const differences = shapes.map(shape =>
    known.map(({ sign, shape: other }) => difference(shape, other) + (sign > '~' ? RARENESS : 0)),
  );
  const alone = differences.map(own => smallest(own) + OUT_OF_ORDER);
  const costs = [new Float64Array(known.length + 1)];
  for (const [index, own] of differences.entries()) {
    const [above, row] = [costs[index]!, new Float64Array(known.length + 1)];
    row[0] = above[0]! + alone[index]!;
    for (let sign = 1; sign <= known.length; sign++)
      row[sign] = Math.min(row[sign - 1]!, above[sign]! + alone[index]!, above[sign - 1]! + own[sign - 1]!);
    costs.push(row);
  }

  const signs: string[] = [];
  let [sign, count] = [known.length, 0];
  for (let index = shapes.length; index > 0; index--) {
    const [row, above, own] = [costs[index]!, costs[index - 1]!, differences[index - 1]!];
    while (sign > 0 && row[sign] === row[sign - 1]) sign--;
    const isInOrder = sign > 0 && row[sign] === above[sign - 1]! + own[sign - 1]!;
    signs.unshift(known[isInOrder ? sign - 1 : own.indexOf(smallest(own))]!.sign);
    if (isInOrder) [sign, count] = [sign - 1, count + 1];
  }
  return { signs, count, cost: costs.at(-1)!.at(-1)! };
}
