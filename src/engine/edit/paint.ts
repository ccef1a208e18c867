// Changes how objects are painted. The new value is set just ahead of each, inside a saved state.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copyStream } from '../base/dictionaries';
import { get, isPresent } from '../base/pdfObjects';
import type { RGB } from '../content/model';
import type { ObjectDetail } from '../content/pageDetails';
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
    const resources = session.resource(target.source);
    const prefix = `${serializeName(resources.add('PellixAlpha', state))} gs\n`;
    const group = asGroup(doc, target);
    if (group) {
      session.replace(target, `\nq\n${prefix}${serializeName(resources.add('PellixForm', group))} Do\nQ\n`);
      session.dropUndrawn();
    } else session.replace(target, isolated(target, prefix));
  }
  return session.finish();
}

/** A copy of a form that is painted as one: in any other, what sets an alpha of its own pays no heed to that of the form. */
function asGroup(doc: PDFDocument, { object }: ObjectDetail): PDFObject | undefined {
  const form = object.kind === 'form' ? doc.newIndirect(object.objNum) : undefined;
  if (!form || isPresent(get(form, 'Group'))) return undefined;
  const group = copyStream(doc, form);
  group.put('Group', { Type: 'Group', S: 'Transparency' });
  return group;
}
