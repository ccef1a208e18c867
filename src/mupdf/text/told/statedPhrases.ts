// A tagged file may state what a whole paragraph reads as, with a blank for each end of a line, where none is drawn. MuPDF hands
// that text out glyph by glyph, so all letters of the next lines stand on wrong glyphs: a mark on a name would miss some of it.
import type { PDFObject, PDFPage } from 'mupdf';
import { destroyAfter } from '../../destroyAfter';
import { extractedLines } from './lines';

/** More than a word. */
const PHRASE = /\S\s+\S/;
const LETTER = /^[\p{L}\p{N}]$/u;
/** Of the letters on other glyphs, so many may be stated nowhere. More are missing where the font names its glyphs wrongly. */
const MOST_UNSTATED = 0.1;

/** Whether the letters that `page` states stand on glyphs that draw others of them. `asDrawn` are the options that tell those. */
export function misplacesLetters(page: PDFPage, options: string, asDrawn: string): boolean {
  if (!tagsState(page, PHRASE)) return false;
  const [stated, drawn] = [lettersOn(page, options), lettersOn(page, asDrawn)];
  const places = new Map(stated.map(({ place, letter }) => [place, letter]));
  const moved = drawn.filter(({ place, letter }) => (places.get(place) ?? letter) !== letter).length;
  const left = new Map<string, number>();
  for (const { letter } of stated) left.set(letter, (left.get(letter) ?? 0) + 1);
  for (const { letter } of drawn) left.set(letter, (left.get(letter) ?? 0) - 1);
  const unstated = [...left.values()].reduce((sum, count) => sum - Math.min(count, 0), 0);
  return unstated < MOST_UNSTATED * moved;
}

/** Whether the tree of tags states such a text for some of the page's own. */
export function tagsState(page: PDFPage, pattern: RegExp): boolean {
  const key = page.getObject().get('StructParents');
  if (!key.isNumber()) return false;
  const tags = valueOf(page._doc.getTrailer().get('Root', 'StructTreeRoot', 'ParentTree'), key.asNumber());
  if (!tags?.isArray()) return false;
  for (let at = 0; at < tags.length; at++) {
    const stated = tags.get(at, 'ActualText');
    if (stated.isString() && pattern.test(stated.asString())) return true;
  }
  return false;
}

function lettersOn(page: PDFPage, options: string): { letter: string; place: string }[] {
  return destroyAfter(page.toStructuredText(options), text => extractedLines(text).flat())
    .flatMap(line => line.chars)
    .filter(({ c }) => LETTER.test(c))
    .map(({ c, origin }) => ({ letter: c.toLowerCase(), place: origin.join(' ') }));
}

/** In a number tree, whose nodes may lead back to themselves in a damaged file. */
function valueOf(tree: PDFObject, key: number): PDFObject | undefined {
  const visited = new Set<number>();
  const isKnown = (object: PDFObject) => object.isIndirect() && visited.has(object.asIndirect());
  const waiting = [tree];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    const [pairs, kids] = [node.get('Nums'), node.get('Kids')];
    if (isKnown(node) || isKnown(kids)) continue;
    for (const object of [node, kids]) if (object.isIndirect()) visited.add(object.asIndirect());
    for (let at = 0; at + 1 < pairs.length; at += 2) if (pairs.get(at).asNumber() === key) return pairs.get(at + 1);
    for (let at = 0; at < kids.length; at++) {
      const kid = kids.get(at);
      if (kid.get('Limits', 0).asNumber() <= key && key <= kid.get('Limits', 1).asNumber()) waiting.push(kid);
    }
  }
  return undefined;
}
