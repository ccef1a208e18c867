import type { StampSpec } from '../../../src/shared/operations/pageStamps';
import { sumForm } from '../../support/fixtures/sumForm';
import { tangledPdf as file } from '../../support/fixtures/tangledPdf';
import { law, type Subject } from '../law';

const onDocument = ({ docId }: Subject) => ({ docId });
const onFirst = ({ docId, pageId }: Subject) => ({ docId, pageIds: [pageId] });
const source = () => ({ bytes: file(), name: 'Other.pdf', pages: '2-3' });
const onAll = ({ docId, pages }: Subject) => ({ docId, pageIds: pages.map(page => page.id) });
const margins = { left: 35, right: 10, top: 10, bottom: 45 };
const spec: StampSpec = { kind: 'header-footer', texts: { topLeft: '{page} € صفحة' }, font: 'Times', size: 12, margins };
const prepare = ({ call, docId }: Subject) => call('pages.stamp', { docId, spec });

export const laws = [
  law('pages.fingerprints', { file, args: onFirst }),
  law('pages.thumbnail', { file, args: ({ docId, pageId }) => ({ docId, pageId, scale: 0.2, annots: true, forms: true }) }),
  law('pages.boxes', { file, args: onDocument }),
  law('pages.getLabels', { file, args: onDocument }),
  law('pages.setLabels', { file, args: ({ docId }) => ({ docId, ranges: [{ start: 1, style: 'A', prefix: '', first: 3 }] }) }),
  law('pages.insertBlank', { file, args: ({ docId }) => ({ docId, at: 3, count: 2 }) }),
  law('pages.insertFrom', { file, args: ({ docId }) => ({ docId, at: 3, sources: [source()], bookmarks: true }) }),
  law('pages.insertFrom', {
    why: 'returning',
    file,
    args: ({ docId }) => ({ docId, at: 3, sources: [source()], returning: true }),
  }),
  law('pages.duplicate', { file, args: onAll }),
  law('pages.duplicate', { why: 'of a form with sums', file: sumForm, args: onAll }),
  law('pages.replace', { file, args: subject => ({ ...onFirst(subject), source: source() }) }),
  law('pages.replace', {
    why: 'by the newer version of a form',
    file: sumForm,
    args: subject => ({ ...onFirst(subject), source: { bytes: sumForm() } }),
  }),
  law('pages.delete', { file, args: ({ docId, pages }) => ({ docId, pageIds: pages.slice(2).map(page => page.id) }) }),
  law('pages.rotate', { file, args: subject => ({ ...onFirst(subject), delta: 90 }) }),
  law('pages.move', { file, args: subject => ({ ...onFirst(subject), before: 4 }) }),
  law('pages.reorder', { file, args: ({ docId, pages }) => ({ docId, order: [2, 0, 3, 1].map(index => pages[index]!.id) }) }),
  law('pages.reverse', { file, args: onDocument }),
  law('pages.interleave', { file, args: onDocument }),
  law('pages.extract', { file, args: onFirst }),
  law('pages.extract', { why: 'for the clipboard', file, args: subject => ({ ...onFirst(subject), cut: true }) }),
  law('pages.extract', { why: 'and delete', file, args: subject => ({ ...onFirst(subject), deleteAfter: true }) }),
  law('pages.combine', { file, args: ({ docId }) => ({ docId, sources: [{ useOpenDocument: true }, source()] }) }),
  law('pages.splitPlan', { file, args: ({ docId }) => ({ docId, mode: 'size', maxBytes: 10_000 }) }),
  law('pages.split', { file, args: ({ docId }) => ({ docId, mode: 'bookmarks' }) }),
  law('pages.crop', { file, args: subject => ({ ...onAll(subject), margins }) }),
  law('pages.crop', { why: 'for good', file, args: subject => ({ ...onAll(subject), margins, removeContent: true }) }),
  law('pages.detectMargins', { file, args: onAll }),
  law('pages.resize', { file, prepare, args: subject => ({ ...onAll(subject), size: [400, 300] }) }),
  law('pages.nup', { file, args: ({ docId }) => ({ docId, perSheet: 2 }) }),
  law('pages.findBlank', { file, args: onDocument }),
  law('pages.stamp', { file, args: ({ docId }) => ({ docId, spec }) }),
  law('pages.removeStamps', { file, prepare, args: onDocument }),
  law('pages.listStamps', { file, prepare, args: onDocument }),
  law('pages.hidingBackground', { file, args: onAll }),
  law('pages.overprinted', { file, prepare, args: subject => ({ ...onAll(subject), stampId: 'another' }) }),
  law('pages.stampPreview', { file, args: ({ docId, pageId }) => ({ docId, pageId, spec, scale: 0.5 }) }),
];
