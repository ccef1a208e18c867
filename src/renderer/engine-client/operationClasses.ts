// What the client must know of each operation. An operation that is named nowhere here counts as a change.
import { methods, type Method } from '../../shared/engineOperations';

export type Args = Record<string, unknown>;

/** An operation with its arguments. */
export interface Invocation {
  method: string;
  args: Args;
}

/** They never change the document. */
// prettier-ignore
const READS = methods([
  'annots.list', 'attachments.list', 'attachments.read', 'content.objects', 'core.getLinks', 'core.getOutline', 'core.hiddenWords', 'core.history',
  'core.memory', 'core.pageInfo', 'core.render', 'core.ruledTables', 'core.save', 'core.search', 'core.snapshot', 'core.text', 'example.pageCount',
  'export.buildFromImages', 'export.extractPages', 'export.renderPage', 'forms.list', 'layers.list', 'metadata.get',
  'objects.extract', 'objects.inspect', 'optimize.reduce', 'outline.get', 'pages.boxes', 'pages.combine', 'pages.detectMargins',
  'pages.findBlank', 'pages.fingerprints', 'pages.getLabels', 'pages.hidingBackground', 'pages.listStamps', 'pages.nup', 'pages.overprinted',
  'pages.split', 'pages.splitPlan',
  'pages.stampPreview', 'pages.thumbnail', 'redact.find', 'redact.marks', 'redact.namedElsewhere', 'redact.searchAttached',
  'security.checkOwnerPassword', 'security.coveredText', 'security.sanitizeScan', 'security.status', 'text.fonts', 'text.lacking',
  'text.paragraphs', 'text.preview', 'text.room', 'word.build', 'word.page',
]);

/** Reads that still make sense when the document came back different, or has given up on a page. */
// prettier-ignore
export const SENT_AGAIN = methods([
  'core.render', 'core.text', 'core.getLinks', 'core.search', 'core.hiddenWords', 'core.pageInfo', 'core.history', 'core.getOutline', 'core.memory',
  'core.save', 'core.snapshot', 'annots.list', 'forms.list', 'layers.list', 'metadata.get', 'outline.get', 'attachments.list',
  'security.status', 'pages.detectMargins', 'pages.findBlank', 'pages.getLabels', 'pages.hidingBackground', 'pages.listStamps', 'pages.overprinted',
  'pages.thumbnail', 'redact.find', 'redact.marks',
]);

/** Changes that still make sense when the document came back different, but with the same pages. */
// prettier-ignore
export const CHANGES_SENT_AGAIN = methods([
  'annots.create', 'attachments.add', 'forms.redraw', 'layers.setVisible', 'metadata.set', 'outline.set', 'pages.crop', 'pages.delete',
  'pages.duplicate', 'pages.insertBlank', 'pages.move', 'pages.reorder', 'pages.resize', 'pages.reverse', 'pages.rotate',
  'pages.setLabels', 'pages.stamp', 'redact.markAreas', 'text.commit',
]);

/** They look at other pages before they change any. One that they hang or end at is left out, as it is of reads. */
export const LOOKS_AROUND = methods(['erase.area', 'redact.apply']);

/** They run one page's content, and so are refused for a blocked page. */
// prettier-ignore
export const RUNS_PAGE = methods([
  'core.hiddenWords', 'core.render', 'core.ruledTables', 'core.text', 'export.renderPage', 'objects.inspect', 'objects.edit', 'objects.extract', 'content.objects',
  'text.paragraphs', 'text.preview', 'text.commit', 'text.transform', 'text.delete', 'pages.stampPreview', 'pages.thumbnail',
  'redact.markTextRanges', 'text.fonts', 'text.room', 'erase.area', 'word.page', 'security.coveredText',
]);

/** Only Edit mode asks for them, and who copies a table. A page on which one hangs can still be shown, exported and printed. */
// prettier-ignore
export const FOR_EDITING = methods([
  'content.objects', 'core.ruledTables', 'objects.inspect', 'objects.edit', 'objects.extract', 'text.paragraphs', 'text.preview', 'text.commit',
  'text.transform', 'text.delete', 'text.fonts', 'text.room',
]);

/** They draw one page. */
// prettier-ignore
export const DRAWS = methods([
  'core.render', 'export.renderPage', 'pages.stampPreview', 'pages.thumbnail', 'text.preview', 'word.page',
]);

/** They draw page after page, small. */
export const WALKS = methods(['pages.detectMargins', 'pages.findBlank', 'pages.hidingBackground', 'pages.overprinted']);

/** Each read of a page's content with its kind: a page that one of them got through is safe for all of that kind. */
export const PAGE_READS: ReadonlyMap<string, string> = new Map<Method, Method>([
  ['core.text', 'core.text'],
  ['core.search', 'core.text'],
  ['redact.find', 'core.text'],
  ['redact.marks', 'core.text'],
  ['core.hiddenWords', 'core.hiddenWords'],
  ['text.paragraphs', 'text.paragraphs'],
  ['text.room', 'text.paragraphs'],
  ['text.fonts', 'text.paragraphs'],
  ['content.objects', 'content.objects'],
  ['objects.inspect', 'objects.inspect'],
  ['objects.extract', 'objects.inspect'],
]);

/** Page reads that cover every page in one call. */
export const READS_EVERY_PAGE = methods(['core.search', 'redact.find']);

/** Quick on any sound page. */
export const READS_TEXT = methods(['core.text', 'core.getLinks', 'core.search', 'redact.find', 'redact.marks']);

/** They look through all that a page draws. */
// prettier-ignore
export const LISTS = methods([
  'core.hiddenWords', 'core.ruledTables', 'objects.inspect', 'objects.extract', 'content.objects', 'text.paragraphs', 'text.room', 'text.fonts',
  'security.coveredText',
]);

/** They write the whole document. */
export const SAVES = methods(['core.save', 'core.snapshot']);

/** They leave something in the worker, not in the document: every new worker needs them again. */
export const WORKER_STATE = methods(['text.registerFonts', 'security.checkOwnerPassword']);

export const ENDS_TRANSACTION = methods(['core.endTransaction', 'core.abortTransaction']);

export function isRead({ method, args }: Invocation): boolean {
  return READS.has(method) || (method === 'pages.extract' && !args.deleteAfter);
}

export function isChange(call: Invocation & { internal: boolean }): boolean {
  return !call.internal && !isRead(call) && !WORKER_STATE.has(call.method) && call.method !== 'core.open';
}

export function runsContent({ method, internal }: Invocation & { internal: boolean }): boolean {
  return !internal && (DRAWS.has(method) || WALKS.has(method) || PAGE_READS.has(method));
}

/** A pattern that a person typed can run forever on any page: when it does, the page is not to blame. */
export function runsTypedPattern({ method, args }: Invocation): boolean {
  return method === 'redact.find' && (args.spec as { kind?: string } | undefined)?.kind === 'regex';
}
