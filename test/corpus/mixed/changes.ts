// Changes of every kind, each with arguments that chance picks from the document as it is.
import type { PageInfo } from '../../../src/shared/documents';
import type { ArgsOf, Method } from '../../../src/shared/engineOperations';
import type { ObjectAction } from '../../../src/shared/operations/objects';
import type { Rect } from '../../../src/shared/pageSpaces';
import type { EngineCaller } from '../../support/engineCaller';
import { annotationSpecs } from '../../support/fixtures/annotationSpecs';
import { photo, BALANCED, withImage } from '../../support/fixtures/sizeFixture';
import { tangledPdf } from '../../support/fixtures/tangledPdf';

/**
 * What a plan may go by. The caller makes a new one for each step, since the step before may have
 * changed pages, ids and revision. Whatever a plan leaves to chance must come from `pick`, or the
 * same seed would no longer give the same run.
 */
export interface Situation {
  /** For reads alone. */
  read: EngineCaller['call'];
  docId: string;
  /**
   * Text commits send it back as `expectedRevision`, so it has to be that of the document just
   * before the change.
   */
  revision: number;
  pages: PageInfo[];
  /** One of the first pages, so that the changes meet each other's results. */
  page: PageInfo;
  /** None from an empty list. */
  pick<Item>(items: readonly Item[]): Item | undefined;
}

/**
 * The arguments must hold all that the change needs, as `checkMixed` sends the same ones a second
 * time to another engine, which has seen none of the reads.
 */
export interface Change {
  method: Method;
  args: object;
}

/** Answers nothing when the document has nothing for it. */
type Plan = (situation: Situation) => Change | undefined | Promise<Change | undefined>;

/**
 * Ties the arguments to their method while a plan is compiled. In `Change` itself that tie is
 * lost, so a plan that builds one by hand goes unchecked.
 */
const change = <M extends Method>(method: M, args: ArgsOf<M>): Change => ({ method, args });
/**
 * Some methods take one page and others a list; `onPages` gives the same page as a list of one.
 */
const onPage = ({ docId, page }: Situation) => ({ docId, pageId: page.id });
const onPages = ({ docId, page }: Situation) => ({ docId, pageIds: [page.id] });
/**
 * Moves by 7 and -5 without scaling or turning.
 */
const SHIFT: [number, number, number, number, number, number] = [1, 0, 0, 1, 7, -5];

/**
 * Stays on the page whatever is picked, since the furthest corner lies at 0.75 of the width and
 * 0.7 of the height. On a page of 600 by 800, picks of 0.5 and 0.6 give [300, 480, 450, 560].
 */
function boxOn({ page: { width, height }, pick }: Situation): Rect<'shown'> {
  const [x, y] = [pick([0.1, 0.3, 0.5])! * width, pick([0.1, 0.3, 0.6])! * height];
  return [x, y, x + width / 4, y + height / 10];
}

/**
 * Turns a plan for one paragraph into a plan for the page: reads the paragraphs, leaves out those
 * that are read-only and picks one. With none left it answers undefined, and the step is skipped.
 */
const withParagraph =
  (plan: (situation: Situation, id: string, text: string) => Change): Plan =>
  async situation => {
    const { paragraphs } = await situation.read('text.paragraphs', onPage(situation));
    const paragraph = situation.pick(paragraphs.filter(({ readOnly }) => !readOnly));
    return paragraph && plan(situation, paragraph.id, paragraph.text);
  };
/**
 * The whole paragraph is sent back as a single span, whatever spans it had.
 */
const retyping = (retype: (text: string) => string) =>
  withParagraph((at, paragraphId, text) =>
    change('text.commit', { ...onPage(at), expectedRevision: at.revision, paragraphId, spans: [{ text: retype(text) }] }),
  );
/**
 * Text is left out here, as the paragraph plans deal with it. An object has to be movable even
 * when the action is to delete, replace or reorder it.
 */
const withObject =
  (action: (id: string, kind: string) => ObjectAction): Plan =>
  async situation => {
    const { objects } = await situation.read('objects.inspect', onPage(situation));
    const object = situation.pick(objects.filter(({ kind, editability }) => kind !== 'text' && editability.move));
    return object && change('objects.edit', { ...onPage(situation), action: action(object.id, object.kind) });
  };
/**
 * Takes any comment that the page lists, with no filter, so the engine may refuse what does not
 * suit its kind.
 */
const withComment =
  (plan: (situation: Situation, id: number) => Change): Plan =>
  async situation => {
    const comment = situation.pick((await situation.read('annots.list', onPage(situation))).items);
    return comment && plan(situation, comment.id);
  };

/**
 * Lacks its `texts`, which the `header` plan adds.
 */
const HEADER = {
  kind: 'header-footer',
  font: 'Helvetica',
  size: 9,
  margins: { left: 20, right: 20, top: 20, bottom: 20 },
} as const;
/**
 * `as const` keeps words such as 'pixels' as literal types; as plain strings they would not fit
 * the method's arguments.
 */
const REDACTING = {
  blackBoxes: true,
  overlayText: 'Gone',
  images: 'pixels',
  lineArt: 'covered',
  removeAnnotations: true,
} as const;

/**
 * The keys are the names that `checkMixed` draws from by position, and that its report shows.
 * Adding, removing or reordering one makes an old seed give another run.
 */
export const CHANGES: Record<string, Plan> = {
  'correct text': retyping(text => text.replace(/(\p{L})(\p{L})/u, '$2$1')),
  'retype text': retyping(text => `Żółw ${text}`),
  'move text': withParagraph((at, id) => change('text.transform', { ...onPage(at), paragraphIds: [id], matrix: SHIFT })),
  'delete text': withParagraph((at, id) => change('text.delete', { ...onPage(at), paragraphIds: [id] })),
  'add text': at =>
    change('text.commit', {
      ...onPage(at),
      expectedRevision: at.revision,
      box: { bbox: boxOn(at), autoWidth: true },
      spans: [{ text: at.pick(['New words', 'Привет', 'مرحبا'])! }],
    }),
  'move an object': withObject(id => ({ type: 'transform', ids: [id], matrix: SHIFT })),
  'delete an object': withObject(id => ({ type: 'delete', ids: [id] })),
  'insert a picture': at =>
    change('objects.edit', {
      ...onPage(at),
      action: { type: 'insert', bytes: Buffer.from(photo('jpeg'), 'latin1'), rect: [40, 40, 100, 100] },
    }),
  // The box is picked before the kind of comment, as arguments are evaluated first: three draws of
  // chance in all.
  comment: at => change('annots.create', { ...onPage(at), spec: at.pick(Object.values(annotationSpecs(boxOn(at))))! }),
  'move a comment': withComment((at, id) => change('annots.transform', { ...onPage(at), ids: [id], matrix: SHIFT })),
  'answer a comment': withComment((at, parentId) => change('annots.reply', { ...onPage(at), parentId, contents: 'Yes' })),
  'delete a comment': withComment(({ docId, page }, id) => change('annots.delete', { docId, items: [{ pageId: page.id, id }] })),
  'flatten comments': withComment(({ docId }) => change('annots.flatten', { docId, scope: 'comments' })),
  'replace a picture everywhere': withObject((id, kind) =>
    kind === 'image'
      ? { type: 'replace', id, bytes: Buffer.from(photo('jpeg'), 'latin1'), fit: 'contain', allUses: true }
      : { type: 'reorder', ids: [id], direction: 'back' },
  ),
  // Looks through the fields of the whole document, so the one it fills in may lie on another page
  // than the situation's. Whether to calculate is drawn only when there is a field.
  async 'fill in'({ read, docId, pick }) {
    const field = pick(
      (await read('forms.list', { docId })).widgets.filter(({ type, readOnly }) => type === 'text' && !readOnly),
    );
    return (
      field &&
      change('forms.setValue', { docId, pageId: field.pageId, id: field.id, value: 'Łódź', calculate: pick([true, false]) })
    );
  },
  'reset the form': ({ docId }) => change('forms.reset', { docId }),
  'calculate the form': ({ docId }) => change('forms.calculate', { docId }),
  'flatten the form': ({ docId }) => change('forms.flatten', { docId }),
  turn: at => change('pages.rotate', { ...onPages(at), delta: 90 }),
  'move a page': at => change('pages.move', { ...onPages(at), before: at.pick([0, at.pages.length])! }),
  'reverse pages': ({ docId }) => change('pages.reverse', { docId }),
  'replace a page': at => change('pages.replace', { ...onPages(at), source: { bytes: tangledPdf(), name: 'Other.pdf' } }),
  'label pages': ({ docId }) => change('pages.setLabels', { docId, ranges: null }),
  duplicate: at => change('pages.duplicate', onPages(at)),
  'delete a page': at => change('pages.delete', onPages(at)),
  'insert a file': ({ docId, pick }) =>
    change('pages.insertFrom', {
      docId,
      at: 1,
      sources: [{ bytes: pick([tangledPdf(), withImage({})]), name: 'Other.pdf' }],
      bookmarks: true,
    }),
  crop: at =>
    change('pages.crop', {
      ...onPages(at),
      margins: { left: 9, right: 9, top: 9, bottom: 9 },
      removeContent: at.pick([true, false]),
    }),
  resize: at => change('pages.resize', { ...onPages(at), size: [612, 792] }),
  header: at =>
    change('pages.stamp', {
      ...onPages(at),
      spec: { ...HEADER, texts: { topLeft: at.pick(['Page {page}', 'Seite für {pages}', 'صفحة']) } },
    }),
  watermark: at =>
    change('pages.stamp', { ...onPages(at), spec: { kind: 'watermark', text: 'Draft', opacity: 0.3, rotation: 45 } }),
  // Like the other plans that read nothing first, it is sent even if there is nothing to remove.
  unstamp: ({ docId }) => change('pages.removeStamps', { docId }),
  'mark an area': at => change('redact.markAreas', { ...onPage(at), rects: [boxOn(at)] }),
  // Takes words of three letters or more: "The cat is on 12 mats" offers The, cat and mats. The
  // search covers the whole document, so its hits are narrowed to this page. No word or no hit
  // here means no change.
  async 'mark a word'({ read, docId, page, pick }) {
    const words = (await read('core.text', { docId, pageId: page.id })).text.match(/\p{L}{3,}/gu) ?? [];
    const query = pick(words);
    const found = query && (await read('redact.find', { docId, spec: { kind: 'literal', query } }));
    const hits = found ? found.hits.filter(hit => hit.pageId === page.id) : [];
    return hits.length ? change('redact.markHits', { docId, hits }) : undefined;
  },
  // Names no areas of its own: it works on the marks that earlier steps have left in the document.
  redact: ({ docId }) => change('redact.apply', { docId, options: REDACTING }),
  erase: at => change('erase.area', { ...onPage(at), rect: boxOn(at), scope: at.pick(['page', 'all'] as const)! }),
  sanitize: ({ docId }) => change('security.sanitize', { docId, options: { metadata: true, hiddenLayers: true, links: true } }),
  // Reducing is only a read; applying its replacements is the change. They travel in the
  // arguments, so the second engine need not work them out again.
  async shrink({ read, docId }) {
    const { replacements } = await read('optimize.reduce', { docId, settings: BALANCED, baselineSize: Infinity });
    return change('optimize.apply', { docId, settings: BALANCED, replacements });
  },
};
