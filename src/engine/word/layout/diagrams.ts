// Keeps diagrams as pictures: boxes with a few words each, which arrows or lines join, and charts in a frame. Taken apart, each
// box would become a table of its own, and the arrows would lie about; a chart's figures would slip along its axis.
import type { Box, WordLine, WordPicture } from '../../../shared/word/pageLayout';
import { boxAround, height, holds, holdsCentre, meet, width } from '../../base/boxes';
import { area, expand } from '../../base/geometry';
import { ConnectedSets } from '../../base/groups';
import { best, sum } from '../../base/numbers';
import { ruleBox } from '../../drawn/sortPath';
import { lineText, paragraphText, wordCount } from '../measures/texts';
import { regionsAround, renderRegion, withLabels } from './drawings';
import { freeLines, freePictures, freeRules, ownWork, take, type OwnWork, type PageWork } from './pageWork';

/** In points. */
const REACH = 3;
const ON_FRAME = 0.5;
const MOST_WORDS = 25;
/** Of a diagram's words. Seen: a third beside a long key, and a sixteenth in a form. */
const LEAST_BOXED = 0.2;
/** Of the box that a chart's curves stand in. */
const LEAST_DRAWN = 0.05;
const MOST_LABEL_WORDS = 6;
/** A frame around photos has four. */
const FEWEST_RULES = 5;

interface Part {
  bbox: Box;
  /** A frame stands around the boxes that belong together. */
  kind: 'box' | 'frame' | 'arrow' | 'line';
}

export function diagrams(before: PageWork): { pictures: WordPicture[]; work: PageWork } {
  const work = ownWork(before);
  const charts = framedCharts(work).flatMap(region => pictureOf(region, work, ON_FRAME));
  const flattened = flattenedDrawings(work).flatMap(region => pictureOf(region, work));
  return { pictures: [...charts, ...flattened, ...diagramsIn(work).flatMap(region => pictureOf(region, work))], work };
}

/** Curves in a box of their own, with short labels between that and the frame. In a table, the frame would part its cells. */
function framedCharts(work: PageWork): Box[] {
  const { outlines, shapes } = work;
  if (!shapes.length || outlines.length < 2) return [];
  const lines = freeLines(work).map(({ line }) => line);
  const isPlot = (box: Box) => {
    const curves = shapes.filter(({ bbox }) => holds(box, bbox, 2));
    return (
      sum(curves.map(({ bbox }) => area(bbox))) >= LEAST_DRAWN * area(box) && !lines.some(line => holdsCentre(box, line.bbox))
    );
  };
  const isLabelled = (frame: Box) => {
    const labels = lines.filter(line => holdsCentre(frame, line.bbox));
    return labels.length > 0 && labels.every(line => wordCount(lineText(line)) <= MOST_LABEL_WORDS);
  };
  const frameOf = (plot: Box) =>
    best(
      outlines.filter(box => holds(box, plot) && area(box) > area(plot)),
      box => -area(box),
    );
  const frames = new Set(outlines.filter(isPlot).map(frameOf));
  return outlines.filter(box => frames.has(box) && isLabelled(box));
}

/** Made ready for the press, what is seen through is cut into pictures, edge to edge, and the lines between them stay lines. */
function flattenedDrawings(work: PageWork): Box[] {
  const pictures = freePictures(work).map(({ bbox }) => bbox);
  const abut = (a: Box, b: Box) => meet(a, b, ON_FRAME) && !meet(a, b, -ON_FRAME);
  const pieces = pictures.filter(one => pictures.some(other => other !== one && abut(one, other)));
  if (!pieces.length) return [];
  const texts = work.paragraphs.filter(({ turned }) => !turned);
  const isFree = (box: Box) =>
    !texts.some(text => holdsCentre(box, text.bbox) && wordCount(paragraphText(text)) > MOST_LABEL_WORDS);
  const isDrawing = (region: Box) => {
    const rules = freeRules(work).filter(rule => holds(region, ruleBox(rule), 1));
    return rules.length >= FEWEST_RULES && pieces.filter(piece => holds(region, piece, 1)).length >= 2 && isFree(region);
  };
  return regionsAround(pictures, work)
    .filter(isDrawing)
    .flatMap(region => withLabels(region, texts, work, isFree));
}

function diagramsIn(work: PageWork): Box[] {
  if (!work.shapes.length) return [];
  const all = boxesWithText(work);
  const frames = all.filter(frame => all.filter(box => box !== frame && holds(frame, box)).length >= 2);
  const boxes = all.filter(box => !frames.includes(box));
  const isOutside = (bbox: Box) => !boxes.some(box => holds(expand(box, 1), bbox)) && boxes.some(box => meet(box, bbox, 60));
  const parts: Part[] = [
    ...boxes.map((bbox): Part => ({ bbox, kind: 'box' })),
    ...frames.map((bbox): Part => ({ bbox, kind: 'frame' })),
    ...work.shapes.filter(({ bbox }) => isOutside(bbox)).map(({ bbox }): Part => ({ bbox, kind: 'arrow' })),
    ...work.rules
      .map(({ x0, y0, x1, y1 }): Part => ({ bbox: [x0, y0, x1, y1], kind: 'line' }))
      .filter(({ bbox }) => isOutside(bbox)),
  ];
  if (boxes.length < 2 || parts.length > 1000) return [];

  const sets = new ConnectedSets(parts);
  parts.forEach((part, index) => {
    for (let later = index + 1; later < parts.length; later++)
      if (meet(part.bbox, parts[later]!.bbox, REACH)) sets.join(index, later);
  });
  return sets
    .groups()
    .filter(group => isDiagram(group) && holdsItsWords(group, work))
    .map(boxAround);
}

/** Boxes that touch are cells. */
function isDiagram(group: Part[]): boolean {
  const boxes = group.filter(({ kind }) => kind === 'box').map(({ bbox }) => bbox);
  const areApart = boxes.every((box, index) => !boxes.slice(index + 1).some(other => meet(box, other, 2)));
  return boxes.length >= 2 && areApart && group.some(({ kind }) => kind === 'arrow');
}

/** The lines of a form join its shaded headings too, but nearly all of its words stand between them. */
function holdsItsWords(group: Part[], work: PageWork): boolean {
  const boxes = group.filter(({ kind }) => kind === 'box');
  const region = boxAround(group);
  const words = (lines: WordLine[]) => sum(lines.map(line => wordCount(lineText(line))));
  const held = freeLines(work)
    .map(({ line }) => line)
    .filter(line => holdsCentre(region, line.bbox));
  const boxed = held.filter(line => boxes.some(({ bbox }) => holdsCentre(bbox, line.bbox)));
  return words(boxed) >= LEAST_BOXED * words(held);
}

function boxesWithText(work: PageWork): Box[] {
  const lines = freeLines(work).map(({ line }) => line);
  function isBox(box: Box): boolean {
    if (width(box) < 20 || height(box) < 10 || area(box) > area(work.page) / 4) return false;
    const held = lines.filter(line => holdsCentre(box, line.bbox));
    return held.length > 0 && sum(held.map(line => wordCount(lineText(line)))) <= MOST_WORDS;
  }
  const all = [...work.fills.map(({ rect }) => rect), ...work.outlines].filter(isBox);
  // A filled box often has an outline too.
  return all.filter((box, index) => !all.slice(0, index).some(other => holdsCentre(other, box) && holdsCentre(box, other)));
}

/** Takes what it is drawn with. */
function pictureOf(region: Box, work: OwnWork, reach = REACH): WordPicture[] {
  const isHeld = (box: Box) => holds(region, box, reach);
  const pictures = renderRegion(region, work);
  const rules = work.rules.filter(({ x0, y0, x1, y1 }) => isHeld([x0, y0, x1, y1]));
  take([...rules, ...work.fills.filter(({ rect }) => isHeld(rect))], work);
  work.shapes = work.shapes.filter(({ bbox }) => !isHeld(bbox));
  return pictures;
}
