import { beforeAll, describe, expect, test } from 'vitest';
import { pageObject, pdfOfPages, stream, type PageSketch } from '../../../test/support/fixtures/pdfFile';
import { missingFont } from '../../../test/support/fixtures/missingFont';
import { png } from '../../../test/support/fixtures/imageFiles';
import { holdsText, unpackedText } from '../../../test/support/holdsText';
import { textPieces, textsInSecondReader, withSecondReader } from '../../../test/support/secondReader';
import { startTestEngine, type TestEngine } from '../../../test/support/testEngine';
import type { AnnotationSpec } from '../../shared/operations/annots';
import type { FindSpec, RedactionOptions } from '../../shared/operations/redact';
import type { Rect } from '../../shared/pageSpaces';
import { PRESETS } from '../../shared/redactionPresets';

const OPTIONS: RedactionOptions = { blackBoxes: false, images: 'pixels', lineArt: 'covered', removeAnnotations: true };
const ALL_PRESETS: FindSpec = { kind: 'presets', presets: PRESETS.map(preset => preset.id) };
const typed = (query: string, more = {}): FindSpec => ({ kind: 'literal', query, ...more });

let engine: TestEngine;
beforeAll(async () => void (engine = await startTestEngine()));

const open = async (page: PageSketch, objects?: string[]) => (await engine.open(pdfOfPages([page], { objects }))).docId;
const inLines = (...lines: string[]) => ({
  content: `BT /F1 10 Tf 12 TL 40 700 Td ${lines.map(line => `(${line}) '`).join(' ')} ET`,
});
const save = async (docId: string) => (await engine.call('core.save', { docId })).bytes;

async function redactWord(docId: string, query: string, options = OPTIONS) {
  const { hits } = await engine.call('redact.find', { docId, spec: typed(query) });
  await engine.call('redact.markHits', { docId, hits });
  return engine.call('redact.apply', { docId, options });
}

async function redactArea(docId: string, rect: Rect<'shown'>, options: Partial<RedactionOptions> = {}) {
  await engine.call('redact.markAreas', { docId, pageId: 1, rects: [rect] });
  return engine.call('redact.apply', { docId, options: { ...OPTIONS, ...options } });
}

async function greysAt(docId: string, points: [number, number][]): Promise<number[]> {
  const { pixels, width } = await engine.call('core.render', { docId, pageId: 1, scale: 1 });
  return points.map(([x, y]) => pixels![4 * (y * width + x) + 1]!);
}

test('a name goes from a bitmap font, as old papers have it, in which no letter reaches below the line', async () => {
  const codes = [...'Roe'].map(letter => letter.charCodeAt(0));
  const names = codes.map(code => `${code}/${String.fromCharCode(code)}`).join(' ');
  const font = `<</Type/Font/Subtype/Type3/FontBBox[0 0 1 -1]/FontMatrix[1 0 0 -1 0 0]/FirstChar 0/LastChar 255/Widths[${Array(256).fill(20).join(' ')}]/Encoding<</Differences[${names}]>>/CharProcs<<${[...'Roe'].map(letter => `/${letter} ${pageObject(1)} 0 R`).join('')}>>>>`;
  const page = { content: 'BT /F2 .3 Tf 1 0 0 -1 50 50 Tm (Roe) Tj ET', entries: `/Resources<</Font<</F2 ${font}>>>>` };
  const docId = await open(page, [stream('20 0 0 0 16 23 d1 0 0 16 23 re f')]);
  expect(await redactWord(docId, 'Roe')).toMatchObject({ marks: 1, residuals: [] });
  expect((await engine.call('core.text', { docId, pageId: 1 })).text).toBe('');
});

test('text under a box or a picture is told from what is seen, also where a heading stands on the box', async () => {
  const picture = 'q 90 0 0 30 200 595 cm BI /W 1 /H 1 /BPC 8 /CS /G ID x EI Q';
  const text = (words: string, x: number, y: number) => `BT /F1 12 Tf ${x} ${y} Td (${words}) Tj ET`;
  const content = [
    ...[text('Salary Ann', 40, 700), '1 g 30 690 200 30 re f 0 g', text('Report', 42, 701)],
    ...[text('Salary Bob', 205, 600), picture, text('Salary Eve', 40, 500)],
  ];
  const docId = await open({ content: content.join(' ') });
  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'regex', pattern: 'Ann|Bob|Eve|Report' } });
  expect(hits.map(({ text, isCovered = false }) => [text, isCovered])).toEqual([
    ['Ann', true],
    ['Report', false],
    ['Bob', true],
    ['Eve', false],
  ]);
  expect((await engine.call('security.coveredText', { docId, pageId: 1 })).join(' ')).toMatch(/^Salary Ann\b.*Salary Bob$/);
});

test('a word goes that is part of a picture, where the file states what the picture says', async () => {
  const words = `q 110 0 0 12 40 700 cm BI /W 88 /H 4 /IM true /BPC 1 /F /AHx ID ${'000000ff000000ff000000'.repeat(4)}> EI Q`;
  const docId = await open({ content: `/Span<</ActualText(Ann Roe Bob)>>BDC ${words} EMC` });
  expect(await redactWord(docId, 'Roe')).toMatchObject({ marks: 1, residuals: [] });
  const middle = 842 - 706;
  expect(
    await greysAt(docId, [
      [55, middle],
      [95, middle],
      [135, middle],
    ]),
  ).toEqual([0, 255, 0]);
});

test('a word that goes from a picture counts as gone, though a tag tells of it until the end', async () => {
  const words = `q 110 0 0 12 40 700 cm BI /W 88 /H 4 /IM true /BPC 1 /F /AHx ID ${'555555ff555555ff555555'.repeat(4)}> EI Q`;
  const [tag, root] = [pageObject(1), pageObject(1) + 1];
  const objects = [
    `<</S/P/ActualText(Ann Roe Bob)/Pg ${pageObject(0)} 0 R/P ${root} 0 R/K 0>>`,
    `<</Type/StructTreeRoot/K ${tag} 0 R/ParentTree<</Nums[0[${tag} 0 R]]>>>>`,
  ];
  const page = { content: `/P<</MCID 0>>BDC ${words} EMC`, entries: '/StructParents 0' };
  const { docId } = await engine.open(pdfOfPages([page], { objects, catalog: `/StructTreeRoot ${root} 0 R` }));
  expect(await redactWord(docId, 'Ann')).toMatchObject({ marks: 1, residuals: [] });
  expect((await engine.call('core.text', { docId, pageId: 1 })).text).toBe('');
});

describe('finding', () => {
  test('a name that a field or a text comment shows is found, and goes with them', async () => {
    const look = '/F 4/DA(/Helv 12 Tf 0 g)';
    const docId = await open(
      { ...inLines('Witness: Byron'), entries: `/Annots[${[0, 1, 2].map(at => `${pageObject(1) + at} 0 R`).join(' ')}]` },
      [
        `<</Subtype/Widget/FT/Tx/T(Name)/V(Ada Byron)${look}/Rect[40 400 240 420]>>`,
        `<</Subtype/Widget/FT/Tx/T(Narrow)/V(Too long to show Byron)${look}/Rect[40 350 80 370]>>`,
        `<</Subtype/FreeText/Contents(Signed by Byron)${look}/Rect[40 300 240 320]>>`,
      ],
    );
    expect((await engine.call('redact.find', { docId, spec: typed('Byron') })).hits).toHaveLength(4);
    await redactWord(docId, 'Byron');
    expect(await unpackedText(await save(docId))).not.toContain('Byron');
  });

  // prettier-ignore
  test.each<{ lines: string[]; spec: FindSpec; found: string[] }>([
    { lines: ['Ask Jane', 'Doe now'], spec: typed('jane doe'), found: ['Jane', 'Doe'] },
    { lines: ['O\\222Neil'], spec: typed("O'Neil"), found: ['O’Neil'] },
    { lines: ['cat scatter Cat'], spec: typed('cat', { wholeWord: true, caseSensitive: true }), found: ['cat'] },
    { lines: ['a cat scatters'], spec: typed(' cat'), found: ['cat'] },
    { lines: ['Cat, (cat) cat. Cats'], spec: typed(' cat '), found: ['Cat', 'cat', 'cat'] },
    { lines: ['No 12-34 and 5', '6-78'], spec: { kind: 'regex', pattern: String.raw`\d\d\-\d\d ?` }, found: ['12-34'] },
    { lines: ['To Ann Smith, Bob', 'Jones and Ann', 'Smith'], spec: { kind: 'regex', pattern: 'ann smith|bob jones' }, found: ['Ann Smith', 'Bob', 'Jones', 'Ann', 'Smith'] },
    { lines: PRESETS.map(preset => preset.example), spec: ALL_PRESETS, found: PRESETS.flatMap(preset => preset.example.split(', ')) },
    { lines: ['31/02/2020', '13/13/2020', 'Sept. 3rd, 2021', '2020-12-31'], spec: ALL_PRESETS, found: ['31/02/2020', 'Sept. 3rd, 2021', '2020-12-31'] },
    { lines: ['020 7946 095 x', '020 7946 09', '+1 234 5678', '020..7946.0958', '01.02.2020', '0.8660254037'], spec: { kind: 'presets', presets: ['phone'] }, found: ['020 7946 095', '+1 234 5678'] },
    { lines: ['Card 4111 1111 1111 1111 12/25', 'IBAN DE89 3704 0044 0532 0130 00 COBADEFFXXX', 'Tel. 030 1234567 030 7654321', '020 7946 0958 020 7946 0018', '4111\\2401111\\2401111\\2401111 5500-0000-0000-0004', '98 4111 1111 1111 1111'], spec: ALL_PRESETS, found: ['4111 1111 1111 1111', 'DE89 3704 0044 0532 0130 00', '030 1234567', '030 7654321', '020 7946 0958', '020 7946 0018', '4111 1111 1111 1111', '5500-0000-0000-0004', '4111 1111 1111 1111'] },
    { lines: ['(+880) 1957760475, 0170 / 1249776, (+49 30 1234567)', '089/99822-0 and +49 89/99822-0', 'File 2018/0170/1249776 of 017/2018'], spec: { kind: 'presets', presets: ['phone'] }, found: ['(+880) 1957760475', '0170 / 1249776', '+49 30 1234567', '089/99822-0', '+49 89/99822-0'] },
    { lines: ['2.30/4.00 from 10.30-11.30, on 12/5-2020'], spec: { kind: 'presets', presets: ['date'] }, found: ['12/5-2020'] },
    { lines: ['IBAN DE89 3704 0044 0532 0130 00', '41111111111111112345'], spec: { kind: 'presets', presets: ['phone', 'card'] }, found: [] },
    { lines: ['made this 1st day of May, 2024', 'PL 61 1090 1014 0000 0712 1981 2874', 'Konto 61 1090 1014 0000 0712 1981 2874'], spec: ALL_PRESETS, found: ['1st day of May, 2024', 'PL 61 1090 1014 0000 0712 1981 2874', '61 1090 1014 0000 0712 1981 2874'] },
    { lines: ['IBAN DE89 3704', '0044 0532 0130 00 jane@long-', 'example.org +49 30', '1234567 and 4111 1111', '1111 1111'], spec: ALL_PRESETS, found: ['DE89 3704', '0044 0532 0130 00', 'jane@long-', 'example.org', '+49 30', '1234567', '4111 1111', '1111 1111'] },
    { lines: ['Ask anna-', 'roe@example.org, shop', '@example.org, mail -', 'info@example.org', 'NR 34 DE89 3704 0044 0532 0130 00'], spec: ALL_PRESETS, found: ['anna-', 'roe@example.org', 'shop', '@example.org', 'info@example.org', 'DE89 3704 0044 0532 0130 00'] },
    { lines: ['See https://example.org', '@example.org', 'GE29 NB00 0000 0101 9049 17'], spec: ALL_PRESETS, found: ['GE29 NB00 0000 0101 9049 17'] },
    { lines: ['ann@example.org', 'x.org +44 20 7946 0958', '12 0 411 111', '111 111 111 111 1'], spec: ALL_PRESETS, found: ['ann@example.org', '+44 20 7946 0958'] },
    { lines: ['on 12', 'March 2020, June', '3rd, 2021, AB 12 34', '56 C, tel. (020) 7946', '0958, 12/05', '2024, 0 20', '7946 09580'], spec: ALL_PRESETS, found: ['12', 'March 2020', 'June', '3rd, 2021', 'AB 12 34', '56 C', '(020) 7946', '0958'] },
    { lines: ['Paid 12/05/2024 4111 1111 1111 1111'], spec: ALL_PRESETS, found: ['12/05/2024', '4111 1111 1111 1111'] },
    { lines: ['14-Mar-1975, 07 Jun 26', '5th of May, 2026 16:21 Jun 2, 2020', '15. Mai 1943, le 1er F\\311VRIER 2020', '21 de abril de 2022, 12. 3. 2019', '81.1 Dec-2015, 21 Mag. 4335'], spec: { kind: 'presets', presets: ['date'] }, found: ['14-Mar-1975', '07 Jun 26', '5th of May, 2026', 'Jun 2, 2020', '15. Mai 1943', '1er FÉVRIER 2020', '21 de abril de 2022', '12. 3. 2019'] },
    { lines: ['Call 800-343-0660, 1-800.343.0660', 'Tel. 089/99822-0, Fax 7079 4302', '800-143-0660', 'Tel\\351fono 961493430'], spec: { kind: 'presets', presets: ['phone'] }, found: ['800-343-0660', '1-800.343.0660', '089/99822-0', '7079 4302', '961493430'] },
    { lines: ['4111 1111 1111 1112', 'GB83 WEST 1234 5698 7654 32', 'GB 12 34 56 C'], spec: ALL_PRESETS, found: [] },
  ])('$lines', async ({ lines, spec, found }) => {
    const { hits } = await engine.call('redact.find', { docId: await open(inLines(...lines)), spec });
    expect(hits.map(hit => hit.text)).toEqual(found);
  });

  test('a name that goes on beside the bullet of the next line is found as typed', async () => {
    const drawn = [
      [60, 700, 'Ask Jane'],
      [40, 688, '-'],
      [60, 688, 'Doe now'],
    ] as const;
    const content = drawn.map(([x, y, text]) => `BT /F1 10 Tf ${x} ${y} Td (${text}) Tj ET`).join(' ');
    const { hits, otherwise } = await engine.call('redact.find', { docId: await open({ content }), spec: typed('jane doe') });
    expect([hits.map(({ text }) => text), otherwise]).toEqual([['Jane', 'Doe'], undefined]);
  });

  test('a Japanese date is found, however far apart a form sets it', async () => {
    const { objects, shown } = missingFont(pageObject(1), [...'2026年  3月   5日']);
    const resources = `/Font<</F ${pageObject(1)} 0 R>>`;
    const docId = await open({ content: `BT /F 10 Tf 40 700 Td ${shown} Tj ET`, resources }, objects);
    const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'presets', presets: ['date'] } });
    expect(hits.map(({ text }) => text)).toEqual(['2026年  3月   5日']);
  });

  test('what stands there in another spelling is listed beside the hits, also over the turn of a page, and can be marked', async () => {
    const pages = [inLines('Jose, Jos\\351 and Josefa', 'Ana', 'Jos\\351'), inLines('Garc\\355a', 'Ticket 7K4 92B 11')];
    const { docId } = await engine.open(pdfOfPages(pages));
    const find = async (query: string) => {
      const { hits, otherwise = [] } = await engine.call('redact.find', { docId, spec: typed(query) });
      await engine.call('redact.markHits', { docId, hits: [...hits, ...otherwise] });
      return [hits, otherwise].map(list => list.map(({ pageIndex, text }) => `${pageIndex + 1} ${text}`));
    };
    expect(await find('jose garcia')).toEqual([[], ['1 José', '2 García']]);
    expect(await find('jose')).toEqual([
      ['1 Jose', '1 Jose'],
      ['1 José', '1 José'],
    ]);
    expect(await find('7k492b11')).toEqual([[], ['2 7K4 92B 11']]);
    await engine.call('redact.apply', { docId, options: OPTIONS });
    const texts = await textsInSecondReader(await save(docId));
    expect(texts.map(text => text.replace(/\s+/g, ' ').trim())).toEqual([', and fa Ana', 'Ticket']);
  });

  test('a name that a program has misread in a scan is listed beside the hits, but not one that is real text', async () => {
    const content = 'BT /F1 10 Tf 40 700 Td (Mr Smltb) Tj 3 Tr 0 -20 Td (Smith and Srnith) Tj ET';
    const { hits, otherwise = [] } = await engine.call('redact.find', { docId: await open({ content }), spec: typed('smith') });
    expect([hits, otherwise].map(list => list.map(({ text }) => text))).toEqual([['Smith'], ['Srnith']]);
  });

  test('a name behind tabs, which have no glyph, goes whole and takes no neighbours along', async () => {
    const docId = await open({ content: 'BT /F1 10 Tf 40 700 Td (\\t\\t \\tState \\t\\177\\tEO Jane Doe 20 May) Tj ET' });
    const { hits } = await engine.call('redact.find', { docId, spec: typed('jane doe') });
    await engine.call('redact.markHits', { docId, hits });
    const { residuals } = await engine.call('redact.apply', { docId, options: OPTIONS });
    const bytes = await save(docId);
    const [text] = await textsInSecondReader(bytes);
    expect([residuals, text!.replace(/[^\w]+/g, ' ').trim()]).toEqual([[], 'State EO 20 May']);
    // Each reader gives them other room, and would show the box beside the gap.
    expect(unpackedText(bytes)).not.toContain('\tState');
  });

  test('a name is found as it is drawn, and once, whatever a tag says that it reads as', async () => {
    const stated = ['<FEFF0009>', '()', '(Bob Jones)', '(Ann Smith)'];
    const lines = stated.map((text, at) => `1 0 0 1 40 ${700 - 12 * at} Tm /Span<</ActualText${text}>>BDC (Ann Smith) Tj EMC`);
    const docId = await open({ content: `BT /F1 10 Tf ${lines.join(' ')} ET` });
    expect(await redactWord(docId, 'Ann Smith')).toMatchObject({ marks: stated.length, residuals: [] });
    expect((await textsInSecondReader(await save(docId))).join('').trim()).toBe('');
  });

  test('a typed signature, and text that is drawn as a picture, are found and go whole', async () => {
    const docId = await open(inLines('Signed by'));
    const stamp = { type: 'Stamp', image: png() } as const;
    const specs: AnnotationSpec[] = [
      { ...stamp, rect: [40, 100, 200, 140], contents: 'Signature', subject: 'Ada Byron', fillSign: 'signature' },
      { ...stamp, rect: [40, 200, 200, 240], contents: '東京\n山田 花子', subject: 'Text' },
      { ...stamp, rect: [40, 300, 200, 340], contents: 'Ada Byron' },
    ];
    for (const spec of specs) await engine.call('annots.create', { docId, pageId: 1, spec });
    const find = async (query: string) => (await engine.call('redact.find', { docId, spec: typed(query) })).hits;
    expect((await find('byron')).map(({ quads }) => quads)).toEqual([[[40, 100, 200, 100, 40, 140, 200, 140]]]);
    expect((await find('山田')).map(({ quads }) => quads)).toEqual([[[40, 220, 200, 220, 40, 240, 200, 240]]]);
    for (const query of ['byron', '山田']) await redactWord(docId, query);
    expect((await engine.call('annots.list', { docId })).items.map(({ contents }) => contents)).toEqual(['Ada Byron']);
  });

  test.each<{ spec: FindSpec; found: string[] }>([
    { spec: typed('jane doe'), found: ['1 Jane', '2 Doe'] },
    { spec: typed('Doe Report'), found: [] },
    { spec: { kind: 'presets', presets: ['date'] }, found: ['2 3 May 2020', '2 6', '3 June 2021'] },
  ])('over the turn of a page: $spec', async ({ spec, found }) => {
    const pages = [
      ['Signed by Jane', 'Page 7'],
      ['Report', 'Doe on 3 May 2020 and on 6', '8'],
      ['Report', 'June 2021.'],
    ];
    const { docId } = await engine.open(pdfOfPages(pages.map(lines => inLines(...lines))));
    const { hits } = await engine.call('redact.find', { docId, spec });
    expect(hits.map(({ pageIndex, text }) => `${pageIndex + 1} ${text}`)).toEqual(found);
  });

  test.each<[FindSpec, string]>([
    [typed('  '), 'Enter text to find.'],
    [{ kind: 'regex', pattern: '' }, 'Enter a pattern.'],
    [{ kind: 'regex', pattern: '(' }, 'The pattern is not valid: Unterminated group'],
    [{ kind: 'presets', presets: [] }, 'Choose at least one kind of information.'],
  ])('%j is refused', async (spec, sentence) => {
    await expect(engine.call('redact.find', { docId: await open({}), spec })).rejects.toThrow(sentence);
  });

  test('a list is truncated only when one more match exists', async () => {
    const docId = await open({ text: 'a b a' });
    const find = (limit: number) => engine.call('redact.find', { docId, spec: typed('a'), limit });
    expect(await find(2)).toMatchObject({
      truncated: false,
      hits: [{ id: '1:0:0' }, { id: '1:0:4', before: 'a b ', after: '' }],
    });
    expect(await find(1)).toMatchObject({ truncated: true, hits: [{ id: '1:0:0' }] });
  });
});

// prettier-ignore
test.each([
  { why: 'goes on showing what the signature showed', word: 'Jane', removeAnnotations: true, shown: ['Rent for', 'Signed by Ann'] },
  { why: 'loses a signature that a mark covers in part', word: 'Ann', removeAnnotations: true, shown: ['Rent for Jane', ''] },
  { why: 'keeps the rest of it where fields are to stay', word: 'Ann', removeAnnotations: false, shown: ['Rent for Jane', 'Signed by'] },
])('a signed paper is no longer signed once it is redacted, and $why', async ({ word, removeAnnotations, shown }) => {
  const [widget, look, hidden] = [0, 1, 2].map(at => `${pageObject(2) + at} 0 R`);
  const bytes = pdfOfPages([inLines('Rent for Jane'), { entries: `/Annots[${widget}]` }], {
    catalog: `/AcroForm<</SigFlags 3/Fields[${widget} ${hidden}]>>`,
    objects: [
      `<</Subtype/Widget/F 4/FT/Sig/T(Tenant)/V<</Type/Sig>>/Rect[40 40 240 60]/AP<</N ${look}>>>>`,
      stream('BT /F1 10 Tf 2 5 Td (Signed by Ann) Tj ET', '/Subtype/Form/BBox[0 0 200 20]/Resources<</Font<</F1 3 0 R>>>>'),
      '<</FT/Sig/T(Certified)/V<</Type/Sig>>>>',
    ],
  });
  const { docId, hasSignatures } = await engine.open(bytes);
  const report = await redactWord(docId, word, { ...OPTIONS, removeAnnotations });
  const saved = await engine.call('core.save', { docId });
  expect([hasSignatures, saved.hasSignatures, report.applied && report.changedPages?.at(-1)]).toEqual([true, false, 2]);
  expect(await textsInSecondReader(saved.bytes)).toEqual(shown);
});

test('marks are made, listed and removed', async () => {
  const docId = await open(inLines('one two', 'three'));
  const place = { docId, pageId: 1 };
  const ranges = [0, 1, 9].map(line => ({ line, start: line ? 0 : 4, end: 99 }));
  await expect(engine.call('redact.markAreas', { ...place, rects: [[0, 0, 0.5, 9]] })).rejects.toThrow('Drag across');
  await expect(engine.call('redact.markTextRanges', { ...place, ranges: ranges.slice(2) })).rejects.toThrow('Select text');
  await engine.call('redact.markTextRanges', { ...place, ranges });
  await engine.call('redact.markAreas', { ...place, rects: [[20, 20, -20, -20]] });
  const marks = await engine.call('redact.marks', { docId });
  expect(marks.map(mark => mark.text)).toEqual(['two three', '']);

  const ids = [marks[0]!.id];
  await engine.call('redact.removeMarks', { docId, ids });
  await expect(engine.call('redact.removeMarks', { docId, ids })).rejects.toThrow('no longer in the document');
  expect(await engine.call('redact.marks', { docId })).toEqual(marks.slice(1));
  await engine.call('redact.removeMarks', { docId, ids: 'all' });
  expect(await engine.call('redact.apply', { docId, options: OPTIONS })).toMatchObject({ applied: false, marks: 0 });
});

describe('applying', () => {
  test('it is told where the words still stand', async () => {
    const objects = [
      '<</First 7 0 R>>',
      '<</Title(To Ann  Smith)/Parent 6 0 R/Next 8 0 R>>',
      '<</Title(Joann Smithers)/Parent 6 0 R/Next 18 0 R>>',
      '<</Title(Ann-Smith, invoice)>>',
      '<</Type/Annot/Subtype/Text/Rect[9 9 20 20]/Contents(Ask Ann Smith)>>',
      '<</Type/Annot/Subtype/Widget/FT/Ch/Ff 131072/T(who)/V(Bob)/Opt[(Bob)[(1)(Ann Smith)]]/Rect[9 30 20 40]>>',
      '<</Type/Annot/Subtype/Link/A<</S/URI/URI(https://example.org/Ann%20Smith)>>/Rect[9 50 20 60]>>',
      '<</Type/OCG/Name(Notes of Ann Smith)>>',
      '<</Type/Filespec/F(a)/EF<</F 15 0 R>>>>',
      stream('x'),
      stream('<dc:creator>Ann Smith</dc:creator>', '/Type/Metadata/Subtype/XML'),
      '<</Type/Page/Contents 15 0 R>>',
      '<</Title(The Ann Smiths)/Parent 6 0 R>>',
    ];
    const file = pdfOfPages(
      [
        {
          text: 'Dear Ann Smith',
          entries:
            '/Annots[10 0 R 11 0 R 12 0 R<</Subtype/Stamp/F 36/Rect[9 70 20 80]>><</Subtype/Text/F 36/Rect[9 70 20 80]/Contents(Yes)>>]/Metadata 16 0 R',
        },
      ],
      {
        catalog: `/Outlines 6 0 R/AcroForm<</Fields[11 0 R]>>/OCProperties<</OCGs[13 0 R]/D<</OFF[13 0 R]>>>>/PageLabels<</Nums[0<</P(Ann Smith )>>]>>
        /Names<</EmbeddedFiles<</Names[(a.xml)14 0 R]>>/Templates<</Names[(t)17 0 R(shown)4 0 R]>>/JavaScript<</Names[(a)<</S/JavaScript/JS(to = 'Ann Smith')>>]>>>>
        /SpiderInfo<</C[<</URL(example.org/Ann Smith)>>]>>`,
        trailer: '/Info 9 0 R',
        objects,
      },
    );
    const { docId } = await engine.open(file);
    const unsearched = { files: 1, pages: 1, layers: 1, comments: 1 };
    const count = 'properties bookmarks comments fields links layers pageLabels actions hidden'.split(' ');
    const places = Object.fromEntries(count.map((place, at) => [place, at < 2 ? 2 : 1]));
    expect((await redactWord(docId, 'Ann Smith')).named).toEqual({
      names: [{ name: 'Ann Smith', pages: [], places }],
      unsearched,
    });
    await engine.call('security.sanitize', { docId, options: { metadata: true, embeddedFiles: true } });
    const { properties: _, ...left } = places;
    expect(await engine.call('redact.namedElsewhere', { docId, covered: ['Ann Smith'] })).toEqual({
      names: [{ name: 'Ann Smith', pages: [], places: left }],
      unsearched: { ...unsearched, files: 0 },
    });
    await engine.call('core.gotoHistory', { docId, position: 0 });
    expect((await redactWord(docId, 'Dear')).named).toEqual({ names: [], unsearched });
  });

  test('a person is told of who stands elsewhere by the last name alone, and a word that is no name is not', async () => {
    const objects = ['<</Title(In re Thornbury)/Author(Claims Court)>>'];
    const pages = [
      inLines('Olive J. Thornbury', 'Small Claims Court'),
      {
        content: `/Figure <</Alt(Mrs Thornbury)>> BDC EMC ${inLines('O. Thornbury, o.thornbury@orrin.example, to the court').content}`,
      },
    ];
    const { docId } = await engine.open(pdfOfPages(pages, { trailer: `/Info ${pageObject(2)} 0 R`, objects }));
    const { named } = await redactArea(docId, [0, 130, 595, 200]);
    expect(named.names).toEqual([{ name: 'Thornbury', pages: [1], places: { properties: 1, tags: 1 } }]);
  });

  test.each([
    { name: 'Acme', texts: ['Acme', 'From Acme-Werke', 'acme', 'Pacmen'], pages: [1, 2] },
    { name: '4711-B', texts: ['4711-B', 'No. 4711/b', '4711'], pages: [1] },
    { name: 'tenant', texts: ['tenant', 'tenant'], pages: [] },
  ])('who redacts one "$name" is told of the pages that still have it', async ({ name, texts, pages }) => {
    const { docId } = await engine.open(pdfOfPages(texts.map(text => inLines(text))));
    const { names } = (await redactArea(docId, [0, 0, 595, 842])).named;
    expect(names).toEqual(pages.length ? [{ name, pages, places: {} }] : []);
  });

  test('of a marked block, the mail address and the numbers are told of too, but no date or amount', async () => {
    const lines = ['ann@example.org', '0170/1249776', 'DE89370400440532013000', '12345678'];
    const others = ['Berlin', '12.03.2024', '2024-03-12', '1,234,567.89'];
    const { docId } = await engine.open(pdfOfPages([inLines(...lines, ...others), inLines('Our', ...others, ...lines)]));
    const { names } = (await redactArea(docId, [0, 0, 595, 842])).named;
    expect(names).toEqual(lines.map(name => ({ name, pages: [1], places: {} })));
  });

  test('who redacts a whole name, and the first one by itself, is told of each', async () => {
    const page = inLines('Ann Smith', 'Ann', 'Smith');
    const objects = ['<</Title(Invoice for Ann)>>'];
    const { docId } = await engine.open(pdfOfPages([page], { trailer: `/Info ${pageObject(1)} 0 R`, objects }));
    for (const name of ['Ann Smith', 'Smith']) {
      const { hits } = await engine.call('redact.find', { docId, spec: typed(name) });
      await engine.call('redact.markHits', { docId, hits });
    }
    const { named } = await redactWord(docId, 'Ann');
    expect(named.names).toEqual([{ name: 'Ann', pages: [], places: { properties: 1 } }]);
  });

  test('the parts of a name that runs over the end of a line are told of only with the whole', async () => {
    const objects = ['<</Title(Letter to Ann Smith)>>'];
    const { docId } = await engine.open(
      pdfOfPages([inLines('Ann Smith', 'Ann', 'Smith')], { trailer: `/Info ${pageObject(1)} 0 R`, objects }),
    );
    for (const name of ['Ann', 'Smith']) {
      const { hits } = await engine.call('redact.find', { docId, spec: typed(name) });
      await engine.call('redact.markHits', { docId, hits: hits.slice(1) });
    }
    const { named } = await redactWord(docId, 'Ann Smith');
    expect(named.names).toEqual([{ name: 'Ann Smith', pages: [], places: { properties: 1 } }]);
  });

  test('a name in a marked address is known by its line', async () => {
    const address = inLines('Ann Smith', 'Flat', '12 Long Street in a town with a name that needs most of a line', '99999 Far');
    const objects = ['<</Title(Letter to Ann Smith)>>', '<</Subtype/Link/Rect[9 9 20 20]/Contents(More on Ann Smith)>>'];
    const page = { ...address, entries: '/Annots[7 0 R 8 0 R]' };
    const { docId } = await engine.open(
      pdfOfPages([page], {
        trailer: '/Info 6 0 R',
        objects: [...objects, '<</Subtype/Link/Rect[9 30 20 40]/Contents(Flat roofs)>>'],
      }),
    );
    expect(await redactArea(docId, [0, 90, 595, 220])).toMatchObject({
      named: { names: [{ name: 'Ann Smith', places: { properties: 1 } }] },
    });
    const bytes = unpackedText(await save(docId));
    expect(['More on Ann Smith', 'Flat roofs'].filter(text => holdsText(bytes, text))).toEqual(['Flat roofs']);
  });

  const places = async (docId: string) =>
    (await engine.call('core.text', { docId, pageId: 1 })).lines
      .flatMap(line => line.chars)
      .filter(({ c }) => /[a-z]/.test(c))
      .map(({ c, origin }) => [c, ...origin.map(value => Math.round(value * 20))]);

  test.each([
    { why: 'lines that overlap', content: "7 TL (above it) Tj (a XYZ b) ' (below it) '" },
    { why: 'spacing and stretch', content: '.5 Tc 3 Tw 80 Tz [(a X) -30 (YZ) 40] TJ ( b) Tj (c) Tj' },
    { why: 'a leading that a removed move sets', content: '(a) Tj 0 -20 TD (XYZ) Tj T* (b) Tj T* (c) Tj' },
    { why: 'a move back to the start of the line', content: '(a XYZ) Tj 0 0 Td (i) Tj 50 0 Td (c) Tj' },
    { why: 'spacing that a removed line sets', content: '20 TL 2 .5 (XYZ) " (a b) \'' },
    { why: 'slanted text', content: ".8 .6 -.6 .8 99 400 Tm 11 TL (above it) Tj (a XYZ b) ' (below it) '" },
  ])('all other letters stay where they were: $why', async ({ content }) => {
    const docId = await open({ content: `BT /F1 10 Tf 40 700 Td ${content} ET` });
    const before = await places(docId);
    expect((await redactWord(docId, 'XYZ')).residuals).toEqual([]);
    expect(await places(docId)).toEqual(before);
    expect(await textsInSecondReader(await save(docId))).toEqual([expect.not.stringMatching(/[XYZ]/)]);
  });

  test('a ligature that the word begins within goes with it', async () => {
    const toUnicode = stream('1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <4c> <006600660069> endbfchar');
    const widths = Array(95).fill(500).join(' ');
    const font = `<</Type/Font/Subtype/TrueType/BaseFont/Courier/FirstChar 32/LastChar 126/Widths[${widths}]/ToUnicode 6 0 R>>`;
    const docId = await open({ content: 'BT /F2 10 Tf 40 700 Td (OLce) Tj ET', entries: `/Resources<</Font<</F2 ${font}>>>>` }, [
      toUnicode,
    ]);
    await redactWord(docId, 'ice');
    expect(await textsInSecondReader(await save(docId))).toEqual(['O']);
  });

  test('letters that are placed one by one leave one gap', async () => {
    const content = 'BT /F1 10 Tf 40 700 Td (a) Tj 9 0 Td (X) Tj 6.671 0 Td (Y) Tj 6.672 0 Td (Z) Tj 9.5 0 Td (b) Tj ET';
    const docId = await open({ content });
    await redactWord(docId, 'XYZ');
    expect(unpackedText(await save(docId))).not.toMatch(/6\.67[12]/);
  });

  test('a font with a character map that the file does not hold is measured', async () => {
    const descendant =
      '<</Type/Font/Subtype/CIDFontType0/BaseFont/Mincho/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>/FontDescriptor<</Flags 4>>/W[231 389 500]>>';
    const font = `<</Type/Font/Subtype/Type0/BaseFont/Mincho/Encoding/90ms-RKSJ-H/DescendantFonts[${descendant}]>>`;
    const content = '/G gs BT 40 700 Td (ab\x93\xfa XYZ\x96\x7b cd) Tj ET';
    const docId = await open({ content, resources: '/ExtGState<</G<</Font[6 0 R 10]>>>>' }, [font]);
    const before = await places(docId);
    expect((await redactWord(docId, 'XYZ')).residuals).toEqual([]);
    expect(await places(docId)).toEqual(before);
    expect(await engine.pageTexts(docId)).toEqual([expect.stringMatching(/^ab日\s+本 cd$/)]);
  });

  test.each([
    { lineArt: 'none', greys: [0, 0, 0] },
    { lineArt: 'covered', greys: [255, 0, 0] },
    { lineArt: 'touched', greys: [255, 255, 0] },
  ] as const)('line art: $lineArt', async ({ lineArt, greys }) => {
    const docId = await open({ size: [100, 100], content: '10 45 10 10 re 30 45 30 10 re 80 45 10 10 re f' });
    await redactArea(docId, [5, 40, 40, 60], { lineArt });
    expect(
      await greysAt(docId, [
        [15, 50],
        [50, 50],
        [85, 50],
      ]),
    ).toEqual(greys);
  });

  // prettier-ignore
  test.each([
    { why: 'kept', images: 'none', entries: '/BitsPerComponent 1/ColorSpace/DeviceGray', greys: [0, 0] },
    { why: 'removed', images: 'remove', entries: '/BitsPerComponent 1/ColorSpace/DeviceGray', greys: [255, 255] },
    { why: 'of one bit', images: 'pixels', entries: '/BitsPerComponent 1/ColorSpace/DeviceGray', greys: [255, 0] },
    { why: 'a stencil', images: 'pixels', entries: '/ImageMask true', greys: [255, 0] },
    { why: 'with a palette', images: 'pixels', entries: '/BitsPerComponent 2/ColorSpace[/Indexed/DeviceRGB 2<000000ffffffff0000>]', greys: [255, 0] },
    { why: 'of 16 bits', images: 'pixels', entries: '/BitsPerComponent 16/ColorSpace/DeviceRGB', greys: [255, 0] },
    { why: 'of a hidden layer', images: 'pixels', entries: '/ImageMask true/OC 7 0 R', greys: [255, 255] },
  ] as const)('a picture: $why', async ({ images, entries, greys }) => {
    const picture = stream('\0'.repeat(100 * 100 * 6), `/Subtype/Image/Width 100/Height 100${entries}`);
    const page: PageSketch = { size: [100, 100], content: '0 100 -100 0 100 0 cm /X Do', resources: '/XObject<</X 6 0 R>>' };
    const catalog = '/OCProperties<</OCGs[7 0 R]/D<</OFF[7 0 R]>>>>';
    const { docId } = await engine.open(pdfOfPages([page], { catalog, objects: [picture, '<</Type/OCG/Name(L)>>'] }));
    await redactArea(docId, [10, 10, 40, 30], { images });
    expect(await greysAt(docId, [[20, 20], [20, 40]])).toEqual(greys);
  });

  test('black boxes and overlay text land in the area, on a turned page with unbalanced content', async () => {
    const docId = await open({ size: [200, 300], entries: '/Rotate 90', content: 'Q 2 0 0 2 0 0 cm q q BT' });
    const report = await redactArea(docId, [100, 50, 200, 80], { blackBoxes: true, overlayText: ' Gone ' });
    expect(report).toMatchObject({ applied: true, marks: 1, redactedPages: 1, residuals: [] });
    expect(
      await greysAt(docId, [
        [102, 52],
        [197, 77],
        [97, 52],
      ]),
    ).toEqual([0, 0, 255]);
    const bytes = await save(docId);
    const [piece] = await withSecondReader(bytes, document => textPieces(document, 0));
    expect([piece!.text, Math.round(piece!.origin[0] + piece!.width / 2), Math.round(piece!.origin[1])]).toEqual([
      'Gone',
      150,
      69,
    ]);
    expect(holdsText(unpackedText(bytes), '/Subtype/Redact')).toBe(false);
  });

  test.each(['Удалено', 'Usunięto', 'Διαγράφηκε', 'Redacted – GDPR ✓', 'נמחק', '已删除', '삭제됨'.normalize('NFD')])(
    'a black box can say %s',
    async overlayText => {
      const docId = await open({ size: [200, 100], text: 'Ann' });
      await redactArea(docId, [20, 30, 180, 70], { blackBoxes: true, overlayText });
      expect(await textsInSecondReader(await save(docId))).toEqual([overlayText.normalize()]);
    },
  );

  test.each([true, false])('removeAnnotations: %s', async removeAnnotations => {
    const entries = '/Annots[<</Subtype/Link/Rect[10 10 20 20]>> 6 0 R 7 0 R 8 0 R <</Subtype/Link/Rect[50 10 60 20]>>]';
    const objects = [
      '<</Subtype/Highlight/Contents(Psst)/Rect[10 10 20 20]/Popup 7 0 R>>',
      '<</Subtype/Popup/Rect[70 70 99 99]/Parent 6 0 R>>',
      '<</Subtype/Widget/FT/Tx/T(Name)/Rect[10 10 20 20]>>',
    ];
    const docId = await open({ size: [100, 100], entries }, objects);
    const { removedAnnotations, removed, residuals } = await redactArea(docId, [0, 70, 50, 100], { removeAnnotations });
    const left = engine.context.get(docId).pdf.findPage(0).get('Annots').length;
    expect({ removedAnnotations, removed, left, residuals: residuals.map(({ text }) => text) }).toEqual(
      removeAnnotations
        ? { removedAnnotations: 4, removed: { fields: ['Name'], links: 1, comments: 1 }, left: 1, residuals: [] }
        : { removedAnnotations: 1, removed: { fields: [], links: 1, comments: 0 }, left: 4, residuals: ['Psst'] },
    );
  });

  const both = 'Ann Roe and Bo Doe';
  const drawn = `/AP<</N ${pageObject(1) + 1} 0 R>>`;
  test.each([
    { why: 'one of two names', field: `/FT/Tx/V(${both})`, marked: ['Ann Roe'], unmarked: ['… and Bo Doe'] },
    { why: 'words on both sides', field: `/FT/Tx/V(${both}, Bern)`, marked: ['and Bo', 'Doe'], unmarked: ['Ann Roe …, Bern'] },
    { why: 'nothing but signs', field: '/FT/Tx/V(Roe, Ann.)', marked: ['Roe', 'Ann'], unmarked: [] },
    {
      why: 'the choice that shows',
      field: `/FT/Ch/Ff 131072/V(1)/Opt[[(1)(${both})]]`,
      marked: ['Ann'],
      unmarked: ['… Roe and Bo Doe'],
    },
    {
      why: 'more than the field has room for',
      field: `/FT/Tx/V(${both}, with Eve Poe and Ida Moe)`,
      marked: ['Ann'],
      unmarked: ['… and Ida Moe'],
    },
    { why: 'no password', field: `/FT/Tx/Ff 8192/V(x)${drawn}`, marked: ['Ann'], unmarked: [] },
    { why: 'no sign of a box', field: `/FT/Btn/V/Yes/AS/Yes${drawn}`, marked: ['Ann'], unmarked: [] },
  ])('words that go with a field though no mark covers them are told: $why', async ({ field, marked, unmarked }) => {
    const objects = [
      `<</Subtype/Widget/T(a)/F 4/DA(/Helv 12 Tf 0 g)/Rect[40 400 240 420]${field}>>`,
      stream(`BT /F1 12 Tf 2 5 Td (${both}) Tj ET`, '/Subtype/Form/BBox[0 0 200 20]/Resources<</Font<</F1 3 0 R>>>>'),
    ];
    const docId = await open({ entries: `/Annots[${pageObject(1)} 0 R]` }, objects);
    for (const word of marked) {
      const { hits } = await engine.call('redact.find', { docId, spec: typed(word) });
      await engine.call('redact.markHits', { docId, hits });
    }
    const told = (await engine.call('redact.marks', { docId })).map(mark => mark.unmarked ?? []);
    const report = await engine.call('redact.apply', { docId, options: OPTIONS });
    expect([told, report.removed.fields, report.unmarked]).toEqual([marked.map(() => unmarked), ['a'], unmarked]);
  });

  test('a header that lies over the whole page as a watermark loses only what is under the mark', async () => {
    const header = 'BT /F1 10 Tf 40 800 Td (Doe v. Roe) Tj 0 -100 Td (Zoe) Tj ET';
    const look = stream(header, '/Subtype/Form/BBox[0 0 595 842]/Resources<</Font<</F1 3 0 R>>>>');
    const watermark = '<</Subtype/Watermark/F 4/Rect[0 0 595 842]/AP<</N 7 0 R>>>>';
    const logo = stream('0 0 9 9 re f', '/Subtype/Form/BBox[0 0 9 9]');
    const page = {
      content: `${inLines('', 'Lives in Bern').content} /Logo Do`,
      entries: '/Annots[6 0 R]/Resources<</Font<</F1 3 0 R>>/XObject<</Logo 8 0 R>>>>',
    };
    const docId = await open(page, [watermark, look, logo]);
    const { removed, residuals } = await redactArea(docId, [30, 130, 100, 145]);
    expect({ removed, residuals }).toEqual({ removed: { fields: [], links: 0, comments: 0 }, residuals: [] });
    const bytes = await save(docId);
    expect(await textsInSecondReader(bytes)).toEqual([expect.stringMatching(/^Lives in Bern\s*Doe v\. Roe$/)]);
    expect(holdsText(unpackedText(bytes), 'Zoe')).toBe(false);
  });

  test.each([
    { why: 'a redaction', remove: (docId: string) => redactArea(docId, [30, 130, 300, 160]) },
    {
      why: 'a permanent crop',
      remove: (docId: string) => {
        const margins = { left: 0, right: 0, top: 300, bottom: 0 };
        return engine.call('pages.crop', { docId, pageIds: [1], margins, removeContent: true });
      },
    },
    {
      why: 'the eraser',
      remove: (docId: string) => engine.call('erase.area', { docId, pageId: 1, rect: [30, 130, 300, 160], scope: 'page' }),
    },
  ])('a header that all pages share as a watermark over the whole page goes only from the one with $why', async ({ remove }) => {
    const watermark = '<</Subtype/Watermark/F 4/Rect[0 0 595 842]/AP<</N 8 0 R>>>>';
    const look = stream(inLines('Doe v. Roe').content, '/Subtype/Form/BBox[0 0 595 842]/Resources<</Font<</F1 3 0 R>>>>');
    const pages = [{ entries: '/Annots[9 0 R]' }, { entries: '/Annots[10 0 R]' }];
    const { docId } = await engine.open(pdfOfPages(pages, { objects: [look, watermark, watermark] }));
    await remove(docId);
    const reopened = await engine.open(await save(docId));
    const { hits } = await engine.call('redact.find', { docId: reopened.docId, spec: typed('Doe v. Roe') });
    expect(hits.map(({ pageIndex }) => pageIndex)).toEqual([1]);
  });

  test('a field that two pages show is found on neither once a mark on one has taken it', async () => {
    const field = '<</Subtype/Widget/FT/Tx/T(Name)/V(Ada Byron)/F 4/DA(/Helv 12 Tf 0 g)/Rect[40 400 240 420]>>';
    const pages = [0, 1].map(() => ({ entries: '/Annots[8 0 R]' }));
    const { docId } = await engine.open(pdfOfPages(pages, { objects: [field] }));
    expect((await engine.call('redact.find', { docId, spec: typed('Byron') })).hits).toHaveLength(2);
    expect(await redactArea(docId, [40, 420, 240, 445])).toMatchObject({ changedPages: [1, 2], removed: { fields: ['Name'] } });
    expect((await engine.call('redact.find', { docId, spec: typed('Byron') })).hits).toEqual([]);
  });

  test('a drawn area takes every letter that it touches, however little', async () => {
    const docId = await open(inLines('ABOVE', '', 'HIDDEN', '', 'BELOW'));
    const { bbox } = (await engine.call('core.text', { docId, pageId: 1 })).lines.find(({ text }) => text === 'HIDDEN')!;
    const baseline = 842 - 664;
    const report = await redactArea(docId, [bbox[0], baseline - 2.4, bbox[2], baseline + 2]);
    expect(report.residuals).toEqual([]);
    expect(await textsInSecondReader(await save(docId))).toEqual([expect.stringMatching(/^ABOVE\s+BELOW$/)]);
  });

  test('a marked word takes the link upon it, and not the field below that its box touches', async () => {
    const entries = '/Annots[<</Subtype/Widget/FT/Sig/T(Sign)/Rect[40 600 300 686.6]>> <</Subtype/Link/Rect[40 686 90 698]>>]';
    const docId = await open({ ...inLines('SIGNATURE'), entries });
    const { removed } = await redactWord(docId, 'SIGNATURE');
    expect(removed).toEqual({ fields: [], links: 1, comments: 0 });
  });
});
