// Writes typed text into annotations: as text where one of our fonts has the letters, else as a picture.
import { linesOf } from '../../../../shared/boxText';
import type { AnnotationSpec, CreateAnnotationRequest, UpdateAnnotationRequest } from '../../../../shared/operations/annots';
import type { Rect } from '../../../../shared/pageSpaces';
import { OUTSIDE_OUR_FONTS } from '../../../../shared/standardLetters';
import { pageModel, pageSize } from '../../../geometry';
import type { Turn } from '../../../state/DocumentQueue';
import { tabFor } from '../../../state/store';
import { toast } from '../../../state/ui';
import { browserRaster } from '../pictures/raster';
import { firstUndrawable, renderTextBlock } from '../pictures/renderPictures';
import type { AnnotationDraft, PageRef } from '../store/annotationStore';
import { asItIsNow, creation, prepared, report, sendCreation, updateAnnotation } from '../store/changes';
import { isTextPicture } from '../store/descriptions';
import {
  borderRoom,
  calloutLine,
  fitText,
  grownRect,
  letteringOf,
  letteringOfItem,
  ontoPage,
  rectOf,
  TEXT_FONT,
  textFontsLoaded,
  widensWithText,
  type TextHolder,
} from './textBoxes';

const PICTURE_NOTICE =
  'This text uses letters the standard PDF fonts cannot show, so it was added as a picture of the text. It looks the same in every PDF reader.';
let hasToldOfPictures = false;

/** What puts the text into the document, and is not sent yet. */
export type TextCall =
  | { method: 'annots.create'; args: CreateAnnotationRequest }
  | { method: 'annots.update'; args: UpdateAnnotationRequest; item: TextHolder };

/** Fails when no font has a letter of the text. */
export async function newTextCall(draft: AnnotationDraft, text: string): Promise<TextCall> {
  await textFontsLoaded(text);
  const [x, y] = draft.point;
  const { fontSize, color } = letteringOf(draft.spec);
  if (OUTSIDE_OUR_FONTS.test(text)) return pictureCall(draft, [x, y], text, { ...draft.spec, fontSize, color });
  const border = borderRoom(draft.spec.borderWidth);
  const shown = sizeOfPage(draft);
  const [width, height] = fitText(text, fontSize, 0, shown[0] - border);
  const rect = ontoPage([x, y, x + width + border, y + height + border], shown);
  const spec: AnnotationSpec = {
    type: 'FreeText',
    intent: 'FreeTextTypeWriter',
    borderWidth: 0,
    ...draft.spec,
    contents: text,
    rect,
  };
  if (spec.callout?.length === 1) spec.callout = calloutLine(spec.callout[0]!, rect);
  return creation(draft, spec);
}

/** Gives any annotation a new text. A text box grows with it; a picture of text becomes a text box where that is possible. */
export async function changedTextCall(known: TextHolder, text: string, label: string): Promise<TextCall> {
  const { docId, pageId, id } = known;
  const isPicture = isTextPicture(known);
  const item = known.type === 'FreeText' || isPicture ? await asItIsNow(known) : known;
  const update = (patch: UpdateAnnotationRequest['patch']): TextCall => ({
    method: 'annots.update',
    args: { docId, pageId, id, patch, label },
    item,
  });
  if (item.type !== 'FreeText' && !isPicture) return update({ contents: text });
  await textFontsLoaded(text);
  const { fontSize, color } = letteringOfItem(item);
  const [x, y] = rectOf(item);
  const options = { replaces: id, label: 'Edit text box' };
  const { author, fillSign, opacity } = item;
  if (OUTSIDE_OUR_FONTS.test(text))
    return pictureCall(item, [x, y], text, { author, fillSign, opacity, fontSize, color }, options);
  const shown = sizeOfPage(item);
  if (!isPicture) {
    const rect = grownRect(item, { contents: text }, shown[0]);
    return update({ contents: text, rect: widensWithText(item) ? ontoPage(rect, shown) : rect });
  }
  const [width, height] = fitText(text, fontSize, 0, shown[0]);
  const look = { type: 'FreeText', intent: 'FreeTextTypeWriter', borderWidth: 0, fontSize, textColor: color } as const;
  return creation(item, { ...look, author, fillSign, opacity, contents: text, rect: [x, y, x + width, y + height] }, options);
}

/** Answers what now holds the text; nothing when it was refused, of which the person has been told. */
export async function sendText(call: Promise<TextCall>, turn: Turn): Promise<TextHolder | null> {
  const ready = await call.catch(report);
  if (!ready) return null;
  if (ready.method === 'annots.update') {
    const { item, args } = ready;
    return (await updateAnnotation(item, args.patch, args.label!, turn)) ? { ...item, ...args.patch } : null;
  }
  const made = await sendCreation(ready.args, turn);
  if (made && ready.args.spec.image && !hasToldOfPictures) {
    toast(PICTURE_NOTICE);
    hasToldOfPictures = true;
  }
  const { image, ...spec } = ready.args.spec;
  return made && { ...spec, contents: spec.contents ?? '', ...made };
}

export function changeText(item: TextHolder, text: string, label: string): Promise<boolean> {
  return prepared(item.docId, async turn => (await sendText(changedTextCall(item, text, label), turn)) !== null);
}

function sizeOfPage({ docId, pageId }: PageRef): [width: number, height: number] {
  const page = tabFor(docId)?.info.pages.find(({ id }) => id === pageId);
  return page ? pageSize(pageModel(docId, page)) : [Infinity, Infinity];
}

async function pictureCall(
  page: PageRef,
  [x, y]: [x: number, y: number],
  text: string,
  {
    fontSize,
    color,
    author,
    fillSign,
    opacity,
  }: ReturnType<typeof letteringOf> & Pick<AnnotationSpec, 'author' | 'fillSign' | 'opacity'>,
  options?: { replaces: number; label: string },
): Promise<TextCall> {
  const letter = firstUndrawable(browserRaster, text, TEXT_FONT);
  if (letter) throw new Error(`No font on this computer has the letter “${letter}”, so this text cannot be written.`);
  const look = { fontSize, color, family: TEXT_FONT, scale: 4 };
  const picture = await renderTextBlock(browserRaster, linesOf(text).join('\n'), look);
  const rect: Rect<'shown'> = [x, y, x + picture.pointWidth, y + picture.pointHeight];
  const spec: AnnotationSpec = {
    type: 'Stamp',
    rect: ontoPage(rect, sizeOfPage(page)),
    image: picture.png,
    contents: text,
    subject: 'Text',
    color,
    author,
    fillSign,
    opacity,
  };
  return creation(page, spec, options);
}
