// Keeps each chord of a song over its syllable. Word sets the words in another font: a shorter line would slip away below them.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { overlapX } from '../../../base/boxes';
import { WORD_GAP } from '../../../paragraphs/lineText';
import { indexBy } from '../../../paragraphs/sortedLists';
import { lineText } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { linesIn } from '../pageWork';
import { gapsIn, type IsGap, withTabsBetween } from './gaps';
import { cutParagraph, lineSize } from './lineMeasures';
import { piecesOf } from './runCuts';

/** As in "Em", "F#", "Bb7", "Cmaj7", "Hm7/5-" and "D/F#". */
const CHORD = /^\(?[A-H](?:[#b♯♭]|is|es)?(?:m|mi|maj|min|dim|aug|sus|add)?[\d+\-/]*(?:\/?[A-H][#b♯♭]?)?\)?$/;
/** On a page: fewer are the names of columns or corners. */
const FEWEST_LINES = 3;
/** In text sizes. */
const FARTHEST_BELOW = 1.6;

const isOfChords = (line: WordLine) =>
  lineText(line)
    .trim()
    .split(/\s+/)
    .every(word => CHORD.test(word));

/** A sharp is a run of its own. */
const isWordGap: IsGap = (before, word) => word.x0 - before.x1 > WORD_GAP * word.size;

/** The lines below them, and those of several, are written as wide as they stand on the page. */
export function withChordsKept(read: WordParagraph[], nextId: NextId): WordParagraph[] {
  const chords = linesIn(read).filter(isOfChords);
  if (chords.length < FEWEST_LINES) return read;
  const paragraphs = read.flatMap(paragraph =>
    cutParagraph(paragraph, (line, above) => isOfChords(line) || isOfChords(above), nextId),
  );
  const chordsNear = indexBy(chords, ({ baseline }) => baseline);
  const standsBelow = (line: WordLine) => {
    const reach = (FARTHEST_BELOW * lineSize(line)) / 2;
    return [...chordsNear(line.baseline - reach, reach)].some(chord => chord !== line && overlapX(chord.bbox, line.bbox) > 0);
  };
  return paragraphs.map(paragraph => {
    const [line, more] = paragraph.lines;
    if (!line || more || paragraph.rtl) return paragraph;
    // With a space of another width between two that are near each other, the second would slip.
    const pieces = isOfChords(line) && !paragraph.tabs ? piecesOf(line, gapsIn(line, isWordGap)) : [];
    if (pieces.length > 1) return { ...withTabsBetween(pieces, paragraph), keepsWidth: true };
    return standsBelow(line) ? { ...paragraph, keepsWidth: true } : paragraph;
  });
}
