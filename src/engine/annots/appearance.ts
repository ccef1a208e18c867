// An annotation's stored appearance: finding it, and having MuPDF draw a new one.
import type { PDFAnnotation, PDFObject, PDFPage } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { deleteEntries, dictionaryAt } from '../base/dictionaries';
import { IDENTITY, transformRect, type Rect } from '../base/geometry';
import { get, latin, matrixOf, nameOf, rectOf } from '../base/pdfObjects';
import { nums } from '../edit/contentText';
import { rebuildAppearance } from '../resources/rebuildAppearance';
import { scanResources, type Problem } from '../resources/scanResources';
import { sizeOf, storedRect } from './placement';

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
  // MuPDF would write into the old stream, which another annotation may share.
  deleteEntries(dictionary, key => key === 'AP' || key === 'AS');
  annot.setFlags(annot.getFlags()); // marks it as changed
  annot.update();
  if (annot.getType() === 'Text') fillRect(dictionary);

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
