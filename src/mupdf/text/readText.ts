// The text of a page as people read it: for searching, copying, marking and redacting alike. The way of a letter, step by step:
//   told/     what MuPDF hands out: its lines, the text that it would drop, and nothing twice
//   letters/  what each letter says, where the file names it wrongly or MuPDF takes it for another
//   places/   where it stands, and how large it is
//   order/    which letters make a line, with which blanks, and in which order the lines are read
import type { DisplayList, Page } from 'mupdf';
import { shownBullet } from '../../shared/bullets';
import type { TextChar, TextLine } from '../../shared/operations/core';
import { joinAccents } from './letters/accents';
import { destroyAfter } from '../destroyAfter';
import { withTrueSizes } from './places/drawnFonts';
import { mupdf } from '../library';
import { placed, spanOf } from './places/linePlaces';
import { extractedLines, pictureBoxes } from './told/lines';
import { withTextOverPictures } from './places/overPictures';
import { mayLackLetters, withTrueWidths } from './places/trueWidths';
import { RIGHT_TO_LEFT } from './order/readFromSight';
import { withDrawnSigns, type DrawnSign } from './letters/drawnSigns';
import { forDrawnText, readWithLostText } from './told/lostText';
import { namesAsDrawn, withNames } from './letters/namesAsDrawn';
import { inReadingOrder } from './order/readingOrder';
import { joinPieces, withSeenBlanks } from './order/seenLines';
import { withLettersOfLigatures } from './letters/texLigatures';
import { mayShowOthers, withLettersByShape, type ShapedLetter } from './letters/lettersByShape';
import { hidesHalfSpace, withLettersApart, withSeenLetters } from './letters/seenLetters';
import { toldOnce } from './told/toldTwice';
import { withVerticalLines } from './order/verticalLines';
import { withWholeLines, type SeenLine } from './order/wholeLines';
import { climbs, mayClimb } from '../../shared/text/nastaliq';
import { WITH_SIGNS_AROUND } from '../../shared/text/indic';

/** MuPDF's own blanks, by the size that a font states, are left out. */
export const TEXT_OPTIONS = 'preserve-whitespace,inhibit-spaces';

/** Marks of the direction, and places for a line's end. Nobody sees them, and in reading order nothing needs them. */
const UNSEEN_MARK = /[\u061c\u200b\u200e\u200f\u202a-\u202e\u2066-\u2069]/;

/** Ghostscript may tell an em's. */
const BLANK = /^\p{Zs}$/u;

/** A share of the letters' size. */
const SAME_PLACE = 0.01;

/** At the start of a line, as symbol fonts write it. */
const PRIVATE_BULLET = /^\s*[\x80-\x9f\uf020-\uf0ff](\s|$)/;

/** What others know of a page that MuPDF doesn't. Each is asked for only where the page needs it. */
export interface PageSight {
  /** As the page draws them. */
  lines?(): SeenLine[];
  /** Letters that the file doesn't tell. */
  letters?(): ShapedLetter[];
  /** Signs that are drawn, and no letters. */
  signs?(): DrawnSign[];
}

/** `isWanted` gets each line's box before its characters are read. */
export function readText(
  source: Page | DisplayList,
  wanted = TEXT_OPTIONS,
  isWanted?: (bbox: TextLine['bbox']) => boolean,
  sight: PageSight = {},
): TextLine[] {
  let readsAs: ReturnType<typeof namesAsDrawn>;
  const read = (line: TextLine) => toldOnce(readsAs ? withNames(line, readsAs) : line);
  const extract = (chosen: string, isMeant = isWanted) =>
    destroyAfter(source.toStructuredText(chosen), text => extractedLines(text, isMeant).map(lines => lines.map(read)));
  const textsOf = (lines: TextLine[][]) => lines.flat().map(({ text }) => text);
  const first = readWithLostText(source, wanted, extract, lines => textsOf(lines).join(''));
  const { options } = first;
  let blocks = first.result;
  readsAs = namesAsDrawn(textsOf(blocks), chosen => source.toStructuredText(chosen));
  if (readsAs) blocks = extract(options);
  const everywhere = () => true;
  const sized = (lines: TextLine[][]) =>
    withTrueSizes(source, lines, looksAtGlyphs => extract(`${options},${looksAtGlyphs}`, everywhere).flat());
  blocks = withTextOverPictures(sized(blocks), () => destroyAfter(source.toStructuredText('preserve-images'), pictureBoxes));
  if (sight.letters && mayShowOthers(blocks)) blocks = withLettersByShape(blocks, sight.letters());
  let knowsHalfSpaces = false;
  // Of a display list, MuPDF doesn't take that option.
  if (source instanceof mupdf.Page) {
    const asDrawn = (isMeant = isWanted) => extract(forDrawnText(options), isMeant);
    const isMisread = blocks.flat().some(line => isRightToLeft(line) && mayLackLetters(line)) || hidesHalfSpace(blocks.flat());
    const seen = sight.lines && (isMisread || areMisplaced(blocks.flat())) ? sight.lines() : [];
    const letters = seen.flatMap(line => line.letters).filter(({ glyphs }) => glyphs.length);
    knowsHalfSpaces = isMisread && letters.length > 0;
    if (knowsHalfSpaces) blocks = withSeenLetters(sized(asDrawn()), letters);
    else if (blocks.flat().some(mayLackLetters)) {
      const drawn = asDrawn().flat();
      blocks = blocks.map(lines => lines.map(line => withTrueWidths(line, drawn)));
    }
    if (seen.some(({ isWhole }) => isWhole))
      blocks = withWholeLines(blocks, sized(asDrawn(everywhere)).flat(), seen, isWanted ?? everywhere);
  }
  if (sight.signs) blocks = withDrawnSigns(blocks, sight.signs());
  return inReadingOrder(
    joinPieces(withVerticalLines(blocks), line => isInOrder(line) || isRightToLeft(line)).map(lines => lines.map(asRead)),
    knowsHalfSpaces,
  )
    .map(withLettersApart)
    .map(line => withShownBullet(isInOrder(line) || isRightToLeft(line) ? line : withSeenBlanks(line)));
}

/** MuPDF moves the signs of some scripts to other letters, and makes a line of each height of Nastaliq. */
const areMisplaced = (lines: TextLine[]) =>
  lines.some(({ text }) => WITH_SIGNS_AROUND.test(text)) ||
  (lines.some(({ text }) => mayClimb(text)) &&
    climbs(lines.flatMap(({ chars, direction }) => chars.map(char => placed(char, direction)))));

const isInOrder = ({ isWhole }: TextLine) => isWhole === true;

const isRightToLeft = ({ text }: TextLine) => RIGHT_TO_LEFT.test(text);

/** Without seen blanks: a sign of another font may fill a gap when its row is joined. */
const asRead = (line: TextLine) => joinAccents(withLettersOfLigatures(withoutHiddenBlanks(withoutUnseenMarks(line))));

/** Elsewhere in a line, a sign of a symbol font may be a letter. */
function withShownBullet(line: TextLine): TextLine {
  if (!PRIVATE_BULLET.test(line.text)) return line;
  const at = line.chars.findIndex(({ c }) => c.trim());
  const bullet = line.chars[at]!;
  const chars = line.chars.with(at, { ...bullet, c: shownBullet(bullet.c) });
  return { ...line, text: chars.map(({ c }) => c).join(''), chars };
}

function withoutUnseenMarks(line: TextLine): TextLine {
  return UNSEEN_MARK.test(line.text) ? onlyChars(line, ({ c }) => !UNSEEN_MARK.test(c)) : line;
}

/**
 * Some programs draw a soft hyphen as a blank, or one behind each ligature, and go back over it for the rest of the word. Others
 * leave one where the middle of a cell was, and draw the cell's word over it.
 */
function withoutHiddenBlanks({ chars, direction, ...line }: TextLine): TextLine {
  const spanAt = (at: number) => spanOf(chars[at]!.quad, direction);
  return onlyChars({ ...line, chars, direction }, ({ c, size }, at) => {
    if (!BLANK.test(c) || at === chars.length - 1) return true;
    const near = SAME_PLACE * size;
    const [blank, next] = [spanAt(at), spanAt(at + 1)];
    if (blank.to - blank.from < near) return true;
    let glyph = at ? spanAt(at - 1) : blank;
    // The further letters of a ligature have no width.
    for (let before = at - 2; glyph.to - glyph.from < near && before >= 0; before--) glyph = spanAt(before);
    const beginsWithinGlyph = glyph.from < blank.from && blank.from < glyph.to - near;
    return Math.abs(next.from - blank.from) > near && !(beginsWithinGlyph && Math.abs(next.from - glyph.to) <= near);
  });
}

function onlyChars(line: TextLine, isMeant: (char: TextChar, at: number) => boolean): TextLine {
  const chars = line.chars.filter(isMeant);
  return chars.length < line.chars.length ? { ...line, text: chars.map(({ c }) => c).join(''), chars } : line;
}
