import { deflateSync } from 'node:zlib';
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { documentOf, form, formChain, IMAGE, openPdf, readContent, rounded } from '../../../test/support/fixtures/contentFixture';
import { pdfOfObjects, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { captureDiagnostics } from '../../mupdf/diagnostics';
import { mupdf } from '../../mupdf/library';
import { startMuPDFInNode } from '../../mupdf/node';
import { latinBytes, latinText } from '../base/latinText';
import { fingerprint } from './fingerprint';
import { interpretPage } from './interpretPage';
import { getPageDetails, pathOps } from './pageDetails';
import { setPageGate } from './pageGate';
import { PAGE_MODEL } from '../document/pageModel';

beforeAll(startMuPDFInNode);

const SQUARE = '0 0 5 5 re f';

describe('the page', () => {
  test('without content has its boxes and nothing else', () => {
    expect(readContent([], { entries: '/CropBox[10 20 110 220]/Rotate -270' }).model).toEqual({
      revision: '811c9dc59e3779b9',
      pageIndex: 0,
      userToPage: [0, 1, 1, 0, -20, -10].map(value => expect.closeTo(value)),
      mediaBox: [0, 0, 600, 800],
      cropBox: [10, 20, 110, 220],
      rotate: 90,
      streams: [],
      objects: [],
      fonts: new Map(),
      warnings: [],
    });
  });

  test('is read across its streams', () => {
    const { model, objects, details } = readContent([`${SQUARE} 1 1`, '2 2 re f BT /F1 9 Tf', '(a) Tj', 'ET']);
    expect(latinText(details[0]!.source.parsed.bytes)).toBe(`${SQUARE} 1 1\n2 2 re f BT /F1 9 Tf\n(a) Tj\nET\n`);
    expect(model.streams.slice(2)).toEqual([
      { objNum: 7, length: 6 },
      { objNum: 8, length: 2 },
    ]);
    expect(objects.map(object => object.ops)).toEqual([
      { first: 0, last: 1, stream: 0, streams: [0] },
      { first: 2, last: 3, stream: 0, streams: [0, 1] },
      { first: 6, last: 6, stream: 2, streams: [1, 2, 3] },
    ]);
  });

  test('gives ids that last as long as the bytes of its content and its forms', () => {
    const ids = (inner: string) =>
      readContent('q Q /X Do', { resources: '/XObject<</X 10 0 R>>', objects: [form(inner)] }).objects.map(object => object.id);
    const revision = fingerprint([latinBytes('q Q /X Do\n'), latinBytes(SQUARE)]);
    expect(ids(SQUARE)).toEqual([`r${revision}/p0/s0/o2-2`, `r${revision}/p0/s0/X@2/o0-1`]);
    expect(ids(`${SQUARE} `)[0]).not.toContain(revision);
    expect(fingerprint([latinBytes('abc')])).toBe('6733d798f08c1f7c');
  });

  test('is refused for editing where a stream breaks off, its own or that of a form', () => {
    captureDiagnostics();
    const hex = `${Buffer.from(SQUARE.padEnd(20_000)).toString('hex')}!`;
    const objects = [stream(hex, '/Filter/ASCIIHexDecode/Subtype/Form/BBox[0 0 9 9]')];
    const inPage = readContent([], { entries: '/Contents 10 0 R', objects });
    const inForm = readContent('/X Do /X Do', { resources: '/XObject<</X 10 0 R>>', objects });
    expect(inPage.model.warnings).toEqual([`s0: Damaged stream at byte ${inPage.model.streams[0]!.length}`]);
    expect([...inPage.objects, ...inForm.objects].map(object => object.editability.move)).toEqual([
      false,
      true,
      false,
      true,
      false,
    ]);
  });

  test('has details only in the model that was made of it', () => {
    const { model } = readContent('q q 3 w');
    expect(getPageDetails(model)).toMatchObject({ stackDepth: 2, endState: { lineWidth: 3 } });
    expect(() => getPageDetails({ ...model })).toThrow('Model was not created by interpretPage');
  });

  test('is refused by its gate until that is taken away', () => {
    const doc = documentOf(SQUARE);
    setPageGate(doc, index => {
      throw new Error(`Not page ${index}`);
    });
    expect(() => interpretPage(doc, 0)).toThrow('Not page 0');
    setPageGate(doc);
    expect(interpretPage(doc, 0).objects).toHaveLength(1);
  });

  test.each([
    ['Q Q EMC', ['s0: unmatched Q', 's0: unmatched EMC']],
    ['q BT (a) Tj', ['s0: text without a font', 'Page ends with 1 unbalanced q operators', 'Page ends inside BT']],
    ['/None Do toString EI toString', ['Unknown XObject None', 'Unknown operator: toString', 'Unknown operator: EI']],
    ['] /a ri 1 i /T MP /T <<>> DP BX EX 0 0 d0', ['s0: Unexpected closing delimiter at byte 1']],
  ])('%j draws nothing, and warns', (content, warnings) => {
    expect(readContent(content).model).toMatchObject({ objects: [], warnings });
  });
});

describe('paths', () => {
  test('are kept in user space', () => {
    const { model, details } = readContent(`q 2 0 0 2 10 10 cm ${SQUARE} Q`);
    expect(rounded(model.objects)).toEqual([
      {
        id: `r${model.revision}/p0/s0/o2-3`,
        kind: 'path',
        bbox: [10, 10, 20, 20],
        renderBBox: [10, 10, 20, 20],
        pageBBox: [10, 780, 20, 790],
        ctm: [2, 0, 0, 2, 10, 10],
        z: 0,
        formPath: [],
        ops: { first: 2, last: 3, stream: 0, streams: [0] },
        clipped: false,
        opacity: { fill: 1, stroke: 1 },
        markedContent: [],
        editability: expect.anything(),
        paint: { fill: true, stroke: false, evenOdd: false },
        fill: [0, 0, 0],
        stroke: [0, 0, 0],
        lineWidth: 1,
        segments: 1,
      },
    ]);
    expect(details[0]).toMatchObject({ path: { commands: '10 10 m\n20 10 l\n20 20 l\n10 20 l\nh\n' }, hasClip: false });
  });

  test('that nobody needs are left out, but for those that a pattern paints', () => {
    const content = `q ${SQUARE} Q q 1 0 0 1 200 0 cm ${SQUARE} Q q /Pattern cs /P scn ${SQUARE} Q`;
    const { details } = readContent(content, {}, { needsPath: ([left]) => left > 100 });
    expect(details.map(({ object, before }) => [object.bbox[0], before.fillCommand])).toEqual([
      [200, '0 g'],
      [0, '/Pattern cs /P scn'],
    ]);
  });

  test('are written in plain decimals, each point through the matrix of its own moment', () => {
    const [path] = readContent('.0000001 0 m 1 0 0 1 10 0 cm 1 2 3 4 5 6 c 1 2 3 4 v 1 2 3 4 y 0 0 1 1 re b*').details;
    const curves = '0.0000001 0 m\n11 2 13 4 15 6 c\n11 2 13 4 v\n11 2 13 4 y\n';
    expect(pathOps(path!)).toEqual([0, 2, 3, 4, 5]);
    expect(path).toMatchObject({
      path: { commands: `${curves}10 0 m\n11 0 l\n11 1 l\n10 1 l\nh\nh\n`, rects: [4] },
      object: { segments: 5, paint: { fill: true, stroke: true, evenOdd: true } },
    });
  });

  test.each([
    ['a mitred stroke', '0 0 m 100 0 l S', [-10, -10, 110, 10]],
    ['a round stroke, stretched', '1 j 2 w 0 3 1 0 0 0 cm 0 0 m 10 0 l S', [-6, -6, 6, 36]],
    ['a hairline', '1 j 0 w 0 0 m 10 0 l S', [-0.5, -0.5, 10.5, 0.5]],
    ['control points', '0 0 m 0 50 10 50 10 0 c f', [0, 0, 10, 50]],
    ['moves that lead nowhere', '99 99 m 0 0 m 1 1 l 50 50 m f', [0, 0, 1, 1]],
    ['a lone point', '7 8 m f', [7, 8, 7, 8]],
    ['operands that are missing or no numbers', '/a (b) m 4 l f', [0, 0, 4, 0]],
  ])('the box around %s', (_, content, bbox) => {
    expect(rounded(readContent(content).objects.map(object => object.bbox))).toEqual([bbox]);
  });

  test.each([
    ['0 0 9 9 re', true],
    ['0 0 m 9 0 l 9 9 l 0 9 l 0 0 l h', true],
    ['0 0 m 9 0 l 9 9 l h', false],
    ['0 0 m 9 0 l 9 9 l 5 9 l 5 0 l', false],
  ])('%s is a level box: %s', (content, isBox) => {
    expect(readContent(`${content} S`).details[0]!.path!.isLevelBox).toBe(isBox);
  });

  test('clip what follows them, until the state is restored', () => {
    const { objects, details } = readContent(`q 2 2 10 10 re W* n 0 0 m 4 0 l 4 9 l W f f ${SQUARE} Q ${SQUARE}`);
    expect(objects.map(({ clipped, clipBBox, renderBBox }) => [clipped, clipBBox, renderBBox])).toEqual([
      [true, [2, 2, 4, 9], [0, 0, 12, 12]],
      [true, [2, 2, 4, 5], [0, 0, 5, 9]],
      [false, undefined, [0, 0, 5, 5]],
    ]);
    expect(details[0]!.after.clips).toHaveLength(1);
    expect(details[1]!.before.clips).toEqual(['2 2 m\n12 2 l\n12 12 l\n2 12 l\nh\nW* n\n', '0 0 m\n4 0 l\n4 9 l\nW n\n']);
  });
});

describe('the graphics state', () => {
  test.each([
    ['.2 .3 .4 .5 k', [0.3, 0.2, 0.1], '0.2 0.3 0.4 0.5 k', []],
    ['2 -1 .5 rg', [1, 0, 0.5], '2 -1 0.5 rg', []],
    ['.5 g /DeviceRGB cs', [0.5, 0.5, 0.5], '/DeviceRGB cs', []],
    ['/DeviceCMYK cs 1 scn', [0, 1, 1], '/DeviceCMYK cs 1 scn', []],
    ['/Cs#201 cs .5 sc', [0.5, 0.5, 0.5], '/Cs#201 cs 0.5 sc', ['Approximate colour: Cs 1']],
    ['/P cs 1 0 0 /Tile scn', [1, 0, 0], '/P cs 1 0 0 /Tile scn', ['Approximate colour: P']],
  ])('the colour %s', (content, colour, command, warnings) => {
    const asStroke = (text: string) => text.replace(/\b(k|rg|g|cs|scn?)\b/g, operator => operator.toUpperCase());
    const filled = readContent(`${content} ${SQUARE}`);
    const stroked = readContent(`${asStroke(content)} ${SQUARE}`);
    expect(rounded([filled.paths[0]!.fill, stroked.paths[0]!.stroke])).toEqual([colour, colour]);
    expect(filled.details[0]!.before).toMatchObject({ fillCommand: command, strokeCommand: '0 G' });
    expect(stroked.details[0]!.before).toMatchObject({ fillCommand: '0 g', strokeCommand: asStroke(command) });
    expect(filled.model.warnings).toEqual(warnings);
  });

  const resources =
    '/ExtGState<</A<</ca .5/LW 3/LC 1/LJ 2/D[[4 2]1]/Font[4 0 R 7]>>/B<</CA .25>>/On<</SMask<<>>>>/Off<</SMask/None>>>>';

  test('takes from an ExtGState what that holds, and Q takes it back', () => {
    const { details } = readContent(`5 M [1] 9 d q /A gs /B gs /B gs /A gs ${SQUARE} Q ${SQUARE}`, { resources });
    expect(details[0]!.before).toMatchObject({
      ...{ fillAlpha: 0.5, strokeAlpha: 0.25, lineWidth: 3, lineCap: 1, lineJoin: 2, miter: 5, dash: [4, 2], dashPhase: 1 },
      ...{ fontResName: '@A', size: 7, font: { info: { baseName: 'Helvetica' } }, extStates: ['A', 'B', 'A'] },
    });
    expect(details[1]!.before).toMatchObject({ fillAlpha: 1, dash: [1], dashPhase: 9, font: undefined, extStates: [] });
  });

  test('does not grow with every change between two ExtGStates', () => {
    const { extStates } = readContent(`${'/A gs /B gs '.repeat(20_000)} ${SQUARE}`, { resources }).details[0]!.before;
    expect(extStates.length).toBeLessThanOrEqual(64);
    expect(extStates.slice(-2)).toEqual(['A', 'B']);
  });

  test('under a soft mask, a change may show anywhere on the page', () => {
    const { objects, model } = readContent(`/On gs ${SQUARE} /Off gs ${SQUARE}`, { resources });
    expect(objects.map(object => object.renderBBox)).toEqual([
      [0, 0, 600, 800],
      [0, 0, 5, 5],
    ]);
    expect(model.warnings).toEqual(['Soft mask geometry is conservative']);
  });

  test('is kept once for all that is drawn in it, and stays as it was', () => {
    const { details } = readContent(`${SQUARE} ${SQUARE} q 5 w ${SQUARE} Q 7 w ${SQUARE}`);
    expect(details[1]!.before).toBe(details[0]!.after);
    expect(details.map(({ after }) => after.lineWidth)).toEqual([1, 1, 5, 7]);
  });
});

describe('pictures', () => {
  test('images tell what they are made of', () => {
    const mask = stream('x', '/Subtype/Image/Width 3/Height 2/ImageMask true/Filter/DCTDecode');
    const rich = stream('x', '/Subtype/Image/ColorSpace 13 0 R/SMask 10 0 R/Filter[/ASCII85Decode/FlateDecode]');
    const { objects } = readContent('0 20 -10 0 50 50 cm /A Do /B Do /#E9 Do BI /W 2/H 1/CS/G ID ab EI', {
      resources: '/XObject<</A 10 0 R/B 11 0 R/#E9 12 0 R>>',
      objects: [IMAGE, mask, rich, '[/CalGray<<>>]'],
    });
    expect(objects).toMatchObject([
      {
        kind: 'image',
        bbox: [40, 50, 50, 70],
        resName: 'A',
        objNum: 10,
        bpc: 8,
        colorSpace: 'DeviceGray',
        filter: [],
        isMask: false,
      },
      { width: 3, height: 2, bpc: 0, colorSpace: 'null', filter: ['DCTDecode'], isMask: true, hasSMask: false },
      { resName: 'é', colorSpace: '13 0 R', filter: ['ASCII85Decode', 'FlateDecode'], hasSMask: true },
      { kind: 'inline-image', bbox: [40, 50, 50, 70], width: 2, height: 1 },
    ]);
  });

  test('a shading covers its own box, else the clip, else the page', () => {
    const resources = '/Shading<</Boxed<</BBox[0 0 1 2]>>/Free<<>>>>';
    expect(readContent('/Free sh 2 0 0 2 0 0 cm 1 1 3 3 re W n /Free sh /Boxed sh', { resources }).objects).toMatchObject([
      { kind: 'shading', resName: 'Free', bbox: [0, 0, 600, 800] },
      { bbox: [2, 2, 8, 8] },
      { bbox: [0, 0, 2, 4] },
    ]);
  });
});

describe('forms', () => {
  const resources = '/XObject<</X 10 0 R/I 11 0 R>>';

  test('hold their objects, placed and clipped, in paint order', () => {
    const inner = form(`${SQUARE} /I Do`, '/BBox[0 0 2 3]/Matrix[2 0 0 2 0 0]');
    const { objects, details, model } = readContent('1 0 0 1 10 0 cm /Tag BMC /X Do EMC /I Do', {
      resources,
      objects: [inner, IMAGE],
    });
    expect(model.objects).toHaveLength(2);
    expect(objects).toMatchObject([
      { kind: 'form', z: 0, objNum: 10, bbox: [10, 0, 14, 6], ctm: [2, 0, 0, 2, 10, 0], formPath: [], clipped: false },
      { kind: 'path', z: 1, bbox: [10, 0, 20, 10], clipBBox: [10, 0, 14, 6], formPath: ['X'], markedContent: ['Tag'] },
      { kind: 'image', z: 2, bbox: [10, 0, 12, 2], ops: { first: 2, stream: 0, streams: [0] } },
      { kind: 'image', z: 3, bbox: [10, 0, 11, 1], markedContent: [] },
    ]);
    expect(details[0]!.before.ctm).toEqual([1, 0, 0, 1, 10, 0]);
    expect(details[1]!.before.clips).toEqual(['10 0 4 6 re W n\n']);
    expect(details[1]!.source).toMatchObject({ tag: 's0/X@2', initialCTM: [2, 0, 0, 2, 10, 0], parent: { op: 2, name: 'X' } });
  });

  test('leave the state around them alone, whatever they do', () => {
    const wild = form('Q EMC 1 0 0 rg 9 0 0 9 0 0 cm q BT 50 50 m W');
    const { details, model } = readContent('q /Tag BMC 0 0 m /X Do 1 1 l f EMC Q', { resources, objects: [wild] });
    expect(details[1]).toMatchObject({ object: { bbox: [0, 0, 1, 1], markedContent: ['Tag'] }, hasClip: false });
    expect(details[1]!.before).toEqual(details[0]!.before);
    expect(model.warnings).toEqual(['s0/X@3: unmatched Q']);
  });

  test('use their own resources when they have any', () => {
    const own = form('/I Do', '/BBox[0 0 1 1]/Resources<<>>');
    expect(readContent('/X Do', { resources, objects: [own, IMAGE] }).model.warnings).toEqual(['Unknown XObject I']);
  });

  test('are not entered in a circle, nor deeper than twelve', () => {
    const circle = readContent('/X Do', { resources, objects: [form('/X Do')] });
    expect(circle.model).toMatchObject({ objects: [{ children: [{ children: [] }] }], warnings: ['Cyclic form: X'] });
    const deep = readContent('/X0 Do', formChain(14, 1), { maxFormDepth: 99 });
    expect([deep.objects.length, deep.model.warnings]).toEqual([13, ['Form depth limit: X12']]);
    expect(readContent('/X0 Do', formChain(14, 1), { maxFormDepth: 1 }).objects).toHaveLength(2);
  });

  test('a name that reads like a way through other forms gives ids of its own', () => {
    const { objects, details } = readContent('/A Do /A@0#2FB Do', {
      resources: '/XObject<</A 10 0 R/B 11 0 R/A@0#2FB 11 0 R>>',
      objects: [form('q /B Do Q'), form(SQUARE)],
    });
    expect(details.map(detail => detail.object)).toEqual(objects);
  });

  test('drawn again, have operations of their own and make no more handles in the PDF library', () => {
    const inner = form('/G gs /I Do', '/BBox[0 0 1 1]/Resources<</ExtGState<</G<</ca .5>>>>/XObject<</I 11 0 R>>>>');
    const draw = (times: number) => {
      const made = vi.spyOn(mupdf.PDFDocument.prototype, '_fromPDFObjectKeep');
      const { model } = readContent('/X Do '.repeat(times), { resources, objects: [inner, IMAGE] });
      const handles = made.mock.calls.length;
      made.mockRestore();
      return { handles, operations: getPageDetails(model).sources.flatMap(source => source.parsed.operations) };
    };
    const { handles, operations } = draw(10);
    expect(handles).toBe(draw(1).handles);
    expect(new Set(operations).size).toBe(30);
  });

  test('one that cannot be read costs only its children', () => {
    const { model } = readContent(`/X Do ${SQUARE}`, { resources, objects: ['<</Subtype/Form>>'] });
    expect(model.objects).toMatchObject([{ kind: 'form', children: [] }, { kind: 'path' }]);
    expect(model.warnings).toEqual([expect.stringMatching(/^s0 operator 0 \(Do\): ./)]);
  });

  const longName = 'N'.repeat(4000);
  const zeros = deflateSync(new Uint8Array(60 * 2 ** 20)).toString('latin1');
  test.each([
    ['forms that each draw the next ten times', '/X0 Do', formChain(12, 10)],
    ['a large form drawn again and again', '/X Do '.repeat(300), { resources, objects: [form('q Q '.repeat(5000))] }],
    ['inline images that unpack to ever more', `BI /F/Fl ID ${zeros} EI `.repeat(5), {}],
    [
      'one stream named many times',
      [],
      { entries: `/Contents[${'10 0 R '.repeat(300)}]`, objects: [stream(' '.repeat(2 ** 20))] },
    ],
    [
      'an inline image whose every possible end reads all the rest',
      `BI /F/CCF ID ${' EI %'.repeat(40)}${' '.repeat(2 ** 20)}\nx`,
      {},
    ],
    ['an inline image with a million bad keys', `BI ${'1 '.repeat(1_100_000)}`, {}],
    [
      'warnings that each repeat a long name',
      `/${longName} Do `.repeat(1000),
      { resources: `/XObject<</${longName} 10 0 R>>`, objects: [form(']'.repeat(100))] },
    ],
    [
      'ids that each repeat a long name',
      `/${longName} Do`,
      { resources: `/XObject<</${longName} 10 0 R>>`, objects: [form('/S sh '.repeat(70_000))] },
    ],
    ['clips that pile up', '0 0 1 1 re W n '.repeat(20_000), {}],
  ])('too complex: %s', (_, content, sketch) => {
    const doc = documentOf(content, sketch);
    setPageGate(doc, () => 7);
    expect(() => interpretPage(doc, 0)).toThrow(/^PAGE_TOO_COMPLEX:7$/);
  });
});

test('fonts written directly into the resources of two pages are two fonts', () => {
  const page = (font: string) =>
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 5 0 R/Resources<</Font<</F1<</Subtype/Type1/BaseFont/${font}>>>>>>>>`;
  const pages = ['<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>', page('Courier'), page('Times-Roman')];
  const doc = openPdf(pdfOfObjects(['<</Type/Catalog/Pages 2 0 R>>', ...pages, stream('BT /F1 9 Tf (a) Tj ET')]));
  const fontsOf = (index: number) => [...interpretPage(doc, index).fonts.values()].map(font => font.baseName);
  expect([fontsOf(0), fontsOf(1)]).toEqual([['Courier'], ['Times-Roman']]);
  doc.deletePage(0);
  expect(fontsOf(0)).toEqual(['Times-Roman']);
});

describe('in an open document', () => {
  test('a page that is too complex is named by its id', async () => {
    const engine = await startTestEngine();
    const { docId, pages } = await engine.open(pdfOfPages([{}, { content: '0 0 1 1 re W n '.repeat(20_000) }]));
    expect(() => engine.context.reading(docId, 1, PAGE_MODEL)).toThrow(`PAGE_TOO_COMPLEX:${pages[1]!.id}`);
  });

  test('after an undo the fonts, which it may have changed, are read anew', async () => {
    const engine = await startTestEngine();
    const { docId } = await engine.open(pdfOfPages([{ text: 'a' }]));
    await engine.call('example.rotate', { docId, pageId: 1 });
    const fontOfPage = () => [...engine.context.reading(docId, 0, PAGE_MODEL).fonts.values()][0]!;
    const font = fontOfPage();
    expect(fontOfPage()).toBe(font);
    await engine.call('core.undo', { docId });
    expect(fontOfPage()).not.toBe(font);
  });
});
