// Knows joined letters, such as the "ti" of Word on a Mac, by their shape: they look like their letters side by side. Everybody who meets
// a glyph that may be some asks here.
import type { Font } from 'mupdf';
import { groupBy } from '../base/groups';
import { sum } from '../base/numbers';
import { difference, inkOf, shapeOf } from './glyphShapes';

const JOINED = 'ff fi fl ffi ffl ft fft fj tf ttf tt ti tí tì tî tï tti Th ct st'.split(' ');
/** The letters that are joined, and those that most of them are made of. */
export const JOINED_LETTERS: ReadonlySet<string> = new Set(JOINED.join(''));
const USUAL_LETTERS = ['f', 't', 'i'];

/** Of the text size: joined letters are about as wide as single ones. */
const ABOUT_AS_WIDE = 0.12;
/** Signs and single letters other than "h" and "®" differ by more from all joined letters. */
const MOST_DIFFERENT = 0.2;
/** From letters of another weight. */
const MOST_DIFFERENT_WEIGHT = 0.25;
/** Of how much it differs from one with the same ends, such as "ti" from "tti". */
const NEARER = 0.85;
/** Of how much it differs from another one: then their ends aren't asked. */
const MUCH_NEARER = 0.4;
/** From -1 to 1: how surely the ink at an end is that of one letter, and not of another. */
const SURE = 0.25;

/** Pixels for a text size, and around a glyph's origin. */
const [SCALE, SIDE] = [40, 160];
/** Of 255 levels: less is the edge of a stroke. */
const FAINTEST = 76;

/** A glyph of a font program. */
export interface FontGlyph {
  font: Font;
  gid: number;
}

export interface KnownOfThem {
  /** False for those that something else speaks against. */
  mayBe?: (text: string) => boolean;
  /** The single letters are those of a bolder font, or of a lighter one. */
  isOfOtherWeight?: boolean;
  /** That of the font, if it isn't 1. */
  size?: [across: number, up: number];
}

/** Without what names a part of it, as in "ABCDEF+Calibri", "Calibri-Identity-H" and "AdvOT1234+fb". */
const wholeName = (name: string) => name.replace(/^[A-Z]{6}\+/, '').replace(/(\+\w\w|-Identity-[HV])$/, '');
/** Without its weight and slant. */
export const familyOf = (name: string) => wholeName(name).replace(/[-,].*/, '');

/** The single letters by which the joined ones of the first font are known. Its other weights count where its parts lack some. */
export function alphabetOf<Letter>(fonts: readonly { name: string; letters: ReadonlyMap<string, Letter> }[]): {
  letters: ReadonlyMap<string, Letter>;
  isOfOtherWeight: boolean;
} {
  const family = familyOf(fonts[0]!.name);
  const weights = groupBy(
    fonts.filter(({ name }) => familyOf(name) === family),
    ({ name }) => wholeName(name),
  ).map(parts => new Map(parts.toReversed().flatMap(({ letters }) => [...letters])));
  const letters = weights.find(hasUsualLetters) ?? weights[0]!;
  return { letters, isOfOtherWeight: letters !== weights[0] };
}

export const hasUsualLetters = (letters: { has(letter: string): boolean }) => USUAL_LETTERS.every(letter => letters.has(letter));

/** What a glyph of this width may be, by the widths of its letters, where they are known. */
export function joinedLettersAsWide(width: number, widthOf: (letter: string) => number | undefined): string[] {
  return JOINED.filter(text => Math.abs(sum(Array.from(text, letter => widthOf(letter) ?? Infinity)) - width) <= ABOUT_AS_WIDE);
}

/** Which joined letters a glyph shows, by single ones of the same font; nothing unless that is sure. */
export function joinedLettersOf(
  glyph: FontGlyph,
  letterOf: (letter: string) => FontGlyph | undefined,
  { mayBe = () => true, isOfOtherWeight, size }: KnownOfThem = {},
): string | undefined {
  const most = isOfOtherWeight ? MOST_DIFFERENT_WEIGHT : MOST_DIFFERENT;
  const widthOf = ({ font, gid }: FontGlyph) => font.advanceGlyph(gid);
  const texts = joinedLettersAsWide(widthOf(glyph), letter => {
    const single = letterOf(letter);
    return single && widthOf(single);
  }).filter(mayBe);
  const shape = texts.length ? shapeOf(glyph.font, glyph.gid, size) : undefined;
  if (!shape) return undefined;
  const alike = texts.map(text => {
    const parts = Array.from(text, letter => letterOf(letter)!);
    const joined = shapeOf(
      parts.map(({ font }) => font),
      parts.map(({ gid }) => gid),
      size,
    );
    return { text, unlikeness: joined ? difference(shape, joined) : Infinity };
  });
  if (alike.every(({ unlikeness }) => unlikeness > most)) return undefined;

  const ink = edgesOf(glyph, size);
  const inks = new Map<string, Ink>();
  const inkOfLetter = (letter: string) => {
    if (!inks.has(letter)) inks.set(letter, edgesOf(letterOf(letter)!, size));
    return inks.get(letter)!;
  };
  const endsIn = (side: 'left' | 'right', one: string, other: string) =>
    one === other || likelier(ink, inkOfLetter(one), inkOfLetter(other), side) >= SURE;
  const isBetter = (one: (typeof alike)[number], other: (typeof alike)[number]) =>
    one.unlikeness <= MUCH_NEARER * other.unlikeness ||
    (endsIn('left', one.text[0]!, other.text[0]!) && endsIn('right', one.text.at(-1)!, other.text.at(-1)!));
  const [nearest, next] = alike
    .filter(one => alike.every(other => isBetter(one, other)))
    .sort((a, b) => a.unlikeness - b.unlikeness);
  const isSure = nearest && nearest.unlikeness <= Math.min(most, NEARER * (next?.unlikeness ?? Infinity));
  return isSure ? nearest.text : undefined;
}

interface Ink {
  pixels: Uint8ClampedArray;
  left: number;
  right: number;
}

function edgesOf({ font, gid }: FontGlyph, [across, up] = [1, 1]): Ink {
  const pixels = inkOf(font, gid, [SCALE * across, 0, 0, -SCALE * up, SIDE / 2, SIDE / 2], SIDE);
  let [left, right] = [SIDE, 0];
  pixels.forEach((ink, at) => {
    if (ink <= FAINTEST) return;
    left = Math.min(left, at % SIDE);
    right = Math.max(right, (at % SIDE) + 1);
  });
  return { pixels, left, right };
}

/** Looks only where the two letters differ: "fi" and "fl" are alike but for a dot. */
function likelier(joined: Ink, one: Ink, other: Ink, side: 'left' | 'right'): number {
  const width = Math.max(one.right - one.left, other.right - other.left);
  let [lead, most] = [0, 0];
  for (let y = 0; y < SIDE; y++) {
    for (let x = 0; x < width; x++) {
      const at = ({ pixels, left, right }: Ink) => pixels[y * SIDE + (side === 'left' ? left + x : right - 1 - x)] ?? 0;
      const [ink, a, b] = [at(joined), at(one), at(other)];
      lead += Math.abs(ink - b) - Math.abs(ink - a);
      most += Math.abs(a - b);
    }
  }
  return most ? lead / most : 0;
}
