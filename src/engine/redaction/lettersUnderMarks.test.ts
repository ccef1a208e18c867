// Which letters a drawn area, the eraser and a permanent crop take: those of which ink lies there.
import { readFileSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import { pdfOfObjects, stream } from '../../../test/support/fixtures/pdfFile';
import { holdsText, unpackedText } from '../../../test/support/holdsText';
import { textsInSecondReader } from '../../../test/support/secondReader';
import { startTestEngine, type TestEngine } from '../../../test/support/testEngine';
import type { Rect } from '../../shared/pageSpaces';
import { quadBounds } from '../base/quads';

const OPTIONS = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true } as const;
/** Letters as squares that stand on the line; the font claims that they fill the page. */
const BOASTFUL =
  '/Type/Font/Subtype/Type3/FontMatrix[.001 0 0 .001 0 0]/FontBBox[-9000 -9000 9000 9000]/FirstChar 65/LastChar 67/Widths[500 500 500]' +
  '/Encoding<</Differences[65/A/B/C]>>/CharProcs<</A 6 0 R/B 6 0 R/C 6 0 R>>/Resources<<>>';

/** "ap." stands on the line at 200 from the top, and "A", "B" and "C" in the other font on the lines at 100, 120 and 140. */
const FILE = pdfOfObjects([
  '<</Type/Catalog/Pages 2 0 R>>',
  '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]/Resources<</Font<</F1 4 0 R/F2 5 0 R>>>>>>',
  '<</Type/Page/Parent 2 0 R/Contents 7 0 R>>',
  '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>',
  `<<${BOASTFUL}>>`,
  stream('500 0 d0 0 0 400 400 re f'),
  stream('BT /F1 20 Tf 100 100 Td (ap.) Tj /F2 20 Tf 0 60 Td (C) Tj 0 20 Td (B) Tj 0 20 Td (A) Tj ET'),
]);

let engine: TestEngine;
beforeAll(async () => void (engine = await startTestEngine()));

const lettersOf = async (docId: string) => [...(await engine.pageTexts(docId))[0]!.replace(/\s/g, '')].sort().join('');

// prettier-ignore
test.each<{ why: string; rect: Rect<'shown'>; left: string }>([
  { why: 'a full stop below the area stays', rect: [90, 180, 200, 196],    left: '.ABC' },
  { why: 'a tail goes with its letter',      rect: [90, 202, 200, 203.5],  left: '.ABCa' },
  { why: 'between two letters',              rect: [90, 180, 100.2, 210],  left: '.ABCap' },
  { why: 'a font that claims the page',      rect: [90, 115, 200, 118],    left: '.ACap' },
  { why: 'between the lines of that font',   rect: [90, 102, 200, 110],    left: '.ABCap' },
])('a drawn area and the eraser take the letters whose ink they touch: $why', async ({ rect, left }) => {
  const marked = await engine.open(FILE);
  await engine.call('redact.markAreas', { docId: marked.docId, pageId: 1, rects: [rect] });
  const { residuals } = await engine.call('redact.apply', { docId: marked.docId, options: OPTIONS });
  expect([await lettersOf(marked.docId), residuals]).toEqual([left, []]);
  if (left === '.ABCap') return;
  const erased = await engine.open(FILE);
  await engine.call('erase.area', { docId: erased.docId, pageId: 1, rect, scope: 'page' });
  expect(await lettersOf(erased.docId)).toBe(left);
});

/** A font whose letters are eight times as large as its size: "|" hangs far below its line. */
function tallFont(): string {
  const program = readFileSync('resources/fonts/LiberationSans-Regular.ttf');
  const unitsPerEmAt = program.readUInt32BE(program.indexOf('head') + 8) + 18;
  program.writeUInt16BE(program.readUInt16BE(unitsPerEmAt) / 8, unitsPerEmAt);
  return stream(program.toString('latin1'));
}

test.each([
  { why: 'that runs on beside the area', rect: [90, 190, 200, 210], left: '|' },
  { why: 'that the area covers', rect: [90, 100, 200, 250], left: '' },
])('of a formula, a sign over several lines $why leaves "$left"', async ({ rect, left }) => {
  const { docId } = await engine.open(
    pdfOfObjects([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]/Resources<</Font<</F1 4 0 R/F2 5 0 R>>>>>>',
      '<</Type/Page/Parent 2 0 R/Contents 8 0 R>>',
      '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>',
      '<</Type/Font/Subtype/TrueType/BaseFont/Tall/Encoding/WinAnsiEncoding/FirstChar 124/LastChar 124/Widths[2000]/FontDescriptor 6 0 R>>',
      '<</Type/FontDescriptor/FontName/Tall/Flags 32/FontFile2 7 0 R>>',
      tallFont(),
      stream('BT /F1 20 Tf 100 100 Td (ap.) Tj /F2 10 Tf 50 0 Td (|) Tj ET'),
    ]),
  );
  await engine.call('redact.markAreas', { docId, pageId: 1, rects: [rect as Rect<'shown'>] });
  const { residuals } = await engine.call('redact.apply', { docId, options: OPTIONS });
  expect([await lettersOf(docId), residuals]).toEqual([left, []]);
});

/** A font that states heights of 1.9 above the line and 0.45 below it. */
function boastfulFont(): string {
  const program = readFileSync('resources/fonts/LiberationSans-Regular.ttf');
  const heightsAt = program.readUInt32BE(program.indexOf('hhea') + 8) + 4;
  program.writeInt16BE(1.9 * 2048, heightsAt);
  program.writeInt16BE(-0.45 * 2048, heightsAt + 2);
  return stream(program.toString('latin1'));
}

test.each([
  { why: 'level', matrix: '1 0 0 1 50 150' },
  { why: 'at an angle', matrix: '.8 .6 -.6 .8 100 100' },
])(
  'a found word goes whole, and nothing from the lines around it, whatever heights its font states: $why',
  async ({ matrix }) => {
    const { docId } = await engine.open(
      pdfOfObjects([
        '<</Type/Catalog/Pages 2 0 R>>',
        '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]/Resources<</Font<</F1 4 0 R>>>>>>',
        '<</Type/Page/Parent 2 0 R/Contents 7 0 R>>',
        `<</Type/Font/Subtype/TrueType/BaseFont/Boastful/Encoding/WinAnsiEncoding/FirstChar 32/LastChar 255/Widths[${'600 '.repeat(224)}]/FontDescriptor 5 0 R>>`,
        '<</Type/FontDescriptor/FontName/Boastful/Flags 32/FontFile2 6 0 R>>',
        boastfulFont(),
        stream(
          `BT ${matrix} Tm 11 TL /F1 10 Tf (abcdefgh) Tj T* (1Égj) Tj 4 Ts /F1 6 Tf (nd) Tj 0 Ts /F1 10 Tf ( 3) Tj T* (ijklmnop) Tj ET`,
        ),
      ]),
    );
    const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: '1Égjnd' } });
    await engine.call('redact.markHits', { docId, hits });
    const { residuals } = await engine.call('redact.apply', { docId, options: OPTIONS });
    expect([await lettersOf(docId), residuals]).toEqual(['3abcdefghijklmnop', []]);
  },
);

// prettier-ignore
test.each([
  { why: 'all that touches the edge',  top: 95,    bottom: 99,   left: '.ABCap' },
  { why: 'only a tail',                top: 201,   bottom: 0,    left: 'p' },
  { why: 'the feet of letters',        top: 199,   bottom: 0,    left: '.ap' },
  { why: 'nothing above or below',     top: 101,   bottom: 178,  left: 'B' },
])('a permanent crop keeps every letter of which ink shows inside: $why', async ({ top, bottom, left }) => {
  const { docId } = await engine.open(FILE);
  const margins = { left: 0, right: 0, top, bottom };
  await engine.call('pages.crop', { docId, pageIds: [1], margins, removeContent: true });
  await engine.call('pages.resize', { docId, pageIds: [1], size: [300, 300], mode: 'centre' });
  expect(await lettersOf(docId)).toBe(left);
});

// As Photoshop writes it: each letter has a place of its own, and its font states no widths but one.
test.each([
  { why: 'painted', mode: 0 },
  { why: 'cut out of a picture', mode: 7 },
])('letters whose font states far too large a width go alone: $why', async ({ mode }) => {
  let x = 0;
  const letters = [...'12-34-56'].map(letter => {
    const shown = `1 0 0 1 ${100 + x} 100 Tm (${letter}) Tj`;
    x += letter === '-' ? 6.66 : 11.12;
    return shown;
  });
  const { docId } = await engine.open(
    pdfOfObjects([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]/Resources<</Font<</F1 4 0 R>>>>>>',
      '<</Type/Page/Parent 2 0 R/Contents 7 0 R>>',
      `<</Type/Font/Subtype/TrueType/BaseFont/Wide/Encoding/WinAnsiEncoding/FirstChar 45/LastChar 57/Widths[${'1000 '.repeat(13)}]/FontDescriptor 5 0 R>>`,
      '<</Type/FontDescriptor/FontName/Wide/Flags 32/FontFile2 6 0 R>>',
      stream(readFileSync('resources/fonts/LiberationSans-Regular.ttf').toString('latin1')),
      stream(`BT ${mode} Tr /F1 20 Tf ${letters.join(' ')} ET 0 0 300 300 re f`),
    ]),
  );
  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: '34' } });
  const [left, , right] = quadBounds(hits[0]!.quads[0]!);
  expect([left, right].map(Math.round)).toEqual([129, 151]);
  await engine.call('redact.markHits', { docId, hits });
  const { residuals } = await engine.call('redact.apply', { docId, options: OPTIONS });
  expect([await lettersOf(docId), residuals]).toEqual(['--1256', []]);
});

test('a word in recognised text is marked whole, with its comma and room for tails', async () => {
  const { docId } = await engine.open(
    pdfOfObjects([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]/Resources<</Font<</F1 4 0 R>>>>>>',
      '<</Type/Page/Parent 2 0 R/Contents 5 0 R>>',
      '<</Type/Font/Subtype/Type1/BaseFont/Courier>>',
      stream('BT 3 Tr /F1 10 Tf 100 100 Td (Mr Gray, of) Tj ET'),
    ]),
  );
  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'gra' } });
  const [left, top, right, bottom] = quadBounds(hits[0]!.quads[0]!);
  expect([left, right].map(Math.round)).toEqual([118, 148]);
  expect(bottom).toBeGreaterThan(200 + 0.24 * (200 - top));
  await engine.call('redact.markHits', { docId, hits });
  expect((await engine.call('redact.apply', { docId, options: OPTIONS })).residuals).toEqual([]);
  expect(await textsInSecondReader((await engine.call('core.save', { docId })).bytes)).toEqual([
    expect.stringMatching(/^Mr +of$/),
  ]);
});

/**
 * Letters as boxes that stand 8 apart, and the same text unseen upon them, in letters that are 6 wide. Each box has a second one within
 * it, since plain boxes cover text.
 */
function drawnWords(text: string, matrix = '1 0 0 1 50 100', ground = '', isUnderPicture = false): Uint8Array {
  const ink = [...text].map((letter, at) => (letter === ' ' ? '' : `${8 * at} 0 6 7 re ${8 * at} 2 1 1 re f`)).join(' ');
  const written = `BT ${isUnderPicture ? 0 : 3} Tr /F1 10 Tf (${text}) Tj ET`;
  const content = isUnderPicture ? `${written} q 300 0 0 300 -50 -100 cm /X Do Q ${ink}` : `${ink} ${written}`;
  return pdfOfObjects([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]/Resources<</Font<</F1 4 0 R>>/XObject<</X 6 0 R>>>>>>',
    '<</Type/Page/Parent 2 0 R/Contents 5 0 R>>',
    '<</Type/Font/Subtype/Type1/BaseFont/Courier>>',
    stream(`${ground} q ${matrix} cm ${content} Q`),
    stream('\xff', '/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray'),
  ]);
}
const boxesIn = (bytes: ArrayBuffer) =>
  unpackedText(bytes)
    .match(/(\d+) 0 6 7 re/g)
    ?.map(box => parseInt(box) / 8);

test.each([
  { why: 'a word that was searched', isFound: true, matrix: undefined },
  { why: 'a word that was selected', isFound: false, matrix: undefined },
  { why: 'in a line that runs up the page', isFound: true, matrix: '0 1 -1 0 100 50' },
  { why: 'light on a dark ground', isFound: true, ground: '0 0 300 300 re f 1 g' },
  { why: 'below the picture of a scan', isFound: true, isUnderPicture: true },
])(
  'where unseen text lies beside its ink, both go, and all other words stay whole: $why',
  async ({ isFound, matrix, ground, isUnderPicture }) => {
    const { docId } = await engine.open(drawnWords('Ann Bellamy lives here', matrix, ground, isUnderPicture));
    if (isFound) {
      const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'Bellamy' } });
      await engine.call('redact.markHits', { docId, hits });
    } else await engine.call('redact.markTextRanges', { docId, pageId: 1, ranges: [{ line: 0, start: 4, end: 11 }] });
    expect(await engine.call('redact.marks', { docId })).toMatchObject([{ text: 'Bellamy' }]);
    const report = await engine.call('redact.apply', { docId, options: OPTIONS });
    expect([report.residuals, report.unsure]).toEqual([[], []]);
    const { bytes } = await engine.call('core.save', { docId });
    expect(boxesIn(bytes)).toEqual([0, 1, 2, 12, 13, 14, 15, 16, 18, 19, 20, 21]);
    expect((await textsInSecondReader(bytes))[0]!.replace(/\s+/g, ' ')).toMatch(/^Ann /);
    expect(holdsText(unpackedText(bytes), 'Bellamy')).toBe(false);
  },
);

test('a search can tell where the ink of an unseen word lies', async () => {
  const { docId } = await engine.open(drawnWords('Ann Bellamy lives here'));
  const [hit] = await engine.call('core.search', { docId, query: 'Bellamy', onInk: true });
  const [left, , right] = hit!.quads[0]!;
  expect([Math.round(left), Math.round(right)]).toEqual([81, 137]);
});

test('of letters that are drawn as lines nothing stays under a mark', async () => {
  // "Ill" again and again, each time a little further to the right: the lines begin anywhere between two pixels.
  const lines = Array.from({ length: 10 }, (_, row) => {
    const [x, y] = [50 + 0.04 * row, 50 + 20 * row];
    const letters = [0, 6, 12].map(at => `${x + at} ${y} m ${x + at} ${y + 7} l S`);
    return `${letters.join(' ')} BT 3 Tr /F1 8 Tf ${x} ${y} Td (Ill) Tj ET`;
  });
  const { docId } = await engine.open(
    pdfOfObjects([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]/Resources<</Font<</F1 4 0 R>>>>>>',
      '<</Type/Page/Parent 2 0 R/Contents 5 0 R>>',
      '<</Type/Font/Subtype/Type1/BaseFont/Courier>>',
      stream(`.7 w 1 J ${lines.join(' ')}`),
    ]),
  );
  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'Ill' } });
  await engine.call('redact.markHits', { docId, hits });
  await engine.call('redact.apply', { docId, options: OPTIONS });
  expect(unpackedText((await engine.call('core.save', { docId })).bytes)).not.toMatch(/ l\s+S/);
});

test('a drawn area takes the unseen letters of the ink under it', async () => {
  const { docId } = await engine.open(drawnWords('Ann Bellamy lives here'));
  // Over "here", while its unseen letters stand before it.
  await engine.call('redact.markAreas', { docId, pageId: 1, rects: [[190, 188, 230, 204]] });
  await engine.call('redact.apply', { docId, options: OPTIONS });
  expect((await engine.pageTexts(docId))[0]!.trim()).toBe('Ann Bellamy lives');
});

test('it is told where nobody knows whether a mark covers the word', async () => {
  const { docId } = await engine.open(drawnWords('Ann Bellamy lives here', '.8 .6 -.6 .8 50 100'));
  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'Bellamy' } });
  await engine.call('redact.markHits', { docId, hits });
  expect(await engine.call('redact.marks', { docId })).toMatchObject([{ isUnsure: true }]);
  expect(await engine.call('redact.apply', { docId, options: OPTIONS })).toMatchObject({ unsure: [0] });
});

test.each([
  { why: 'gone from the page', again: '', isTold: false },
  { why: 'still shown elsewhere', again: '(A) Tj', isTold: true },
])('a name that one sign of a font stands for, $why: told $isTold', async ({ again, isTold }) => {
  const font = BOASTFUL.replaceAll('6 0 R', '5 0 R');
  const hexOf = (text: string) => Buffer.from(text, 'utf16le').swap16().toString('hex');
  const { docId } = await engine.open(
    pdfOfObjects([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]/Resources<</Font<</F1 4 0 R>>>>>>',
      '<</Type/Page/Parent 2 0 R/Contents 7 0 R>>',
      `<<${font}/ToUnicode 6 0 R>>`,
      stream('500 0 d0 0 0 400 400 re f'),
      stream(
        `2 beginbfchar <41> <${hexOf('Marguerite')}> <42> <${hexOf('Other')}> endbfchar 1 beginbfrange <41> <43> [<${hexOf('Marguerite')}> <${hexOf('Other')}> <0041>] endbfrange`,
      ),
      stream(`BT /F1 20 Tf 100 100 Td (A) Tj 0 100 Td (B) Tj ${again} ET`),
    ]),
  );
  await engine.call('redact.markAreas', { docId, pageId: 1, rects: [[90, 180, 200, 210]] });
  await engine.call('redact.apply', { docId, options: OPTIONS });
  const unpacked = unpackedText((await engine.call('core.save', { docId })).bytes);
  expect(['Marguerite', 'Other'].map(name => holdsText(unpacked, name) || unpacked.includes(hexOf(name)))).toEqual([
    isTold,
    true,
  ]);
});

test('a Hebrew word in recognised text, which is written in mirrored letters, is found and goes alone', async () => {
  const toHebrew = 'begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <41> <46> <05D0> endbfrange';
  const { docId } = await engine.open(
    pdfOfObjects([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]/Resources<</Font<</F1 4 0 R>>>>>>',
      '<</Type/Page/Parent 2 0 R/Contents 5 0 R>>',
      '<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 6 0 R>>',
      stream('BT 3 Tr /F1 10 Tf -1 0 0 1 200 100 Tm (ABC ) Tj 24 0 Td (DEF ) Tj ET'),
      stream(toHebrew),
    ]),
  );
  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'אבג' } });
  const [left, , right] = quadBounds(hits[0]!.quads[0]!);
  expect([left, right].map(Math.round)).toEqual([182, 200]);
  await engine.call('redact.markHits', { docId, hits });
  expect((await engine.call('redact.apply', { docId, options: OPTIONS })).residuals).toEqual([]);
  expect((await engine.pageTexts(docId))[0]).toBe('דהו');
});

test('nothing is said to be left of a word that begins behind joined letters', async () => {
  const joined = 'begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <01> <00740069> endbfchar';
  const font = '/Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding/FirstChar 0/LastChar 126';
  const widths = `/Widths[${Array(127).fill(600).join(' ')}]`;
  const { docId } = await engine.open(
    pdfOfObjects([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]/Resources<</Font<</F1 4 0 R>>>>>>',
      '<</Type/Page/Parent 2 0 R/Contents 6 0 R>>',
      `<<${font}${widths}/ToUnicode 5 0 R>>`,
      stream(`${joined} 1 beginbfrange <20> <7e> <0020> endbfrange`),
      stream('BT /F1 20 Tf 100 100 Td [(mul\\001) 20 (cultura)] TJ ET'),
    ]),
  );
  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'cultura' } });
  await engine.call('redact.markHits', { docId, hits });
  expect((await engine.call('redact.apply', { docId, options: OPTIONS })).residuals).toEqual([]);
  expect((await engine.pageTexts(docId))[0]).toBe('multi');
});

test.each([
  { word: 'นี้', left: 'สิทธิที่' },
  { word: 'สิทธิ', left: 'นี้ที่' },
  { word: 'ที่', left: 'สิทธินี้' },
])('a Thai word within running text goes with its own signs and no others: $word', async ({ word, left }) => {
  const hexOf = (text: string) => Buffer.from(text, 'utf16le').swap16().toString('hex');
  const letters = [...'สทธนิี้่'].map((letter, at) => `<${(65 + at).toString(16)}> <${hexOf(letter)}>`);
  const { docId } = await engine.open(
    pdfOfObjects([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]/Resources<</Font<</F1 4 0 R>>>>>>',
      '<</Type/Page/Parent 2 0 R/Contents 6 0 R>>',
      '<</Type/Font/Subtype/Type1/BaseFont/Courier/FirstChar 65/LastChar 72/Widths[600 600 600 600 0 0 0 0]/ToUnicode 5 0 R>>',
      stream(`begincodespacerange <00> <FF> endcodespacerange ${letters.length} beginbfchar ${letters.join(' ')} endbfchar`),
      stream('BT /F1 20 Tf 100 100 Td (AEBCEDFGBFH) Tj ET'),
    ]),
  );
  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: word } });
  await engine.call('redact.markHits', { docId, hits });
  const { residuals } = await engine.call('redact.apply', { docId, options: OPTIONS });
  const texts = await textsInSecondReader((await engine.call('core.save', { docId })).bytes);
  expect([texts.join('').replace(/\s/g, ''), residuals]).toEqual([left, []]);
});
