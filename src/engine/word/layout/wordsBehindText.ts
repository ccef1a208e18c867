// Finds the words such as "SAMPLE" that office programs draw across a page as pale shapes, one for each letter. As drawings they would
// take the text along that they lie on.
import type { WordPicture } from '../../../shared/word/pageLayout';
import { height, holds, holdsCentre, width } from '../../base/boxes';
import { groupBy } from '../../base/groups';
import type { Shape } from '../../drawn/drawing';
import { lineText, wordCount } from '../measures/texts';
import type { LayoutTools } from '../scan/primitives';
import { mergeOverlapping } from './drawings';
import type { PageWork } from './pageWork';
import { linesIn } from './pageWork';

/** In points: of a letter, and between two. */
const SMALLEST_LETTER = 36;
/** Of each channel. */
const PALEST = 0.6;
const FEWEST_LETTERS = 3;
/** The labels of a map or a chart are shorter than a line of text. */
const FEWEST_WORDS = 4;

interface Found {
  marks: WordPicture[];
  /** The others. */
  shapes: Shape[];
}

export function wordsBehindText(
  { shapes, paragraphs }: Pick<PageWork, 'shapes' | 'paragraphs'>,
  { renderGround }: Pick<LayoutTools, 'renderGround'>,
): Found {
  const isLetter = ({ bbox, color }: Shape) =>
    color?.every(channel => channel >= PALEST) && Math.min(width(bbox), height(bbox)) >= SMALLEST_LETTER;
  const letters = shapes.filter(isLetter);
  if (letters.length < FEWEST_LETTERS) return { marks: [], shapes };

  const lines = linesIn(paragraphs).filter(line => wordCount(lineText(line)) >= FEWEST_WORDS);
  const words = groupBy(letters, ({ color }) => String(color)).flatMap(alike => {
    const boxes = alike.map(({ bbox }) => bbox);
    return mergeOverlapping(boxes, SMALLEST_LETTER)
      .filter(word => lines.some(({ bbox }) => holdsCentre(word, bbox)))
      .map(word => ({ word, own: alike.filter(({ bbox }) => holds(word, bbox)) }))
      .filter(({ own }) => own.length >= FEWEST_LETTERS);
  });
  return {
    marks: words.map(({ word, own }) => ({
      ...renderGround(word, box => own.some(({ bbox }) => holds(bbox, box) && holds(box, bbox))),
      behind: true,
    })),
    shapes: shapes.filter(shape => !words.some(({ own }) => own.includes(shape))),
  };
}
