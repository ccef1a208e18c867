// Tells a picture of text from an ordinary page, and finds what to write for it.
import type { Box, WordLine, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { area } from '../../base/geometry';
import { holdsCentre, meet } from '../measures/boxes';
import { commonest, isNear, sum } from '../measures/numbers';
import { inkCount, paragraphText } from '../measures/texts';
import type { LayoutTools, PagePrimitives } from '../scan/primitives';

export type PageKind =
  | { kind: 'scanned'; picture: WordPicture }
  | { kind: 'recognised' | 'ordinary'; paragraphs: WordParagraph[]; pictures: WordPicture[]; backgrounds: WordPicture[] };

const FEWEST_LETTERS = 20;

export function kindOfPage(primitives: PagePrimitives, tools: LayoutTools): PageKind {
  const { paragraphs, pictures, width, height } = primitives;
  const visible = paragraphs.filter(({ invisible }) => !invisible);
  const letters = sum(visible.map(paragraph => inkCount(paragraphText(paragraph))));
  const big = pictures.filter(({ bbox }) => area(bbox) >= 0.6 * width * height);
  const without = (gone: WordPicture[]) => pictures.filter(picture => !gone.includes(picture));

  if (!big.length || letters >= FEWEST_LETTERS) {
    const textOn = (box: Box) => visible.filter(({ bbox }) => holdsCentre(box, bbox)).map(paragraphText);
    const backgrounds = big.filter(({ bbox }) => textOn(bbox).join('').length >= letters / 2);
    return { kind: 'ordinary', paragraphs: visible, pictures: without(backgrounds), backgrounds };
  }

  const recognised = paragraphs.filter(({ invisible }) => invisible).map(asVisibleText);
  if (!recognised.length) return { kind: 'scanned', picture: wholePicture(primitives, tools) };
  const typed = visible.filter(paragraph => !recognised.some(({ bbox }) => meet(bbox, paragraph.bbox)));
  return { kind: 'recognised', paragraphs: [...recognised, ...typed], pictures: without(big), backgrounds: [] };
}

/** The scan's own image serves only when it is all that the page draws: a box over it may be hiding something. */
function wholePicture(primitives: PagePrimitives, tools: LayoutTools): WordPicture {
  const { pictures, shapes, paragraphs, fields, comments, paintsOverPictures, width, height } = primitives;
  const isAll = pictures.length === 1 && !paintsOverPictures && ![shapes, paragraphs, fields, comments].flat().length;
  const picture = isAll && area(pictures[0]!.bbox) >= 0.95 * width * height ? pictures[0]! : tools.renderPage();
  return { ...picture, bbox: [0, 0, width, height], page: true };
}

function asVisibleText(paragraph: WordParagraph): WordParagraph {
  return { ...paragraph, invisible: undefined, lines: paragraph.lines.map(withEvenSizes) };
}

/** Recognition gives each word a size of its own. */
function withEvenSizes(line: WordLine): WordLine {
  const commonestRun = commonest(
    line.runs,
    run => Math.round(run.size),
    run => run.text.length,
  );
  const main = Math.round(commonestRun!.size);
  return { ...line, runs: line.runs.map(run => (isNear(run.size, main, 0.4 * main) ? { ...run, size: main } : run)) };
}
