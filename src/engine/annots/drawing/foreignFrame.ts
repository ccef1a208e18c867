// What another program draws around the text of a box, such as a filled ellipse, and tells nowhere but in its appearance.
import type { PDFObject } from 'mupdf';
import { copyEntries, dictionaryAt } from '../../base/dictionaries';
import type { Matrix } from '../../base/geometry';
import { get, isPresent, latin, textOf } from '../../base/pdfObjects';
import { nums } from '../../edit/contentText';
import { OWN_NAME_PREFIX } from '../annotations';
import { appearanceOf } from '../appearance';
import { placementOf } from '../bake';

/** The name under which the new appearance holds it. */
const FRAME = 'PellixFrame';
/** What strings hold is none of the text's end. */
const TEXT = /\bBT\b(?:\((?:[^()\\]|\\[^])*\)|[^(])*?\bET\b/g;
const PAINT = /(?:^|\s)(?:[SsBbFf]\*?|sh)(?=\s|$)/;

/** Nothing where MuPDF can draw it: for our own boxes, and for those that name their fill or a callout line. */
export function foreignFrame(box: PDFObject): PDFObject | undefined {
  const appearance = appearanceOf(box);
  const isOurs = textOf(get(box, 'NM')).startsWith(OWN_NAME_PREFIX);
  if (!appearance || isOurs || ['C', 'CL'].some(key => isPresent(get(box, key)))) return undefined;
  const kept = appearance.get('Resources', 'XObject', FRAME);
  if (kept.isStream()) return kept;
  const drawing = latin(appearance).replace(TEXT, ' ');
  if (!PAINT.test(drawing)) return undefined;
  const pdf = box._doc;
  return pdf.addStream(
    drawing,
    copyEntries(pdf, appearance, key => !['Length', 'Filter', 'DecodeParms'].includes(key)),
  );
}

/** Lays it behind what the box's appearance shows. */
export function putFrameBehind(box: PDFObject, frame: PDFObject, turn: Matrix): void {
  const appearance = box.get('AP', 'N');
  const place = placementOf(box, frame, turn);
  if (!place) return;
  dictionaryAt(dictionaryAt(appearance, 'Resources'), 'XObject').put(FRAME, frame);
  appearance.writeStream(`q ${nums(place)} cm /${FRAME} Do Q\n${latin(appearance)}`);
}
