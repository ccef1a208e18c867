// Knows joined letters, such as the "ti" of Word on a Mac, by their shape: they look like their letters side by side. Everybody who meets
// a glyph that may be some asks here.
import type { Font } from 'mupdf';
import { groupBy } from '../base/groups';
import { sum } from '../base/numbers';
import { SUBSET_PREFIX } from '../fonts/describeFont';
import { difference, inkOf, shapeOf, type Shape } from './glyphShapes';

const JOINED = 'ff fi fl ffi ffl ft fft fj tf ttf tt ti tí tì tî tï tti Th ct st'.split(' ');
/** The letters that are joined, and those that most of them are made of. */
export const JOINED_LETTERS: ReadonlySet<string> = new Set(JOINED.join(''));
const USUAL_LETTERS = ['f', 't', 'i'];
/** Nothing but a vowel follows on "fl", which looks nearly like "fi". */
export const CONSONANT = /^[b-df-hj-np-tv-xz]/;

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

/** Without what names a part of it, as in "ABCDEF+Calibri", "Calibri-Identity-H" and "AdvOT1234+fb". */
const wholeName = (name: string) => name.replace(SUBSET_PREFIX, '').replace(/(\+\w\w|-Identity-[HV])$/, '');
/** Without its weight and slant. */
export const familyOf = (name: string) => wholeName(name).replace(/[-,].*/, '');

/** The single letters by which joined ones are known. */
export interface Alphabet<Letter> {
  letters: ReadonlyMap<string, Letter>;
  isOfOtherWeight: boolean;
}

/** For the first font. Its other weights count where all of its parts lack usual letters. */
export function alphabetOf<Letter>(fonts: readonly { name: string; letters: ReadonlyMap<string, Letter> }[]): Alphabet<Letter> {
  const family = familyOf(fonts[0]!.name);
  const weights = groupBy(
    fonts.filter(({ name }) => familyOf(name) === family),
    ({ name }) => wholeName(name),
  ).map(parts => new Map(parts.toReversed().flatMap(({ letters }) => [...letters])));
  const letters = weights.find(hasUsualLetters) ?? weights[0]!;
  return { letters, isOfOtherWeight: letters !== weights[0] };
}

export const hasUsualLetters = (letters: { has(letter: string): boolean }) => USUAL_LETTERS.every(letter => letters.has(letter));

/** Answers, for the width of a glyph, which joined letters it may be. `widthOf` tells that of a single letter, where it is known. */
export function joinedLettersByWidth(widthOf: (letter: string) => number | undefined): (width: number) => string[] {
  const widths = JOINED.map(text => ({ text, width: sum(Array.from(text, letter => widthOf(letter) ?? NaN)) }));
  const known = widths.filter(({ width }) => !Number.isNaN(width));
  return width => known.filter(one => Math.abs(one.width - width) <= ABOUT_AS_WIDE).map(({ text }) => text);
}

const widthOf = ({ font, gid }: FontGlyph) => font.advanceGlyph(gid);

interface Likeness {
  text: string;
  unlikeness: number;
}

/** Reads joined letters by the single ones of a font. */
export class JoinedShapes {
  private readonly shapes = new Map<string, Shape | undefined>();
  private readonly inks = new Map<string, Ink>();
  private readonly most: number;
  private readonly asWideAs: (width: number) => string[];

  /** `size` is that of the font, if it isn't 1. */
  constructor(
    private readonly letters: { get(letter: string): FontGlyph | undefined },
    isOfOtherWeight: boolean,
    private readonly size?: [across: number, up: number],
  ) {
    this.asWideAs = joinedLettersByWidth(letter => letters.get(letter) && widthOf(letters.get(letter)!));
    this.most = isOfOtherWeight ? MOST_DIFFERENT_WEIGHT : MOST_DIFFERENT;
  }

  /** Nothing unless it is sure. `mayBe` is false for those that something else speaks against. */
  read(glyph: FontGlyph, mayBe: (text: string) => boolean): string | undefined {
    const texts = this.asWideAs(widthOf(glyph)).filter(mayBe);
    const shape = texts.length ? shapeOf(glyph.font, glyph.gid, this.size) : undefined;
    if (!shape) return undefined;
    const alike = texts.map(text => {
      const joined = this.shapeOf(text);
      return { text, unlikeness: joined ? difference(shape, joined) : Infinity };
    });
    let ink: Ink | undefined;
    const endsIn = (side: Side, one: string, other: string) =>
      one === other || likelier((ink ??= inkOfGlyph(glyph, this.size)), this.inkOf(one), this.inkOf(other), side) >= SURE;
    const isBetter = (one: Likeness, other: Likeness) =>
      one.unlikeness <= MUCH_NEARER * other.unlikeness ||
      (endsIn('left', one.text[0]!, other.text[0]!) && endsIn('right', one.text.at(-1)!, other.text.at(-1)!));
    const [nearest, next] = alike
      .filter(one => one.unlikeness <= this.most / NEARER && alike.every(other => isBetter(one, other)))
      .sort((a, b) => a.unlikeness - b.unlikeness);
    const isSure = nearest && nearest.unlikeness <= Math.min(this.most, NEARER * (next?.unlikeness ?? Infinity));
    return isSure ? nearest.text : undefined;
  }

  private shapeOf(text: string): Shape | undefined {
    if (!this.shapes.has(text)) {
      const parts = Array.from(text, letter => this.letters.get(letter)!);
      const [fonts, gids] = [parts.map(({ font }) => font), parts.map(({ gid }) => gid)];
      this.shapes.set(text, shapeOf(fonts, gids, this.size));
    }
    return this.shapes.get(text);
  }

  private inkOf(letter: string): Ink {
    const ink = this.inks.get(letter) ?? inkOfGlyph(this.letters.get(letter)!, this.size);
    this.inks.set(letter, ink);
    return ink;
  }
}

type Side = 'left' | 'right';

interface Ink {
  pixels: Uint8ClampedArray;
  left: number;
  right: number;
}

function inkOfGlyph({ font, gid }: FontGlyph, [across, up] = [1, 1]): Ink {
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
function likelier(joined: Ink, one: Ink, other: Ink, side: Side): number {
  const width = Math.max(one.right - one.left, other.right - other.left);
  const startOf = ({ left, right }: Ink) => (side === 'left' ? left : right - width);
  const [start, startOfOne, startOfOther] = [startOf(joined), startOf(one), startOf(other)];
  let [lead, most] = [0, 0];
  for (let row = 0; row < SIDE * SIDE; row += SIDE) {
    for (let x = row; x < row + width; x++) {
      const ink = joined.pixels[start + x] ?? 0;
      const ofOne = one.pixels[startOfOne + x] ?? 0;
      const ofOther = other.pixels[startOfOther + x] ?? 0;
      lead += Math.abs(ink - ofOther) - Math.abs(ink - ofOne);
      most += Math.abs(ofOne - ofOther);
    }
  }
  return most ? lead / most : 0;
}
