import { createCanvas, loadImage } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { form, IMAGE, rounded } from '../../../test/support/fixtures/contentFixture';
import { jpegOf, mixedPage, pngOf } from '../../../test/support/fixtures/objectFixture';
import { pageObject, pdfOfPages, stream, type PageSketch } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { mupdf } from '../../mupdf/library';
import type { ImageFit, ObjectAction, ObjectKind } from '../../shared/operations/objects';
import type { Rect } from '../../shared/pageSpaces';
import { annotationsOf, get, rectOf } from '../base/pdfObjects';
import { PAGE_MODEL } from '../document/pageModel';

const RED = 'red';
const GREEN = 'green';
const WHITE = 'white';
const FRAMED = 'q 100 0 0 100 0 0 cm /Im Do Q';
const gray = (data: string, more = '') =>
  stream(data, `/Subtype/Image/Width ${data.length}/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray${more}`);

/** Pages of 100 by 100 points, for which the first of the objects is the picture Im. */
function framedPages(pages: PageSketch[], objects = [IMAGE]) {
  const resources = `/XObject<</Im ${pageObject(pages.length)} 0 R>>`;
  return pdfOfPages(
    pages.map(page => ({ size: [100, 100], content: FRAMED, resources, ...page })),
    { objects },
  );
}

async function open(bytes: Uint8Array) {
  const engine = await startTestEngine();
  const { docId } = await engine.open(bytes);
  const onPage = { docId, pageId: 1 };
  const first = async (kind: ObjectKind) =>
    (await engine.call('objects.inspect', onPage)).objects.find(object => object.kind === kind)!;
  const edit = (action: ObjectAction) => engine.call('objects.edit', { ...onPage, action });
  const replace = async (picture: Uint8Array, fit: ImageFit, allUses = false) =>
    edit({ type: 'replace', id: (await first('image')).id, bytes: picture, fit, allUses });
  const extract = async () => engine.call('objects.extract', { ...onPage, id: (await first('image')).id });

  /** Near the top left, top right, middle left and bottom left of the page as shown. */
  async function colours(pageId = 1) {
    const { pixels, width } = await engine.call('core.render', { docId, pageId, scale: 1 });
    return [
      [10, 10],
      [90, 10],
      [10, 45],
      [10, 90],
    ].map(([x, y]) => {
      const [red, green] = [0, 1].map(channel => pixels![4 * (y! * width + x!) + channel]! > 200);
      return red ? (green ? WHITE : RED) : green && GREEN;
    });
  }
  return { engine, onPage, first, edit, replace, extract, colours };
}

test('a page lists a form once, and a stroked path with half its line width', async () => {
  const { engine, onPage, first } = await open(mixedPage());
  const kindsIn = async (method: 'objects.inspect' | 'content.objects') =>
    (await engine.call(method, onPage)).objects.map(({ kind }) => kind);
  expect(await kindsIn('objects.inspect')).toEqual(['text', 'path', 'path', 'image', 'form', 'inline-image']);
  expect(await kindsIn('content.objects')).toHaveLength(8);
  expect(await first('form')).toMatchObject({ childrenIds: { length: 2 }, editForm: { enabled: true } });

  const stroked = await open(framedPages([{ content: '0 0 35 99 re W n 2 0 0 2 0 0 cm 10 10 m 20 10 l S' }]));
  expect(rounded(await stroked.first('path'))).toMatchObject({ bbox: [19, 19, 41, 21], clipBBox: [19, 19, 35, 21] });
});

test('what the layers hide now is neither an object nor text, and what they show is', async () => {
  const first = pageObject(1);
  const layers = ['English', 'Deutsch'].map(name => `<</Type/OCG/Name(${name})>>`);
  const [english, german] = [`${first} 0 R`, `${first + 1} 0 R`];
  const marked = (name: string, content: string) => `/OC /${name} BDC ${content} EMC\n`;
  const said = (word: string) => `BT /F1 20 Tf 10 50 Td (${word}) Tj ET`;
  const resources = [
    `/Properties<</En ${english}/De ${german}>>`,
    `/XObject<</Im ${first + 2} 0 R/Plan ${first + 3} 0 R/Group ${first + 4} 0 R>>`,
  ].join('');
  const objects = [
    ...layers,
    stream('\x80', `/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/OC ${german}`),
    form(marked('De', '0 0 5 5 re f'), `/BBox[0 0 9 9]/Resources<</Properties<</De ${german}>>>>`),
    form('0 0 5 5 re f', `/BBox[0 0 9 9]/OC ${english}`),
  ];
  const content = [
    marked('En', `0 0 9 9 re f ${said('Hello')}`),
    marked('De', `/Any BMC 0 0 7 7 re f EMC ${said('Guten Tag')}`),
    '0 0 1 1 re f /Im Do /Plan Do /Group Do',
  ].join('');
  const catalog = `/OCProperties<</OCGs[${english} ${german}]/D<</OFF[${german}]>>>>`;
  const { engine, onPage } = await open(pdfOfPages([{ content, resources }], { objects, catalog }));
  async function listed() {
    const { objects } = await engine.call('objects.inspect', onPage);
    const { paragraphs } = await engine.call('text.paragraphs', onPage);
    return [
      objects.map(({ kind, bbox }) => `${kind} ${bbox[2]}`).filter(item => !item.startsWith('text')),
      paragraphs.map(({ text }) => text),
    ];
  }
  expect(await listed()).toEqual([['path 9', 'path 1', 'form 9'], ['Hello']]);
  for (const { index, visible } of await engine.call('layers.list', onPage))
    await engine.call('layers.setVisible', { ...onPage, index, visible: !visible });
  expect(await listed()).toEqual([['path 7', 'path 1', 'image 1', 'form 9'], ['Guten Tag']]);
});

test('inks are told as the page shows them', async () => {
  const ink = '/ColorSpace<</Ink[/Separation/Black/DeviceCMYK<</FunctionType 2/Domain[0 1]/C0[0 0 0 0]/C1[0 0 0 1]/N 1>>]>>';
  const content = '/Ink cs 1 scn 0 80 20 20 re f 1 .5 0 0 k 80 80 20 20 re f /Ink CS 1 SCN 99 w 0 20 m 99 20 l S';
  const { engine, onPage } = await open(pdfOfPages([{ content, size: [100, 100], resources: ink }]));
  const { pixels } = await engine.call('core.render', { ...onPage, scale: 1 });
  const { objects } = await engine.call('objects.inspect', onPage);
  const told = [objects[0]!.fill, objects[1]!.fill, objects[2]!.stroke].map(colour =>
    colour!.map(level => Math.round(level * 255)),
  );
  const shown = [10 * 100 + 10, 10 * 100 + 90, 90 * 100 + 10].map(place => [...pixels!.slice(4 * place, 4 * place + 3)]);
  expect(told).toEqual(shown);
  expect(told[0]).toEqual([expect.closeTo(35, -1), expect.closeTo(31, -1), expect.closeTo(32, -1)]);
});

test('an inline image becomes an image object in the step that moves it', async () => {
  const { engine, onPage, first, edit } = await open(mixedPage());
  const [inline, path] = [await first('inline-image'), await first('path')];
  expect(inline.editability).toMatchObject({ move: true, recolor: false, reason: expect.stringContaining('converts') });
  const transforms = [inline, path].map(({ id }, index) => ({ id, matrix: [1, 0, 0, 1, index + 1, 0] as typeof path.ctm }));
  await expect(edit({ type: 'transformMany', transforms: [...transforms, ...transforms] })).rejects.toThrow(
    'Duplicate object transform.',
  );

  const { journal, selectedIds } = await edit({ type: 'transformMany', transforms });
  const { objects } = await engine.call('objects.inspect', onPage);
  expect(journal.steps).toEqual(['Transform objects']);
  expect(rounded(selectedIds.map(id => objects.find(object => object.id === id)))).toMatchObject([
    { kind: 'image', bbox: [51, 400, 71, 420] },
    { kind: 'path', bbox: [302, 300, 352, 350] },
  ]);
});

test("an inline image that can't become an object is moved as it stands", async () => {
  const content = 'q 50 0 0 50 0 50 cm BI/W 1/H 1/CS/RGB/BPC 8/F/AHx ID ff0000> EI Q';
  const { first, edit, colours } = await open(framedPages([{ content }]));
  const { id, editability } = await first('inline-image');
  expect(editability).toMatchObject({ move: true, crop: false });
  const { selectedIds } = await edit({ type: 'transform', ids: [id], matrix: [1, 0, 0, 1, 50, 0] });
  expect([selectedIds.length, await colours()]).toEqual([1, [WHITE, RED, WHITE, WHITE]]);
});

test('an expanded form selects its shapes', async () => {
  const { first, edit } = await open(framedPages([{ content: '0 0 1 1 re f /Im Do' }], [form('1 1 1 1 re f 2 2 1 1 re f')]));
  expect((await edit({ type: 'expandForm', id: (await first('form')).id })).selectedIds).toHaveLength(2);
});

test.each<[ImageFit, number, string[]]>([
  ['stretch', 1, [RED, GREEN, RED, RED]],
  ['contain', 1, [WHITE, WHITE, RED, WHITE]],
  ['cover', 1, [RED, GREEN, RED, RED]],
  ['stretch', 6, [RED, RED, RED, GREEN]],
  ['contain', 6, [WHITE, WHITE, WHITE, WHITE]],
])('replacing with %s and rotation tag %i', async (fit, orientation, expected) => {
  const { replace, colours } = await open(framedPages([{}]));
  await replace(jpegOf(200, 100, orientation), fit);
  expect(await colours()).toEqual(expected);
});

test.each<[ImageFit, number, string[]]>([
  ['contain', 1, [RED, GREEN, RED, WHITE]],
  ['cover', 1, [RED, GREEN, RED, WHITE]],
  ['stretch', 6, [RED, RED, GREEN, WHITE]],
])('replacing a picture of which the upper half was left with %s and rotation tag %i', async (fit, orientation, expected) => {
  const { edit, first, replace, colours } = await open(framedPages([{}]));
  await replace(jpegOf(50, 50, 8), 'stretch');
  await edit({ type: 'crop', id: (await first('image')).id, clip: [0, 50, 100, 100] });
  await replace(jpegOf(200, 100, orientation), fit);
  expect(await colours()).toEqual(expected);
});

test('a picture that replaces a tagged photo is not turned along with it', async () => {
  const { replace, colours } = await open(framedPages([{}]));
  await replace(jpegOf(200, 100, 6), 'stretch');
  await replace(pngOf(200, 100), 'contain');
  expect(await colours()).toEqual([WHITE, WHITE, RED, WHITE]);
});

test('replacing everywhere is one step, keeps the layer, and leaves the old picture out of the file', async () => {
  const objects = [gray('\x80', `/OC ${pageObject(3) + 1} 0 R/Old true`), '<</Type/OCG/Name(L)>>'];
  const { engine, onPage, replace, colours } = await open(framedPages([{}, { content: '' }, {}], objects));
  expect(await replace(pngOf(20, 10), 'stretch', true)).toMatchObject({ changedPages: 'all', journal: { position: 1 } });
  expect([(await colours(2))[0], (await colours(3))[0]]).toEqual([WHITE, RED]);
  expect(engine.context.reading(onPage.docId, 2, PAGE_MODEL).objects).toMatchObject([{ markedContent: ['OC'] }]);

  const saved = engine.context.get((await engine.open((await engine.call('core.save', onPage)).bytes)).docId).pdf;
  const numbers = Array.from({ length: saved.countObjects() - 1 }, (_, index) => index + 1);
  expect(numbers.filter(number => saved.newIndirect(number).get('Old').isBoolean())).toEqual([]);
});

test.each([
  [0, 1, [RED, GREEN, RED, RED]],
  [90, 1, [RED, GREEN, RED, RED]],
  [180, 1, [RED, GREEN, RED, RED]],
  [270, 6, [RED, RED, RED, GREEN]],
])('on a page turned by %i a photo tagged %i is inserted upright', async (rotation, orientation, expected) => {
  const { edit, first, extract, colours } = await open(framedPages([{ content: '', entries: `/Rotate ${rotation}` }]));
  const bytes = jpegOf(200, 100, orientation);
  expect((await edit({ type: 'insert', bytes, rect: [0, 0, 100, 100] })).selectedIds).toEqual([(await first('image')).id]);
  expect(await colours()).toEqual(expected);
  expect(await extract()).toMatchObject({ bytes, mime: 'image/jpeg', filename: expect.stringMatching(/^image-\d+\.jpg$/) });
});

test('an added picture goes behind the text but not behind the paper, in front again, and past whole text boxes', async () => {
  const paper = 'q 1 g 0 0 100 100 re f Q BT /F1 10 Tf 5 5 Td (Text) Tj ET 0 0 1 rg 0 0 50 50 re f';
  const { engine, edit, first, onPage } = await open(framedPages([{ content: paper }]));
  const spec = { kind: 'header-footer', font: 'Helvetica', size: 9, margins: { left: 9, right: 9, top: 9, bottom: 9 } } as const;
  const stamped = { docId: onPage.docId, pageIds: [1] };
  await engine.call('pages.stamp', { ...stamped, spec: { ...spec, texts: { topRight: 'Draft' } } });
  await engine.call('pages.stamp', { ...stamped, spec: { kind: 'background', color: [1, 1, 0] } });
  const add = async (x: number) => (await edit({ type: 'insert', bytes: pngOf(8, 8), rect: [x, 0, x + 10, 10] })).selectedIds;
  async function order() {
    const { objects } = await engine.call('objects.inspect', onPage);
    const names = objects.map(({ kind, bbox }) => (kind === 'image' ? Math.round(bbox[0]) : kind));
    return names.filter((name, index) => name !== names[index - 1]).join(' ');
  }
  await add(1);
  const { revision } = await engine.call('text.paragraphs', onPage);
  const words = { spans: [{ text: 'Two words' }], box: { bbox: [0, 50, 90, 70] as Rect<'shown'>, autoWidth: false } };
  await engine.call('text.commit', { ...onPage, expectedRevision: revision, ...words });
  let ids = await add(2);
  expect((await first('image')).editability).toMatchObject({ reorder: true });
  // The header stays above whatever is added.
  const [top, low, lower] = ['1 text 2', '2 1 text', '1 2 text'].map(added => `form path text path ${added} form`);
  const behind = 'form path 2 text path 1 text form';
  expect(await order()).toBe(top);
  for (const [direction, expected] of [
    ['back', behind],
    ['forward', low],
    ['backward', behind],
    ['front', top],
    ['backward', lower],
    ['backward', low],
    ['forward', lower],
    ['front', top],
  ] as const) {
    ids = (await edit({ type: 'reorder', ids, direction })).selectedIds;
    expect([await order(), ids.length]).toEqual([expected, 1]);
    expect((await engine.call('objects.inspect', onPage)).objects.find(({ id }) => id === ids[0])?.bbox[0]).toBeCloseTo(2);
  }
  ids = (await edit({ type: 'reorder', ids, direction: 'back' })).selectedIds;
  await engine.call('pages.removeStamps', stamped);
  expect(await order()).toBe('path 2 text path 1 text');
});

test('what is on top already is brought there without a step', async () => {
  const { engine, onPage, edit } = await open(framedPages([{ content: '0 0 5 5 re f 0 0 9 9 re f' }]));
  const top = (await engine.call('objects.inspect', onPage)).objects[1]!.id;
  const { selectedIds, journal } = await edit({ type: 'reorder', ids: [top], direction: 'front' });
  expect([selectedIds, journal.position]).toEqual([[top], 0]);
});

test('a cropped picture takes its crop along', async () => {
  const { edit, first } = await open(framedPages([{}]));
  const { selectedIds: ids } = await edit({ type: 'crop', id: (await first('image')).id, clip: [10, 10, 30, 30] });
  await edit({ type: 'transform', ids, matrix: [1, 0, 0, 1, 50, 0] });
  expect(rounded(await first('image'))).toMatchObject({ clipBBox: [60, 10, 80, 30], frames: [{ members: 1 }] });
});

const softMasked = (pageCount: number) => [gray('\xff\xff\xff\xff', `/SMask ${pageObject(pageCount) + 1} 0 R`), gray('\x80\xff')];

test('a soft mask is extracted as alpha', async () => {
  const { extract } = await open(framedPages([{}], softMasked(1)));
  const canvas = createCanvas(4, 1).getContext('2d');
  canvas.drawImage(await loadImage((await extract()).bytes), 0, 0);
  expect([...canvas.getImageData(1, 0, 2, 1).data]).toEqual([255, 255, 255, 128, 255, 255, 255, 255]);
});

const SIGNED = 'BT /F1 10 Tf 20 50 Td (Signed in a long line that goes on) Tj ET';

// prettier-ignore
test.each([
  { why: 'text shows through it', pages: [`${SIGNED} ${FRAMED}`], allUses: false, isRefused: true },
  { why: 'text shows through it on another page', pages: [FRAMED, `${SIGNED} ${FRAMED}`], allUses: true, isRefused: true },
  { why: 'that one stays', pages: [FRAMED, `${SIGNED} ${FRAMED}`], allUses: false, isRefused: false },
  { why: 'text lies on it, or cannot be seen', pages: [`3 Tr ${SIGNED} 0 Tr ${FRAMED} ${SIGNED}`], allUses: true, isRefused: false },
])('a JPEG for a picture with transparency, when $why: refused $isRefused', async ({ pages, allUses, isRefused }) => {
  const sketches = pages.map(content => ({ content }));
  const { first, replace } = await open(framedPages(sketches, softMasked(pages.length)));
  expect((await first('image')).image!.replaceRequiresAlpha).toBe(isRefused && !allUses);
  const refusal = await replace(jpegOf(8, 8), 'cover', allUses).catch(String);
  expect(String(refusal).includes('This image uses transparency.')).toBe(isRefused);
  await replace(pngOf(8, 8), 'cover', allUses);
});

test('a link goes along with what it lies on, and goes with it', async () => {
  const content = '.9 g 0 0 100 100 re f q 40 0 0 40 0 0 cm /Im Do Q BT /F1 10 Tf 50 50 Td (Home page) Tj -45 -45 Td (Go) Tj ET';
  const link = (rect: string) => `<</Type/Annot/Subtype/Link/Rect[${rect}]>>`;
  const annotations = `/Annots[${link('0 0 40 40')}${link('50 47 99 58')}]`;
  const { engine, onPage, first, edit } = await open(framedPages([{ content, entries: annotations }]));
  const links = () => {
    const { pdf } = engine.context.get(onPage.docId);
    return annotationsOf(pdf.findPage(0)).map(annotation => rectOf(get(annotation, 'Rect')));
  };
  const [paper, picture] = [await first('path'), await first('image')];
  const { selectedIds } = await edit({ type: 'transform', ids: [paper.id, picture.id], matrix: [1, 0, 0, 1, 5, 50] });
  expect(links()).toEqual([
    [5, 50, 45, 90],
    [50, 47, 99, 58],
  ]);
  const paragraph = async () => (await engine.call('text.paragraphs', onPage)).paragraphs[0]!.id;
  await engine.call('text.transform', { ...onPage, paragraphIds: [await paragraph()], matrix: [1, 0, 0, 1, 0, 10] as never });
  expect(links()[1]).toEqual([50, 37, 99, 48]);
  await edit({ type: 'delete', ids: [(await first('image')).id] });
  expect([selectedIds.length, links()]).toEqual([2, [[50, 37, 99, 48]]]);
  await engine.call('text.delete', { ...onPage, paragraphIds: [await paragraph()] });
  expect(links()).toEqual([]);
});

const printersWhite = () => {
  const pixmap = new mupdf.Pixmap(mupdf.ColorSpace.DeviceCMYK, [0, 0, 8, 8], false);
  pixmap.getPixels().fill(0);
  return pixmap.asJPEG(90, false);
};
test.each([
  {
    why: 'stored as its negative',
    photo: () => jpegOf(8, 8),
    entries: '/DeviceRGB/Decode[1 0 1 0 1 0]',
    shows: [false, true, true, true],
  },
  { why: "in printers' colours", photo: printersWhite, entries: '/DeviceCMYK', shows: [true, true, true, true] },
])('a photo that is $why is extracted as it shows', async ({ photo, entries, shows }) => {
  const more = `/Width 8/Height 8/BitsPerComponent 8/Filter/DCTDecode/ColorSpace${entries}`;
  await startTestEngine(); // and with it the PDF library
  const data = Buffer.from(photo()).toString('latin1');
  const { extract } = await open(framedPages([{}], [stream(data, `/Subtype/Image${more}`)]));
  const canvas = createCanvas(8, 8).getContext('2d');
  canvas.drawImage(await loadImage((await extract()).bytes), 0, 0);
  expect([...canvas.getImageData(0, 0, 1, 1).data].map(level => level > 127)).toEqual(shows);
});

test('a stencil is extracted, but not replaced', async () => {
  const { extract, replace } = await open(framedPages([{}], [stream('\x7f', '/Subtype/Image/Width 2/Height 1/ImageMask true')]));
  const canvas = createCanvas(2, 1).getContext('2d');
  canvas.drawImage(await loadImage((await extract()).bytes), 0, 0);
  expect([...canvas.getImageData(0, 0, 2, 1).data]).toEqual([0, 0, 0, 255, 0, 0, 0, 0]);
  await expect(replace(pngOf(8, 8), 'cover')).rejects.toThrow('Stencil image replacement');
});

test('half opacity shows also on a drawing that sets its own, and again takes no further copy', async () => {
  const solid = stream(
    '/Solid gs 1 0 0 rg 0 0 100 100 re f',
    '/Subtype/Form/BBox[0 0 100 100]/Resources<</ExtGState<</Solid<</ca 1>>>>>>',
  );
  const { engine, first, edit, onPage } = await open(framedPages([{ content: '/Im Do' }], [solid]));
  const green = async () => (await engine.call('core.render', { ...onPage, scale: 1 })).pixels![4 * 5050 + 1]!;
  const found = [];
  for (const alpha of [0.5, 0.2]) {
    await edit({ type: 'opacity', ids: [(await first('form')).id], alpha });
    found.push(Math.round((await green()) / 51));
  }
  expect(found).toEqual([3, 4]);
  expect(new TextDecoder('latin1').decode((await engine.call('core.save', onPage)).bytes).match(/Subtype ?\/Form/g)).toHaveLength(
    1,
  );
});
