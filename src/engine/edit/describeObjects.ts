// What the window is told of a page's objects.
import type { PDFDocument } from 'mupdf';
import { trapped } from '../../mupdf/library';
import { messageOf } from '../../shared/errorCodes';
import type { ObjectSummary } from '../../shared/operations/content';
import type { Editability, InspectedObject, InspectedPage } from '../../shared/operations/objects';
import { firstCharacters } from '../base/firstCharacters';
import { intersect, transformRect } from '../base/geometry';
import { get, isPresent } from '../base/pdfObjects';
import { STAMP_KEY } from '../content/changing/ownMarks';
import { flattenObjects, type ContentObject, type ImageObject, type PageModel, type PathObject } from '../content/model';
import { strokedBox } from '../content/seenBox';
import { shownPart } from '../content/shownPart';
import { trueColours } from '../content/trueColours';
import { hiddenLayers } from '../document/layerVisibility';
import { PAGE_MODEL } from '../document/pageModel';
import type { Reading } from '../document/readings';
import { addedPictures } from './addedPictures';
import { simpleFormExpansionReason } from './expandSimpleForm';
import { framings } from './ownClips';
import { inlineImageConversionReason } from './pictures/convertInlineImage';
import { hasMask, STENCIL_REFUSAL } from './pictures/replaceImage';
import { textThrough } from './pictures/textThrough';
import { detailOf } from './session/EditSession';

const CONVERSION_NOTE = 'Editing converts this inline image to a separate image object.';

export function summarise(object: ContentObject, fonts: PageModel['fonts']): ObjectSummary {
  const summary = commonFields(object);
  if (object.kind === 'text') {
    const { actualText, text, fontKey, size } = object;
    return { ...summary, text: actualText ?? text, fontName: fonts.get(fontKey)?.baseName, fontSize: size };
  }
  if (object.kind !== 'image') return summary;
  const { width, height, hasSMask, filter } = object;
  return { ...summary, image: { width, height, hasSMask, filter: [...filter] } };
}

const BYTES_OF_DESCRIPTION = 1000;

export const PAGE_OBJECTS: Reading<Omit<InspectedPage, 'revision'>> = {
  name: 'objects for the window',
  of: 'content',
  kept: 'work',
  sizeOf: ({ objects }) => objects.length * BYTES_OF_DESCRIPTION,
  make({ pdf, read }) {
    const model = shownPart(read(PAGE_MODEL), hiddenLayers(pdf));
    const { userToPage, warnings, revision: contentRevision } = model;
    return { contentRevision, userToPage, objects: inspectObjects(pdf, model), warnings };
  },
};

/** Those that the page draws itself. */
function inspectObjects(doc: PDFDocument, model: PageModel): InspectedObject[] {
  const framingOf = framings(model);
  const colourOf = trueColours(doc, model);
  const added = addedPictures(model);
  const once = sharing();
  const hasTextBehind = textThrough(model);
  return model.objects.map(object => {
    const detail = detailOf(model, object.id);
    // Field by field: a spread of so many is several times slower, and a map has tens of thousands of shapes.
    const description: InspectedObject = Object.assign(commonFields(object), { ctm: object.ctm, opacity: object.opacity });
    const framing = framingOf.get(detail);
    if (framing) Object.assign(description, framing);
    Object.assign(description, particulars(doc, model, object));
    if (description.image?.replaceRequiresAlpha) description.image.replaceRequiresAlpha = hasTextBehind(object);
    if (added.has(detail)) description.editability = { ...object.editability, reorder: true, reason: undefined };
    if (object.kind === 'path') {
      description.fill = colourOf(object, 'fill');
      description.stroke = colourOf(object, 'stroke');
    }
    for (const key of ALIKE) shareAt(description, key, once);
    return description;
  });
}

/** What most objects of a page have in common. */
const ALIKE = ['formPath', 'editability', 'opacity', 'ctm', 'paint', 'fill', 'stroke', 'clip'] as const;

type Once = <Value extends object>(value: Value) => Value;

function shareAt<Key extends (typeof ALIKE)[number]>(description: InspectedObject, key: Key, once: Once): void {
  const value = description[key];
  if (value) description[key] = once(value);
}

/** Answers the first of all equal values. Each of the others would cross to the window anew. */
function sharing(): Once {
  const known = new Map<string, object>();
  return <Value extends object>(value: Value) => {
    const key = JSON.stringify(value);
    const first = known.get(key);
    if (!first) known.set(key, value);
    return (first ?? value) as Value;
  };
}

function commonFields({ id, kind, z, bbox, pageBBox, renderBBox, clipBBox, editability, formPath }: ContentObject) {
  const fields = { id, kind, z, bbox, pageBBox, renderBBox, editability, formPath: [...formPath] };
  return clipBBox ? Object.assign(fields, { clipBBox }) : fields;
}

function particulars(doc: PDFDocument, model: PageModel, object: ContentObject): Partial<InspectedObject> {
  switch (object.kind) {
    case 'text':
      return { fill: object.fill, stroke: object.stroke };
    case 'path': {
      const { lineWidth, paint } = object;
      return { lineWidth, paint, ...(paint.stroke && strokedBoxes(model, object)) };
    }
    case 'image':
      return imageParticulars(object, hasMask(doc, object.objNum));
    case 'inline-image': {
      const refusal = reasonFrom(() => inlineImageConversionReason(model, object.id));
      return { editability: inlineEditability(object.editability, refusal) };
    }
    case 'form': {
      const reason = reasonFrom(() => simpleFormExpansionReason(model, object.id));
      const childrenIds = flattenObjects(object.children).map(({ id }) => id);
      const editForm = reason === null ? { enabled: true } : { enabled: false, reason };
      return { childrenIds, editForm, isStamp: isPresent(get(doc.newIndirect(object.objNum), STAMP_KEY)) };
    }
    case 'shading':
      return {};
  }
}

function strokedBoxes(model: PageModel, path: PathObject): Partial<InspectedObject> {
  const { before, path: lines } = detailOf(model, path.id);
  const bbox = strokedBox(model, path);
  return {
    bbox,
    pageBBox: transformRect(bbox, model.userToPage),
    ...(!path.paint.fill && lines!.isLevelBox && { isFrame: true as const }),
    ...(before.clip && { clipBBox: intersect(bbox, before.clip) }),
  };
}

function imageParticulars(image: ImageObject, isMasked: boolean): Partial<InspectedObject> {
  const { width, height, hasSMask, isMask, filter, editability } = image;
  return {
    image: {
      width,
      height,
      hasSMask,
      hasMask: isMasked,
      isMask,
      replaceRequiresAlpha: hasSMask || isMasked,
      filter: [...filter],
    },
    editability: isMask ? { ...editability, replace: false, reason: STENCIL_REFUSAL } : editability,
  };
}

function inlineEditability(own: Editability, refusal: string | null): Editability {
  const converts = refusal === null;
  return {
    move: own.move,
    replace: own.replace && converts,
    crop: own.crop && converts,
    opacity: own.opacity,
    recolor: false,
    reorder: false,
    delete: own.delete,
    reason: refusal ?? (own.move ? CONVERSION_NOTE : own.reason),
  };
}

/** One unreadable object must not cost the list of the whole page. */
function reasonFrom(test: () => string | null): string | null {
  try {
    return test();
  } catch (error) {
    if (trapped(error)) throw error;
    return `This object cannot be read (${firstCharacters(messageOf(error), 80)})`;
  }
}
