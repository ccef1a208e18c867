import { expect, onTestFinished, test } from 'vitest';
import { pageWithJoinedLetters } from '../../../test/support/fixtures/joinedLetters';
import { missingFont } from '../../../test/support/fixtures/missingFont';
import { numberedPages, pageObject, pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { TextPage } from '../../../test/support/fixtures/textFixture';
import { openDocument } from '../../../test/support/openDocument';
import { textsInSecondReader } from '../../../test/support/secondReader';
import { startTestEngine } from '../../../test/support/testEngine';
import { readBudget } from '../document/readAhead';

const engine = await startTestEngine();
/** Of its signs, "ti" has the code of an "A". */
const LINE = 'Sphinx of black quartz, judge my vow, 12: Ortiz';
const REDACTION = { blackBoxes: false, images: 'pixels', lineArt: 'covered', removeAnnotations: true } as const;
const sameBytes = (a: ArrayBuffer, b: ArrayBuffer) => Buffer.from(a).equals(Buffer.from(b));

test.each([
  { why: 'that the font tells as nothing, as those of Word on a Mac', font: {} },
  { why: 'that it tells as the last of them, as Ghostscript does', font: { tells: (joined: string) => joined.at(-1) } },
  { why: 'of a font that only counts them, as Quartz does beside figures that it knows', font: { isApart: true } },
])('joined letters $why read as what they show, and redacted words are gone', async ({ font }) => {
  const lines = [LINE, 'met Martina with a fine configuration letter.'];
  const { call, save } = await openDocument(engine, pageWithJoinedLetters(lines, font));
  const { hits } = await call('redact.find', { spec: { kind: 'literal', query: 'configuration' } });
  expect([hits.length, (await call('core.text', { pageId: 1 })).text.trim()]).toEqual([1, lines.join('\n')]);
  await call('redact.markHits', { hits });
  await call('redact.apply', { options: REDACTION });
  const [left] = await textsInSecondReader(await save());
  expect(left!.replace(/\s+/g, ' ')).toBe(`${LINE} met Martina with a fine letter.`);
});

test('a blank that is told as a figure, as by Excel on a Mac, joins no numbers', async () => {
  const line = 'Balloons (6 pk), 21 of them at 2.99';
  const { call, save } = await openDocument(engine, pageWithJoinedLetters([line], { blank: '2' }));
  expect((await call('core.text', { pageId: 1 })).text.trim()).toBe(line);
  await call('example.rotate', { pageId: 1 });
  expect(await textsInSecondReader(await save())).toEqual([line]);
});

test('the ring that Word tells as a blank makes ำ with its stroke', async () => {
  const { objects, shown } = missingFont(pageObject(1), [...'อ านาจ'], [600, 0, 500, 600, 500, 600]);
  const page = { content: `BT /F 20 Tf 50 700 Td ${shown} Tj ET`, resources: `/Font<</F ${pageObject(1)} 0 R>>` };
  const { call } = await openDocument(engine, pdfOfPages([page], { objects }));
  expect((await call('core.text', { pageId: 1 })).text.trim()).toBe('อำนาจ');
});

test('what is typed in such a font is drawn as it was typed', async () => {
  const typed = LINE.replace('Ortiz', 'Alvarado');
  const { docId, pixels, save } = await openDocument(engine, pageWithJoinedLetters([LINE]));
  await new TextPage(engine, { docId, pageId: 1 }).retype(typed);
  const wanted = await openDocument(engine, pageWithJoinedLetters([typed]));
  expect((await pixels(1)).equals(await wanted.pixels(1))).toBe(true);
  expect(await textsInSecondReader(await save())).toEqual([typed]);
});

test('pages carry it along into other documents, also back from Undo, and out of one that nobody has looked at', async () => {
  const source = await openDocument(engine, pageWithJoinedLetters([LINE]));
  const { files } = await source.call('pages.extract', { pageIds: [1], baseName: 'Part' });
  expect(await textsInSecondReader(files[0]!.bytes)).toEqual([LINE]);

  const { docId, call, save } = await openDocument(engine, numberedPages(1));
  await call('pages.insertFrom', { at: 1, sources: [{ bytes: pageWithJoinedLetters([LINE]) }] });
  await call('core.undo', {});
  await call('core.redo', {});
  expect(await engine.pageTexts(docId)).toEqual(['Page 1', LINE]);
  expect(await textsInSecondReader(await save())).toEqual(['Page 1', LINE]);
});

test('it is no change, and what is saved is the same whether or not a page was seen before', async () => {
  const file = pageWithJoinedLetters([LINE]);
  const [seen, unseen] = [await openDocument(engine, file), await openDocument(engine, file)];
  await seen.pixels(1);
  expect(await seen.call('core.history', {})).toMatchObject({ dirty: false, revision: 0, journal: { steps: [] } });
  const turn = ({ call }: typeof seen) => call('example.rotate', { pageId: 1 });
  const undo = ({ call }: typeof seen) => call('core.undo', {});
  for (const step of [() => {}, turn, undo]) {
    await step(seen);
    await step(unseen);
    expect(sameBytes(await seen.save(), await unseen.save())).toBe(true);
  }
  expect(await textsInSecondReader(await seen.save())).toEqual([LINE]);
});

test('a repair that comes after it takes nothing back', async () => {
  const usual = { ...readBudget };
  onTestFinished(() => void Object.assign(readBudget, usual));
  readBudget.atOpen = 0;
  // The last object is not where the table says, which MuPDF notices only when it reads that one.
  const sound = Buffer.from(pageWithJoinedLetters([LINE], { more: ['(far away)'] })).toString('latin1');
  const last = sound.lastIndexOf(' 0 obj\n(far away)');
  const damaged = Buffer.from(`${sound.slice(0, last - 1)}9${sound.slice(last)}`, 'latin1');
  const { docId, call, save } = await openDocument(engine, damaged);
  const { pdf } = engine.context.get(docId);
  expect([await engine.pageTexts(docId), pdf.wasRepaired()]).toEqual([[LINE], false]);
  await call('example.rotate', { pageId: 1 });
  expect([await engine.pageTexts(docId), pdf.wasRepaired()]).toEqual([[LINE], true]);
  expect(await textsInSecondReader(await save())).toEqual([LINE]);
});
