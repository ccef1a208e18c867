// An annotation's stored appearance: finding it, and having MuPDF draw a new one.
import type { PDFAnnotation, PDFObject, PDFPage } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { deleteEntries, dictionaryAt } from '../base/dictionaries';
import { distance, IDENTITY, transformRect, type Point, type Rect } from '../base/geometry';
import { get, latin, matrixOf, nameOf, rectOf } from '../base/pdfObjects';
import { nums } from '../edit/contentText';
import { rebuildAppearance } from '../resources/rebuildAppearance';
import { scanResources, type Problem } from '../resources/scanResources';
import { sizeOf, storedRect } from './placement';

const CURVE = /\s[cvy]\s/;
/** As MuPDF writes one through three points or more. */
const STROKE = /[-\d.]+\s+[-\d.]+\s+m\s+(?:[-\d.]+\s+[-\d.]+\s+l\s+){2,}/g;
/** As MuPDF writes one: two points that it is drawn towards, and its end. */
const ROUND_SIDE = /^(\S+ \S+) (\S+ \S+) (\S+ \S+) c$/gm;
/** In points. A higher one belongs to a picture or a drawing, and not to a line of text. */
const HIGHEST_ROUND_SIDE = 40;
const DEEPEST = 3;

/** The stream that shows the annotation in its present state. */
export function appearanceOf(dictionary: PDFObject): PDFObject | undefined {
  const normal = dictionary.get('AP', 'N');
  const state = get(dictionary, 'AS');
  if (normal.isStream()) return normal;
  // By the name object, since a state's name need not be UTF-8.
  const shown = normal.isDictionary() && nameOf(state) ? normal.get(state) : undefined;
  return shown?.isStream() ? shown : undefined;
}

/** What readers fit into the annotation's `Rect`. */
export function boxOf(appearance: PDFObject): Rect {
  return transformRect(rectOf(appearance.get('BBox')) ?? [0, 0, 0, 0], matrixOf(appearance.get('Matrix')) ?? IDENTITY);
}

export function redraw(page: PDFPage, annot: PDFAnnotation): void {
  const dictionary = annot.getObject();
  const blendMode = blendModeOf(appearanceOf(dictionary));
  const isSmooth = annot.getType() === 'Ink' && hasCurves(appearanceOf(dictionary));
  // MuPDF draws dashes wherever it finds their lengths.
  const border = get(dictionary, 'BS');
  if (nameOf(get(border, 'S')) === 'S') border.delete('D');
  // MuPDF would write into the old stream, which another annotation may share.
  deleteEntries(dictionary, key => key === 'AP' || key === 'AS');
  annot.setFlags(annot.getFlags()); // marks it as changed
  annot.update();
  if (annot.getType() === 'Text') fillRect(dictionary);
  if (annot.getType() === 'Highlight') straightenAreas(dictionary.get('AP', 'N'));
  if (isSmooth) smoothStrokes(dictionary.get('AP', 'N'));

  const fontsLostToUndo: Problem[] = [];
  scanResources(dictionary.get('AP', 'N', 'Resources'), 0, new Set(), fontsLostToUndo);
  if (fontsLostToUndo.length) rebuildAppearance(page._doc, dictionary, page.getObject());
  if (blendMode) blendWith(dictionary.get('AP', 'N'), blendMode);
}

/** Other programs' highlighters also draw lines and areas, through which the words below show. */
function blendModeOf(appearance: PDFObject | undefined): string | undefined {
  const modes: string[] = [];
  appearance?.get('Resources', 'ExtGState').forEach(state => modes.push(nameOf(get(state, 'BM'))));
  return modes.find(mode => mode && mode !== 'Normal');
}

function blendWith(appearance: PDFObject, mode: string): void {
  if (!appearance.isStream() || blendModeOf(appearance) === mode) return;
  const drawing = latin(appearance);
  dictionaryAt(dictionaryAt(appearance, 'Resources'), 'ExtGState').put('PellixBlend', { BM: mode });
  appearance.writeStream(`/PellixBlend gs\n${drawing}`);
}

/** Also in what it shows of others, where some programs keep the strokes. */
function hasCurves(appearance: PDFObject | undefined, depth = 0): boolean {
  if (!appearance || depth > DEEPEST) return false;
  const inner: PDFObject[] = [];
  appearance.get('Resources', 'XObject').forEach(object => inner.push(object));
  return (
    CURVE.test(latin(appearance)) ||
    inner.some(object => nameOf(get(object, 'Subtype')) === 'Form' && hasCurves(object, depth + 1))
  );
}

/** MuPDF draws straight lines from point to point. A curve runs between their middles and is drawn towards the point. */
function smoothStrokes(appearance: PDFObject): void {
  const strokes = latin(appearance).replace(STROKE, stroke => {
    const points = Array.from(stroke.matchAll(/(\S+)\s+(\S+)\s+[ml]/g), ([, x, y]) => [Number(x), Number(y)] as Point);
    const curves = points.slice(1, -1).map((point, index) => {
      const [before, after] = [points[index]!, points[index + 2]!];
      const end = index === points.length - 3 ? after : between(point, after, 1 / 2);
      return `${nums([...between(point, before, 1 / 6), ...between(point, after, 1 / 6), ...end])} c\n`;
    });
    return `${nums(points[0]!)} m\n${curves.join('')}`;
  });
  appearance.writeStream(strokes);
}

/** The round sides of a highlight reach out by a sixth of its height, which beside a picture would cover other words. */
function straightenAreas(appearance: PDFObject): void {
  const pointOf = (text: string) => text.split(' ').map(Number) as Point;
  const drawing = latin(appearance).replace(ROUND_SIDE, (curve, first: string, second: string, end: string) => {
    const height = 2 * distance(pointOf(first), pointOf(second));
    return height > HIGHEST_ROUND_SIDE ? `${end} l` : curve;
  });
  appearance.writeStream(drawing);
}

function between([x0, y0]: Point, [x1, y1]: Point, share: number): Point {
  return [x0 + share * (x1 - x0), y0 + share * (y1 - y0)];
}

/** MuPDF shows an icon at the size of its `BBox`, other readers and the flattened page at that of its `Rect`. */
function fillRect(dictionary: PDFObject): void {
  const icon = dictionary.get('AP', 'N');
  const [iconWidth, iconHeight] = sizeOf(boxOf(icon));
  const [width, height] = sizeOf(storedRect(dictionary));
  if (width * height === 0) return;
  const drawing = destroyAfter(icon.readStream(), content => content.asString());
  icon.writeStream(`${nums([width / iconWidth, 0, 0, height / iconHeight, 0, 0])} cm\n${drawing}`);
  icon.put('BBox', [0, 0, width, height]);
}
