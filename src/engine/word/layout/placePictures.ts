// Decides where each picture goes, and keeps text readable whose dark ground will not be behind it.
import type { Box, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { isParagraph } from '../measures/blocks';
import { height, holds, holdsCentre, overlapY } from '../measures/boxes';
import { BLACK, unreadableOnWhite } from '../measures/colours';
import { best } from '../measures/numbers';
import { runsOf } from '../measures/texts';
import type { FloatingPicture } from './bands';
import type { PageWork } from './pageWork';

export interface PlacedPictures {
  behind: WordPicture[];
  floats: FloatingPicture[];
  inline: WordPicture[];
}

/** Marks the paragraphs that lie on a picture. */
export function placePictures(pictures: WordPicture[], flow: WordParagraph[]): PlacedPictures {
  const placed: PlacedPictures = { behind: [], floats: [], inline: [] };
  for (const picture of pictures) {
    const onIt = picture.drawing ? [] : flow.filter(({ bbox }) => holds(picture.bbox, bbox, 1));
    const beside = flow.filter(({ bbox }) => standsBeside(bbox, picture.bbox));
    const anchor = best(beside, ({ bbox }) => -bbox[1]);
    for (const paragraph of onIt) paragraph.onPicture = true;

    if (onIt.length) placed.behind.push({ ...picture, behind: true });
    else if (anchor) placed.floats.push({ picture: { ...picture, float: true }, anchor });
    else placed.inline.push(picture);
  }
  return placed;
}

function standsBeside(text: Box, picture: Box): boolean {
  const isClear = text[0] >= picture[2] - 2 || text[2] <= picture[0] + 2;
  return isClear && overlapY(text, picture) >= 0.4 * Math.min(height(text), height(picture));
}

export function darkenTextOnLostGrounds(flow: WordParagraph[], { inline, floats }: PlacedPictures, work: PageWork): void {
  const grounds = [
    ...work.fills.map(({ rect }) => rect),
    ...[...work.shapes, ...inline, ...floats.map(({ picture }) => picture)].map(({ bbox }) => bbox),
  ];
  const unshadedCells = work.taken.tables.flatMap(({ cells }) => cells.filter(cell => !cell.fill));
  for (const paragraph of [...flow, ...unshadedCells.flatMap(({ blocks }) => blocks.filter(isParagraph))]) {
    const pale = runsOf(paragraph).filter(run => unreadableOnWhite(run.color));
    if (!pale.length || !grounds.some(ground => holdsCentre(ground, paragraph.bbox))) continue;
    for (const run of pale) run.color = BLACK;
  }
}
