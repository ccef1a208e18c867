// Makes an image object of a picture that stands in the content itself, so that the other picture edits can handle it.
import type { PDFDocument } from 'mupdf';
import { flattenObjects, type PageModel } from '../../content/model';
import type { ObjectDetail } from '../../content/pageDetails';
import { name, serializeName } from '../../content/syntax/operands';
import { fullInlineName } from '../../content/syntax/vocabulary';
import { ContentEditError, UnsupportedEditError } from '../errors';
import { detailOf, EditSession, type ContentEditOptions, type ContentEditResult } from '../session/EditSession';
import { newStream } from '../session/writeStreams';

/**
 * The entries that are copied to the new image object, and the sample bytes just as they stand in
 * the content.
 */
interface PlainImage {
  dictionary: { Width: number; Height: number; ColorSpace: string; BitsPerComponent: number };
  samples: Uint8Array;
}
/** The sentence that says why not. */
type Refusal = string;

/**
 * Any other key, such as Filter, Decode or ImageMask, leads to a refusal, since it would change
 * how the bytes are read. Length is let through but not copied.
 */
const PLAIN_KEYS = ['Width', 'Height', 'ColorSpace', 'BitsPerComponent', 'Length'];
/**
 * Device spaces only, as they need no resource. An indexed or named space isn't found here and is
 * refused.
 */
const COMPONENTS = new Map(Object.entries({ DeviceGray: 1, DeviceRGB: 3, DeviceCMYK: 4 }));
const DEPTHS = [1, 2, 4, 8, 16];

/** All in one session. The `newIds` of each inline image hold its one image object. */
export function convertInlineImages(
  doc: PDFDocument,
  pageIndex: number,
  ids: readonly string[],
  options: ContentEditOptions = {},
): ContentEditResult {
  const session = new EditSession(doc, pageIndex, ids, 'move', options.model);
  for (const target of session.targets) {
    const image = inlineSpec(target);
    // One unsuitable picture stops the whole call before the session is finished.
    if (typeof image === 'string') throw new UnsupportedEditError('replace', target.object.id, image);
    const stream = newStream(doc, image.samples);
    for (const [key, value] of Object.entries({ Type: 'XObject', Subtype: 'Image', ...image.dictionary })) stream.put(key, value);
    // Inline images and image objects both fill the unit square, so the Do needs no matrix of its
    // own.
    session.replace(target, `\n${serializeName(session.resource(target.source).add('PellixInline', stream))} Do\n`);
  }
  const result = session.finish();
  const inPaintOrder = flattenObjects(result.model.objects);
  for (const { object } of session.targets) {
    // Each picture is replaced by exactly one, so paint order doesn't shift and the old z still
    // finds its successor in the new model. The kind is checked before the new id is handed out.
    const converted = inPaintOrder[object.z];
    if (converted?.kind !== 'image') throw new ContentEditError('Converted inline image was not interpreted');
    result.newIds.set(object.id, [converted.id]);
  }
  return result;
}

export function inlineImageConversionReason(model: PageModel, id: string): Refusal | null {
  const image = inlineSpec(detailOf(model, id));
  return typeof image === 'string' ? image : null;
}

/**
 * Checks run from the kind of object to its bytes, and the size check comes last because it relies
 * on all the others.
 */
function inlineSpec({ source, object }: ObjectDetail): PlainImage | Refusal {
  const { inlineImage } = source.parsed.operations[object.ops.first]!;
  if (object.kind !== 'inline-image' || !inlineImage) return 'Expected an inline image';
  const { dict, data, editable, boundary } = inlineImage;
  if (!editable || boundary !== 'exact') return 'Inline image boundary is uncertain';
  if ([...dict.keys()].some(key => !PLAIN_KEYS.includes(key)))
    return 'Inline image has properties that cannot be preserved during conversion';

  const { width, height } = object;
  const colorSpace = fullInlineName(name(dict.get('ColorSpace')));
  const components = COMPONENTS.get(colorSpace);
  // A missing depth counts as 8; one that isn't listed gives undefined and is refused below.
  const bits = DEPTHS.find(depth => depth === (dict.get('BitsPerComponent') ?? 8));
  if (!components || !bits || ![width, height].every(pixels => Number.isSafeInteger(pixels) && pixels > 0))
    return 'Inline image encoding cannot be converted without changing its appearance';
  // The data has no filter by now, so its length can be computed. Each row is filled up to whole
  // bytes: 10 pixels of RGB at 1 bit are 30 bits, so 4 bytes, and 5 such rows make 20.
  if (data.length !== Math.ceil((width * components * bits) / 8) * height)
    return 'Inline image byte length does not match its dimensions';
  return { dictionary: { Width: width, Height: height, ColorSpace: colorSpace, BitsPerComponent: bits }, samples: data };
}
