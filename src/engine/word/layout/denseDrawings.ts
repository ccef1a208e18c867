// Keeps maps as pictures before anything reads their labels, which are thousands: as text, they would make no sense and take
// minutes.
import type { Box, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { holds, holdsCentre, meet } from '../../base/boxes';
import { expand, intersect } from '../../base/geometry';
import { median } from '../../base/numbers';
import type { Drawing } from '../../drawn/drawing';
import { ruleBox } from '../../drawn/sortPath';
import { lineText, wordCount } from '../measures/texts';
import type { LayoutTools } from '../scan/primitives';
import { regionsAround } from './drawings';
import { linesIn } from './pageWork';

interface Drawn extends Pick<Drawing, 'rules' | 'fills' | 'shapes' | 'pictures'> {
  paragraphs: WordParagraph[];
}

export const FEWEST_SHAPES = 1000;
const MOST_LABEL_WORDS = 3;

export function denseDrawings<Page extends Drawn>(page: Page, size: Box, { render }: LayoutTools): Page {
  const { shapes, paragraphs } = page;
  if (shapes.length < FEWEST_SHAPES) return page;
  const lines = linesIn(paragraphs);
  function isDense(region: Box): boolean {
    const labels = lines.filter(({ bbox }) => holdsCentre(region, bbox)).map(line => wordCount(lineText(line)));
    const held = shapes.filter(({ bbox }) => holds(region, bbox));
    return held.length >= FEWEST_SHAPES && (!labels.length || median(labels) <= MOST_LABEL_WORDS);
  }
  const regions = regionsAround(
    shapes.map(({ bbox }) => bbox),
    { rules: [], taken: new Set() },
  ).filter(isDense);
  if (!regions.length) return page;

  const isOutside = (box: Box) => !regions.some(region => holdsCentre(region, box));
  // The map's edge cuts off some of its labels.
  const isCutLabel = ({ bbox, lines: own }: WordParagraph) =>
    own.every(line => wordCount(lineText(line)) <= MOST_LABEL_WORDS) && regions.some(region => meet(region, bbox));
  const outside = paragraphs.filter(text => isOutside(text.bbox) && !isCutLabel(text));
  const text = linesIn(outside).map(({ bbox }) => bbox);
  const pictures = regions.map((region): WordPicture => {
    const box = intersect(expand(region, 1), size);
    return {
      ...render(
        box,
        text.filter(line => meet(line, box)),
      ),
      drawing: true,
    };
  });
  return {
    ...page,
    paragraphs: outside,
    rules: page.rules.filter(rule => isOutside(ruleBox(rule))),
    fills: page.fills.filter(({ rect }) => isOutside(rect)),
    shapes: shapes.filter(({ bbox }) => isOutside(bbox)),
    pictures: [...page.pictures.filter(({ bbox }) => isOutside(bbox)), ...pictures],
  };
}
