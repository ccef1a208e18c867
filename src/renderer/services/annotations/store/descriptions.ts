// What kind of thing an annotation is, and the words under which it is shown.
import { isTypewriterIntent, type AnnotationSummary, type FillSignKind } from '../../../../shared/operations/annots';
import { formatMoment } from '../../../kit/formatDate';

const TYPE_LABELS: Record<string, string> = {
  Highlight: 'Highlight',
  Underline: 'Underline',
  StrikeOut: 'Strike-through',
  Squiggly: 'Squiggly underline',
  Text: 'Sticky note',
  FreeText: 'Text box',
  Square: 'Rectangle',
  Circle: 'Ellipse',
  Line: 'Line',
  PolyLine: 'Polyline',
  Polygon: 'Polygon',
  Ink: 'Drawing',
  Stamp: 'Stamp',
  FileAttachment: 'Attachment',
  Caret: 'Insert text',
  Redact: 'Redaction mark',
};
const FILL_SIGN_LABELS: Partial<Record<FillSignKind, string>> = {
  signature: 'Signature',
  initials: 'Initials',
  text: 'Text',
  date: 'Date',
  tick: 'Tick',
  cross: 'Cross',
  dot: 'Dot',
};
const MARKUP = ['Highlight', 'Underline', 'StrikeOut', 'Squiggly'];
const RESIZABLE = ['Square', 'Circle', 'FreeText', 'Stamp', 'Ink', 'Polygon', 'PolyLine', 'Line'];
const TITLE_LENGTH = 120;

export const isArrow = (item: AnnotationSummary) => item.type === 'Line' && (item.lineEndings?.end ?? 'None') !== 'None';
export const isCloud = (item: AnnotationSummary) => item.type === 'Polygon' && item.borderEffect === 'Cloudy';
export const isCallout = (item: AnnotationSummary) => item.type === 'FreeText' && Boolean(item.callout?.length);
export const isTypewriter = (item: Pick<AnnotationSummary, 'type' | 'intent'>) =>
  item.type === 'FreeText' && isTypewriterIntent(item.intent);
/** Text in letters that no font of ours has is drawn as a picture. */
export const isTextPicture = (item: Pick<AnnotationSummary, 'type'> & { subject?: string }) =>
  item.type === 'Stamp' && item.subject === 'Text';
export const isMovable = (item: AnnotationSummary) => !MARKUP.includes(item.type) && !item.locked;
export const isResizable = (item: AnnotationSummary) => RESIZABLE.includes(item.type) && !item.locked;

/** Neither a reply nor something that Fill & Sign placed. */
export const isComment = (item: AnnotationSummary) => item.irt === undefined && !item.fillSign;

export function labelFor(item: AnnotationSummary): string {
  if (item.fillSign) return FILL_SIGN_LABELS[item.fillSign] ?? 'Fill & Sign item';
  if (isArrow(item)) return 'Arrow';
  if (isCloud(item)) return 'Cloud';
  if (isCallout(item)) return 'Callout';
  return Object.hasOwn(TYPE_LABELS, item.type) ? TYPE_LABELS[item.type]! : item.type;
}

export function titleFor(item: AnnotationSummary): string {
  const contents = item.contents.trim().slice(0, TITLE_LENGTH);
  return contents ? `${labelFor(item)}: ${contents}` : labelFor(item);
}

export function when(milliseconds: number | undefined): string {
  return milliseconds ? formatMoment(milliseconds) : '';
}
