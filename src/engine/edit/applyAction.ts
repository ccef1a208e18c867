// Carries out what the user has done to selected objects, and finds the selection again among the page's new ids.
import type { PDFDocument } from 'mupdf';
import type { ObjectAction } from '../../shared/operations/objects';
import type { PageModel } from '../content/model';
import { getPageDetails } from '../content/pageDetails';
import { moveLinks, removeLinks } from './carriedLinks';
import { deleteObjects } from './deleteObjects';
import { expandSimpleForm } from './expandSimpleForm';
import { recolor, setOpacity, setStrokeWidth } from './paint';
import { convertInlineImages, inlineImageConversionReason } from './pictures/convertInlineImage';
import { cropImage } from './pictures/cropImage';
import { insertImage } from './pictures/insertImage';
import { replaceImage } from './pictures/replaceImage';
import { reorderObjects } from './reorderObjects';
import type { ContentEditResult } from './session/EditSession';
import { transformEach } from './transformObjects';

export interface ActionOutcome {
  model: PageModel;
  newIds: Record<string, string[]>;
  selectedIds: string[];
}
type ActionOnTargets = Exclude<ObjectAction, { type: 'insert' | 'expandForm' }>;

const LABELS: Record<ObjectAction['type'], string> = {
  transform: 'Transform objects',
  transformMany: 'Transform objects',
  delete: 'Delete objects',
  fill: 'Recolor objects',
  stroke: 'Recolor objects',
  opacity: 'Change opacity',
  strokeWidth: 'Change stroke width',
  expandForm: 'Edit form contents',
  reorder: 'Reorder objects',
  replace: 'Replace image',
  crop: 'Crop image',
  insert: 'Add image',
};
/** What makes an object of a picture that stands in the content itself. Those that can't become one can still be moved and faded. */
const CONVERTS_INLINE_IMAGES: ObjectAction['type'][] = ['transform', 'transformMany', 'opacity', 'replace', 'crop'];
const NEEDS_OBJECT: ObjectAction['type'][] = ['replace', 'crop'];

/** What the user reads in the history. */
export function label({ type }: ObjectAction): string {
  if (!Object.hasOwn(LABELS, type)) throw new Error('Unknown object action.');
  return LABELS[type];
}

/** Uses the model up. */
export function applyAction(doc: PDFDocument, model: PageModel, action: ObjectAction): ActionOutcome {
  if (action.type === 'expandForm') return expandForm(doc, model, action.id);
  if (action.type === 'insert') {
    const inserted = insertImage(doc, model.pageIndex, action.bytes, action.rect, { model });
    return { model: inserted.model, newIds: {}, selectedIds: [inserted.id] };
  }
  const targets = targetsOf(action);
  const { objects } = getPageDetails(model);
  const needsObject = NEEDS_OBJECT.includes(action.type);
  const inline = CONVERTS_INLINE_IMAGES.includes(action.type)
    ? targets.filter(
        id => objects.get(id)?.object.kind === 'inline-image' && (needsObject || !inlineImageConversionReason(model, id)),
      )
    : [];
  const converted = inline.length > 0 ? convertInlineImages(doc, model.pageIndex, inline, { model }) : undefined;
  const follow = (id: string) => converted?.newIds.get(id)?.[0] ?? id;

  const result = edit(doc, converted?.model ?? model, action, targets.map(follow));
  const newIds = Object.fromEntries(targets.map(id => [id, result.newIds.get(follow(id)) ?? []]));
  return { model: result.model, newIds, selectedIds: Object.values(newIds).flat() };
}

function targetsOf(action: ActionOnTargets): string[] {
  if (action.type !== 'transformMany') return 'ids' in action ? action.ids : [action.id];
  const ids = action.transforms.map(({ id }) => id);
  if (new Set(ids).size < ids.length) throw new Error('Duplicate object transform.');
  return ids;
}

/** `ids` are the action's targets as the model names them. */
function edit(doc: PDFDocument, model: PageModel, action: ActionOnTargets, ids: string[]): ContentEditResult {
  const { pageIndex } = model;
  const options = { model };
  switch (action.type) {
    case 'transform':
    case 'transformMany': {
      const matrixAt = (index: number) => (action.type === 'transform' ? action.matrix : action.transforms[index]!.matrix);
      const transforms = ids.map((id, index) => ({ id, matrix: matrixAt(index) }));
      const result = transformEach(doc, pageIndex, transforms, options);
      moveLinks(doc, model, transforms);
      return result;
    }
    case 'delete':
      removeLinks(doc, model, ids);
      return deleteObjects(doc, pageIndex, ids, options);
    case 'fill':
    case 'stroke':
      return recolor(doc, pageIndex, ids, action.color, action.type, options);
    case 'opacity':
      return setOpacity(doc, pageIndex, ids, action.alpha, options);
    case 'strokeWidth':
      return setStrokeWidth(doc, pageIndex, ids, action.width, options);
    case 'reorder':
      return reorderObjects(doc, pageIndex, ids, action.direction, options);
    case 'replace':
      return replaceImage(doc, pageIndex, ids[0]!, action, options);
    case 'crop':
      return cropImage(doc, pageIndex, ids[0]!, action.clip, options);
  }
}

/** Selects the shapes that have come out of the form. */
function expandForm(doc: PDFDocument, before: PageModel, id: string): ActionOutcome {
  const { model, newIds } = expandSimpleForm(doc, before.pageIndex, id, { model: before });
  const known = new Set([...newIds.values()].flat());
  const selectedIds = model.objects.filter(object => object.kind !== 'form' && !known.has(object.id)).map(object => object.id);
  return { model, newIds: { ...Object.fromEntries(newIds), [id]: selectedIds }, selectedIds };
}
