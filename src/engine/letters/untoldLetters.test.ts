import { beforeAll, expect, test } from 'vitest';
import { pageWithJoinedLetters } from '../../../test/support/fixtures/joinedLetters';
import { pageObject, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine, type TestEngine } from '../../../test/support/testEngine';
import { convertToWord, unpackWordFile, wordParagraphs } from '../../../test/support/wordFile';
import type { DocumentInfo } from '../../shared/documents';
import type { FindSpec } from '../../shared/operations/redact';
import type { ContentObject } from '../content/model';
import { PAGE_MODEL } from '../document/pageModel';

let engine: TestEngine;
beforeAll(async () => void (engine = await startTestEngine()));

const ALL_SIGNS = String.fromCharCode(...Array.from({ length: 0x7e - 0x20 }, (_, at) => 0x21 + at));

/** Pages in a font whose map calls these letters unknown. */
async function openUntold(untold: string, ...texts: string[]): Promise<DocumentInfo> {
  const codes = Array.from(untold, sign => `<${sign.charCodeAt(0).toString(16)}> <fffd>`);
  const map = `1 begincodespacerange <00><ff> endcodespacerange ${codes.length} beginbfchar ${codes.join(' ')} endbfchar endcmap`;
  const first = pageObject(texts.length);
  const pages = texts.map(text => ({
    content: `BT /F2 12 Tf 40 700 Td (${text}) Tj ET`,
    resources: `/Font<</F2 ${first} 0 R>>`,
  }));
  const font = `<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode ${first + 1} 0 R>>`;
  return engine.open(pdfOfPages(pages, { objects: [font, stream(map)] }));
}

const drawnCodes = (objects: readonly ContentObject[]): string =>
  objects.flatMap(object => (object.kind === 'text' ? object.glyphs.map(({ code }) => String.fromCharCode(code)) : [])).join('');

async function inWord(info: DocumentInfo): Promise<string[]> {
  const { bytes } = await convertToWord(engine.call.bind(engine), info);
  const content = unpackWordFile(bytes).get('word/document.xml')!.toString();
  return wordParagraphs(content.replace(/<w:drawing>.*?<\/w:drawing>/gs, '<w:t>[picture]</w:t>')).map(({ text }) => text);
}

test('a name whose letters the file doesn’t tell is found, copied and sent to Word, and a redaction takes all of them', async () => {
  const texts = ['Contract with Marina Ortiz of 7 Mill Lane', 'Signed by Marina Ortiz'];
  const info = await openUntold(ALL_SIGNS, ...texts);
  const { docId } = info;
  const textOf = async (pageId: number) => (await engine.call('core.text', { docId, pageId })).text.trim();
  expect([await textOf(1), await textOf(2)]).toEqual(texts);
  expect(await engine.call('core.hiddenWords', { docId, pageId: 1 })).toBe('recognised');
  expect(await inWord(info)).toEqual(expect.arrayContaining(texts));

  const search = () => engine.call('core.search', { docId, query: 'Marina Ortiz', caseSensitive: false, wholeWord: true });
  expect(await search()).toHaveLength(2);
  const spec: FindSpec = { kind: 'literal', query: 'Marina Ortiz' };
  const { hits } = await engine.call('redact.find', { docId, spec });
  expect(hits).toHaveLength(2);
  await engine.call('redact.markHits', { docId, hits: hits.slice(0, 1) });
  expect(await engine.call('redact.marks', { docId })).toMatchObject([{ text: 'Marina Ortiz' }]);
  const options = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true } as const;
  // The other page is named, where the same letters still stand.
  expect(await engine.call('redact.apply', { docId, options })).toMatchObject({
    residuals: [],
    named: { names: [{ name: 'Ortiz', pages: [1] }] },
  });
  expect(await search()).toHaveLength(1);
  expect(drawnCodes(engine.context.reading(docId, 0, PAGE_MODEL).objects)).not.toMatch(/[Mz]a?r/);
});

test('the editor opens such words as they are seen, and a correction stays in their font', async () => {
  const info = await openUntold(ALL_SIGNS, 'Contract with Marina Ortiz of 7 Mill Lane');
  const onPage = { docId: info.docId, pageId: 1 };
  const { paragraphs, revision } = await engine.call('text.paragraphs', onPage);
  expect(paragraphs.map(({ text }) => text)).toEqual(['Contract with Marina Ortiz of 7 Mill Lane']);
  await engine.call('text.preview', { ...onPage, paragraphId: paragraphs[0]!.id });
  const spans = [{ text: 'Contract with Martin Ortiz of 7 Mill Lane' }];
  const edit = { ...onPage, paragraphId: paragraphs[0]!.id, expectedRevision: revision, spans };
  expect(await engine.call('text.commit', edit)).toMatchObject({ tier: 1, notices: [] });
  expect((await engine.call('core.text', onPage)).text.trim()).toBe(spans[0]!.text);
  expect(drawnCodes(engine.context.reading(info.docId, 0, PAGE_MODEL).objects).replaceAll(' ', '')).toContain('MartinOrtiz');
});

test('joined letters that a page tells as a sign read as they look, though their font can’t prove them', async () => {
  const lines = ['Signed by Martina Ortiz, who waits for the', 'configuration of 12 traffic lights.'];
  const file = pageWithJoinedLetters(lines, { isApart: true, entries: '/Encoding/MacRomanEncoding' });
  const { docId } = await engine.open(file);
  expect((await engine.call('core.text', { docId, pageId: 1 })).text.trim()).toBe(lines.join('\n'));
});

test('what no shape tells stays open: the search names the page, and Word shows a picture, or a box within a word', async () => {
  const info = await openUntold('&', 'Smith & Sons wrote to Ann&Bob');
  expect(await engine.call('core.hiddenWords', { docId: info.docId, pageId: 1 })).toBe('few');
  expect(await inWord(info)).toEqual(['Smith [picture] Sons wrote to Ann□Bob']);
});

test('blanks and hyphens of which a Mac tells all characters read as one, and the blank without any before a page’s number as none', async () => {
  const [font, map] = [pageObject(1), pageObject(1) + 2];
  const fontOf = (own: number, flags: number) =>
    `<</Type/Font/Subtype/TrueType/BaseFont/Helvetica/FontDescriptor<</FontName/Helvetica/Flags ${flags}>>/ToUnicode ${own} 0 R>>`;
  const mapOf = (codes: string) => stream(`1 begincodespacerange <00><ff> endcodespacerange ${codes} endcmap`);
  const content = `BT /F2 12 Tf 40 700 Td (A well-known name) Tj 0 -80 Td (Page) Tj /F3 12 Tf 30 0 Td ( ) Tj /F2 12 Tf 0 0 Td (7) Tj ET`;
  const page = { content, resources: `/Font<</F2 ${font} 0 R/F3 ${font + 1} 0 R>>` };
  const lists = mapOf('2 beginbfchar <20> <0009 000d 0020 00a0> <2d> <002d 00ad 2010> endbfchar');
  const nothing = mapOf('1 beginbfchar <20> <0000> endbfchar');
  const info = await engine.open(pdfOfPages([page], { objects: [fontOf(map, 32), fontOf(map + 1, 4), lists, nothing] }));
  const onPage = { docId: info.docId, pageId: 1 };
  const texts = ['A well-known name', 'Page 7'];
  expect((await engine.call('core.text', onPage)).lines.map(({ text }) => text)).toEqual(texts);
  expect((await engine.call('text.paragraphs', onPage)).paragraphs.map(({ text }) => text)).toEqual(texts);
  expect(await inWord(info)).toEqual(texts);
});

test('letters with which a data sheet fills its cells are read, and sent to Word, only if they draw something', async () => {
  const first = pageObject(1);
  const map = stream('1 begincodespacerange <00><ff> endcodespacerange 1 beginbfchar <ce> <00ce> endbfchar endcmap');
  const fontWith = (glyph: number) =>
    `<</Type/Font/Subtype/Type3/FontBBox[0 0 64 64]/FontMatrix[.02 0 0 .02 0 0]/FirstChar 206/LastChar 206/Widths[64]/ToUnicode ${first} 0 R` +
    `/Encoding<</Differences[206/a]>>/CharProcs<</a ${glyph} 0 R>>/Resources<<>>>>`;
  const fill = (font: string, y: number) => `/${font} 6 Tf 1 0 0 1 40 ${y} Tm <cececece> Tj`;
  const content = `BT ${fill('F2', 700)} /F1 12 Tf 1 0 0 1 44 700 Tm (Voltage) Tj ${fill('F3', 600)} ET`;
  const resources = `/Font<</F1 3 0 R/F2 ${first + 1} 0 R/F3 ${first + 2} 0 R>>`;
  const glyphs = ['64 0 0 0 64 64 d1', '64 0 0 0 64 64 d1 0 0 40 40 re f'].map(glyph => stream(glyph));
  const info = await engine.open(
    pdfOfPages([{ content, resources }], { objects: [map, fontWith(first + 3), fontWith(first + 4), ...glyphs] }),
  );
  const { lines } = await engine.call('core.text', { docId: info.docId, pageId: 1 });
  expect(lines.map(({ text }) => text.trim())).toEqual(['Voltage', 'ÎÎÎÎ']);
  expect((await inWord(info)).find(text => text.trim())).toBe('Voltage');
});

test('the signs of units that a font of their own doesn’t tell are known by their shape, and θ is no zero', async () => {
  const first = pageObject(1);
  const map = `1 begincodespacerange <00><ff> endcodespacerange 2 beginbfchar <61> <fffd> <62> <fffd> endbfchar endcmap`;
  const encoding = '<</BaseEncoding/WinAnsiEncoding/Differences[97/theta/Omega]>>';
  const font = `<</Type/Font/Subtype/Type1/BaseFont/Times-Bold/Encoding${encoding}/ToUnicode ${first + 1} 0 R>>`;
  const shown = ['R', 'a', 'JC at 100 ', 'b'];
  const content = shown.map((text, at) => `/F${(at % 2) + 1} 12 Tf (${text}) Tj`).join(' ');
  const page = { content: `BT 40 700 Td ${content} ET`, resources: `/Font<</F1 3 0 R/F2 ${first} 0 R>>` };
  const { docId } = await engine.open(pdfOfPages([page], { objects: [font, stream(map)] }));
  expect((await engine.call('core.text', { docId, pageId: 1 })).text.trim()).toBe('RθJC at 100 Ω');
});
