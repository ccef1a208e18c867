// Changes how objects are painted. The new value is set just ahead of each, inside a saved state.
import type { PDFDocument } from 'mupdf';
import type { RGB } from '../content/model';
import { serializeName } from '../content/syntax/operands';
import { validRGB } from './argumentChecks';
import { number, nums } from './contentText';
import { ContentEditError, UnsupportedEditError } from './errors';
import { isolated } from './rewriteForms';
import { EditSession, type ContentEditOptions, type ContentEditResult } from './session/EditSession';

export function recolor(
  doc: PDFDocument,
  pageIndex: number,
  ids: readonly string[],
  color: RGB,
  paint: 'fill' | 'stroke',
  options: ContentEditOptions = {},
): ContentEditResult {
  validRGB(color);
  const session = new EditSession(doc, pageIndex, ids, 'recolor', options.model);
  const prefix = `${nums(color)} ${paint === 'stroke' ? 'RG' : 'rg'}\n`;
  for (const target of session.targets) session.replace(target, isolated(target, prefix));
  return session.finish();
}

/** The width is in each path's own units. */
export function setStrokeWidth(
  doc: PDFDocument,
  pageIndex: number,
  ids: readonly string[],
  width: number,
  options: ContentEditOptions = {},
): ContentEditResult {
  if (!Number.isFinite(width) || width < 0) throw new ContentEditError('Stroke width must be a nonnegative finite number');
  const session = new EditSession(doc, pageIndex, ids, 'recolor', options.model);
  for (const target of session.targets) {
    const { object } = target;
    if (object.kind !== 'path' || !object.paint.stroke)
      throw new UnsupportedEditError('recolor', object.id, 'Stroke width applies only to a stroked vector path');
    session.replace(target, isolated(target, `${number(width)} w\n`));
  }
  return session.finish();
}

/** The alpha takes the place of the one in force, for filling and for stroking. */
export function setOpacity(
  doc: PDFDocument,
  pageIndex: number,
  ids: readonly string[],
  alpha: number,
  options: ContentEditOptions = {},
): ContentEditResult {
  if (!(alpha >= 0 && alpha <= 1)) throw new Error('Opacity must be between 0 and 1');
  const session = new EditSession(doc, pageIndex, ids, 'opacity', options.model);
  for (const target of session.targets) {
    const state = doc.addObject({ Type: 'ExtGState', ca: alpha, CA: alpha });
    const name = session.resource(target.source).add('PellixAlpha', state);
    session.replace(target, isolated(target, `${serializeName(name)} gs\n`));
  }
  return session.finish();
}
