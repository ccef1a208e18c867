// Takes out of a page's text what becomes a picture or a table, in the order in which they have a claim to it.
import type { Box, PageFrame, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import { area, expand, intersect } from '../../base/geometry';
import { holdsCentre, isEmpty } from '../measures/boxes';
import { best } from '../measures/numbers';
import { paragraphText } from '../measures/texts';
import { isMostlyUnread } from '../scan/unknownSigns';
import { diagrams } from './diagrams';
import { bulletsInTables, drawings, mergeOverlapping, renderRegion } from './drawings';
import type { DrawnBullets } from './lists/markers';
import { numberedFormulas } from './numberedFormulas';
import { isWhole, takeLines, type PageWork } from './pageWork';
import { filledBoxes } from './tables/filledBoxes';
import { levelRuledTables } from './tables/levelRuledTables';
import { ruledTables } from './tables/ruledTables';
import type { TextTable } from './tables/textTables';
import { takeTextTables } from './tables/unruledTables';

interface Found {
  frame?: PageFrame;
  formulas: WordTable[];
  bullets: DrawnBullets;
  /** Keeps its place on the page. */
  turned: WordPicture[];
  unreadTexts: number;
}

/** All else that it finds joins the work's pictures, and the tables that are taken. */
export function takePicturesAndTables(work: PageWork, known: TextTable[], watermarks: Box[]): Found {
  const unread = work.paragraphs.filter(paragraph => isMostlyUnread(paragraphText(paragraph)));
  work.pictures = [...work.pictures, ...unread.flatMap(({ bbox }) => renderRegion(bbox, work))];
  const formulas = numberedFormulas(work);
  const ofBoxes = diagrams(work);
  const frame = best(ruledTables(work), ({ rect }) => area(rect));
  levelRuledTables(work, known);
  const inTables = bulletsInTables(work);
  const drawn = drawings(work);
  const figures = picturesOfFigures(drawn.pictures, work);
  work.pictures = [...work.pictures, ...ofBoxes, ...drawn.pictures, ...figures];
  const turned = picturesOfTurnedText(work, watermarks);
  takeTextTables(known, work);
  filledBoxes(work);
  return { frame, formulas, turned, bullets: new Map([...inTables, ...drawn.bullets]), unreadTexts: unread.length };
}

/** As far as no drawing shows them. */
function picturesOfFigures(drawn: WordPicture[], work: PageWork): WordPicture[] {
  const isShown = (figure: Box) => drawn.some(({ bbox }) => holdsCentre(bbox, figure));
  return work.figures.filter(figure => !isShown(figure)).flatMap(figure => renderRegion(figure, work));
}

function picturesOfTurnedText(work: PageWork, watermarks: Box[]): WordPicture[] {
  const turned = work.paragraphs.filter(paragraph => paragraph.turned && isWhole(paragraph, work));
  takeLines(turned, work);
  // The corners of letters that stand at an angle reach out of their line.
  const areas = [...turned.map(({ bbox, size }) => expand(bbox, Math.max(2, size / 3))), ...watermarks.map(box => expand(box, 2))]
    .map(box => intersect(box, work.page))
    .filter(box => !isEmpty(box));
  return mergeOverlapping(areas, 1).map(work.renderTurned);
}
