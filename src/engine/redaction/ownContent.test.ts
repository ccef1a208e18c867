// Redacts what the program itself has written on a page: a text box and a header.
import { expect, test } from 'vitest';
import { numberedPages } from '../../../test/support/fixtures/pdfFile';
import { holdsText, unpackedText } from '../../../test/support/holdsText';
import { textsInSecondReader } from '../../../test/support/secondReader';
import { startTestEngine } from '../../../test/support/testEngine';
import type { StampSpec } from '../../shared/operations/pageStamps';
import type { RedactionOptions } from '../../shared/operations/redact';

const OPTIONS: RedactionOptions = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true };
const margins = { left: 35, right: 10, top: 10, bottom: 45 };

test.each(['Secret', 'Тайна'])('%s goes from a text box and a header, and their rest can still be changed', async word => {
  const engine = await startTestEngine();
  const { docId } = await engine.open(numberedPages(2));
  const spec: StampSpec = { kind: 'header-footer', texts: { topLeft: `${word} header` }, font: 'Times', size: 12, margins };
  let { revision } = await engine.call('pages.stamp', { docId, spec });
  const onPage = { docId, pageId: 1 };
  for (const [at, text] of [`Dear ${word} friend`, 'Untouched'].entries()) {
    const box = { bbox: [50, 400 + 60 * at, 300, 420 + 60 * at] as [number, number, number, number], autoWidth: true };
    ({ revision } = await engine.call('text.commit', { ...onPage, expectedRevision: revision, box, spans: [{ text }] }));
  }

  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: word } });
  await engine.call('redact.markHits', { docId, hits });
  expect(await engine.call('redact.apply', { docId, options: OPTIONS })).toMatchObject({ marks: 3, residuals: [] });
  expect(holdsText(unpackedText((await engine.call('core.save', { docId })).bytes), word)).toBe(false);

  const { paragraphs } = await engine.call('text.paragraphs', onPage);
  const paragraphIds = paragraphs.filter(({ text }) => /Dear|friend|Untouched/.test(text)).map(({ id }) => id);
  await engine.call('text.delete', { ...onPage, paragraphIds });
  expect(await engine.call('pages.removeStamps', { docId })).toMatchObject({ removedFrom: 2 });
  expect(await textsInSecondReader((await engine.call('core.save', { docId })).bytes)).toEqual(['Page 1', 'Page 2']);
});
