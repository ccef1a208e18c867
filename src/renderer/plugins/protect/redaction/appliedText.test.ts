import { expect, test } from 'vitest';
import type { AttachedWords, RedactionReport } from '../../../../shared/operations/redact';
import { appliedText, needsCare } from './appliedText';

const NOTHING: RedactionReport = {
  applied: false,
  marks: 20,
  covered: [],
  redactedPages: 14,
  removedAnnotations: 0,
  removed: { fields: [], links: 0, comments: 0 },
  unmarked: [],
  named: { names: [], unsearched: { files: 0, pages: 0, layers: 0, comments: 0 } },
  residuals: [],
  unseenCopies: [],
  unsure: [],
};
const residuals = [0, 2, 3, 4, 6, 6].map(pageIndex => ({ pageIndex, text: 'x', source: 'content' as const }));

test.each<[Partial<RedactionReport>, string, boolean, AttachedWords[]?]>([
  [{}, 'Redacted 20 areas on 14 pages. Save to make it permanent.', false],
  [
    { residuals },
    'Redacted 20 areas, but some text under the marks could not be confirmed removed on pages 1, 3–5 and 7. Check before sharing.',
    true,
  ],
  [
    { unseenCopies: [1] },
    'Redacted 20 areas on 14 pages. Out of sight, page 2 may still hold some of it. Save to make it permanent.',
    true,
  ],
  [
    { unsure: [0, 1] },
    'Redacted 20 areas on 14 pages. On pages 1 and 2, the text lies beside the words that you see: look whether all of them are covered. Save to make it permanent.',
    true,
  ],
  [
    { removed: { ...NOTHING.removed, fields: ['Parties'] }, unmarked: ['… and Bo Doe', 'Eve …', 'Ida', 'Kay'] },
    'Redacted 20 areas on 14 pages. Removed the field “Parties”. Words that no mark covered went too: “… and Bo Doe”, “Eve …”, “Ida” and 1 other text. Save to make it permanent.',
    true,
  ],
  [
    { named: { ...NOTHING.named, unsearched: { ...NOTHING.named.unsearched, files: 1 } } },
    'Redacted 20 areas on 14 pages. 1 attached file may hold some of it (see Sanitize). Save to make it permanent.',
    true,
  ],
  [
    { named: { names: [], unsearched: { files: 2, pages: 0, layers: 0, comments: 0 } } },
    'Redacted 20 areas on 14 pages. The attached file “factur-x.xml” still holds “Ann Smith” and “DE02 1203” (Sanitize removes it). The attached file “aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa…” still holds “Ann Smith” (Sanitize removes it). Save to make it permanent.',
    true,
    [
      { file: 'factur-x.xml', names: ['Ann Smith', 'DE02 1203'] },
      { file: `${'a'.repeat(400)}.csv`, names: ['Ann Smith'] },
    ],
  ],
  [
    { named: { ...NOTHING.named, names: [{ name: `Town Clerk${' of the town'.repeat(9)}`, pages: [1, 4], places: {} }] } },
    'Redacted 20 areas on 14 pages. “Town Clerk of the town of the town of th…” still stands on pages 2 and 5. Save to make it permanent.',
    true,
  ],
  [
    {
      named: {
        ...NOTHING.named,
        names: [
          { name: 'Thornbury', pages: [1], places: { bookmarks: 1, pageLabels: 1 } },
          { name: 'Reed', pages: [], places: { comments: 2 } },
        ],
      },
    },
    'Redacted 20 areas on 14 pages. “Thornbury” still stands on page 2, and in 1 bookmark and the page labels. “Reed” still stands in 2 comments. Save to make it permanent.',
    true,
  ],
])('%j', (found, text, stays, attached) => {
  const report = { ...NOTHING, ...found } as RedactionReport;
  expect([appliedText(report, attached), needsCare(report)]).toEqual([text, stays]);
});
