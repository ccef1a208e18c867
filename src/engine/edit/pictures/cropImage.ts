// Crops a picture by a clip of its own. Its pixels stay, and earlier crops stay in force.
import type { PDFDocument } from 'mupdf';
import { invert, point, type Rect } from '../../base/geometry';
import { validRect } from '../argumentChecks';
import { nums } from '../contentText';
import { ContentEditError } from '../errors';
import { wrapGraphics } from '../rewriteForms';
import { EditSession, type ContentEditOptions, type ContentEditResult } from '../session/EditSession';

/** `clip` is in user space. */
export function cropImage(
  doc: PDFDocument,
  pageIndex: number,
  id: string,
  clip: Rect,
  options: ContentEditOptions = {},
): ContentEditResult {
  validRect(clip);
  const session = new EditSession(doc, pageIndex, [id], 'crop', options.model);
  const target = session.targets[0]!;
  const { kind, ctm } = target.object;
  if (kind !== 'image' && kind !== 'inline-image') throw new ContentEditError('Expected an image');
  const [x0, y0, x1, y1] = clip;
  // The clip is written where the picture's matrix already applies, so its corners have to go back
  // into the unit square. With a ctm of 200 0 0 100 50 50, the point 150 100 becomes 0.5 0.5.
  const toImage = invert(ctm);
  const corner = (x: number, y: number) => nums(point([x, y], toImage));
  // Four separate corners instead of a re, because under a turned or skewed picture the rectangle
  // becomes a slanted shape in image space.
  const outline = `${corner(x0, y0)} m\n${corner(x1, y0)} l\n${corner(x1, y1)} l\n${corner(x0, y1)} l\n`;
  session.replace(target, wrapGraphics(target, `${outline}h W n\n`));
  return session.finish();
}
