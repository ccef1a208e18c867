// Takes out of a page's text what becomes a picture or a table, in the order in which they have a claim to it.
import type { Box, PageFrame, WordParagraph, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import { holdsCentre, isEmpty } from '../../base/boxes';
import { area, expand, intersect } from '../../base/geometry';
import { best } from '../../base/numbers';
import { paragraphText } from '../measures/texts';
import { isMostlyUnread } from '../../letters/unknownSigns';
import { diagrams } from './diagrams';
import { bulletsInTables, drawings, mergeOverlapping, renderRegion } from './drawings';
import type { DrawnBullets } from './lists/markers';
import { numberedFormulas } from './numberedFormulas';
import { isWhole, linesIn, ownWork, take, type PageWork } from './pageWork';
import { filledBoxes } from './tables/filledBoxes';
import { levelRuledTables } from './tables/levelRuledTables';
import { ruledTables } from './tables/ruledTables';
import type { TextTable } from './tables/textTables';
import { withTextTables } from './tables/unruledTables';

interface Found {
  work: PageWork;
  frame?: PageFrame;
  formulas: WordTable[];
  bullets: DrawnBullets;
  /** Keeps its place on the page. */
  turned: WordPicture[];
  unreadTexts: number;
}

/** All else that it finds is among the pictures and tables of the work. */
export function takePicturesAndTables(page: PageWork, known: TextTable[], watermarks: Box[]): Found {
  const unread = page.paragraphs.filter(paragraph => isMostlyUnread(paragraphText(paragraph)));
  const read = withPictures(
    page,
    unread.map(({ bbox }) => bbox),
  );
  const numbered = numberedFormulas(read);
  const boxed = diagrams(numbered.work);
  const ruled = ruledTables(boxed.work);
  const level = levelRuledTables(ruled.work, known);
  const drawn = drawings(level);
  // Each figure that no drawing shows.
  const figures = ruled.figures.filter(figure => !drawn.pictures.some(({ bbox }) => holdsCentre(bbox, figure)));
  const shown = withPictures(drawn.work, figures, [...boxed.pictures, ...drawn.pictures]);
  const turned = picturesOfTurnedText(shown, watermarks);
  return {
    work: filledBoxes(withTextTables(turned.work, known)),
    frame: best(ruled.frames, ({ rect }) => area(rect)),
    formulas: numbered.formulas,
    turned: turned.pictures,
    bullets: new Map([...bulletsInTables(level), ...drawn.bullets]),
    unreadTexts: unread.length,
  };
}

/** The work with `others` and a render of each region among its pictures. */
function withPictures(before: PageWork, regions: Box[], others: WordPicture[] = []): PageWork {
  const work = ownWork(before);
  const renders = regions.flatMap(region => renderRegion(region, work));
  return { ...work, pictures: [...work.pictures, ...others, ...renders] };
}

function picturesOfTurnedText(before: PageWork, watermarks: Box[]): { pictures: WordPicture[]; work: PageWork } {
  const work = ownWork(before);
  const turned = work.paragraphs.filter(paragraph => paragraph.turned && isWhole(paragraph, work));
  take(linesIn(turned), work);
  return { pictures: renderTurnedText(turned, watermarks, work), work };
}

export function renderTurnedText(
  turned: WordParagraph[],
  watermarks: Box[],
  { page, renderTurned }: Pick<PageWork, 'page' | 'renderTurned'>,
): WordPicture[] {
  // The corners of letters that stand at an angle reach out of their line.
  const areas = [...turned.map(({ bbox, size }) => expand(bbox, Math.max(2, size / 3))), ...watermarks.map(box => expand(box, 2))]
    .map(box => intersect(box, page))
    .filter(box => !isEmpty(box));
  return mergeOverlapping(areas, 1).map(renderTurned);
}
