import { expect, test } from 'vitest';
import { annotationSpecs } from '../../../test/support/fixtures/annotationSpecs';
import { pdfOfObjects, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { textPieces, withSecondReader } from '../../../test/support/secondReader';
import { startTestEngine } from '../../../test/support/testEngine';
import type { AnnotationPatch, AnnotationSpec, FlattenScope } from '../../shared/operations/annots';
import type { Matrix, Rect } from '../base/geometry';
import { latinText } from '../base/latinText';

const engine = await startTestEngine();
const BOX: Rect = [100, 100, 220, 160];
const specs = annotationSpecs(BOX);
const blank = (turn = 0) => pdfOfPages([{ size: [400, 400], entries: `/Rotate ${turn}` }]);

/** The annotations are objects 6, 7 and so on, and `others` follow them. */
function pageWith(annotations: string[], others: string[] = [], catalog = '') {
  const list = annotations.map((_, index) => `${6 + index} 0 R`).join(' ');
  const objects = [...annotations.map(entries => `<</Rect[50 50 90 90]${entries}>>`), ...others];
  return pdfOfPages([{ size: [400, 400], entries: `/Annots[${list}]` }], { objects, catalog });
}
const greenForm = stream('0 1 0 rg 0 0 5 10 re f', '/Subtype/Form/BBox[0 0 10 10]');

async function open(bytes: Uint8Array) {
  const { docId, pages } = await engine.open(bytes);
  const page = { docId, pageId: pages[0]!.id };
  return {
    page,
    object: (id: number) => engine.context.get(docId).pdf.newIndirect(id),
    list: async () => (await engine.call('annots.list', { docId })).items,
    create: async (spec: AnnotationSpec) => (await engine.call('annots.create', { ...page, spec })).annotId,
    update: (id: number, patch: AnnotationPatch) => engine.call('annots.update', { ...page, id, patch }),
    transform: (id: number, matrix: Matrix) => engine.call('annots.transform', { ...page, ids: [id, id], matrix }),
    reply: async (parentId: number, contents = 'Yes') =>
      (await engine.call('annots.reply', { ...page, parentId, contents })).annotId,
    flatten: async (scope: FlattenScope = 'comments') => (await engine.call('annots.flatten', { docId, scope })).baked,
    pixels: async () => new Uint8Array((await engine.call('core.render', { ...page, scale: 1 })).pixels!.buffer),
  };
}

const differences = (a: Uint8Array, b: Uint8Array) => a.filter((byte, at) => Math.abs(byte - b[at]!) > 60).length;

test.each(Object.entries(specs))(
  'a %s looks the same at every turn of the page, through changes and flattened',
  async (_, spec) => {
    const looks: Uint8Array[][] = [];
    for (const turn of [0, 90, 180, 270]) {
      const document = await open(blank(turn));
      const empty = await document.pixels();
      const id = await document.create(spec);
      const made = await document.pixels();
      await document.transform(id, [1, 0, 0, 1, 30, 20]);
      await document.transform(id, [1.5, 0, 0, 1.5, -60, -60]);
      await document.update(id, { opacity: 0.8, color: [0, 0.5, 0] });
      const changed = await document.pixels();
      expect(await document.flatten()).toBe(1);
      expect(differences(empty, made)).toBeGreaterThan(50);
      const flattened = await document.pixels();
      expect(differences(changed, flattened), `flattened at ${turn}`).toBeLessThan(20);
      looks.push([made, changed, flattened]);
    }
    const [upright] = looks;
    expect(looks.flatMap(look => look.map((pixels, step) => differences(pixels, upright![step]!) > 20))).not.toContain(true);
  },
);

test.each<[AnnotationSpec, object]>([
  [
    { type: 'Text', rect: [100, 200, 50, 150] },
    { rect: [50, 150, 70, 170], icon: 'Comment', author: '' },
  ],
  [
    { ...specs.textBox, fontSize: 200, textColor: undefined },
    { fontSize: 144, textColor: [0, 0, 0], font: 'Helv' },
  ],
  [
    { ...specs.callout, borderWidth: 0 },
    { callout: specs.callout.callout, rect: specs.callout.rect },
  ],
  [
    { ...specs.rectangle, borderWidth: 2, borderStyle: 'Dashed', color: [2, -1, 0.5] },
    { dashes: [6, 4], color: [1, 0, 0.5] },
  ],
  [
    { ...specs.picture, fillSign: 'signature' },
    { intent: 'StampImage', rect: BOX, fillSign: 'signature' },
  ],
])('on a turned page, comment %# is listed as it was made', async (spec, listed) => {
  const document = await open(blank(270));
  await document.create(spec);
  expect(await document.list()).toMatchObject([listed]);
});

test('on a page with a unit of its own, sizes are points as they are seen', async () => {
  const pixelsWith = async (entries: string, size: [number, number]) => {
    const document = await open(pdfOfPages([{ size, entries }]));
    await document.create({ ...specs.textBox, contents: 'Some words', fontSize: 16, borderWidth: 4 });
    await document.create({
      type: 'Ink',
      ink: [
        [
          [20, 20],
          [80, 80],
        ],
      ],
      borderWidth: 8,
    });
    expect(await document.list()).toMatchObject([{ fontSize: 16, borderWidth: 4 }, { borderWidth: 8 }]);
    return document.pixels();
  };
  expect(differences(await pixelsWith('', [400, 400]), await pixelsWith('/UserUnit 2', [200, 200]))).toBe(0);
});

test('a text box in an archive file brings its font along', async () => {
  const xmp = '<rdf:Description xmlns:pdfaid="http://www.aiim.org/pdfa/ns/id/" pdfaid:part="3"/>';
  const document = await open(pdfOfPages([{}], { catalog: '/Metadata 6 0 R', objects: [stream(xmp)] }));
  const box = document.object(await document.create({ ...specs.textBox, contents: 'Paid' }));
  const fonts: string[] = [];
  box.get('AP', 'N', 'Resources', 'Font').forEach(font => {
    fonts.push(font.get('DescendantFonts', 0, 'FontDescriptor', 'FontFile2').isStream() ? 'embedded' : 'only named');
  });
  expect(fonts).toEqual(['embedded']);
});

test.each([specs.callout, { ...specs.textBox, borderWidth: 4 }, { ...specs.ellipse, borderWidth: 4 }])(
  'a $type keeps its rectangle and its callout line, or has none, however often it is drawn anew',
  async spec => {
    const document = await open(blank(90));
    const id = await document.create(spec);
    const { rect, callout } = (await document.list())[0]!;
    for (const opacity of [0.5, 0.6, 0.7]) await document.update(id, { opacity });
    await document.update(id, { rect });
    const redrawn = (await document.list())[0]!;
    expect([redrawn.rect, redrawn.callout]).toEqual([rect, callout]);
  },
);

test.each<[object, string]>([
  [{ type: 'Caret' }, 'This comment type is not supported.'],
  [{ type: 'Ink', ink: [[[1, 1]]] }, 'Draw a stroke first.'],
  [{ type: 'Highlight', quads: [[1, 2]] }, 'Invalid text area.'],
  [{ ...specs.ellipse, color: [] }, 'Invalid colour.'],
  [{ ...specs.textBox, fontSize: NaN }, 'Invalid font size.'],
])('%j is refused and leaves nothing', async (spec, refusal) => {
  const document = await open(blank());
  await expect(document.create(spec as AnnotationSpec)).rejects.toThrow(refusal);
  expect(await document.list()).toEqual([]);
});

test("another program's drawing survives a move and a new text, and a shared one survives its neighbour's new colour", async () => {
  const document = await open(pageWith(['/Subtype/Circle/AP<</N 8 0 R>>', '/Subtype/Square/AP<</N 8 0 R>>'], [greenForm]));
  await document.transform(6, [1, 0, 0, 1, 10, 0]);
  await document.update(6, { author: 'Ada', contents: 'Look' });
  await document.update(7, { color: [1, 0, 0] });
  expect(document.object(6).get('Rect').asJS()).toEqual([60, 50, 100, 90]);
  expect(latinText(document.object(6).get('AP', 'N').readStream().asUint8Array())).toBe('0 1 0 rg 0 0 5 10 re f');
});

test.each([
  { type: 'Ink', entries: '/InkList[[50 70 90 70]]/BS<</W 30>>' },
  { type: 'Square', entries: '/IC[1 1 0]' },
])("the page shows through another program's highlighter of type $type in its new colour", async ({ type, entries }) => {
  const highlighter = `<</Rect[50 50 90 90]/Subtype/${type}${entries}/AP<</N 7 0 R>>>>`;
  const look = '/Subtype/Form/BBox[0 0 10 10]/Resources<</ExtGState<</G<</BM/Multiply>>>>>>';
  const objects = [highlighter, stream('/G gs 1 1 0 rg 0 0 10 10 re f', look)];
  const document = await open(
    pdfOfPages([{ size: [400, 400], content: '60 60 20 20 re f', entries: '/Annots[6 0 R]' }], { objects }),
  );
  for (const color of [
    [1, 0.5, 0.5],
    [0.5, 1, 0.5],
  ] as const)
    await document.update(6, { color: [...color], interiorColor: [...color] });
  const pixelAt = async (x: number, y: number) => (await document.pixels()).slice(4 * (400 * y + x)).slice(0, 3);
  expect([await pixelAt(70, 330), await pixelAt(55, 330)].map(pixel => pixel[1])).toEqual([0, 255]);
});

test.each([
  { why: 'drawn with curves, also within another drawing, stay curves', look: '50 50 m 60 70 70 70 80 50 c S', lines: 'c' },
  { why: 'drawn from point to point stay so', look: '50 50 m 70 70 l 80 50 l S', lines: 'l' },
])('strokes $why when they are recoloured and resized', async ({ look, lines }) => {
  const outer = stream('/Inner Do', '/Subtype/Form/BBox[50 50 90 90]/Resources<</XObject<</Inner 8 0 R>>>>');
  const inner = stream(look, '/Subtype/Form/BBox[50 50 90 90]');
  const document = await open(pageWith(['/Subtype/Ink/InkList[[50 50 60 70 70 70 80 50]]/AP<</N 7 0 R>>'], [outer, inner]));
  const drawnLines = () =>
    new Set(
      document
        .object(6)
        .get('AP', 'N')
        .readStream()
        .asString()
        .match(/\b[cl](?=\s)/g),
    );
  await document.update(6, { color: [1, 0, 0] });
  expect(drawnLines()).toEqual(new Set([lines]));
  await document.transform(6, [2, 0, 0, 1, 0, 0]);
  expect(drawnLines()).toEqual(new Set([lines]));
});

test("another program's bent arrow stays bent in its new colour, with its head, also within another drawing", async () => {
  const entries = '/Subtype/Line/L[50 50 90 90]/LE[/None/ClosedArrow]/C[1 0.5 0]/IC[1 0.5 0]/AP<</N 7 0 R>>';
  const outer = stream('q /Inner Do Q', '/Subtype/Form/BBox[50 50 90 90]/Resources<</XObject<</Inner 8 0 R>>>>');
  const inner = stream(
    '/DeviceRGB cs 1 0.501 0 sc 90 90 m 80 90 l 90 80 l f 1 .5 0 RG 50 50 m 50 90 50 90 90 90 c S',
    '/Subtype/Form',
  );
  const document = await open(pageWith([entries], [outer, inner]));
  for (const color of [
    [0, 0, 1],
    [0, 1, 0],
  ] as const)
    await document.update(6, { color: [...color] });
  const arrow = document.object(6);
  expect(arrow.get('AP', 'N', 'Resources', 'XObject', 'Inner').readStream().asString()).toBe(
    '/DeviceRGB cs 0 1 0 rg 90 90 m 80 90 l 90 80 l f 0 1 0 RG 50 50 m 50 90 50 90 90 90 c S',
  );
  expect([arrow.get('C').asJS(), arrow.get('IC').asJS()]).toEqual([
    [0, 1, 0],
    [0, 1, 0],
  ]);
});

test('a highlighted area ends at its sides, and a line of text is marked with round ones', async () => {
  const document = await open(blank());
  const quadOf = ([x0, y0, x1, y1]: Rect): AnnotationSpec['quads'] => [[x0, y0, x1, y0, x0, y1, x1, y1]];
  const roundSidesOf = async (rect: Rect) => {
    const id = await document.create({ type: 'Highlight', quads: quadOf(rect), color: [1, 0, 0] });
    return latinText(document.object(id).get('AP', 'N').readStream().asUint8Array()).match(/ c$/gm)?.length ?? 0;
  };
  expect([await roundSidesOf([100, 100, 300, 250]), await roundSidesOf([100, 300, 300, 314])]).toEqual([0, 2]);
});

test('a solid frame that also has lengths of dashes stays solid', async () => {
  const document = await open(pageWith(['/Subtype/Square/C[1 0 0]/BS<</W 2/S/S/D[2 2]>>/AP<</N 7 0 R>>'], [greenForm]));
  await document.update(6, { borderWidth: 4 });
  expect(document.object(6).get('AP', 'N').readStream().asString()).not.toMatch(/\[\s*2/);
});

test.each([
  { why: 'accents of the first line, and a tab', contents: 'ÉTÉ\tÜbung' },
  { why: 'signs and typographic marks', contents: '“≤ 5 €” → ∀' },
  { why: 'Cyrillic and Greek', contents: 'Привет κόσμε' },
  { why: 'Vietnamese', contents: 'Nguyễn Việt Ấn' },
  { why: 'Hebrew', contents: 'שלום עולם' },
  { why: 'Arabic, with letters that change beside others', contents: 'سلام إلى العالم' },
])('another reader finds $why in a text box, also in one that another program made', async ({ contents }) => {
  const utf16 = Buffer.from(`\ufeff${contents}`, 'utf16le').swap16().toString('hex');
  const foreign = `/Subtype/FreeText/DA(/Helv 12 Tf 0 g)/Contents<${utf16}>/AP<</N 7 0 R>>`;
  const document = await open(pageWith([foreign], [greenForm]));
  await document.update(6, { rect: [20, 200, 200, 240] });
  await document.create({ type: 'FreeText', rect: [20, 20, 200, 60], contents });
  await document.flatten();
  const { bytes } = await engine.call('core.save', { docId: document.page.docId });
  const pieces = await withSecondReader(bytes, file => textPieces(file, 0));
  const letters = (text: string) => [...text.normalize('NFC').replace(/\s/g, '')].sort().join('');
  const found = [true, false].map(isUpper => pieces.filter(({ origin }) => origin[1] < 100 === isUpper));
  expect(found.map(part => letters(part.map(({ text }) => text).join('')))).toEqual([letters(contents), letters(contents)]);
  // Below the box's top there is room for accents. The other program had drawn no border.
  expect(found.map(([piece]) => Math.round(piece!.origin[1]) % 20)).toEqual([13, 13]);
});

test("another program's Thai text box is stretched, and never drawn anew without its letters", async () => {
  const document = await open(pageWith(['/Subtype/FreeText/Contents<feff0e01>/AP<</N 7 0 R>>'], [greenForm]));
  await document.transform(6, [2, 0, 0, 1, 0, 0]);
  await expect(document.update(6, { fontSize: 20 })).rejects.toThrow('its look cannot be changed');
  expect([document.object(6).get('Rect').asJS(), document.object(6).get('AP', 'N').asIndirect()]).toEqual([
    [100, 50, 180, 90],
    7,
  ]);
});

test("another program's measurement keeps its figure: it can be moved, but not stretched, and only a line's is drawn anew", async () => {
  const document = await open(
    pageWith(
      [
        '/Subtype/Polygon/IT/PolygonDimension/Vertices[50 50 90 50 90 90]/Contents(8 m)/AP<</N 8 0 R>>',
        '/Subtype/Line/Measure<<>>/L[50 50 90 90]/Cap true/Contents(5 m)/AP<</N 8 0 R>>',
      ],
      [greenForm],
    ),
  );
  const refusal = 'its figure would be wrong';
  await expect(document.update(6, { color: [1, 0, 0] })).rejects.toThrow(refusal);
  for (const id of [6, 7]) {
    await document.transform(id, [1, 0, 0, 1, 10, 10]);
    await expect(document.transform(id, [2, 0, 0, 2, 0, 0])).rejects.toThrow(refusal);
  }
  await document.update(7, { color: [1, 0, 0] });
  expect(document.object(7).get('AP', 'N').readStream().asString()).toContain('5 m');
});

/** Another program's text box, whose appearance shows "Old" as `look` has it. */
function foreignBox(entries: string, look: string, font = 'Helvetica', frame = '') {
  const resources = `/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/${font}>>>>>>`;
  const appearance = stream(`${frame} BT ${look} (Old) Tj ET`, `/Subtype/Form/BBox[50 50 250 90]${resources}`);
  const box = `<</Subtype/FreeText/Rect[50 50 250 90]/Contents(Old)/Border[0 0 0]${entries}/AP<</N 7 0 R>>>>`;
  return open(pdfOfPages([{ size: [400, 400], entries: '/Annots[6 0 R]' }], { objects: [box, appearance] }));
}

test.each<[string, AnnotationPatch, object]>([
  ['is retyped', { contents: 'New' }, { fontSize: 16, textColor: [1, 0, 0], font: 'TiBo' }],
  ['is recoloured', { textColor: [0, 0, 1] }, { fontSize: 16, textColor: [0, 0, 1], font: 'TiBo' }],
  ['is set larger', { fontSize: 20 }, { fontSize: 20, textColor: [1, 0, 0], font: 'TiBo' }],
])('a text box that shows more than its default appearance tells keeps its look when it %s', async (_, patch, look) => {
  const drawing = '1 0 0 rg 16 0 0 16 52 60 Tm /F 1 Tf';
  const document = await foreignBox('/DA(/Helvetica 12 Tf 0 g)', drawing, 'Times-Bold');
  expect(await document.list()).toMatchObject([{ fontSize: 16, textColor: [1, 0, 0] }]);
  await document.update(6, patch);
  expect(await document.list()).toMatchObject([look]);
});

test('what another program draws around its text stays when that is changed, also twice', async () => {
  const document = await foreignBox('/DA(/Helv 12 Tf)', '/F 12 Tf 130 66 Td', 'Helvetica', '1 0 0 rg 50 50 200 40 re f 0 g');
  const colourAt = async (x: number, y: number) => [...(await document.pixels()).slice(4 * (400 * y + x)).slice(0, 3)];
  for (const patch of [{ contents: 'New' }, { fontSize: 14 }, { textColor: [0, 0, 1] }] as AnnotationPatch[]) {
    await document.update(6, patch);
    expect([await colourAt(60, 315), await colourAt(240, 345)]).toEqual(Array(2).fill([255, 0, 0]));
  }
  await document.update(6, { color: [0, 1, 0] });
  expect(await colourAt(240, 345)).toEqual([0, 255, 0]);
  await document.flatten();
  const { bytes } = await engine.call('core.save', { docId: document.page.docId });
  const pieces = await withSecondReader(bytes, file => textPieces(file, 0));
  expect(pieces.map(({ text, origin }) => [text, Math.round(origin[1] / 10)])).toEqual([['New', 33]]);
});

test('a text box grows by the rows that its own font needs, and none is cut off', async () => {
  const document = await foreignBox('/DA(/Cour 12 Tf)', '/F 12 Tf 52 60 Td', 'Courier');
  const contents = Array(4).fill('as wide as the window takes it to be').join('\n');
  await document.update(6, { contents, rect: [50, 100, 250, 170] });
  const [box] = await document.list();
  await document.flatten();
  const { bytes } = await engine.call('core.save', { docId: document.page.docId });
  const lines = await withSecondReader(bytes, file => textPieces(file, 0));
  expect(new Set(lines.map(({ origin }) => Math.round(origin[1]))).size).toBe(8);
  expect(Math.max(...lines.map(({ origin }) => origin[1]))).toBeLessThan(box!.rect![3] - 2);
});

test.each([
  { family: 'Segoe UI', drawn: 'Nimbus Sans Bold' },
  { family: 'Cour', drawn: 'Nimbus Mono PS Bold' },
  { family: 'Georgia', drawn: 'Nimbus Roman Bold' },
])(
  'a text box in $family is drawn in a font of that kind, and its style and its bold words stay its own',
  async ({ family, drawn }) => {
    const words = `<body style="font-size:10pt;font-family:&quot;${family}&quot;;color:#FF0000"><p>Old <b>words</b></p></body>`;
    const document = await foreignBox(`/DS(font: ${family} 10pt; color:#FF0000)/RC(${words})`, '/F 10 Tf 52 60 Td');
    const entry = (key: string) => document.object(6).get(key).asString();
    await document.update(6, { opacity: 0.5 });
    expect([entry('DS'), entry('RC')]).toEqual([`font: ${family} 10pt; color:#FF0000`, words]);
    await document.update(6, { fontSize: 20, textColor: [0, 0, 1] });
    expect(await document.list()).toMatchObject([{ fontSize: 20, textColor: [0, 0, 1] }]);
    expect(entry('RC')).toBe(words.replace('10pt', '20pt').replace('#FF0000', '#0000ff'));
    const fonts: string[] = [];
    document
      .object(6)
      .get('AP', 'N', 'Resources', 'Font')
      .forEach(font => fonts.push(font.get('BaseFont').asName()));
    expect(fonts).toContain(drawn);
  },
);

test('a text box whose colour stands only in its style string keeps it when it is retyped or set larger', async () => {
  const entries = '/Subtype/FreeText/Contents(Old)/DA(/Cour 20 Tf)/DS(font: Arial 18.0pt; color:#FF0000)';
  const document = await open(pageWith([entries, entries]));
  await document.update(6, { contents: 'Новое' });
  await document.update(7, { fontSize: 10 });
  expect(await document.list()).toMatchObject([
    { fontSize: 18, textColor: [1, 0, 0] },
    { fontSize: 10, textColor: [1, 0, 0] },
  ]);
});

test('a text box whose words are all larger and bold than its own style says stays so when it is recoloured or retyped', async () => {
  const words = '<body style="font-size:12pt"><p style="font-size:20pt;font-weight:bold"><span>Old</span></p></body>';
  const document = await foreignBox(`/DA(/F 12 Tf)/DS(font-family:Courier New;font-size:12pt)/RC(${words})`, '/F 20 Tf 52 60 Td');
  const drawn = () => document.object(6).get('AP', 'N').readStream().asString();
  for (const textColor of [[0, 0, 1] as const, [0, 1, 0] as const]) {
    await document.update(6, { textColor: [...textColor] });
    expect(drawn()).toMatch(/ 20 Tf/);
    await engine.call('core.undo', { docId: document.page.docId });
  }
  expect(await document.list()).toMatchObject([{ fontSize: 20 }]);
  await document.update(6, { contents: 'New' });
  expect(await document.list()).toMatchObject([{ fontSize: 20 }]);
  expect(document.object(6).get('DS').asString()).toBe('font-family:Courier New;font-size:20pt;font-weight:bold');
});

test('a deleted comment takes its replies and pop-ups along and is emptied; a replaced one keeps its id and replies', async () => {
  const document = await open(blank());
  const box = await document.create(specs.textBox);
  const reply = await document.reply(box);
  await document.reply(reply);
  await expect(document.reply(box, ' ')).rejects.toThrow('Write a reply first.');
  const { annotId: id } = await engine.call('annots.create', { ...document.page, spec: specs.note, replaces: box });
  expect(id).toBe(box);
  expect(await document.list()).toMatchObject([{ id, type: 'Text' }, { irt: id, hidden: true }, { irt: reply }]);

  const { deleted } = await engine.call('annots.delete', { ...document.page, items: [{ ...document.page, id }] });
  expect([deleted, document.object(id).get('Contents').isNull(), document.object(4).get('Annots').length]).toEqual([3, true, 0]);
  await expect(document.reply(id)).rejects.toThrow('This comment is no longer on the page.');
});

test('flattening takes groups whole but for hidden members, and leaves marks, files, hidden layers and signatures', async () => {
  const annotations = [
    '/Subtype/Caret',
    '/Subtype/Square/C[1 0 0]/IRT 6 0 R/RT/Group',
    '/Subtype/Text/IRT 7 0 R',
    '/Subtype/Redact',
    '/Subtype/FileAttachment',
    '/Subtype/Square/OC 14 0 R',
    '/Subtype/Circle/PellixFillSign/dot',
    '/Subtype/Circle/C[1 0 0]/F 2/IRT 6 0 R/RT/Group',
  ];
  const layers = '/OCProperties<</OCGs[14 0 R]/D<</OFF[14 0 R]>>>>';
  const document = await open(pageWith(annotations, ['<</Type/OCG/Name(Off)>>'], layers));
  expect(await document.flatten()).toBe(2);
  expect((await document.list()).map(({ id }) => id)).toEqual([9, 10, 11, 12]);
  await expect(document.flatten()).rejects.toThrow('NOTHING_TO_FLATTEN');
  expect(await document.flatten('fill-sign')).toBe(1);
});

test('a signature on a coloured field stays above it when signatures are flattened', async () => {
  const field = (place: string, background: string) =>
    `/Subtype/Widget/FT/Tx/T(${place})/Rect[${place}]/MK<<${background}>>/AP<</N 10 0 R>>`;
  const signature = (place: string) => `/Subtype/Square/C[1 0 0]/PellixFillSign/signature/Rect[${place}]`;
  const annotations = [
    field('10 10 90 30', '/BG[1 1 0]'),
    field('10 50 90 70', ''),
    signature('20 15 60 40'),
    signature('20 55 60 80'),
  ];
  const document = await open(pageWith(annotations, [greenForm]));
  const flattened = await engine.call('annots.flatten', { docId: document.page.docId, scope: 'fill-sign' });
  expect(flattened).toMatchObject({ baked: 1, kept: [0] });
  await expect(document.flatten('fill-sign')).rejects.toThrow('Flatten the form first.');
  expect((await document.list()).map(({ fillSign }) => fillSign)).toEqual(['signature']);
});

test('undo takes a flattening back out of inherited resources, and the page can be changed again', async () => {
  const inheriting = pdfOfObjects([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1/Resources<</XObject<</Green 5 0 R>>>>>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Contents 4 0 R>>',
    stream('/Green Do'),
    greenForm,
  ]);
  const document = await open(inheriting);
  const { docId } = document.page;
  const empty = await document.pixels();
  await document.create(specs.picture);
  await document.flatten();
  const flattened = await document.pixels();
  await engine.call('core.gotoHistory', { docId, position: 0 });
  expect(Object.keys(document.object(2).get('Resources', 'XObject').asJS())).toEqual(['Green']);
  expect(differences(empty, await document.pixels())).toBe(0);

  await document.create(specs.picture);
  await document.flatten();
  expect(differences(flattened, await document.pixels())).toBe(0);
});
