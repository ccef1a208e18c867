// Joined letters that a font tells as something else, such as the "ti" of Word on a Mac, whose code is that of "A", or the "fi" of
// Ghostscript, which is told as "i". Each is compared with its letters side by side, drawn by the same font. What it says is written
// into the font's own map, from which everybody reads: searches, redaction, the editor and Word files.
import type { Font, PDFDocument, PDFObject, Text } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { listen } from '../../mupdf/drawing/listen';
import { mupdf } from '../../mupdf/library';
import { copier } from '../../mupdf/objects/copier';
import { entries, get, isPresent, latin, n, numbers, objectId, s } from '../base/pdfObjects';
import { cidWidths } from '../fonts/cidMetrics';
import { toUnicodeMap } from '../fonts/cmaps';
import { fontDictionaries, fontFile, SUBSET_PREFIX } from '../fonts/describeFont';
import { difference, inkOf, shapeOf, type Shape } from './glyphShapes';

const LIGATURES = 'ff fi fl ffi ffl ft fft tf ttf tt ti tí tì tî tï tti Th'.split(' ');
const PARTS = new Set(LIGATURES.join(''));
/** Of the text size: a ligature is about as wide as its letters. */
const ABOUT_AS_WIDE = 0.12;
/** Of two glyphs told as one letter, the wider one may be joined letters. */
const WIDER = 0.02;
/** Signs and single letters other than "h" and "®" differ by more from all of them. */
const MOST_DIFFERENT = 0.2;
/** From letters of another weight. */
const MOST_OF_KIN = 0.25;
/** Of how much it differs from one with the same ends, such as "ti" from "tti". */
const NEARER = 0.85;
/** From -1 to 1: how surely the ink at an edge is that of one letter, and not of another. */
const SURE = 0.25;
/** Of how much it differs from another one: then nothing else is asked. */
const MUCH_NEARER = 0.4;
/** Longer ones are those of Chinese or of whole fonts. */
const LONGEST_MAP = 16_000;
const MOST_CODES = 1000;
const MOST_UNTOLD = 20;
const WHOLE_FONT = /<0000>\s*<[\da-f]{2}ff>\s*[<[]/i;
const TRIAL_SIZE = 24;
/** Pixels for a text size, around a glyph's origin; and the edge of a stroke. */
const [SCALE, SIDE, FAINTEST] = [40, 160, 76];
const FIRST_SIGN = 0x21;

interface Doubted {
  font: PDFObject;
  name: string;
  bytes: 1 | 2;
  codes: number[];
  /** With the letter that it is told as, where another glyph is, too. */
  doubtful: Map<number, string | undefined>;
}

interface Drawn {
  gid: number;
  text: string;
}

interface Tried {
  font: Font;
  glyphs: Map<number, Drawn>;
}

const seen = new WeakMap<PDFDocument, Set<number>>();

/** Comes before the page is drawn or read for the first time. */
export function proveCodes(pdf: PDFDocument, pageIndex: number): void {
  const known = seen.get(pdf) ?? new Set<number>();
  seen.set(pdf, known);
  const page = pdf.findPage(pageIndex);
  const id = objectId(page) ?? -1 - pageIndex;
  if (known.has(id)) return;
  known.add(id);
  const fonts: Doubted[] = [];
  const collect = (resources: PDFObject, depth: number) => {
    for (const [, font] of entries(get(resources, 'Font'))) {
      const number = objectId(font);
      if (number === null || fonts.some(other => objectId(other.font) === number)) continue;
      const doubted = attempt(() => doubtsOf(font, !known.has(number)));
      known.add(number);
      if (doubted) fonts.push(doubted);
    }
    for (const [, form] of depth ? entries(get(resources, 'XObject')) : []) {
      const number = objectId(form);
      if (number === null || known.has(number)) continue;
      known.add(number);
      if (s(get(form, 'Subtype')) === 'Form') collect(get(form, 'Resources'), depth - 1);
    }
  };
  collect(page.getInheritable('Resources'), 4);
  for (const font of fonts) if (font.doubtful.size) attempt(() => prove(pdf, font, kinOf(font, fonts)));
}

/** The same font's other parts first, then its other weights. */
function kinOf(font: Doubted, fonts: Doubted[]): Doubted[] {
  const familyOf = ({ name }: Doubted) => name.replace(/[-,].*/, '');
  const others = fonts.filter(other => other !== font && familyOf(other) === familyOf(font));
  return others.sort((a, b) => Number(b.name === font.name) - Number(a.name === font.name));
}

/** By what its dictionaries say alone. */
function doubtsOf(font: PDFObject, isNew: boolean): Doubted | undefined {
  const { subtype, descendant, descriptor, encoding } = fontDictionaries(font);
  const isComposite = subtype === 'Type0';
  if (subtype === 'Type3' || !fontFile(descriptor)) return undefined;
  const name = s(get(font, 'BaseFont'))
    .replace(SUBSET_PREFIX, '')
    .replace(/-Identity-[HV]$/, '');
  const known: Doubted = { font, name, bytes: isComposite ? 2 : 1, codes: [], doubtful: new Map() };
  // A simple font with an encoding tells its letters twice.
  const mayLie = isComposite ? /^Identity-[HV]$/.test(s(encoding)) : !isPresent(encoding);
  const stream = get(font, 'ToUnicode');
  if (!isNew || !mayLie || !stream.isStream()) return known;
  const map = latin(stream);
  if (map.length > LONGEST_MAP || WHOLE_FONT.test(map)) return known;
  const texts = toUnicodeMap(stream);
  if (!texts.size) return known;
  const widths = isComposite ? cidWidths(descendant) : simpleWidths(font);
  const widthOf = (code: number) => widths.get(code) ?? n(get(descendant, 'DW'), 1000);
  const untold = [...widths.keys()].filter(code => !texts.has(code));
  // Some fonts state widths for glyphs that no page shows.
  if (untold.length <= MOST_UNTOLD) for (const code of untold) known.doubtful.set(code, undefined);
  const byText = new Map<string, number[]>();
  for (const [code, text] of texts) if (PARTS.has(text)) byText.set(text, [...(byText.get(text) ?? []), code]);
  for (const [text, codes] of byText) {
    if (codes.length < 2) continue;
    const least = Math.min(...codes.map(widthOf));
    for (const code of codes) if (widthOf(code) > least + 1000 * WIDER) known.doubtful.set(code, text);
  }
  // Quartz numbers glyphs in the order of their use, and writes this where it knows none of them.
  const isItself = [...texts].every(([code, text], at) => code === FIRST_SIGN + at && text === String.fromCharCode(code));
  if (!isComposite && isItself) for (const code of texts.keys()) known.doubtful.set(code, undefined);
  return { ...known, codes: [...new Set([...known.doubtful.keys(), ...texts.keys()])] };
}

function simpleWidths(font: PDFObject): Map<number, number> {
  const first = n(get(font, 'FirstChar'));
  return new Map(numbers(get(font, 'Widths')).flatMap((width, at) => (width ? [[first + at, width] as const] : [])));
}

function codesOf({ font, bytes, codes }: Doubted): number[] {
  if (codes.length) return codes;
  return bytes === 1 ? [...simpleWidths(font).keys()] : [...toUnicodeMap(get(font, 'ToUnicode')).keys()].slice(0, MOST_CODES);
}

function prove(pdf: PDFDocument, doubted: Doubted, kin: Doubted[]): void {
  const tried: Tried[] = [];
  const attemptFont = (one: Doubted) => {
    const answer = tryFont(pdf, one, codesOf(one));
    if (answer) tried.push(answer);
    return answer;
  };
  type Letters = Map<string, { font: Font; gid: number }>;
  const learn = (letters: Letters, { font, glyphs }: Tried, { doubtful }: Doubted) => {
    for (const [code, { gid, text }] of glyphs)
      if (PARTS.has(text) && !doubtful.has(code) && !letters.has(text)) letters.set(text, { font, gid });
  };
  const hasAll = (letters: Letters) => [...'fti'].every(letter => letters.has(letter));
  try {
    const own = attemptFont(doubted);
    if (!own) return;
    const ofOwn: Letters = new Map();
    learn(ofOwn, own, doubted);
    let letters = ofOwn;
    let weight = doubted.name;
    for (const other of kin) {
      if (hasAll(letters)) break;
      const answer = attemptFont(other);
      if (!answer) continue;
      // Letters of two weights side by side are like neither.
      if (other.name !== weight) [letters, weight] = [new Map(), other.name];
      learn(letters, answer, other);
    }
    if (!hasAll(letters)) letters = ofOwn;
    const most = letters === ofOwn || weight === doubted.name ? MOST_DIFFERENT : MOST_OF_KIN;
    const drawable = LIGATURES.filter(text => [...text].every(letter => letters.has(letter))).map(text => {
      const parts = Array.from(text, letter => letters.get(letter)!);
      const width = parts.reduce((sum, { font, gid }) => sum + font.advanceGlyph(gid), 0);
      return { text, width, parts, shape: undefined as Shape | undefined };
    });
    const proven = new Map<number, string>();
    for (const [code, letter] of doubted.doubtful) {
      const drawn = own.glyphs.get(code);
      if (!drawn || drawn.gid <= 0) continue;
      const width = own.font.advanceGlyph(drawn.gid);
      const near = drawable.filter(one => (!letter || one.text.endsWith(letter)) && Math.abs(one.width - width) <= ABOUT_AS_WIDE);
      const shape = near.length ? shapeOf(own.font, drawn.gid) : undefined;
      if (!shape) continue;
      const alike = near
        .map(one => {
          one.shape ??= shapeOf(
            one.parts.map(({ font }) => font),
            one.parts.map(({ gid }) => gid),
          );
          return { text: one.text, unlikeness: one.shape ? difference(shape, one.shape) : Infinity };
        })
        .sort((x, y) => x.unlikeness - y.unlikeness);
      const joined = inkOfGlyph(own.font, drawn.gid);
      const inkOfLetter = (sign: string) => inkOfGlyph(letters.get(sign)!.font, letters.get(sign)!.gid);
      const beats = (side: 'left' | 'right', one: string, other: string) =>
        one === other || likelier(joined, inkOfLetter(one), inkOfLetter(other), side) >= SURE;
      const isBetter = (one: (typeof alike)[0], other: (typeof alike)[0]) =>
        one.unlikeness <= MUCH_NEARER * other.unlikeness ||
        (beats('left', one.text[0]!, other.text[0]!) && beats('right', one.text.at(-1)!, other.text.at(-1)!));
      const [nearest, next] = alike[0]!.unlikeness <= most ? alike.filter(one => alike.every(other => isBetter(one, other))) : [];
      const isSure = nearest !== undefined && nearest.unlikeness <= Math.min(most, NEARER * (next?.unlikeness ?? Infinity));
      if (isSure) proven.set(code, nearest.text);
    }
    if (proven.size) enter(pdf, doubted, proven);
  } finally {
    for (const { font } of tried) font.destroy();
  }
}

interface Ink {
  pixels: Uint8ClampedArray;
  left: number;
  right: number;
}

function inkOfGlyph(font: Font, gid: number): Ink {
  const pixels = inkOf(font, gid, [SCALE, 0, 0, -SCALE, SIDE / 2, SIDE / 2], SIDE);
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

/** The later of two ranges counts. */
function enter(pdf: PDFDocument, { font, bytes }: Doubted, proven: Map<number, string>): void {
  const stream = get(font, 'ToUnicode');
  const hex = (value: number, digits: number) => value.toString(16).padStart(digits, '0');
  const ranges = [...proven].map(([code, text]) => {
    const at = hex(code, 2 * bytes);
    return `<${at}><${at}><${Array.from(text, letter => hex(letter.charCodeAt(0), 4)).join('')}>`;
  });
  const added = `${ranges.length} beginbfrange\n${ranges.join('\n')}\nendbfrange\nendcmap`;
  // With the journal on, this is a page that a change has just brought in: the map joins that change.
  pdf.beginImplicitOperation();
  try {
    stream.writeStream(latin(stream).replace(/endcmap/, added));
  } finally {
    pdf.endOperation();
  }
}

/** What the library draws for each code, and takes it for. It is tried on a page of its own. */
function tryFont(pdf: PDFDocument, { font: source, bytes }: Doubted, codes: readonly number[]): Tried | undefined {
  const glyphs = new Map<number, Drawn>();
  let font: Font | undefined;
  const shows = codes.map(
    (code, index) => `1 0 0 1 ${TRIAL_SIZE * index} 0 Tm <${code.toString(16).padStart(2 * bytes, '0')}> Tj`,
  );
  destroyAfter(new mupdf.PDFDocument(), scratch => {
    const copy = copier(pdf, scratch, { tolerant: true }).copy(source);
    const resources = scratch.addObject({ Font: { F: copy } });
    scratch.insertPage(-1, scratch.addPage([0, 0, 9, 9], 0, resources, `BT /F 1 Tf ${shows.join(' ')} ET`));
    let last: Drawn | undefined;
    const { device, finish } = listen({
      fillText: (text: Text, toPage) =>
        text.walk({
          showGlyph(face, matrix, gid, unicode) {
            const letter = unicode > 0 ? String.fromCodePoint(unicode) : '\ufffd';
            if (gid < 0) {
              if (last) last.text += letter;
              return;
            }
            font ??= new mupdf.Font(face.pointer);
            const code = codes[Math.round(mupdf.Matrix.concat(matrix, toPage)[4] / TRIAL_SIZE)];
            last = { gid, text: letter };
            if (code !== undefined) glyphs.set(code, last);
          },
        }),
    });
    try {
      destroyAfter(scratch.loadPage(0), page => page.runPageContents(device, mupdf.Matrix.identity));
    } finally {
      finish();
    }
  });
  return font && { font, glyphs };
}
