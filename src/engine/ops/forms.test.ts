import { expect, onTestFinished, test, vi } from 'vitest';
import { FIELD, formPdf } from '../../../test/support/fixtures/formPdf';
import { pageObject, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { textPieces, textsInSecondReader, withSecondReader, type TextPiece } from '../../../test/support/secondReader';
import { startTestEngine } from '../../../test/support/testEngine';
import { firstPagePixels } from '../../../test/support/window/placedItems';
import { mupdf } from '../../mupdf/library';
import { MEMORY_CHECKPOINT } from '../../shared/limits';
import type { SetFieldValueRequest } from '../../shared/operations/forms';
import { EAST_ASIAN_LETTER, OUTSIDE_FIELD_FONTS, OUTSIDE_OUR_FONTS, UNSEEN_LETTER } from '../../shared/standardLetters';
import { DEVANAGARI_FAMILY, SIGNS_FAMILY } from '../../shared/text/fontNames';
import type { Rect } from '../base/geometry';
import { formOf } from '../forms/fieldTree';
import { sortByTabs } from '../forms/listWidgets';
import { bundledProgram } from '../text/fonts/catalogue';
import { withCharacterMap } from '../text/shaping/writeFont';

const engine = await startTestEngine();

async function open() {
  const { docId, pages } = await engine.open(formPdf());
  const { pdf } = engine.context.get(docId);
  return {
    docId,
    entry: (id: number, key: string) => pdf.newIndirect(id).get(key).asJS(),
    formEntry: (key: string) => formOf(pdf).get(key).asJS(),
    widget: async (id: number) => (await engine.call('forms.list', { docId })).widgets.find(widget => widget.id === id)!,
    fill: (id: number, value: Partial<SetFieldValueRequest>) =>
      engine.call('forms.setValue', { docId, pageId: pages[0]!.id, id, ...value }),
  };
}

test('flattened, another reader finds each value where it belongs, and nothing that was hidden', async () => {
  const form = await open();
  await form.fill(FIELD.name, { value: 'Łódź Привет and more' });
  await form.fill(FIELD.secret, { value: 'key' });
  await form.fill(FIELD.region, { value: 'YT' });
  await form.fill(FIELD.colours, { values: ['c'] });
  const left = [
    form.entry(FIELD.name, 'RV'),
    form.entry(FIELD.region, 'I'),
    form.formEntry('XFA'),
    form.formEntry('NeedAppearances'),
  ];
  expect(left).toEqual([null, null, null, null]);

  await engine.call('forms.flatten', { docId: form.docId });
  const { bytes } = await engine.call('core.save', { docId: form.docId });
  const pieces = (await withSecondReader(bytes, document => textPieces(document, 0))).filter(piece => piece.text.trim());
  expect(pieces.map(piece => piece.text)).toEqual(['Łódź Привет', '***', 'Yukon', 'c', '0.125']);
  const [polish, latin] = pieces.map(piece => piece.origin);
  expect([polish![0], polish![1] + 50]).toEqual(latin);
  await expect(engine.call('forms.flatten', { docId: form.docId })).rejects.toThrow('This document has no form fields.');
});

test('what is typed is found in the list of fields, too, where that held twins of the shown ones, or nothing', async () => {
  const widget = (entries: string) => `<</Type/Annot/Subtype/Widget/FT/Tx/F 4/DA(/Helv 9 Tf)/Rect[9 9 99 29]${entries}>>`;
  const [name, city, nameTwin, hidden] = [0, 1, 2, 3].map(place => pageObject(1) + place);
  const { docId } = await engine.open(
    pdfOfPages([{ entries: `/Annots[${name} 0 R ${city} 0 R]` }], {
      catalog: `/AcroForm<</Fields[${nameTwin} 0 R ${hidden} 0 R]>>`,
      objects: [widget('/T(name)'), widget('/T(city)'), widget('/T(name)/V()'), widget('/T(hidden)/V(kept)')],
    }),
  );
  await engine.call('forms.setValue', { docId, pageId: 1, id: name!, value: 'Ann' });
  const { bytes } = await engine.call('core.save', { docId });
  const found = (await withSecondReader(bytes, document => document.getFieldObjects()))!;
  const values = Object.entries(found).map(([key, fields]) => [
    key,
    ...(fields as { value: string }[]).map(field => field.value),
  ]);
  expect(values).toEqual([
    ['name', 'Ann'],
    ['hidden', 'kept'],
    ['city', ''],
  ]);
});

test('buttons that are never on paper are not drawn into the page', async () => {
  const button = (flags: number, caption: string) =>
    `<</Type/Annot/Subtype/Widget/FT/Btn/Ff 65536/F ${flags}/Rect[9 9 99 29]/AP<</N ${caption} 0 R>>>>`;
  const look = (text: string) =>
    stream(`BT /F1 9 Tf (${text}) Tj ET`, '/Subtype/Form/BBox[0 0 90 20]/Resources<</Font<</F1 3 0 R>>>>');
  const [reset, photo, ...looks] = [0, 1, 2, 3].map(place => pageObject(1) + place);
  const { docId } = await engine.open(
    pdfOfPages([{ text: 'Claim', entries: `/Annots[${reset} 0 R ${photo} 0 R]` }], {
      catalog: `/AcroForm<</Fields[${reset} 0 R ${photo} 0 R]>>`,
      objects: [button(0, `${looks[0]}`), button(4, `${looks[1]}`), look('Reset'), look('Photo')],
    }),
  );
  await engine.call('forms.flatten', { docId });
  expect(await textsInSecondReader((await engine.call('core.save', { docId })).bytes)).toEqual(['ClaimPhoto']);
});

test('a list of fields that leads to content and fonts, as after joining files carelessly, costs none of them', async () => {
  const widget = `<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/V(Value)/DA(/F1 9 Tf)/Rect[9 9 99 29]>>`;
  const [page, field] = [pageObject(0), pageObject(1)];
  const bytes = pdfOfPages([{ text: 'Contract', entries: `/Annots[${field} 0 R]` }], {
    catalog: `/AcroForm<</Fields[3 0 R ${page} 0 R ${page + 1} 0 R]>>`,
    objects: [widget],
  });
  const { docId } = await engine.open(bytes);
  await engine.call('forms.flatten', { docId });
  expect(await textsInSecondReader((await engine.call('core.save', { docId })).bytes)).toEqual(['ContractValue']);
});

/** On a page of 200 by 200 points. `further` objects follow the widget, whose number is `pageObject(1)`. */
async function openField(entries: string, further: string[] = [], root = pageObject(1)) {
  const { docId, pages } = await engine.open(
    pdfOfPages([{ size: [200, 200], entries: `/Annots[${pageObject(1)} 0 R]` }], {
      catalog: `/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[${root} 0 R]>>`,
      objects: [`<</Type/Annot/Subtype/Widget/F 4${entries}>>`, ...further],
    }),
  );
  return {
    widget: async () => (await engine.call('forms.list', { docId })).widgets[0]!,
    fill: (value: string) => engine.call('forms.setValue', { docId, pageId: pages[0]!.id, id: pageObject(1), value }),
    calculate: () => engine.call('forms.calculate', { docId }),
    async flattenedWith(value: string) {
      await this.fill(value);
      expect(formOf(engine.context.get(docId).pdf).get('NeedAppearances').asJS()).toBeNull();
      await engine.call('forms.flatten', { docId });
      return (await engine.call('core.save', { docId })).bytes;
    },
  };
}

const piecesIn = (bytes: ArrayBuffer) => withSecondReader(bytes, document => textPieces(document, 0));

test.each([
  { value: 'Łódź', flags: 0 },
  { value: 'Nguyễn Việt', flags: 0 },
  { value: 'שלום', flags: 0 },
  { value: 'دار', flags: 0 },
  { value: 'Việt\nשלום', flags: 4096 },
])('$value is drawn in full, inside the frame of its field', async ({ value, flags }) => {
  const field = await openField(`/FT/Tx/T(name)/Ff ${flags}/Rect[20 140 180 180]/MK<</BG[1 0 0]>>`);
  const bytes = await field.flattenedWith(value);
  const letters = (text: string) => [...text.normalize('NFKC').replace(/\s/g, '')].sort();
  expect(letters((await piecesIn(bytes)).map(piece => piece.text).join(''))).toEqual(letters(value));
  const ground = 3 * (57 * 200 + 100);
  expect([...firstPagePixels(new Uint8Array(bytes)).subarray(ground, ground + 3)]).toEqual([255, 0, 0]);
});

test.each([
  { why: 'rich text', entries: '/Ff 33554432/DS(font: Helvetica 10pt)' },
  { why: 'several lines', entries: '/Ff 4096' },
])('in a low field for $why, a line stands where it does in a plain one', async ({ entries }) => {
  async function originIn(more: string) {
    const field = await openField(`/FT/Tx/T(name)/Rect[20 140 180 152]${more}`);
    return (await piecesIn(await field.flattenedWith('Ab')))[0]!.origin;
  }
  expect(await originIn(entries)).toEqual(await originIn(''));
});

/** The rows of the page that have ink, from the top. */
function inkedRows(bytes: ArrayBuffer): number[] {
  const pixels = firstPagePixels(new Uint8Array(bytes));
  return [...Array(200).keys()].filter(row => pixels.subarray(600 * row, 600 * (row + 1)).some(level => level < 128));
}

test('in a low field, capitals keep their accents and letters their tails', async () => {
  // Drawn in the middle, both would be cut off.
  const inkOf = async (value: string, top: number) =>
    inkedRows(await (await openField(`/FT/Tx/T(name)/DA(/Helv 12 Tf 0 g)/Rect[20 140 180 ${top}]`)).flattenedWith(value));
  const [low, high] = [await inkOf('ÜÉg', 152), await inkOf('ÜÉg', 190)];
  expect(low.length).toBeGreaterThanOrEqual(high.length - 2);
});

test.each([
  { why: 'that leaves the size to the reader', size: 0 },
  { why: 'whose size was measured while it was empty', size: 69 },
])('a long answer is set as small as it must be to stand whole in a field $why', async ({ size }) => {
  const answer = 'Every word of this answer has to be found on the page. '.repeat(8).trim();
  const field = await openField(`/FT/Tx/T(name)/Ff 4096/DA(/Helv ${size} Tf 0 g)/Rect[20 100 180 180]`);
  const pieces = await piecesIn(await field.flattenedWith(answer));
  const words = (text: string) => text.replace(/\s+/g, '');
  expect(words(pieces.map(piece => piece.text).join(''))).toBe(words(answer));
  expect(Math.max(...pieces.map(piece => piece.origin[1]))).toBeLessThan(99);
});

test('a name that fits in its one row keeps the size that the field asks for', async () => {
  const field = await openField('/FT/Tx/T(name)/Ff 4096/DA(/Helv 24 Tf 0 g)/Rect[20 140 180 170]');
  expect(await piecesIn(await field.flattenedWith('Anna Schmidt'))).toMatchObject([{ text: 'Anna Schmidt', size: 24 }]);
});

test.each([
  { why: 'from the left', more: '', value: 'AE\u0301', cells: ['0 A', '1 É'] },
  { why: 'from the right where the field says so', more: '/Q 2', value: '12', cells: ['2 1', '3 2'] },
  { why: 'as Hebrew is read', more: '', value: 'שלו', cells: ['1 ו', '2 ל', '3 ש'] },
])('letters with cells of their own fill them $why', async ({ more, value, cells }) => {
  const field = await openField(`/FT/Tx/T(name)/Ff 16777216/MaxLen 4/Rect[20 140 180 160]${more}`);
  const pieces = (await piecesIn(await field.flattenedWith(value))).filter(piece => piece.text.trim());
  const found = pieces.map(({ text, origin }) => `${Math.floor((origin[0] - 20) / 40)} ${text.normalize()}`);
  expect(found.sort()).toEqual(cells);
});

test.each([
  { why: 'as its field asks for them', more: '/Rect[20 140 180 160]', shown: '1,200.00' },
  { why: 'in cells that have room for them', more: '/Ff 16777216/MaxLen 8/Rect[20 140 180 160]', shown: '1,200.00' },
  { why: 'as typed where a cell would be missing', more: '/Ff 16777216/MaxLen 7/Rect[20 140 180 160]', shown: '1200' },
  { why: 'as typed where the edge would cut off a digit', more: '/Rect[20 140 50 160]', shown: '1200' },
])('amounts are shown $why, and stored as typed', async ({ more, shown }) => {
  const format = '/AA<</F<</S/JavaScript/JS(AFNumber_Format\\(2, 0, 0, 0, "", true\\);)>>>>';
  const field = await openField(`/FT/Tx/T(name)/DA(/Helv 10 Tf 0 g)${format}${more}`);
  await field.fill('1200');
  expect((await field.widget()).value).toBe('1200');
  const pieces = await piecesIn(await field.flattenedWith('1200'));
  expect(pieces.map(piece => piece.text.trim()).join('')).toBe(shown);
});

test.each([
  { why: 'an amount shrinks until its last digit is seen', more: '', value: '85,000.00', size: 7 },
  { why: 'from the right, too', more: '/Q 2', value: '85,000.00', size: 7 },
  { why: 'at the smallest size up to the edge', more: '', value: '123456789012345', size: 4 },
  { why: 'several lines shrink until the last one is seen', more: '/Ff 4096', value: 'to be paid for work', size: 7 },
  { why: 'and until no amount is cut in two', more: '/Ff 4096', value: '85,000.00', size: 7 },
  {
    why: 'but stay legible, and what is out of sight then is told',
    more: '/Ff 4096',
    value: 'to be paid for work in May or June',
    size: 7,
    isCutOff: true,
  },
  { why: 'what fits stays as large as the field asks', more: '', value: '85,000', size: 10 },
  { why: 'in the middle, it may reach up to the edges', more: '/Q 1', value: '5,000.0', size: 10 },
  { why: 'so does what could no longer be read, and that is told', more: '', value: 'M'.repeat(20), size: 10, isCutOff: true },
])('in a narrow field with a font size of its own: $why', async ({ more, value, size, isCutOff = false }) => {
  const field = await openField(`/FT/Tx/T(name)/DA(/Helv 10 Tf 0 g)/Rect[20 140 56 166]${more}`);
  expect((await field.fill(value)).isCutOff).toBe(isCutOff);
  const pieces = (await piecesIn(await field.flattenedWith(value))).filter(piece => piece.text.trim());
  expect(new Set(pieces.map(piece => piece.size))).toEqual(new Set([size]));
  const isSeen = ({ origin: [x, y], width }: TextPiece) => x >= 20 && x + width <= 56 && y > 34 && y < 60;
  const drawn = pieces.map(piece => piece.text.replaceAll(' ', '')).join('');
  expect(pieces.every(isSeen) && drawn === value.replaceAll(' ', '')).toBe(!isCutOff);
});

test('a long text is told as cut off where even the smallest automatic size shows only its beginning', async () => {
  const field = await openField('/FT/Tx/T(name)/Ff 4096/DA(/Helv 0 Tf 0 g)/Rect[20 100 120 160]');
  expect((await field.fill('to be paid for work in May '.repeat(5))).isCutOff).toBe(false);
  expect((await field.fill('to be paid for work in May '.repeat(50))).isCutOff).toBe(true);
});

test('an entry is judged before the undo history starts afresh', async () => {
  vi.spyOn(engine.context, 'memory').mockReturnValue(MEMORY_CHECKPOINT + 1);
  onTestFinished(() => void vi.restoreAllMocks());
  const field = await openField('/FT/Tx/T(name)/DA(/Helv 10 Tf 0 g)/Rect[20 140 56 166]');
  expect(await field.fill('M'.repeat(20))).toMatchObject({ isCutOff: true, historyDropped: true });
});

test.each([
  { width: 15, isCutOff: true },
  { width: 100, isCutOff: false },
])('worked out first, a total that is $width points wide is told as cut off: $isCutOff', async ({ width, isCutOff }) => {
  const scripts = { C: 'AFSimple_Calculate\\("SUM", "one"\\);', F: 'AFNumber_Format\\(10, 0, 0, 0, "", true\\);' };
  const actions = Object.entries(scripts).map(([key, script]) => `/${key}<</S/JavaScript/JS(${script})>>`);
  const field = await openField(`/FT/Tx/T(name)/DA(/Helv 10 Tf 0 g)/Rect[20 140 ${20 + width} 160]/AA<<${actions.join('')}>>`);
  expect(await field.calculate()).toMatchObject({ updated: 1, isCutOff });
});

test.each(['/F 2/Rect[20 140 30 150]', '/Rect[0 0 0 0]'])('a sum that nobody sees is not told as cut off: %s', async entries => {
  const field = await openField(`/FT/Tx/T(name)/DA(/Helv 10 Tf 0 g)${entries}`);
  expect((await field.fill('85,000.00')).isCutOff).toBe(false);
});

test('a field that only its appearance turns stays turned', async () => {
  const turned = stream('', '/Subtype/Form/BBox[0 0 160 14]/Matrix[0 1 -1 0 0 0]');
  const field = await openField(`/FT/Tx/T(name)/Rect[20 20 34 180]/AP<</N ${pageObject(1) + 1} 0 R>>`, [turned]);
  expect((await field.widget()).turn).toBe(270);
  const [piece] = await piecesIn(await field.flattenedWith('Going up'));
  expect(piece).toMatchObject({ text: 'Going up', origin: [expect.closeTo(30, 0), expect.closeTo(178, 0)] });
});

test('a kid that names no parent belongs to the field that lists it, and shows its value from the first drawing on', async () => {
  const [widget, parent] = [pageObject(1), pageObject(1) + 1];
  const { docId, pages } = await engine.open(
    pdfOfPages([{ size: [200, 200], entries: `/Annots[${widget} 0 R]` }], {
      catalog: `/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[${parent} 0 R]>>`,
      objects: ['<</Type/Annot/Subtype/Widget/F 4/Rect[20 20 180 40]>>', `<</FT/Tx/T(name)/V(Filled)/Kids[${widget} 0 R]>>`],
    }),
  );
  const { pixels } = await engine.call('core.render', { docId, pageId: pages[0]!.id, scale: 1 });
  expect(new Uint8Array(pixels!.buffer).some(level => level < 128)).toBe(true);
  expect((await engine.call('forms.list', { docId })).widgets[0]).toMatchObject({ name: 'name', type: 'text', value: 'Filled' });
});

test.each([
  { why: 'when readers drew them before', entry: '/NeedAppearances true', filled: { value: 'Łódź' }, inPlace: [true, true] },
  { why: 'of the one that is ticked', entry: '', filled: { checked: true }, inPlace: [false, true] },
])('the states of buttons stand in their appearances, where every reader finds them, $why', async options => {
  const [left, ticked, name, states] = [0, 1, 2, 3].map(number => pageObject(1) + number) as [number, number, number, number];
  const box = (title: string) => `<</Subtype/Widget/FT/Btn/T(${title})/AS/Off/Rect[20 20 40 40]/AP<</N ${states} 0 R>>>>`;
  const all = `[${left} 0 R ${ticked} 0 R ${name} 0 R]`;
  const { docId, pages } = await engine.open(
    pdfOfPages([{ entries: `/Annots${all}` }], {
      catalog: `/AcroForm<<${options.entry}/Fields${all}>>`,
      objects: [
        box('left'),
        box('ticked'),
        '<</Subtype/Widget/FT/Tx/T(name)/Rect[20 60 90 80]>>',
        `<</On ${states + 1} 0 R>>`,
        stream('0 0 5 5 re f', '/Subtype/Form/BBox[0 0 10 10]'),
      ],
    }),
  );
  const id = 'checked' in options.filled ? ticked : name;
  await engine.call('forms.setValue', { docId, pageId: pages[0]!.id, id, ...options.filled });
  const { pdf } = engine.context.get(docId);
  expect([left, ticked].map(box => !pdf.newIndirect(box).get('AP').get('N').isIndirect())).toEqual(options.inPlace);
});

test('a form from LaTeX keeps its ticks, its choice and its underlined fields when it is filled in or flattened', async () => {
  const first = pageObject(1);
  const [tick, chosen, other, name, blot] = [0, 1, 2, 3, 4].map(number => first + number) as [
    number,
    number,
    number,
    number,
    number,
  ];
  const button = (entries: string) => `<</Subtype/Widget/FT/Btn/Rect[20 20 40 40]/MK<</BC[1 0 0]>>${entries}>>`;
  const radio = (state: string) => button(`/Ff 49152/T(kind)/V/One/AP<</N<</${state} ${blot} 0 R>>>>`);
  const all = `[${[tick, chosen, other, name].map(id => `${id} 0 R`).join(' ')}]`;
  const { docId, pages } = await engine.open(
    pdfOfPages([{ entries: `/Annots${all}` }], {
      catalog: `/AcroForm<</NeedAppearances true/Fields${all}>>`,
      objects: [
        button('/T(news)/V/Yes/AS/Yes/AP<</N<</Yes<<>>>>>>'),
        radio('One'),
        radio('Two'),
        '<</Subtype/Widget/FT/Tx/T(name)/Rect[20 60 90 80]/MK<</BC[1 0 0]>>/BS<</W 1/S/U>>>>',
        stream('0 0 9 9 re f', '/Subtype/Form/BBox[0 0 10 10]'),
      ],
    }),
  );
  await engine.call('forms.setValue', { docId, pageId: pages[0]!.id, id: name, value: 'Łódź' });
  const { pdf } = engine.context.get(docId);
  const [ticked, one, two, text] = [tick, chosen, other, name].map(id => pdf.newIndirect(id));
  expect([ticked, one, two].map(widget => widget!.get('AS').asName())).toEqual(['Yes', 'One', 'Off']);
  expect(ticked!.get('AP', 'N', 'Yes').isStream()).toBe(true);
  expect(two!.get('AP', 'N', 'Off').isStream()).toBe(true);
  await engine.call('core.gotoHistory', { docId, position: 0 });
  await engine.call('forms.setValue', { docId, pageId: pages[0]!.id, id: other, checked: true });
  expect([one, two].map(widget => [widget!.get('AS').asName(), widget!.get('AP', 'N', 'Off').isStream()])).toEqual([
    ['Off', true],
    ['Two', true],
  ]);
  await engine.call('forms.setValue', { docId, pageId: pages[0]!.id, id: name, value: 'Łódź' });
  expect(text!.get('AP', 'N').readStream().asString()).toContain('.5 .5 m 69.5 .5 l');
  await engine.call('core.gotoHistory', { docId, position: 0 });
  await engine.call('forms.flatten', { docId });
  // That reader calls a tick by its code.
  expect(await textsInSecondReader((await engine.call('core.save', { docId })).bytes)).toEqual(['3']);
});

test('a box that LibreOffice has ticked under another name than that of its drawing is ticked, and stays so in other readers', async () => {
  const [box, name, blot] = [0, 1, 2].map(number => pageObject(1) + number);
  const all = `[${box} 0 R ${name} 0 R]`;
  const { docId, pages } = await engine.open(
    pdfOfPages([{ entries: `/Annots${all}` }], {
      catalog: `/AcroForm<</NeedAppearances true/Fields${all}>>`,
      objects: [
        `<</Subtype/Widget/FT/Btn/T(paid)/V/Yes/AS/Yes/Rect[20 20 40 40]/AP<</N<</paid ${blot} 0 R/Off ${blot} 0 R>>>>>>`,
        '<</Subtype/Widget/FT/Tx/T(name)/Rect[20 60 90 80]>>',
        stream('0 0 9 9 re f', '/Subtype/Form/BBox[0 0 10 10]'),
      ],
    }),
  );
  expect((await engine.call('forms.list', { docId })).widgets[0]).toMatchObject({ checked: true });
  await engine.call('forms.setValue', { docId, pageId: pages[0]!.id, id: name!, value: 'Łódź' });
  const { bytes } = await engine.call('core.save', { docId });
  const values = await withSecondReader(bytes, async document => (await document.getPage(1)).getAnnotations());
  expect(values.map(({ fieldValue }) => fieldValue)).toEqual(['paid', 'Łódź']);
});

test.each([
  { why: 'drawn', states: (on: string, blot: number) => `${on} ${blot} 0 R` },
  { why: 'left for us to draw', states: (on: string) => `${on}<<>>` },
])("a box in a state that isn't named in UTF-8 is ticked alone, under that very name: $why", async ({ states }) => {
  const [yes, maybe, field, blot] = [0, 1, 2, 3].map(number => pageObject(1) + number) as [number, number, number, number];
  const box = (on: string) =>
    `<</Type/Annot/Subtype/Widget/Parent ${field} 0 R/Rect[20 20 40 40]/AS/Off/AP<</N<<${states(on, blot)}>>>>>>`;
  const { docId, pages } = await engine.open(
    pdfOfPages([{ entries: `/Annots[${yes} 0 R ${maybe} 0 R]` }], {
      catalog: `/AcroForm<</Fields[${field} 0 R]>>`,
      objects: [
        box('/#c1no'),
        box('/#c9no'),
        `<</FT/Btn/T(agreed)/Kids[${yes} 0 R ${maybe} 0 R]>>`,
        stream('0 0 9 9 re f', '/Subtype/Form/BBox[0 0 10 10]'),
      ],
    }),
  );
  for (const id of [maybe, yes]) await engine.call('forms.setValue', { docId, pageId: pages[0]!.id, id, checked: true });
  const { widgets } = await engine.call('forms.list', { docId });
  expect(widgets.map(({ value, exportValue, checked }) => [value, exportValue, checked])).toEqual([
    ['Áno', 'Áno', true],
    ['Áno', 'Éno', false],
  ]);
  const { bytes } = await engine.call('core.save', { docId });
  const found = await withSecondReader(bytes, async document => (await document.getPage(1)).getAnnotations());
  expect(found.map(({ fieldValue, exportValue }) => [fieldValue, exportValue])).toEqual([
    ['Áno', 'Áno'],
    ['Off', 'Éno'],
  ]);
});

test('letters that we lack are left to readers: with all fields, unless that would spoil another', async () => {
  const form = await open();
  const state = () => [form.formEntry('NeedAppearances'), form.entry(FIELD.name, 'AP') !== null];
  await form.fill(FIELD.region, { value: '' });
  await form.fill(FIELD.name, { value: 'ไทย' });
  expect(state()).toEqual([true, true]);
  await form.fill(FIELD.amount, { value: 'Łódź' });
  expect(state()).toEqual([null, false]);
  await form.fill(FIELD.name, { value: 'ಕನ್ನಡ' });
  expect(state()).toEqual([null, false]);
  expect(form.entry(FIELD.total, 'AP')).toHaveProperty('N');
  expect(await form.widget(FIELD.box)).toMatchObject({ checked: false });
});

test.each([
  { what: 'a tick', id: FIELD.box, filled: { checked: true } },
  { what: 'an accent', id: FIELD.amount, filled: { value: 'María' } },
  { what: 'the end of a long text', id: FIELD.amount, filled: { value: 'M'.repeat(40) } },
])('$what does not stay with readers that draw the fields themselves, since some leave it out', async ({ id, filled }) => {
  const form = await open();
  await form.fill(FIELD.region, { value: '' });
  await form.fill(FIELD.name, { value: 'ไทย' });
  expect(form.formEntry('NeedAppearances')).toBe(true);
  await form.fill(id, filled);
  expect(form.formEntry('NeedAppearances')).toBeNull();
});

test('a radio group has one value wherever it is stored, counts by its checked button, and is reset', async () => {
  const form = await open();
  await form.fill(FIELD.large, { checked: true, calculate: true });
  await form.fill(FIELD.large, { checked: false });
  expect(await form.widget(FIELD.small)).toMatchObject({ value: '20', checked: false });
  expect(await form.widget(FIELD.large)).toMatchObject({ value: '20', checked: true });
  expect((await form.widget(FIELD.total)).value).toBe('20.125');
  expect((await engine.call('forms.calculate', { docId: form.docId })).updated).toBe(0);

  await form.fill(FIELD.region, { value: '' });
  await engine.call('forms.reset', { docId: form.docId });
  expect(await form.widget(FIELD.small)).toMatchObject({ value: 'Off', checked: false });
  expect(await form.widget(FIELD.large)).toMatchObject({ value: 'Off', checked: false });
  expect([form.entry(FIELD.name, 'V'), form.entry(FIELD.region, 'V')]).toEqual([null, 'AB']);
});

test('a list keeps the known values in its own order; a bare check box gets a tick', async () => {
  const form = await open();
  await form.fill(FIELD.colours, { values: ['b', 'x', 'a'] });
  expect([form.entry(FIELD.colours, 'V'), form.entry(FIELD.colours, 'I')]).toEqual([
    ['a', 'b'],
    [0, 1],
  ]);
  await form.fill(FIELD.box, { checked: true });
  expect(form.entry(FIELD.box, 'AP')).toHaveProperty('N.Yes');
  const tick = engine.context.get(form.docId).pdf.newIndirect(FIELD.box).get('AP', 'N', 'Yes', 'Resources', 'Font', 'ZaDb');
  // With the letters of a text, other readers would find no tick in it.
  expect([tick.get('BaseFont').asName(), tick.get('Encoding').isNull()]).toEqual(['ZapfDingbats', true]);
});

test('of choices with one export value and of buttons with one state, only the chosen one is marked', async () => {
  const button = '/Parent 11 0 R/AS/Off/AP<</N<</On 10 0 R>>>>';
  const prices = '/Opt[[(5)(Small)][(5)(Medium)][(7)(Large)]]';
  const widgets = [button, button, `/FT/Ch/T(cup)/Ff 131072${prices}`, `/FT/Ch/T(cups)/Ff 2097152${prices}`];
  const { docId, pages } = await engine.open(
    pdfOfPages([{ entries: '/Annots[6 0 R 7 0 R 8 0 R 9 0 R]' }], {
      catalog: '/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[11 0 R 8 0 R 9 0 R]>>',
      objects: [
        ...widgets.map((entries, row) => `<</Subtype/Widget/Rect[50 ${700 - 70 * row} 250 ${760 - 70 * row}]${entries}>>`),
        stream('0 0 5 5 re f', '/Subtype/Form/BBox[0 0 10 10]'),
        '<</FT/Btn/T(sex)/Ff 32768/Kids[6 0 R 7 0 R]>>',
      ],
    }),
  );
  const fill = (id: number, value: Partial<SetFieldValueRequest>) =>
    engine.call('forms.setValue', { docId, pageId: pages[0]!.id, id, ...value });
  await fill(6, { checked: true });
  await fill(8, { value: 'Medium' });
  await fill(9, { values: ['Medium', '7'] });

  expect((await engine.call('forms.list', { docId })).widgets).toMatchObject([
    { checked: true },
    { checked: false },
    { value: 'Medium' },
    { values: ['Medium', '7'] },
  ]);
  const { pdf } = engine.context.get(docId);
  expect([8, 9].map(id => pdf.newIndirect(id).get('V').asJS())).toEqual(['5', ['5', '7']]);
  expect(pdf.newIndirect(8).get('AP', 'N').readStream().asString()).toContain('(Medium)');
});

test('the name of a group stands for the fields below it, and for no other that begins alike', async () => {
  const [first, ...others] = [0, 1, 2, 3].map(at => pageObject(1) + at);
  const fields = `[${[first, ...others].map(number => `${number} 0 R`).join(' ')}]`;
  const { docId, pages } = await engine.open(
    pdfOfPages([{ entries: `/Annots${fields}` }], {
      catalog: `/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields${fields}>>`,
      objects: [
        '/T(tax.a)',
        '/T(tax.b)/V(2)',
        '/T(taxFree)/V(100)',
        '/T(sum)/AA<</C<</S/JavaScript/JS(AFSimple_Calculate("SUM", "tax");)>>>>',
      ].map((entries, row) => `<</Subtype/Widget/FT/Tx/F 4/Rect[50 ${700 - 30 * row} 250 ${720 - 30 * row}]${entries}>>`),
    }),
  );
  await engine.call('forms.setValue', { docId, pageId: pages[0]!.id, id: first!, value: '1', calculate: true });
  const { widgets } = await engine.call('forms.list', { docId });
  expect(widgets.map(({ value }) => value)).toEqual(['1', '2', '100', '3']);
});

test('a product takes "19 %" for a share, and a sum adds percents as they are written', async () => {
  const numbers = [0, 1, 2, 3, 4].map(row => pageObject(1) + row);
  const fields = `[${numbers.map(number => `${number} 0 R`).join(' ')}]`;
  const total = (op: string, names: string) => `/AA<</C<</S/JavaScript/JS(AFSimple_Calculate("${op}", "${names}");)>>>>`;
  const { docId, pages } = await engine.open(
    pdfOfPages([{ entries: `/Annots${fields}` }], {
      catalog: `/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields${fields}>>`,
      objects: [
        '/T(price)/V(1,250)',
        '/T(rate)',
        '/T(rest)/V(81%)',
        `/T(tax)${total('PRD', 'price, rate')}`,
        `/T(rates)${total('SUM', 'rate, rest')}`,
      ].map((entries, row) => `<</Subtype/Widget/FT/Tx/F 4/Rect[50 ${700 - 30 * row} 250 ${720 - 30 * row}]${entries}>>`),
    }),
  );
  await engine.call('forms.setValue', { docId, pageId: pages[0]!.id, id: numbers[1]!, value: '19 %', calculate: true });
  const { widgets } = await engine.call('forms.list', { docId });
  expect(widgets.map(({ value }) => value)).toEqual(['1,250', '19 %', '81%', '237.5', '100']);
});

test('a total that a script hides shows while there is something in it, and other hidden fields stay hidden', async () => {
  const first = pageObject(1);
  const script = (js: string) => `<</S/JavaScript/JS(${js})>>`;
  const sum = script('AFSimple_Calculate("SUM", "a");');
  const { docId, pages } = await engine.open(
    pdfOfPages([{ entries: `/Annots[${first} 0 R ${first + 1} 0 R ${first + 2} 0 R]` }], {
      catalog: `/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[${first} 0 R ${first + 1} 0 R ${first + 2} 0 R]>>`,
      objects: [
        '/T(a)/F 4',
        `/T(total)/F 6/AA<</C ${sum}/V ${script('event.target.hidden = (event.value == 0);')}>>`,
        `/T(helper)/F 6/AA<</C ${sum}>>`,
      ].map((entries, row) => `<</Subtype/Widget/FT/Tx/Rect[50 ${700 - 30 * row} 250 ${720 - 30 * row}]${entries}>>`),
    }),
  );
  for (const [value, isShown] of [
    ['(350)', true],
    ['0', false],
    ['1,200', true],
  ] as const) {
    const { changedPages } = await engine.call('forms.setValue', {
      docId,
      pageId: pages[0]!.id,
      id: first,
      value,
      calculate: true,
    });
    expect(changedPages).toEqual([pages[0]!.id]);
    const { widgets } = await engine.call('forms.list', { docId });
    expect(widgets.map(({ hidden }) => !hidden)).toEqual([true, isShown, false]);
  }
  await engine.call('forms.flatten', { docId });
  expect(await textsInSecondReader((await engine.call('core.save', { docId })).bytes)).toEqual([
    expect.stringMatching(/^1,200\s*1200$/),
  ]);
});

test('text without fonts of its own stays in those of its page', async () => {
  const field = pageObject(1);
  const { docId } = await engine.open(
    pdfOfPages([{ size: [200, 200], entries: `/Annots[${field} 0 R]` }], {
      objects: [
        `<</Subtype/Widget/FT/Tx/T(name)/F 4/Rect[20 20 180 40]/AP<</N ${field + 1} 0 R>>>>`,
        stream('BT /F1 11 Tf 2 5 Td (Ann) Tj ET', '/Subtype/Form/BBox[0 0 160 20]'),
      ],
    }),
  );
  expect(
    engine.context
      .get(docId)
      .pdf.newIndirect(field + 1)
      .get('Resources')
      .isNull(),
  ).toBe(true);
});

test('what a browser has written in a font that the form lacks keeps its accents, here and in the saved file', async () => {
  const written = (name: string) =>
    stream(`/Tx BMC q BT 0 g /${name} 11 Tf 2 5 Td (J\\366rg) Tj ET Q EMC`, '/Subtype/Form/BBox[0 0 160 20]');
  const field = (row: number, appearance: number) =>
    `<</Subtype/Widget/FT/Tx/T(${row})/V(J\\366rg)/F 4/Rect[20 ${20 + 30 * row} 180 ${40 + 30 * row}]/AP<</N ${appearance} 0 R>>>>`;
  const first = pageObject(1);
  const { docId } = await engine.open(
    pdfOfPages([{ size: [200, 200], entries: `/Annots[${first} 0 R ${first + 1} 0 R]` }], {
      catalog: `/AcroForm<</Fields[${first} 0 R ${first + 1} 0 R]>>`,
      objects: [field(0, first + 2), field(1, first + 3), written('TimesNewRomanPS-BoldMT'), written('')],
    }),
  );
  await engine.call('forms.flatten', { docId });
  expect((await engine.pageTexts(docId)).join('').match(/Jörg/g)).toHaveLength(2);
  const { pdf } = engine.context.get(docId);
  const fonts = [2, 3].map(number => pdf.newIndirect(first + number).get('Resources', 'Font'));
  expect(fonts[0]!.get('TimesNewRomanPS-BoldMT', 'BaseFont').asName()).toBe('Times-Bold');
  expect((await textsInSecondReader((await engine.call('core.save', { docId })).bytes)).join().match(/Jörg/g)).toHaveLength(2);
});

test('a tick that a browser has set is saved where all readers look for its drawing', async () => {
  const first = pageObject(1);
  const { docId } = await engine.open(
    pdfOfPages([{ size: [200, 200], entries: `/Annots[${first} 0 R]` }], {
      catalog: `/AcroForm<</Fields[${first} 0 R]>>`,
      objects: [
        `<</Subtype/Widget/FT/Btn/T(a)/V/Yes/AS/Yes/F 4/Rect[20 20 40 40]/AP ${first + 1} 0 R>>`,
        `<</N ${first + 2} 0 R>>`,
        `<</Yes ${first + 3} 0 R>>`,
        stream('2 2 6 6 re f', '/Subtype/Form/BBox[0 0 10 10]'),
      ],
    }),
  );
  const saved = await engine.open((await engine.call('core.save', { docId })).bytes);
  const states = engine.context.get(saved.docId).pdf.findPage(0).get('Annots', 0).get('AP').get('N');
  expect([states.isIndirect(), states.get('Yes').isStream()]).toEqual([false, true]);
});

test.each([
  [FIELD.total, 'This field is read-only.'],
  [FIELD.region, 'Choose one of the listed options.'],
  [3, 'This form field is no longer on the page.'],
])('widget %d refuses: %s', async (id, refusal) => {
  await expect((await open()).fill(id, { value: 'other' })).rejects.toThrow(refusal);
});

test.each([
  { lower: 8, order: ['left', 'right'] },
  { lower: 12, order: ['right', 'left'] },
])('by rows, a left field that lies $lower points lower', ({ lower, order }) => {
  const widgets = [
    { name: 'right', rect: [50, 0, 90, 20] as Rect },
    { name: 'left', rect: [0, lower, 40, lower + 20] as Rect },
  ];
  expect(sortByTabs(widgets, 'R').map(widget => widget.name)).toEqual(order);
});

test('Tab follows the tags of a tagged form, and rows where there are none', () => {
  const at = (name: string, x: number, y: number, path?: number[]) => ({ name, rect: [x, y, x + 40, y + 20] as Rect, path });
  const names = (widgets: ReturnType<typeof at>[]) => sortByTabs(widgets, 'S').map(({ name }) => name);
  expect(names([at('birth', 50, 0), at('second', 0, 40), at('first', 0, 0)])).toEqual(['first', 'birth', 'second']);
  const tagged = [at('birth', 0, 0, [0, 1, 0]), at('untagged', 0, 90), at('name', 0, 40, [0, 0, 3]), at('group', 0, 60, [0, 1])];
  expect(names(tagged)).toEqual(['name', 'group', 'birth', 'untagged']);
});

test('the order of the tags is read from the structure tree', async () => {
  const [first, tree] = [pageObject(1), pageObject(1) + 2];
  const widget = (name: string, key: number, y: number) =>
    `<</Type/Annot/Subtype/Widget/FT/Tx/T(${name})/StructParent ${key}/Rect[20 ${y} 180 ${y + 20}]>>`;
  const element = (parent: number, kids: string) => `<</S/Form/P ${parent} 0 R/K ${kids}>>`;
  const { docId } = await engine.open(
    pdfOfPages([{ size: [200, 200], entries: `/Tabs/S/Annots[${first} 0 R ${first + 1} 0 R]` }], {
      catalog: `/AcroForm<</Fields[${first} 0 R ${first + 1} 0 R]>>/StructTreeRoot ${tree} 0 R`,
      objects: [
        widget('birth', 0, 150),
        widget('name', 1, 100),
        `<</K ${tree + 1} 0 R/ParentTree<</Nums[0 ${tree + 3} 0 R 1 ${tree + 2} 0 R]>>>>`,
        element(tree, `[${tree + 2} 0 R ${tree + 3} 0 R]`),
        element(tree + 1, `<</Type/OBJR/Obj ${first + 1} 0 R>>`),
        element(tree + 1, `[<</Type/OBJR/Obj ${first} 0 R>>]`),
      ],
    }),
  );
  expect((await engine.call('forms.list', { docId })).widgets.map(({ name }) => name)).toEqual(['name', 'birth']);
});

test.each([
  ['Işık Şükrü 5 000 ₺', 'Işık Şükrü 5 000 ₺'],
  ['Łukasz ✓ 😀', 'Łukasz ✓'],
  ['Ann 😀', 'Ann'],
  ['Ann ☑ ★ ₽', 'Ann ☑ ★ ₽'],
  ['\u202a+49 170 12\u202c\u200e\u2069', '+49 170 12'],
  ['Meyer\u2011Łucka', 'Meyer-Łucka'],
  ['Donau\u00addampf\u00adweg', 'Donaudampfweg'],
  ['김민수'.normalize('NFD'), '김민수'],
  ['㈱山田 10⁻³ Ⅳ', '(株)山田 10−³ IV'],
])('%s is drawn as %s', async (value, shown) => {
  const field = await openField('/FT/Tx/T(name)/Rect[20 140 180 160]');
  const pieces = await piecesIn(await field.flattenedWith(value));
  const letters = (text: string) => text.replace(/\s/g, '');
  expect(letters(pieces.map(piece => piece.text).join(''))).toBe(letters(shown));
});

test("a Chinese letter beside kana is drawn, though Japan's fonts lack it", async () => {
  async function inkOf(value: string) {
    const field = await openField('/FT/Tx/T(name)/DA(/Helv 12 Tf 0 g)/Rect[20 140 180 160]');
    return firstPagePixels(new Uint8Array(await field.flattenedWith(value))).filter(level => level < 128).length;
  }
  expect(await inkOf('东カ')).toBeGreaterThan(1.5 * (await inkOf('カ')));
});

test('Hindi is drawn in a field, and reads as it was typed once the form is flattened', async () => {
  const form = await open();
  const value = 'पूर्ति ₹5';
  await form.fill(FIELD.name, { value });
  expect(form.formEntry('NeedAppearances')).toBeNull();
  await engine.call('forms.flatten', { docId: form.docId });
  expect((await engine.pageTexts(form.docId)).join()).toContain(value);
});

test('a field that another program has drawn lacks no letter, until it is filled in here', async () => {
  const look = stream('BT /F1 9 Tf (Drawn) Tj ET', '/Subtype/Form/BBox[0 0 90 20]/Resources<</Font<</F1 3 0 R>>>>');
  const field = await openField(`/FT/Tx/T(name)/V<FEFF0E01>/Rect[20 140 180 160]/AP<</N ${pageObject(1) + 1} 0 R>>`, [look]);
  expect((await field.widget()).lacking).toBeUndefined();
  await field.fill('Ann \u{1f984}');
  expect((await field.widget()).lacking).toBe('\u{1f984}');
});

test("what the app's fonts lack is drawn in one of the computer's, of which only its letters are saved", async () => {
  const value = 'გია and Łucja';
  const field = await openField('/FT/Tx/T(name)/Rect[20 140 180 160]');
  const glyphs = new Map(Array.from('გია', (letter, index) => [letter.codePointAt(0)!, 40 + index]));
  const bytes = withCharacterMap(await bundledProgram('Liberation Sans'), glyphs, { bold: false, italic: false })!;
  await engine.call('text.registerFonts', { docId: '', fonts: [{ family: 'Georgian', style: 'Regular', bytes }] });
  const saved = await field.flattenedWith(value);
  expect(await textsInSecondReader(saved)).toEqual([value]);
  expect(saved.byteLength).toBeLessThan(30_000);
});

test('the letters of text boxes and fields are those of their fonts', async () => {
  const families = ['Liberation Sans', 'Noto Naskh Arabic', DEVANAGARI_FAMILY, SIGNS_FAMILY];
  const programs = await Promise.all(families.map(family => bundledProgram(family)));
  const fonts = [new mupdf.Font('Helvetica'), ...programs.map(program => new mupdf.Font('Bundled', program))];
  const onlyInFields = fonts.splice(-2);
  const letters = Array.from({ length: 0x10000 - 32 }, (_, index) => String.fromCharCode(index + 32));
  const isIn = (some: typeof fonts, letter: string) => some.some(font => font.encodeCharacter(letter) > 0);
  const isOurs = (letter: string) => UNSEEN_LETTER.test(letter) || isIn(fonts, letter);
  expect(letters.filter(letter => OUTSIDE_OUR_FONTS.test(letter) === isOurs(letter))).toEqual([]);
  const isDrawn = (letter: string) => EAST_ASIAN_LETTER.test(letter) || isOurs(letter) || isIn(onlyInFields, letter);
  expect(letters.filter(letter => OUTSIDE_FIELD_FONTS.test(letter) === isDrawn(letter))).toEqual([]);
});
