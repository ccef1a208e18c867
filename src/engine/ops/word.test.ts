import { readFileSync } from 'node:fs';
import { describe, expect, test } from 'vitest';
import { pageObject, pdfOfPages, stream, type PageSketch } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { convertToWord, unpackWordFile, wordParagraphs } from '../../../test/support/wordFile';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import type { AnnotationSpec } from '../../shared/operations/annots';
import type { Box, PageLayout, WordBlock, WordCell, WordParagraph } from '../../shared/word/pageLayout';
import { buildFont } from '../../shared/text/buildFont';
import { latinBytes, latinText } from '../base/latinText';
import { readTables } from '../../shared/text/readFont';
import { tabbed } from '../word/layout/sideBySide';
import { blocksOf, isParagraph, paragraphsInCells, paragraphsOf } from '../word/measures/blocks';
import { printPage } from '../../../test/support/printPage';
import { groupBy } from '../base/groups';
import { sum } from '../base/numbers';
import { lineText, paragraphText, runsOf } from '../word/measures/texts';

const engine = await startTestEngine();

async function convertFile(bytes: Uint8Array, title?: string) {
  const { layouts, ...file } = await convertToWord(engine.call.bind(engine), await engine.open(bytes), title);
  const parts = unpackWordFile(file.bytes);
  const part = (name: string) => parts.get(`word/${name}.xml`)?.toString() ?? '';
  const paragraphs = wordParagraphs(part('document'));
  return { ...file, page: layouts[0]!, part, paragraphs, texts: paragraphs.map(({ text }) => text.trim()) };
}

const convert = (pages: PageSketch[], rest?: Parameters<typeof pdfOfPages>[1]) => convertFile(pdfOfPages(pages, rest));
const line = (text: string, x: number, y: number, size = 11) => `BT /F1 ${size} Tf ${x} ${y} Td (${text}) Tj ET\n`;
const picturesOf = (page: PageLayout) => blocksOf(page).filter(block => block.type === 'picture');
const reference = (index = 0) => `${pageObject(1) + index} 0 R`;
const widgetAt = (y: number, entries: string) => `<</Subtype/Widget/Rect[72 ${y} 172 ${y + 14}]${entries}>>`;
const circle = (x: number, y: number, r: number) =>
  [1, -1]
    .map(
      (side, index) =>
        `${index ? '' : `${x - r} ${y} m `}${x - side * r} ${y + side * 1.33 * r} ${x + side * r} ${y + side * 1.33 * r} ${x + side * r} ${y} c`,
    )
    .join(' ');
/** How many pixels of each picture are red. */
const redsIn = (page: PageLayout) =>
  [...picturesOf(page), ...(page.overlays ?? [])].map(({ data }) =>
    destroyAfter(new mupdf.Image(new Uint8Array(data)).toPixmap(), pixmap => {
      const [pixels, depth] = [pixmap.getPixels(), pixmap.getNumberOfComponents()];
      return pixels.filter((level, index) => index % depth === 0 && level > 128 && pixels[index + 1]! < 80).length;
    }),
  );
const SENTENCE = 'The quick brown fox jumps over the lazy dog and runs on';

/** Sixteen pixels of one grey. */
function jpeg(level: number, entries = ''): { object: string; bytes: Uint8Array } {
  const pixmap = new mupdf.Pixmap(mupdf.ColorSpace.DeviceGray, [0, 0, 4, 4], false);
  pixmap.clear(level);
  const bytes = pixmap.asJPEG(80).slice();
  const image = '/Subtype/Image/Width 4/Height 4/BitsPerComponent 8/ColorSpace/DeviceGray/Filter/DCTDecode';
  return { object: stream(latinText(bytes), image + entries), bytes };
}
const withImage = (content: string, more = ''): PageSketch => ({ content, resources: `/XObject<</I ${reference()}${more}>>` });

test('Japanese letters that stand apart get no blanks between them; a name keeps its own, and a date those to fill in', async () => {
  const letters = [...'南国市長平山年月日'];
  const codes = letters.map((letter, at) => `<${(65 + at).toString(16)}> <${letter.charCodeAt(0).toString(16)}>`);
  const map = `1 begincodespacerange <00> <ff> endcodespacerange ${letters.length} beginbfchar ${codes.join(' ')} endbfchar`;
  const widths = letters.map(() => 1000).join(' ');
  const font = `<</Type/Font/Subtype/TrueType/BaseFont/Mincho/FirstChar 65/LastChar 73/Widths[${widths}]/ToUnicode ${reference()}>>`;
  const placed = letters.slice(0, 6).map((_, at) => `1 0 0 1 ${72 + 12.4 * at + (at > 3 ? 12 : 0)} 700 Tm (${'ABCDEF'[at]}) Tj`);
  const date = '1 0 0 1 72 600 Tm [(G) -2300 (H) -2300 (I)] TJ';
  const page = { content: `BT /F2 10 Tf ${placed.join('\n')} ${date} ET`, entries: `/Resources<</Font<</F2 ${font}>>>>` };
  expect((await convert([page], { objects: [stream(map)] })).texts).toEqual(['南国市長 平山', '年　　月　　日']);
});

test('a page number is as wide as its figures, though a blank is drawn upon them', async () => {
  const { page } = await convert([{ content: line(' ', 309, 780, 12) + line('159', 300, 780, 12) + line(SENTENCE, 72, 700) }]);
  const number = paragraphsOf(page).find(paragraph => paragraphText(paragraph) === '159')!;
  expect(number.bbox[2] - number.bbox[0]).toBeCloseTo(20, 0);
});

test('a list of Google Docs, with an unseen sign behind each number, is one, however large its letters', async () => {
  const widths = Array.from({ length: 95 }, () => 500).join(' ');
  const codes = Array.from(
    { length: 95 },
    (_, at) => `<${(32 + at).toString(16)}> <${at === 4 ? '200b' : (32 + at).toString(16)}>`,
  );
  const map = `1 begincodespacerange <00> <ff> endcodespacerange 95 beginbfchar ${codes.join(' ')} endbfchar`;
  const font = `<</Type/Font/Subtype/TrueType/BaseFont/5cac73+Arial/FirstChar 32/LastChar 126/Widths[${widths}]/ToUnicode ${reference()}>>`;
  const put = (text: string, x: number, y: number) => `1 0 0 1 ${x} ${y} Tm (${text}) Tj`;
  const items = ['Write to the board of the house', 'Ask for a list of all who were at home on the', 'Meet'];
  const drawn = items.flatMap((item, at) => {
    const y = 700 - 18 * (at + Number(at > 1));
    return [
      put(`${at + 1}.`, 90, y),
      put('$', 104, y),
      put(item, 113, y),
      ...(at === 1 ? [put('day of the storm', 113, y - 18)] : []),
    ];
  });
  const text = [0, 1, 2, 3].map(at => line(SENTENCE, 72, 600 - 13 * at)).join('');
  const page = { content: `BT /F2 14 Tf ${drawn.join(' ')} ET ${text}`, resources: `/Font<</F1 3 0 R/F2 ${font}>>` };
  const { paragraphs, part } = await convert([page], { objects: [stream(map)] });
  const listed = paragraphs.filter(({ xml }) => xml.includes('<w:numPr>')).map(({ text }) => text);
  expect(listed).toEqual([items[0], `${items[1]} day of the storm`, items[2]]);
  expect(part('document')).toContain('w:ascii="Arial"');
  expect(part('numbering')).toContain('<w:lvlText w:val="%1."/>');
});

test('the letters of a drawn font whose glyphs have their names are believed, whatever they look like', async () => {
  const names = 'V S U P two zero one four period'.split(' ');
  const shapes = names.map((_, at) =>
    stream(`${400 + 30 * at} 0 0 0 ${300 + 20 * at} ${500 + 20 * at} d1 0 0 ${300 + 20 * at} ${30 * at + 90} re f`),
  );
  const glyphs = names.map((name, at) => `/${name} ${pageObject(1) + at} 0 R`).join('');
  const font = `<</Type/Font/Subtype/Type3/FontBBox[0 0 700 700]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 0/LastChar 8/Widths[${names.map((_, at) => 400 + 30 * at).join(' ')}]/CharProcs<<${glyphs}>>/Encoding<</Differences[0/${names.join('/')}]>>>>`;
  const content = `BT /F2 20 Tf 72 700 Td <0001010203> Tj 100 0 Td <0405060708> Tj ET`;
  expect((await convert([{ content, resources: `/Font<</F2 ${font}>>` }], { objects: shapes })).texts.join(' ')).toMatch(
    /VSSUP\s+2014\./,
  );
});

test('a sign as large as its line, such as the house before an address, is no bullet', async () => {
  const house = '72 698 m 84 698 l 78 710 l f';
  const { page, paragraphs } = await convert([
    { content: `${house} ${line('12 Long Lane', 92, 700)}${line(SENTENCE, 72, 500)}` },
  ]);
  expect(paragraphs.filter(({ xml }) => xml.includes('<w:numPr>'))).toEqual([]);
  const shown = paragraphsOf(page)
    .flatMap(runsOf)
    .filter(({ shows }) => shows);
  expect(shown).toHaveLength(1);
});

test('a white frame around a link on white paper makes no table', async () => {
  const frame = '1 g 1 G 150 696 60 14 re B 0 g 0 G';
  const { texts, tables } = await convert([{ content: `${frame} ${line('Write to the office at board@example.org', 72, 700)}` }]);
  expect({ texts, tables }).toEqual({ texts: ['Write to the office at board@example.org'], tables: 0 });
});

test('a report that a word processor made comes back with its headings, lists, tables, columns, header and page numbers', async () => {
  const { part, paragraphs, texts, tables } = await convertFile(readFileSync('test/fixtures/orchardReport.pdf'));
  const marked = (pattern: RegExp) =>
    paragraphs.flatMap(({ text, xml }) => (pattern.test(xml) ? `${pattern.exec(xml)![1]} ${text.trim()}` : []));

  expect(marked(/"Heading(\d)"/)).toEqual([
    '1 The year in the orchard',
    '2 Work to be done',
    '1 The harvest',
    '1 Notes from the keeper',
  ]);
  expect(marked(/<w:ilvl w:val="(\d)"/)).toEqual([
    '0 Prune the old trees',
    '1 Apples in January',
    '1 Plums in August',
    '0 Mend the fence',
    '0 Two ladders',
    '0 A saw',
  ]);
  expect(part('numbering')).toMatch(/"lowerLetter"\/><w:lvlText w:val="\(%2\)"/);

  const cells = part('document')
    .match(/<w:tbl>.*?<\/w:tbl>/gs)!
    .map(table =>
      wordParagraphs(table)
        .map(({ text }) => text.trim())
        .join(),
    );
  expect(cells).toEqual([
    'Fruit,Trees,Crates,Apples,40,310,Pears,12,85',
    'Buyer,Town,Month,Miller,Ashby,October,Baker,Thorpe,November',
  ]);
  expect(tables).toBe(2);

  expect(part('document')).toMatch(/<w:cols [^>]*w:num="2"/);
  expect(texts.filter(text => /^(\w+ column\. )?The orchard lies .* part of the blossom\.$/.test(text))).toHaveLength(5);
  expect(wordParagraphs(part('header1')).map(({ text }) => text)).toEqual(['Orchard report']);
  expect(part('footer1')).toMatch(/Page .*>PAGE<.* of .*>NUMPAGES</s);
  expect(texts.join()).not.toMatch(/Orchard report|Page \d/);
});

test('text in the colour of its cell, over which its letters are drawn as a shape, is as dark and bold as the shape', async () => {
  // The outline of an "H".
  const outline = '0,0 0,8 1,8 1,5 5,5 5,8 6,8 6,0 5,0 5,4 1,4 1,0'.split(' ').map(point => point.split(',').map(Number));
  const letters = [72, 80, 88, 96].map(x => outline.map(([dx, dy], at) => `${x + dx!} ${700 + dy!} ${at ? 'l' : 'm'}`).join(' '));
  const cells = [60, 150].flatMap(x => [670, 690].map(y => `${x} ${y} 90 20 re S`)).join(' ');
  const others = line('Bolt', 72, 675) + line('12', 160, 675) + line('Number', 160, 695);
  const header = `0.2 0.5 0.1 rg 60 690 90 20 re f ${line('Name', 72, 700)} 0 0 0.4 rg ${letters.join(' h ')} h f 0 g`;
  const { paragraphs } = await convert([{ content: `${header} ${cells}\n${others}` }]);
  const name = paragraphs.find(({ text }) => text === 'Name');
  expect(/<w:color w:val="(\w+)"/.exec(name?.xml ?? '')?.[1]).toBe('000066');
  expect(name?.xml).toContain('<w:b/>');
});

describe('what nobody sees stays out', () => {
  test('text in a hidden layer, and text that is clipped away', async () => {
    const content = `/OC /L BDC ${line('Hidden', 72, 700)} EMC ${line('Shown', 72, 700)} q 0 0 9 9 re W n ${line('Clipped', 72, 600)} Q`;
    const { texts } = await convert([{ content, resources: `/Properties<</L ${reference()}>>` }], {
      catalog: `/OCProperties<</OCGs[${reference()}]/D<</OFF[${reference()}]>>>>`,
      objects: ['<</Type/OCG/Name(Layer)>>'],
    });
    expect(texts).toEqual(['Shown']);
  });

  test.each([
    {
      why: 'a name under a white box on which another was typed',
      over: `1 g 90 697 40 12 re f 0 g ${line('Bob', 92, 700)}`,
      now: 'Bob',
    },
    { why: 'a name under a black box', over: '90 697 40 12 re f', now: '█' },
    { why: "a name under a pen's stroke", over: '11 w 91 703 m 130 703 l S', now: '█' },
    { why: 'a name under a stroke that is not straight', over: '11 w 91 703 m 108 703.4 l 130 703 l S', now: '█' },
    { why: 'but not one that is marked', over: '/M gs 1 1 0 rg 90 697 40 12 re f', now: 'Maria' },
    { why: 'nor one that is struck through', over: '90 702 40 1 re f', now: 'Maria' },
    { why: 'nor one inside a frame', over: '88 695 44 16 re 90 697 40 12 re f*', now: 'Maria' },
  ])('$why', async ({ over, now }) => {
    const content = line('Dear', 60, 700) + line('Maria', 92, 700) + line('and all others', 134, 700) + over;
    const { texts } = await convert([{ content, resources: '/ExtGState<</M<</BM/Multiply>>>>' }]);
    expect(texts.join().replace(/█+/, '█').split(/\s+/).join(' ')).toBe(`Dear ${now} and all others`);
  });

  test('the signs between covered words, but not a hyphen that the border of its cell crosses', async () => {
    const words = line('Code', 60, 700) + line('-', 86, 700) + line('number', 90, 700) + line(':', 128, 700);
    const cell = `${line('Social fund FISM-', 60, 670)} ${60 + 84.6} 650 1.5 40 re f`;
    const { texts } = await convert([{ content: `${words} 1 g 50 690 100 25 re f 0 g ${cell}` }]);
    expect(texts.filter(Boolean)).toEqual(['Social fund FISM-']);
  });

  test('a line of which the edge of its box leaves only the tips', async () => {
    const clipped = (top: number) => `q 60 ${top} 200 20 re W n ${line('X03', 72, 700)} Q\n`;
    expect((await convert([{ content: clipped(707) + line('Form', 72, 680) }])).texts).toEqual(['Form']);
    expect((await convert([{ content: clipped(703) + line('Form', 72, 680) }])).texts).toEqual(['X03', 'Form']);
  });

  test('the end of an entry that its cell cuts off, before the figure of the next cell', async () => {
    const content = `q 72 690 60 30 re W n ${line('Paid on 29.01.2016', 72, 700)} Q ${line('1074935', 142, 700)}`;
    const { texts } = await convert([{ content }]);
    expect(texts.join(' ')).toMatch(/^Paid on 29\.0?\s+1074935$/);
  });

  test('a name in the colour of its ground, and one under a comment that somebody drew over it', async () => {
    const ink = stream('12 w 0 10 m 40 10 l S', '/Subtype/Form/BBox[0 0 40 20]');
    const comment = `<</Type/Annot/Subtype/Ink/Rect[91 594 131 614]/F 4/InkList[[91 604 131 604]]/AP<</N ${reference()}>>>>`;
    const content = `60 690 90 20 re f ${line('Maria', 70, 700)}${line('Dear', 60, 600)}${line('Maria', 92, 600)}${line('and all', 134, 600)}`;
    const { texts } = await convert([{ content, entries: `/Annots[${comment}]` }], { objects: [ink] });
    expect(texts.join().replace(/█+/, '█')).toBe('Dear █ and all');
  });

  test('a picture under a box or another picture, and what a box or a comment hides of it', async () => {
    const { object } = jpeg(90);
    const boxes = ['72 600 100 100', '72 450 100 100', '72 300 100 100', '72 150 100 100'];
    const drawn = boxes.map(box => {
      const [x, y, across, down] = box.split(' ');
      return `q ${across} 0 0 ${down} ${x} ${y} cm /I Do Q`;
    });
    const white = stream('1 g 0 0 100 40 re f', '/Subtype/Form/BBox[0 0 100 40]');
    const comment = `<</Type/Annot/Subtype/Square/IC[1 1 1]/Rect[72 150 172 190]/F 4/AP<</N ${reference(1)}>>>>`;
    const content = `${drawn.join(' ')} 1 g 70 598 104 104 re f 72 450 50 100 re f 0 g ${line('Photos', 72, 100)}`;
    const { page } = await convert(
      [withImage(content)].map(sketch => ({ ...sketch, entries: `/Annots[${comment}]` })),
      {
        objects: [object, white],
      },
    );
    const isWhite = ({ data }: { data: ArrayBuffer }, x: number, y: number) =>
      destroyAfter(new mupdf.Image(data), image =>
        destroyAfter(image.toPixmap(), pixmap => {
          const at = Math.floor(y * pixmap.getHeight()) * pixmap.getStride();
          return pixmap.getPixels()[at + Math.floor(x * pixmap.getWidth()) * pixmap.getNumberOfComponents()]! > 250;
        }),
      );
    const corners = [
      [0.1, 0.1],
      [0.9, 0.1],
      [0.1, 0.9],
    ] as const;
    expect(picturesOf(page).map(picture => corners.map(([x, y]) => isWhite(picture, x, y)))).toEqual([
      [true, false, true],
      [false, false, false],
      [false, false, true],
    ]);
  });

  test('a title under a picture that shows it again, but not one that is seen through it', async () => {
    const image = (entries: string) =>
      stream('~~~~', `/Subtype/Image/Width 2/Height 2/BitsPerComponent 8/ColorSpace/DeviceGray${entries}`);
    const resources = `/XObject<</I ${reference()}/J ${reference(1)}>>`;
    const content = line('Map', 80, 700) + line('Seen', 80, 500) + line('Around it', 72, 300);
    const paint = 'q 200 0 0 100 72 650 cm /I Do Q q 200 0 0 100 72 450 cm /J Do Q';
    const { texts } = await convert([{ content: content + paint, resources }], { objects: [image(''), image('/Mask[126 126]')] });
    expect(texts.filter(Boolean)).toEqual(['Seen', 'Around it']);
  });

  test('the blanks that an office program draws along underlined words', async () => {
    const blanks = 'BT /F1 11 Tf 71.9 700 Td [( )-5007( )] TJ ET ';
    expect((await convert([{ content: line('Presentation', 72, 700) + blanks }])).texts).toEqual(['Presentation']);
  });

  test('letters without colour, but not the large ones that a browser draws over them', async () => {
    const large = line('Orchards', 72, 600, 80);
    const { texts } = await convert([{ content: `q /T gs ${large} Q ${large}`, resources: '/ExtGState<</T<</ca 0>>>>' }]);
    expect(texts).toEqual(['Orchards']);
  });

  test('a password, the ticks of the other radio buttons, and signs that show nothing', async () => {
    const radio = (y: number, state: string) => widgetAt(y, `/FT/Btn/Ff 32768/V/b/AS/${state}`);
    const widgets = [
      radio(700, 'Off'),
      radio(650, 'b'),
      widgetAt(600, '/FT/Tx/Ff 8192/V(secret)'),
      widgetAt(550, '/FT/Tx/V(Ann)'),
      widgetAt(500, '/FT/Tx/V(\\177)'),
    ];
    expect((await convert([{ entries: `/Annots[${widgets.join('')}]` }])).texts).toEqual(['☐', '☒', 'Ann']);
  });

  test('the label under a white field, and an empty box to tick whose letter alone is seen', async () => {
    const widgets = [
      `<</Subtype/Widget/Rect[70 700 180 716]/F 4/T(Buyer)/FT/Tx/V(Importer)/MK<</BG[1 1 1]>>/AP<</N ${reference()}>>>>`,
      '<</Subtype/Widget/Rect[72 600 84 612]/FT/Btn/AS/Off>>',
    ];
    const { texts } = await convert(
      [{ content: line('Sold to', 72, 704) + line('Y', 74, 602), entries: `/Annots[${widgets.join('')}]` }],
      { objects: [stream('1 g 0 0 110 16 re f', '/Subtype/Form/BBox[0 0 110 16]')] },
    );
    expect(texts).toEqual(['Importer', 'Y']);
  });

  test('the drawing of a soft mask, whose end does not end the clip around it', async () => {
    const content = 'q 0 0 200 200 re W n q /G gs 10 10 50 50 re f Q 300 300 m 400 400 l 400 300 l f Q';
    const { page } = await convert([{ content, resources: `/ExtGState<</G<</SMask<</S/Luminosity/G ${reference()}>>>>>>` }], {
      objects: [stream('.5 g 0 0 150 150 re f', '/Subtype/Form/BBox[0 0 200 200]/Group<</S/Transparency/CS/DeviceGray>>')],
    });
    expect([...picturesOf(page), ...(page.overlays ?? [])].map(({ bbox }) => bbox)).toEqual([[8.5, 780.5, 61.5, 833.5]]);
  });

  test.each([
    { why: 'a bare scan keeps its own bytes', over: '', isOwn: true },
    { why: 'a scan under a white box is drawn anew', over: '1 g 100 100 200 50 re f', isOwn: false },
  ])('$why', async ({ over, isOwn }) => {
    const { object, bytes } = jpeg(90);
    const { page } = await convert([withImage(`q 595 0 0 842 0 0 cm /I Do Q ${over}`)], { objects: [object] });
    expect(page.scanned).toBe(true);
    expect(Buffer.from(picturesOf(page)[0]!.data).equals(bytes)).toBe(isOwn);
  });
});

describe('what is seen stays in', () => {
  test.each([
    { why: 'plain', entries: '', before: '', isOwn: true },
    { why: 'inverted', entries: '/Decode[1 0]', before: '', isOwn: false },
    { why: 'mirrored', entries: '', before: '-1 0 0 1 595 0 cm', isOwn: false },
  ])('a JPEG passes unchanged only if it then looks the same: $why', async ({ entries, before, isOwn }) => {
    const { object, bytes } = jpeg(40, entries);
    const { page } = await convert([withImage(`${before} 100 0 0 100 72 600 cm /I Do`)], { objects: [object] });
    expect(Buffer.from(picturesOf(page)[0]!.data).equals(bytes)).toBe(isOwn);
  });

  test('a recognised scan gives its text, and the few letters that were typed on it', async () => {
    const content = `q 595 0 0 842 0 0 cm /I Do Q ${line('Copy', 72, 100)} 3 Tr ${line(SENTENCE, 72, 700)}`;
    const { page, texts, pictures } = await convert([withImage(content)], { objects: [jpeg(250).object] });
    expect({ recognised: page.recognised, texts, pictures }).toEqual({
      recognised: true,
      texts: [SENTENCE, 'Copy'],
      pictures: 0,
    });
  });

  test.each([
    {
      why: 'and the drawings that lie under no word',
      isDark: (x: number, y: number) => x >= 360 && x < 510 && y >= 450 && y < 600,
      found: [[36, 45, 51, 60]],
    },
    {
      why: 'and not the dark edges of a photocopy, which lie around words',
      isDark: (x: number, y: number) => (x < 36 && y < 380) || (y < 36 && x < 400),
      found: [],
    },
    {
      why: 'and the words of a table whose lines were not recognised',
      isDark: (x: number, y: number) => x >= 60 && x <= 540 && y >= 120 && y <= 360 && (x % 240 === 60 || y % 60 === 0),
      found: [],
    },
  ])('$why', async ({ isDark, found }) => {
    const [columns, rows] = [200, 280];
    const levels = Array.from({ length: columns * rows }, (_, index) =>
      isDark(3 * (index % columns), 3 * Math.floor(index / columns)) ? '\x20' : '\xfa',
    );
    const scan = stream(
      levels.join(''),
      `/Subtype/Image/Width ${columns}/Height ${rows}/BitsPerComponent 8/ColorSpace/DeviceGray`,
    );
    const text = [700, 687, 674].map(y => line(SENTENCE, 72, y)).join('');
    const { page, texts } = await convert([withImage(`q 600 0 0 840 0 0 cm /I Do Q 3 Tr ${text}`)], { objects: [scan] });
    expect(texts.join(' ')).toContain(SENTENCE);
    expect(picturesOf(page).map(({ bbox }) => bbox.map(edge => Math.round(edge / 10)))).toEqual(found);
  });

  test.each([
    { why: "a pen's strokes are a signature", stroke: 2, pictures: 1, read: [] },
    { why: 'heavy ones are printed letters', stroke: 8, pictures: 0, read: ['HE'] },
  ])('of large letters that recognition found on a scan, $why', async ({ stroke, pictures, read }) => {
    const [columns, rows] = [600, 840];
    const uprights = [82, 100, 114];
    const isInked = (x: number, y: number) =>
      y >= 610 &&
      y < 640 &&
      x >= 82 &&
      x < 132 &&
      (uprights.some(from => x >= from && x < from + stroke) || (y >= 624 && y < 624 + stroke));
    const levels = Array.from({ length: columns * rows }, (_, index) =>
      isInked(index % columns, Math.floor(index / columns)) ? '\x20' : '\xfa',
    );
    const scan = stream(
      levels.join(''),
      `/Subtype/Image/Width ${columns}/Height ${rows}/BitsPerComponent 8/ColorSpace/DeviceGray`,
    );
    const text = [700, 687, 674].map(y => line(SENTENCE, 72, y)).join('') + line('HE', 80, 200, 42);
    const { page, texts } = await convert([withImage(`q 600 0 0 840 0 0 cm /I Do Q 3 Tr ${text}`)], { objects: [scan] });
    expect([picturesOf(page).length, texts.filter(entry => !entry.includes(SENTENCE))]).toEqual([pictures, read]);
  });

  test('a handwriting in which letters of all sizes were recognised stays a picture', async () => {
    const read = [8, 30, 9, 24, 8, 40].map((size, row) => line('lLB ro', 72, 700 - 50 * row, size)).join('');
    const { page, texts } = await convert([withImage(`q 595 0 0 842 0 0 cm /I Do Q 3 Tr ${read}`)], {
      objects: [jpeg(250).object],
    });
    expect([page.scanned, page.recognised, texts]).toEqual([true, undefined, []]);
  });

  test('a recognised scan that lies askew keeps its sentences whole', async () => {
    const sentences = [
      'Thank you for your letter of the third of March about the lease of the premises at',
      '14 Mill Lane. We have looked into the matter, and can confirm that the rent for the',
      'second quarter was paid on the second of April, as it was agreed with your colleague.',
    ];
    // Recognition places each word by itself.
    const wordsAt = (text: string, y: number) =>
      text.split(' ').map((word, index, all) => {
        const before = all.slice(0, index).join(' ').length + Number(index > 0);
        return `1 0 0 1 ${5.2 * before} ${y} Tm (${word} ) Tj`;
      });
    const drawn = sentences.flatMap((text, row) => wordsAt(text, -14 * row)).join(' ');
    const content = `q 595 0 0 842 0 0 cm /I Do Q 3 Tr q .9994 -.0349 .0349 .9994 72 700 cm BT /F1 10 Tf ${drawn} ET Q`;
    const { texts } = await convert([withImage(content)], { objects: [jpeg(250).object] });
    expect(texts.join(' ').replace(/\s+/g, ' ')).toBe(sentences.join(' '));
  });

  test.each([12, 30])('the ticks in the cells of a table, %d points wide', async side => {
    const [xs, ys] = [
      [72, 192, 252, 312, 372],
      [700, 660, 620, 580],
    ];
    const lines = [...xs.map(x => `${x} 700 m ${x} 580 l S`), ...ys.map(y => `72 ${y} m 372 ${y} l S`)].join(' ');
    const tick = (x: number, y: number) =>
      `0 .5 0 RG ${x} ${y + side / 2} m ${x + side / 4} ${y} ${x + side / 3} ${y} ${x + side} ${y + side} c S 0 G`;
    const ticks = [192, 252, 312]
      .flatMap(x => [660, 620, 580].map(y => (x === 252 && y === 620 ? '' : tick(x + 8, y + 5))))
      .join(' ');
    const words = line('Backup', 80, 675) + line('Reports', 80, 635) + line('Monthly', 256, 635) + line('Storage', 80, 595);
    const { part, texts, tables } = await convert([{ content: `${lines} ${ticks} ${words}` }]);
    expect({ tables, texts, ticks: part('document').match(/<w:drawing>/g)?.length }).toEqual({
      tables: 1,
      texts: ['Backup', 'Reports', 'Monthly', 'Storage'],
      ticks: 8,
    });
  });

  test.each([
    { why: 'equal widths tell a typewriter', widths: '600 '.repeat(95), font: 'Courier New' },
    { why: 'others do not', widths: '300 600 '.repeat(47), font: 'Arial' },
  ])('of a font without a name, $why', async ({ widths, font }) => {
    const resources = `/Font<</F2<</Type/Font/Subtype/TrueType/BaseFont/CIDFont+F1/FirstChar 32/LastChar 126/Widths[${widths}]>>>>`;
    const { page } = await convert([{ content: line('Mill rent', 72, 700).replace('F1', 'F2'), resources }]);
    expect(paragraphsOf(page)[0]!.font).toBe(font);
  });

  test('so does one that has got a header, and a stamp across its text', async () => {
    const strips = [0, 421].map(y => `q 595 0 0 421 0 ${y} cm /I Do Q`).join(' ');
    const added = line('Exhibit 12 to the contract of the 3rd of May', 72, 800) + line('RECEIVED', 200, 690, 20);
    const lines = [700, 687, 674].map(y => line(SENTENCE, 72, y)).join('');
    const { page, texts, pictures } = await convert([withImage(`${strips} 72 60 m 300 60 l S ${added} 3 Tr ${lines}`)], {
      objects: [jpeg(250).object],
    });
    expect({ recognised: page.recognised, pictures }).toEqual({ recognised: true, pictures: 0 });
    for (const text of ['Exhibit 12 to the contract of the 3rd of May', 'RECEIVED', SENTENCE])
      expect(texts.join(' ')).toContain(text);
  });

  test('an amount as its field shows it', async () => {
    const shown = stream(
      '/Tx BMC BT /F1 11 Tf 2 3 Td (1,250.00) Tj ET EMC',
      '/Subtype/Form/BBox[0 0 100 14]/Resources<</Font<</F1 3 0 R>>>>',
    );
    const format = '/AA<</F<</S/JavaScript/JS(AFNumber_Format\\(2, 0, 0, 0, "", true\\);)>>>>';
    const field = widgetAt(700, `/Type/Annot/F 4/T(Sum)/FT/Tx/V(1250)${format}/AP<</N ${reference()}>>`);
    expect((await convert([{ entries: `/Annots[${reference(1)}]` }], { objects: [shown, field] })).texts).toEqual(['1,250.00']);
  });

  test('a long answer from the top of its field on, and a short one in the middle of a high field', async () => {
    const field = (bottom: number, flags: number, value: string) =>
      `<</Subtype/Widget/Rect[72 ${bottom} 372 ${bottom + 100}]/FT/Tx/Ff ${flags}/V(${value})/DA(/F1 10 Tf)>>`;
    const { page } = await convert([{ entries: `/Annots[${field(600, 4096, SENTENCE)}${field(400, 0, 'Ann')}]` }]);
    const tops = [142, 342];
    const baselines = paragraphsOf(page).map(({ lines }, index) => lines[0]!.baseline - tops[index]!);
    expect(baselines).toEqual([expect.closeTo(12, 0), expect.closeTo(53.5, 0)]);
  });

  test('who signed, as a picture, however little of it is drawn', async () => {
    const shown = stream(
      'BT /F1 11 Tf 2 3 Td (Signed by Ann) Tj ET',
      '/Subtype/Form/BBox[0 0 100 14]/Resources<</Font<</F1 3 0 R>>>>',
    );
    const { page } = await convert(
      [{ entries: `/Annots[${widgetAt(700, `/F 4/T(Ann)/FT/Sig/V<<>>/AP<</N ${reference()}>>`)}]` }],
      {
        objects: [shown],
      },
    );
    expect(page.overlays?.map(({ bbox }) => bbox.map(Math.round))).toEqual([[72, 128, 172, 142]]);
  });

  test('a choice under the name that is shown, but nothing that the page hides', async () => {
    const country = '/FT/Ch/Ff 131072/Opt[[(DE)(Germany)][(FR)(France)]]/V(DE)';
    const colours = '/FT/Ch/Ff 2097152/Opt[(Red)(Green)(Blue)]/V[(Red)(Blue)]';
    const unseen = [2, 32].map((flag, index) => widgetAt(500 - 50 * index, `/FT/Tx/V(Unseen)/F ${flag}`));
    const entries = `/Annots[${widgetAt(700, country)}${widgetAt(650, colours)}${unseen.join('')}]`;
    expect((await convert([{ entries }])).texts).toEqual(['Germany', 'Red, Blue']);
  });

  test('the printed boxes of a form, empty and ticked, but not those for single letters', async () => {
    const combed = [0, 1, 2, 3].map(index => `${72 + 14 * index} 600 14 14 re S`).join(' ');
    const tick = '73 679 m 81 687 l 73 687 m 81 679 l S';
    const dotted = `72 658 10 10 re S 74.5 660.5 5 5 re f ${line('Widowed', 90, 660)}`;
    const content = `72 698 10 10 re S 72 678 10 10 re S ${tick} ${dotted} ${combed} ${line('Single', 90, 700)}${line('Married', 90, 680)}${line('Code', 72, 620)}`;
    expect((await convert([{ content }])).texts.slice(0, 4)).toEqual(['☐ Single', '☒ Married', '☒ Widowed', 'Code']);
  });

  test('a choice as a box that is dark all over, beside an empty one, but no legend, bullet or part of a QR code', async () => {
    const choice = (dark: string, empty: string, y: number) => `${dark} B ${empty} S ${line('Yes', 90, y)}${line('No', 168, y)}`;
    const legend = `0 0 .8 rg 72 658 10 10 re f .8 0 0 rg 150 658 10 10 re f 0 g ${line('Rain', 90, 660)}${line('Sun', 168, 660)}`;
    const bullet = `72 620 5 5 re f ${line('Agreed', 90, 620)}150 618 10 10 re S ${line('Sent', 168, 620)}`;
    const code = `${[72, 77, 92].map(x => `${x} 580 5 5 re f`).join(' ')} ${line('Scan me', 100, 580)}`;
    const content = `${choice('72 738 10 10 re', '150 738 10 10 re', 740)}${choice(circle(77, 703, 5), circle(155, 703, 5), 700)}`;
    const { texts } = await convert([{ content: `${content}${legend}${bullet}${code}` }]);
    const signs = texts.join(' ').match(/[☐☒○◉] \w+/g);
    expect(signs).toEqual(['☒ Yes', '☐ No', '◉ Yes', '○ No', '☐ Sent']);
  });

  test('also between words that stand above and below them, but not a square of a drawing', async () => {
    const column = (x: number, y: number, isTicked: boolean) => {
      const tick = `${x} ${y + 8} m ${x + 8} ${y} l ${x} ${y} m ${x + 8} ${y + 8} l S`;
      return `${line('Ja', x, y + 12, 8)}${x} ${y} 8 8 re S ${isTicked ? tick : ''} ${line('Yes', x, y - 8, 8)}`;
    };
    const content = `${column(300, 700, true)}${column(340, 700, false)}${line(SENTENCE, 72, 600)} 300 500 9 9 re S 309 504 m 340 520 l S`;
    const joints = [400, 440]
      .map(x => `${x} 500 9 9 re S ${x + 9} 509 m ${x + 9} 530 l S ${line('S1', x + 14, 502, 8)}`)
      .join('');
    const corners = [300, 340].map(x => `${x} 400 8 8 re S ${x + 2} 402 4 4 re f`).join(' ');
    const { texts } = await convert([{ content: `${content} ${joints} ${corners}` }]);
    expect(texts.join(' ').match(/[☐☒]/g)).toEqual(['☒', '☐']);
  });

  test('a word that is drawn across the text in pale shapes', async () => {
    const letters = [100, 150, 200, 250].map((x, at) => {
      const y = 530 + 10 * at;
      return `${x} ${y} m ${x + 51} ${y + 10} l ${x + 20} ${y + 60} l f`;
    });
    const text = [640, 626, 612, 598, 584, 570, 556, 542, 528, 514, 500].map(y => line(SENTENCE, 72, y)).join('');
    const { page, texts } = await convert([{ content: `.8 g ${letters.join(' ')} 0 g ${text}` }]);
    expect(texts.join(' ').split(SENTENCE)).toHaveLength(12);
    expect(page.overlays?.map(({ bbox }) => bbox.map(Math.round))).toEqual([[100, 222, 301, 312]]);
  });

  test('letters that are drawn once more as shapes, to look bold', async () => {
    const stems = [0, 1, 2].map(at => `${72.9 + 2.45 * at} 700 1.1 8 re f`).join(' ');
    const { texts } = await convert([{ content: `60 620 90 100 re S ${line('lll', 72, 700)}${stems}` }]);
    expect(texts).toEqual(['lll']);
  });

  test('letters through which a pattern shows', async () => {
    const shading =
      '/Shading<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 595 0]/Function<</FunctionType 2/N 1/Domain[0 1]/C0[1 0 0]/C1[0 0 1]>>/Extend[true true]>>';
    const resources = `/Font<</F1 3 0 R>>/Pattern<</P<</PatternType 2${shading}>>>>`;
    const lines = [700, 687, 674].map(y => line(SENTENCE, 72, y)).join('');
    const content = `60 660 400 60 re f /Pattern cs /P scn ${lines}`;
    const { texts } = await convert([{ content, resources }]);
    expect(texts.join(' ').split(SENTENCE)).toHaveLength(4);
  });

  test('a printed box shows the state of the field over it, in whatever font', async () => {
    const map = '1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <41> <25a1> endbfchar';
    const font = `<</Type/Font/Subtype/TrueType/BaseFont/Gothic/FirstChar 65/LastChar 65/Widths[1000]/ToUnicode ${reference()}>>`;
    const content = `BT /G 11 Tf 72 700 Td (A) Tj ET ${line('I agree.', 90, 700)}`;
    const ticked = '<</Subtype/Widget/Rect[71 698 84 710]/FT/Btn/T(Agreed)/V/Yes/AS/Yes>>';
    const page = { content, resources: `/Font<</F1 3 0 R/G ${font}>>`, entries: `/Annots[${ticked}]` };
    expect((await convert([page], { objects: [stream(map)] })).texts).toEqual(['☒ I agree.']);
  });

  test('those of Wingdings, with the state of the field over them', async () => {
    const boxes = [700, 680].map(y => `BT /W 11 Tf 72 ${y} Td (o) Tj ET `).join('');
    const resources = '/Font<</F1 3 0 R/W<</Type/Font/Subtype/TrueType/BaseFont/Wingdings/Encoding/WinAnsiEncoding>>>>';
    const ticked = '<</Subtype/Widget/Rect[71 678 84 690]/FT/Btn/T(Married)/V/Yes/AS/Yes>>';
    const content = `${boxes}${line('Single', 90, 700)}${line('Married', 90, 680)}${line(SENTENCE, 72, 500)}`;
    const { texts } = await convert([{ content, resources, entries: `/Annots[${ticked}]` }]);
    expect(texts.map(text => text.replace(/\s+/g, ' '))).toEqual(['☐ Single', '☒ Married', SENTENCE]);
  });

  test('the bullets of Wingdings as InDesign writes them, with a letter stated for the blank beside them', async () => {
    const resources = '/Font<</F1 3 0 R/W<</Type/Font/Subtype/TrueType/BaseFont/Wingdings/Encoding/WinAnsiEncoding>>>>';
    const item = (text: string, y: number) =>
      `/Span<</ActualText<feff0079>>> BDC BT /F1 9 Tf 80 ${y} Td ( ) Tj ET EMC BT /W 9 Tf 72 ${y} Td (y) Tj ET ${line(text, 84, y)}`;
    const { texts, page } = await convert([{ content: `${item('Bring a pen', 700)}${item('Come early', 686)}`, resources }]);
    expect([texts, page.readOtherwise]).toEqual([['Bring a pen', 'Come early'], undefined]);
    expect(paragraphsOf(page).map(({ marker }) => marker?.text)).toEqual(['•', '•']);
  });

  test('those that Windows draws with several letters of Marlett, one over the other', async () => {
    const resources = '/Font<</F1 3 0 R/M<</Type/Font/Subtype/TrueType/BaseFont/Marlett/Encoding/WinAnsiEncoding>>>>';
    const box = (letters: string, y: number) =>
      [...letters].map(letter => `BT /M 11 Tf 72 ${y} Td (${letter}) Tj ET `).join('') + line(`Track ${y}`, 90, y);
    const content = box('gfedcb', 700) + box('gfedc', 680) + box('nmlkji', 660);
    const { texts, page } = await convert([{ content, resources }]);
    expect([texts, page.readOtherwise]).toEqual([['☑ Track 700', '☐ Track 680', '◉ Track 660'], undefined]);
  });

  test('those that are a white square on a coloured one, but no coloured square with a white dot', async () => {
    const square = (y: number, edge: number) =>
      `0 .7 .7 rg 72 ${y} 12 12 re f 1 g ${72 + edge} ${y + edge} ${12 - 2 * edge} ${12 - 2 * edge} re f 0 g `;
    const content = square(698, 1) + line('Single', 90, 700) + square(658, 4) + line('Code', 90, 660);
    const { texts } = await convert([{ content }]);
    expect(texts.filter(text => text.includes('\u2610'))).toEqual(['\u2610 Single']);
  });

  test('those to be clicked, with their state, whether or not the page prints a square under them', async () => {
    const box = (y: number, state: string) =>
      `<</Subtype/Widget/Rect[72 ${y} 82 ${y + 10}]/FT/Btn/T(${y})/V/${state}/AS/${state}>>`;
    const content = `72 698 10 10 re S 72 678 10 10 re S ${line('Single', 90, 700)}${line('Married', 90, 680)}${line('Widowed', 90, 660)}`;
    const { texts, tables } = await convert([
      { content, entries: `/Annots[${box(698, 'Off')}${box(678, 'Yes')}${box(658, 'Yes')}]` },
    ]);
    expect({ texts, tables }).toEqual({ texts: ['☐ Single', '☒ Married', '☒ Widowed'], tables: 0 });
  });

  test('lines to write on within a text, but neither underlines nor the sides of cells', async () => {
    const rules = ['130 698 m 230 698 l', '72 666 m 340 666 l', '110 636 m 200 636 l 200 656 l 110 656 l h'].join(' S ');
    const content = `0.5 w ${rules} S ${line('I, born on', 72, 700)}${line('in Ashby, agree.', 235, 700)}${line(SENTENCE, 72, 668)}${line('Office', 72, 638)}`;
    const [text, ...others] = (await convert([{ content }])).texts;
    expect(text).toMatch(/^I, born on _{10,} in Ashby, agree\.$/);
    expect(others.join()).not.toContain('_');
  });

  test('short ones amid words, and the bars over names, but not those of fractions, roots and frames', async () => {
    const blank = `${line('The order is', 72, 700)} 135 695.8 m 152 695.8 l S ${line('or more.', 155, 700)}`;
    const width = (text: string) =>
      destroyAfter(
        new mupdf.Font('Helvetica'),
        font => 11 * sum(Array.from(text, letter => font.advanceGlyph(font.encodeCharacter(letter.charCodeAt(0))))),
      );
    const bar = (text: string, x: number, y: number) => `${line(text, x, y)} ${x} ${y + 10} m ${x + width(text)} ${y + 10} l S `;
    const names = `${line('Pull', 72, 660)}${bar('RESET', 93.4, 660)}${line('low.', 133.2, 660)}`;
    const root = `${bar('AB', 96, 620)} 88 624 m 91 620 l 95.5 630 l S`;
    const fraction = `${line('AB', 72, 593)}${bar('AB', 72, 580)}`;
    const framed = `${bar('AB', 72, 540)} 72 539.5 m ${72 + width('AB')} 539.5 l S`;
    const ofGrid = `${line('Hill', 72, 500)} [${width('l')} ${width('Hil') - 2 * width('l')}] 0 d 72 508.5 m 140 508.5 l S [] 0 d`;
    const pins = `${line('WE', 72, 453)}${line('OE', 72, 440)}72 448.2 m ${72 + width('OE')} 448.2 l S`;
    const { texts } = await convert([{ content: `0.5 w ${blank} ${names} ${root} ${fraction} ${framed} ${ofGrid} ${pins}` }]);
    expect(texts.slice(0, 2)).toEqual(['The order is ___ or more.', 'Pull R\u0305E\u0305S\u0305E\u0305T\u0305 low.']);
    expect(texts.slice(2, -1).join()).not.toMatch(/[_\u0305]/);
    expect(texts.at(-1)).toMatch(/O\u0305E\u0305$/);
  });

  test('but not the foot of a triangle', async () => {
    const content = `${line('The signs are', 72, 700)} 145 698 m 165 698 l 155 712 l b ${line('and others', 172, 700)}`;
    const fields = Array.from({ length: 20 }, (_, row) => widgetAt(600 - 20 * row, '/FT/Tx/V(Ann)'));
    const { texts } = await convert([{ content, entries: `/Annots[${fields.join('')}]` }]);
    expect(texts.slice(0, 2)).toEqual(['The signs are', 'and others']);
  });

  test('one that stands a wide space apart from the words on both sides, as in a justified line', async () => {
    const content = `${line('The order is', 72, 700)}0.5 w 142 697 m 202 697 l S ${line('or more, and', 212, 700)}`;
    expect((await convert([{ content }])).texts).toEqual([expect.stringMatching(/^The order is\s_+\sor more, and$/)]);
  });

  test('one over the blanks behind its label is whole', async () => {
    const content = `${line(`Born in${' '.repeat(30)}`, 72, 700)} 0.5 w 108 698 m 300 698 l S`;
    expect((await convert([{ content }])).texts).toEqual([expect.stringMatching(/^Born in ?_{10,}$/)]);
  });

  test('those in a frame that only reach its side', async () => {
    const content = `0.5 w 72 600 400 100 re S 150 668 m 300 668 l S 350 668 m 472 668 l S 120 638 m 472 638 l S
      ${line('Passport', 78, 673)}${line('Nr.', 320, 673)}${line('Name', 78, 643)}`;
    const { page, part } = await convert([{ content }]);
    expect(blocksOf(page).map(block => block.type === 'table' && block.cells.length)).toEqual([1]);
    expect(part('document').match(/<w:pBdr>/g)).toHaveLength(3);
  });

  test('those that a browser printed, and which of two circles was chosen', async () => {
    const content = `0 0 1 rg 72 698 10 10 re f 1 G 74 703 m 76 701 l 80 706 l S 0 G ${line('Read', 90, 700)}
      ${circle(78, 683, 5)} S ${circle(78, 683, 3)} f ${line('Yes', 90, 680)} ${circle(78, 663, 5)} S ${line('No', 90, 660)}`;
    const { texts, part } = await convert([{ content }]);
    expect(texts).toEqual(['☒ Read', '◉ Yes', 'No']);
    const signs = [...part('numbering').matchAll(/<w:lvl w:ilvl="0".*?w:lvlText w:val="(.)"/gs)].map(([, sign]) => sign);
    expect(signs.at(-1)).toBe('○');
  });

  test('the entries of a row keep their distance, also where signs part their letters', async () => {
    const heads = ['U-0', 'U-0', 'R/W-0', 'R/W-0'].map((head, at) => `1 0 0 1 ${72 + 40 * at} 700 Tm (${head}) Tj`);
    const { texts } = await convert([{ content: `BT /F1 11 Tf ${heads.join(' ')} ET` }]);
    expect(texts).toEqual(['U-0\tU-0\tR/W-0\tR/W-0']);
  });

  test('boxes and texts on one line stay on one', async () => {
    const content = `72 698 10 10 re S 172 698 10 10 re S ${line('Single', 90, 700)}${line('Married', 190, 700)}${line('Code', 72, 680)}`;
    expect((await convert([{ content }])).texts).toEqual(['☐ Single\t☐ Married', 'Code']);
  });

  test('the black bars of a chart are no blacked-out words, and a picture that is painted three times is one', async () => {
    const bars = ['Germany', 'France', 'Italy'].map(
      (name, index) => `${line(name, 72, 700 - 20 * index)} 130 ${697 - 20 * index} ${150 - 40 * index} 12 re f`,
    );
    const picture = 'q 90 0 0 90 72 300 cm /I Do Q ';
    const { part, page } = await convert([withImage(bars.join(' ') + picture.repeat(3))], { objects: [jpeg(90).object] });
    expect(part('document')).not.toContain('█');
    expect(picturesOf(page).filter(({ drawing }) => !drawing)).toHaveLength(1);
  });

  test('a boxed word leaves its paragraph whole', async () => {
    const text = [700, 687, 674].map(y => line(SENTENCE, 72, y)).join('');
    const { texts } = await convert([{ content: `${text} 91.3 684 29.5 12 re S` }]);
    expect(texts).toEqual([[SENTENCE, SENTENCE, SENTENCE].join(' ')]);
  });

  test('highlighted words are text on the colour of the marker', async () => {
    const entries = '/Annots[<</Subtype/Highlight/C[1 1 0]/Rect[70 695 140 712]/QuadPoints[70 712 140 712 70 695 140 695]>>]';
    const { texts, pictures, part } = await convert([{ content: line('Marked words', 72, 700), entries }]);
    expect([texts, pictures]).toEqual([['Marked words'], 0]);
    expect(part('document')).toMatch(/<w:shd [^>]*w:fill="FFFF00"[^>]*>.*Marked words/s);
  });

  test('white text on a shape that is not written is shaded in its colour', async () => {
    const text = [700, 687, 674].map(y => line(SENTENCE, 72, y)).join('');
    const { paragraphs } = await convert([{ content: `0 0 1 rg 60 660 m 400 660 l 410 720 l 60 720 l f 1 g ${text}` }]);
    expect(paragraphs.map(({ xml }) => /<w:shd [^>]*w:fill="(\w+)"/.exec(xml)?.[1])).toEqual(['0000FF']);
  });

  test('so is one white word in a black line', async () => {
    const { part } = await convert([{ content: `111 697 22 12 re f 1 g ${line('B', 118, 700)} 0 g ${line('Total', 72, 700)}` }]);
    expect(part('document')).toMatch(/<w:shd [^>]*w:fill="000000"[^>]*\/>(?:(?!<w:r>).)*>B</);
  });

  test('text on a card with round corners, and around a badge, is no picture', async () => {
    const rounded = (x: number, y: number, across: number, high: number, r: number) => {
      const [right, top] = [x + across, y + high];
      return `${x + r} ${y} m ${right - r} ${y} l ${right} ${y} ${right} ${y + r} y ${right} ${top - r} l ${right} ${top} ${right - r} ${top} y
        ${x + r} ${top} l ${x} ${top} ${x} ${top - r} y ${x} ${y + r} l ${x} ${y} ${x + r} ${y} y h`;
    };
    const content = `.8 .8 1 rg ${rounded(60, 690, 300, 30, 8)} f .8 0 0 rg ${rounded(100, 637, 20, 12, 6)} f 0 g
      ${line('Keep the receipt', 72, 700)} ${line('Press', 72, 640)} ${line('to go on', 122, 640)} 1 g ${line('OK', 102, 640)}`;
    const { part, texts, pictures } = await convert([{ content }]);
    expect({ texts, pictures }).toEqual({ texts: ['Keep the receipt', 'Press OK to go on'], pictures: 0 });
    expect(part('document').match(/w:fill="\w+"/g)).toEqual(['w:fill="CCCCFF"', 'w:fill="CC0000"']);
  });

  test("slides keep their text before a ground that all share, and titles lose their shadows' pictures", async () => {
    const ring = (radius: number) =>
      `${680 + radius} 500 m ${680 + radius} ${500 + 2 * radius} ${680 - radius} ${500 + 2 * radius} ${680 - radius} 500 c S`;
    const pattern = '/Pattern cs /P scn 0 0 720 540 re f';
    const [image, mask, tile] = [3, 3, 3].map((count, index) => `${pageObject(count) + index} 0 R`);
    const slide = (title: string): PageSketch => ({
      size: [720, 540],
      content: `.1 .2 .4 rg 0 0 720 540 re f ${pattern} .8 G ${ring(50)} ${ring(30)} q 300 0 0 40 60 420 cm /S Do Q 1 g ${line(title, 70, 430, 32)}${line('Water', 90, 340, 20)}`,
      resources: `/XObject<</S ${image}>>/Pattern<</P ${tile}>>`,
    });
    const grey = (bytes: string, entries = '') =>
      stream(bytes, `/Subtype/Image/Width 8/Height 2/BitsPerComponent 8/ColorSpace/DeviceGray${entries}`);
    const titles = ['Why trees matter', 'What they need', 'What we do'];
    const { part, texts, page, pictures } = await convert(titles.map(slide), {
      objects: [
        grey('0'.repeat(16), `/SMask ${mask}`),
        grey('\x50' + '\0'.repeat(15)),
        stream(
          '.2 .3 .5 rg 0 0 5 5 re f',
          '/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 20 20]/XStep 20/YStep 20/Resources<<>>',
        ),
      ],
    });
    expect([texts, pictures]).toEqual([titles.flatMap(title => [title, 'Water']), 1]);
    expect(page.bands.flatMap(({ blocks }) => blocks).map(({ type }) => type)).toEqual(['paragraph', 'paragraph']);
    expect(part('header1')).toMatch(/behindDoc="1"/);
    expect(part('document')).not.toContain('<w:drawing>');
  });

  test('a nearly clear picture across many lines is a watermark, and stays', async () => {
    const text = Array.from({ length: 12 }, (_, row) => line(SENTENCE, 72, 600 - 13 * row)).join('');
    const [image, mask] = [reference(), reference(1)];
    const grey = (entries: string) => `/Subtype/Image/Width 8/Height 2/BitsPerComponent 8/ColorSpace/DeviceGray${entries}`;
    const { pictures } = await convert(
      [{ content: `${text}q 400 0 0 150 72 450 cm /S Do Q`, resources: `/XObject<</S ${image}>>` }],
      {
        objects: [stream('0'.repeat(16), grey(`/SMask ${mask}`)), stream('\x50' + '\0'.repeat(15), grey(''))],
      },
    );
    expect(pictures).toBe(1);
  });

  test('white cells that are painted over the grey ground of their table stay white', async () => {
    const lines = [640, 660, 680].map(y => `72 ${y} m 372 ${y} l`).concat([72, 222, 372].map(x => `${x} 640 m ${x} 680 l`));
    const texts = ['Rent', '36.00', 'Total', '36.00'].map((text, at) => line(text, 76 + 150 * (at % 2), 666 - 20 * (at >> 1)));
    const content = `.9 g 72 640 300 40 re f 1 g 72 660 150 20 re f 222 660 150 20 re f 0 g ${lines.join(' ')} S ${texts.join('')}`;
    const { page } = await convert([{ content }]);
    const fills = blocksOf(page).flatMap(block =>
      block.type === 'table' ? block.cells.map(({ fill }) => fill !== undefined) : [],
    );
    expect(fills).toEqual([false, false, true, true]);
  });

  test('the coloured rows of a table are no ground, also where they run off the page', async () => {
    const row = (y: number, texts: string[]) => texts.map((text, index) => line(text, 72 + 200 * index, y)).join('');
    const content = `0 0 1 rg 0 694 595 20 re f .8 g 0 654 595 20 re f 1 g ${row(700, ['Course', 'Fee'])} 0 g
      ${row(680, ['Yoga', '36.00'])} ${row(660, ['Boxing', '14.40'])}`;
    const { page } = await convert([{ content }]);
    const fills = blocksOf(page).flatMap(block => (block.type === 'table' ? block.cells.map(({ fill }) => fill?.join()) : []));
    expect([page.ground, fills]).toEqual([
      undefined,
      ['0,0,1', '0,0,1', undefined, undefined, ...Array(2).fill(expect.stringMatching(/^0\.8/))],
    ]);
  });

  test.each([
    { why: 'a colour', ground: '0 0 .4 rg 0 0 595 842 re f' },
    { why: 'a photo', ground: 'q 595 0 0 600 0 242 cm /I Do Q' },
  ])('a white panel on $why stays white behind its text, and a dashed line dashed', async ({ ground }) => {
    const dashed = '1 G 4 w [60 60] 0 d 0 810 m 595 830 l S';
    const content = `${ground} ${dashed} 1 g 60 600 400 200 re f 0 g ${line(SENTENCE, 72, 700)}`;
    const { page } = await convert([withImage(content)], { objects: [jpeg(40).object] });
    const [behind] = page.ground!;
    const colourAt = (x: number, y: number) =>
      destroyAfter(new mupdf.Image(new Uint8Array(behind!.data)).toPixmap(), pixmap => {
        const [left, top, right, bottom] = behind!.bbox;
        const [column, row] = [
          ((x - left) / (right - left)) * pixmap.getWidth(),
          ((y - top) / (bottom - top)) * pixmap.getHeight(),
        ];
        return pixmap.getPixels()[Math.floor(row) * pixmap.getStride() + Math.floor(column) * pixmap.getNumberOfComponents()]!;
      });
    expect([colourAt(200, 200) > 240, colourAt(20, 200) < 80]).toEqual([true, true]);
    expect([colourAt(30, 31) > 240, colourAt(90, 29) < 80]).toEqual([true, true]);
  });

  test('a page in one colour keeps it, behind its text', async () => {
    const { page, texts } = await convert([{ content: `0 0 1 rg -9 -9 900 900 re f 1 g ${line('Orchard', 72, 700)}` }]);
    expect([texts, page.ground?.map(({ format, behind }) => [format, behind])]).toEqual([['Orchard'], [['jpg', true]]]);
  });

  test.each([
    { why: 'two', inks: '/A/B', mix: '1 0', tint: '{0 0}' },
    { why: 'five', inks: '/A/B/C/D/E', mix: '1 0 0 0 0', tint: '{pop}' },
  ])('so does one in a mixture of $why inks', async ({ inks, mix, tint }) => {
    const domain = mix.replace(/\d/g, '0 1');
    const mixed = stream(tint, `/FunctionType 4/Domain[${domain}]/Range[0 1 0 1 0 1 0 1]`);
    const resources = `/ColorSpace<</N[/DeviceN[${inks}]/DeviceCMYK ${reference()}]>>`;
    const content = `/N cs ${mix} scn -9 -9 900 900 re f 1 g ${line('Orchard', 72, 700)}`;
    const { page, texts } = await convert([{ content, resources }], { objects: [mixed] });
    expect([texts, page.ground?.length]).toEqual([['Orchard'], 1]);
  });

  test('letters that are one colour under a finer mask keep their edges, and those of one line their order', async () => {
    const grey = (width: number, height: number, entries = '') =>
      `/Subtype/Image/Width ${width}/Height ${height}/BitsPerComponent 8/ColorSpace/DeviceGray${entries}`;
    const objects = [stream('\0', grey(1, 1, `/SMask ${reference(1)}`)), stream('\0\x7f'.repeat(2000), grey(400, 10))];
    const piece = (x: number, y: number, width: number) => `q ${width} 0 0 20 ${x} ${y} cm /S Do Q `;
    const content = `${piece(72, 700, 100)}${line(SENTENCE, 72, 650)}${piece(72, 600, 100)}${piece(171, 600, 12)}${piece(182, 600, 100)}`;
    const { page } = await convert([{ content, resources: `/XObject<</S ${reference()}>>` }], { objects });
    const [first, ...others] = picturesOf(page);
    expect(destroyAfter(new mupdf.Image(new Uint8Array(first!.data)), image => image.getWidth())).toBeGreaterThanOrEqual(400);
    expect(others.map(({ bbox }) => Math.round(bbox[2] - bbox[0]))).toEqual([213]);
  });

  test('an item keeps its bullet before it, though its words stand in the middle of their cell', async () => {
    const words = 'twenty letters wide.'; // 110 points
    const grid = [600, 620, 640].map(y => `72 ${y} m 222 ${y} l`).join(' ') + ' 72 600 m 72 640 l 222 600 m 222 640 l S';
    const items = [606, 626]
      .map(y => `84 ${y + 1} m 87 ${y + 1} l 85.5 ${y + 4} l f ${line(words, 92, y).replace('/F1', '/F2')}`)
      .join('');
    const { page } = await convert([{ content: `${grid} ${items}` }]);
    expect(paragraphsOf(page).map(({ align, marker }) => [align, marker?.text])).toEqual(Array(2).fill(['left', '•']));
  });

  test('the entries under a heading of drawn letters are text', async () => {
    const letters = [200, 208, 216].map(x => `${x} 700 m ${x + 3} 709 l ${x + 6} 700 l h f`).join(' ');
    const entries = ['1. Soup', '2. Salad'].map((name, index) => line(`${name} ${'.'.repeat(70)} 4,90`, 72, 686 - 13 * index));
    const { texts, pictures } = await convert([{ content: letters + entries.join('') }]);
    expect([texts.filter(text => text.endsWith('4,90')).length, pictures]).toEqual([2, 1]);
  });

  test('the numbers beside and above the cells of a square stay there', async () => {
    const places = [0, 1, 2, 3, 4, 5];
    const cells = places.flatMap(row => places.map(at => `${80 + 14 * at} ${640 - 12 * row} 14 12 re S `));
    const letters = places.flatMap(row => places.map(at => line('ABCDEFGHIJK'[row + at]!, 84 + 14 * at, 643 - 12 * row, 8)));
    const numbers = places.map(at => line(`${at}`, 70, 643 - 12 * at, 8)).join('') + line(places.join('   '), 85, 656, 8);
    const { page, texts } = await convert([{ content: [...cells, ...letters, numbers].join('') }]);
    const square = blocksOf(page).filter(block => block.type === 'table');
    const rows = places.map(row => `${row}${'ABCDEFGHIJK'.slice(row, row + 6)}`);
    expect(square.flatMap(paragraphsInCells).map(paragraphText).join('')).toBe(rows.join(''));
    expect(texts[0]).toBe(places.join('\t'));
  });

  test('a triangle keeps its corners, and not the sentence close above it', async () => {
    const triangle = '60 680 m 62 640 l 120 650 l h S ';
    const corners = line('K', 58, 684) + line('J', 56, 630) + line('I', 124, 648);
    const { texts, pictures } = await convert([{ content: line(SENTENCE, 60, 696) + triangle + corners }]);
    expect([texts, pictures]).toEqual([[SENTENCE], 1]);
  });

  test('one dish a line makes no sentence, where the lines of a longer one stand closer', async () => {
    const dishes = ['Bacon with two eggs and potatoes', 'Steak with two eggs and potatoes', 'Sausage with eggs and potatoes'];
    const all = [...dishes, 'Escalope with fried potatoes'];
    const long = line('Chicken with fried potatoes and ', 400, 700) + line('curry mayonnaise', 400, 687);
    const { texts } = await convert([{ content: long + all.map((dish, at) => line(dish, 400, 660 - 20 * at)).join('') }]);
    expect(texts.slice(-4)).toEqual(all);
  });

  test('a letter of straight lines stays beside the others of a drawn name', async () => {
    const letter = (x: number) => `${x} 700 m ${x + 6} 700 l ${x + 3} 708 l f `;
    const [left, right] = [100, 106];
    const last = `${left} 700 m ${left} 708 l ${right} 708 l ${right} 700 l ${left} 700 l S`;
    const { page } = await convert([{ content: `${letter(80)}${letter(90)}${last} ${line(SENTENCE, 72, 600)}` }]);
    expect(picturesOf(page).map(({ bbox }) => bbox[2] > right)).toEqual([true]);
  });

  test('a chart in a frame is a picture with its labels, and no table', async () => {
    const bars = [40, 80, 60].map((height, index) => `${110 + 40 * index} 520 20 ${height} re f`).join(' ');
    const chart = `100 500 140 120 re S 100 520 m 240 520 l S 0 0 1 rg ${bars} ${line('2024', 110, 505, 8)}`;
    expect(await convert([{ content: chart }])).toMatchObject({ pictures: 1, tables: 0, texts: [] });
  });

  test('a picture that shows through letters is their colour, and no box on them', async () => {
    const content = `q BT 7 Tr /F1 11 Tf 72 700 Td (Honey from our garden, 6.00) Tj ET 200 0 0 20 70 695 cm /I Do Q`;
    const { texts, pictures } = await convert([withImage(content)], { objects: [jpeg(0).object] });
    expect([texts, pictures]).toEqual([['Honey from our garden, 6.00'], 0]);
  });

  test('a frame that is thicker on one side is no dark cell', async () => {
    const { texts, tables, part } = await convert([
      { content: `72 500 300 100 re 73 503 298 96 re f* ${line('Customer', 80, 550)}` },
    ]);
    expect([texts, tables, part('document').includes('<w:shd')]).toEqual([['Customer'], 1, false]);
  });

  test('a box of which a clip shows only a part is the line, the bar or the frame that one sees', async () => {
    const seen = (clip: string) => `q ${clip} n 0 0 595 842 re f Q `;
    const strip = (...box: number[]) => seen(`${box.join(' ')} re W`);
    const [side, left] = [
      strip(300, 600, 1, 100),
      strip(72.01, 600, 1, 40) + strip(72.01, 670, 1, 30) + strip(72.02, 640, 1, 30),
    ];
    const lines = `${strip(72, 600, 229, 1)}${strip(72, 700, 229, 1)}${left}${side}`;
    const frame = seen('72 500 229 60 re 73 501 227 58 re W*');
    const bars = [40, 80, 60].map((height, index) => strip(100 + 40 * index, 300, 20, height)).join('');
    const { page, texts } = await convert([
      { content: `${lines}${frame}0 0 1 rg ${bars}0 g ${line('Customer', 80, 650)}${line('Amount due', 80, 530)}` },
    ]);
    expect(blocksOf(page)).toMatchObject([
      { type: 'table', ruled: true },
      { type: 'table', ruled: true },
      { type: 'picture', drawing: true },
    ]);
    expect([texts, page.ground]).toEqual([['Customer', 'Amount due'], undefined]);
  });

  test.each([
    { why: 'filled', box: (x: number) => `.85 g ${x} 600 90 40 re f 0 g` },
    { why: 'outlined', box: (x: number) => `${x} 600 90 40 re S` },
    { why: 'framed together', box: (x: number) => `${x} 600 90 40 re S 60 590 250 70 re S` },
  ])('a diagram whose boxes are $why is one picture', async ({ box }) => {
    const arrow = '162 620 m 194 620 l S 194 624 m 200 620 l 194 616 l f';
    const content = `${box(72)} ${line('Read', 80, 616)} ${arrow} ${box(200)} ${line('Write', 210, 616)} ${line(SENTENCE, 72, 500)}`;
    expect(await convert([{ content }])).toMatchObject({ texts: [SENTENCE], pictures: 1, tables: 0 });
  });

  test('the text of a table that a drawing reaches around is not in its picture too', async () => {
    const art = '72 630 m 300 630 l 290 645 l 72 645 l f 320 580 m 450 580 l 400 645 l f';
    const grid =
      [560, 580, 600, 620].map(y => `72 ${y} m 300 ${y} l`).join(' ') +
      ' 72 560 m 72 620 l 180 560 m 180 620 l 300 560 m 300 620 l S';
    const cells = [566, 586, 606].map(y => line('Height', 80, y) + line('120 cm', 190, y)).join('');
    const { page, texts } = await convert([{ content: `${art} ${grid} 1 0 0 rg ${cells}` }]);
    expect([texts.join(' ').split('Height').length, redsIn(page)]).toEqual([4, [0]]);
  });

  test('the title beside an icon, whose picture would cut into the line below', async () => {
    const icon = '60 600 m 108 640 l 70 665 l f';
    const text = `${line('In short:', 112, 650, 18)}${line('Use warm water with a little soap in it to clean the box', 130, 625, 12)}`;
    const { page, texts } = await convert([{ content: `${icon} ${text}` }]);
    expect(texts.join(' ')).toContain('In short: Use warm water');
    expect(picturesOf(page).map(({ bbox }) => bbox[2] < 112)).toEqual([true]);
  });

  test('dots to sign on, with small print below', async () => {
    const signed = `${line('\\205'.repeat(20), 72, 300)}${line('date', 110, 294, 6)}`;
    const { page, texts } = await convert([{ content: `72 500 m 300 500 l S ${line(SENTENCE, 72, 400)} ${signed}` }]);
    expect([page.formulas, texts.join(' ').includes('……'), texts.join(' ').includes('date')]).toEqual([undefined, true, true]);
  });

  test('a large sign in the text below a drawing wipes no label out of its picture', async () => {
    const art = '72 660 m 300 660 l 200 574 l f';
    const key = [
      `BT /F1 30 Tf 68 541 Td (O) Tj /F1 9 Tf 26 0 Td (${SENTENCE}) Tj ET`,
      line(SENTENCE, 94, 530, 9),
      line(SENTENCE, 94, 519, 9),
    ];
    const { page, texts } = await convert([
      { content: `${art} 1 0 0 rg ${line('Handle with care', 150, 562, 9)} 0 g ${key.join(' ')}` },
    ]);
    expect([texts.join(' ').includes('Handle'), redsIn(page)[0]! > 100]).toEqual([false, true]);
  });

  test('boxes that touch are part of the drawing whose lines lead to them, and no table', async () => {
    const boxes = `300 600 80 20 re 300 620 80 20 re S ${line('Port 1', 310, 606)} ${line('Port 2', 310, 626)}`;
    const lines = '380 610 m 420 610 l 420 630 l 380 630 l S 200 560 m 300 610 l S';
    expect(await convert([{ content: `${boxes} ${lines} ${line(SENTENCE, 72, 400)}` }])).toMatchObject({
      texts: [SENTENCE],
      pictures: 1,
      tables: 0,
    });
  });

  test('a drawing keeps its lines and labels within the frame and above the title block of its sheet', async () => {
    const frame = '30 30 552 732 re 300 30 282 30 re 300 60 282 30 re 440 30 m 440 90 l S';
    const block = line('Drawn by', 306, 70) + line('Mary Poole', 446, 70) + line('Scale', 306, 40) + line('1 to 50', 446, 40);
    const plot = `100 400 m 400 380 l 420 600 l 120 640 l s 200 450 80 60 re S 380 390 m 400 450 l S ${line('House', 220, 480)}`;
    const { page, texts } = await convert([{ content: `${frame} ${plot} ${block} ${line(SENTENCE, 60, 200)}` }]);
    expect(texts).toEqual([SENTENCE, 'Drawn by', 'Mary Poole', 'Scale', '1 to 50']);
    const cells = blocksOf(page).flatMap(block => (block.type === 'table' ? block.cells : []));
    expect(cells[0]!.blocks[0]).toMatchObject({ type: 'picture', drawing: true });
  });

  test('a map keeps its roads, with turned names or beside text in a ruled box; what long text lies on is told of', async () => {
    const map = '.8 g 100 300 m 400 320 l 380 600 l 120 580 l f 0 g ';
    const names = (matrix: string, place: (step: number) => string) =>
      [0, 13, 26].map(step => `BT /F1 11 Tf ${matrix} ${place(step)} Tm (${SENTENCE}) Tj ET `).join('');
    const turned = names('0 1 -1 0', step => `${200 + step} 310`);
    const level = names('1 0 0 1', step => `150 ${400 + step}`);
    const above = [760, 730, 700, 670].map(y => line(SENTENCE, 72, y)).join('');
    const texts = Array<string>(4).fill(SENTENCE);
    const boxed = `40 240 540 380 re 40 280 m 580 280 l 200 240 m 200 280 l 400 240 m 400 280 l S ${line('Harbour', 200, 450)}${line(SENTENCE, 410, 500, 6)}`;
    const [byTurned, byLevel, inBox] = await Promise.all(
      [turned, level, boxed].map(content => convert([{ content: map + content + above }])),
    );
    expect(byTurned).toMatchObject({ pictures: 1, texts });
    expect(byTurned!.page).not.toHaveProperty('lostDrawings');
    expect(byLevel!.page).toMatchObject({ lostDrawings: 1 });
    expect(inBox).toMatchObject({ pictures: 1, texts: [...texts, SENTENCE] });
  });

  const grid = '72 440 200 40 re 72 460 m 272 460 l 172 440 m 172 480 l S ';
  const cells = [446, 466].map(y => line('Height', 80, y) + line('120 cm', 180, y)).join('');
  test.each([
    { why: 'a cross of two lines, which keeps its place', drawn: '300 500 m 320 500 l 310 490 m 310 510 l S', lost: 0 },
    { why: 'a cross of two lines in a cell', drawn: `${grid}${cells}240 450 m 256 450 l 248 444 m 248 456 l S`, lost: 1 },
    { why: 'a stroke in an empty cell', drawn: `${grid}${cells}272 440 40 40 re 292 450 m 292 470 l S`, lost: 1 },
    {
      why: 'a barcode, which keeps its place',
      drawn: `${Array.from({ length: 20 }, (_, bar) => `${300 + 3 * bar} 500 1 20 re`).join(' ')} f`,
      lost: 0,
    },
    { why: 'an arrow in a cell', drawn: `${grid}${cells}240 450 m 256 450 l S 256 447 m 262 450 l 256 453 l f`, lost: 1 },
    { why: 'a coloured square in a cell', drawn: `${grid}${cells}1 0 0 rg 245 444 10 10 re f`, lost: 1 },
    { why: 'two squares close to each other', drawn: `${grid}${cells}1 0 0 rg 230 444 10 10 re 245 444 10 10 re f`, lost: 1 },
    { why: 'squares in two cells', drawn: `${grid}${cells}1 0 0 rg 245 444 10 10 re 130 464 10 10 re f`, lost: 2 },
    { why: 'an arrow between texts, a picture in Word', drawn: '300 500 m 320 500 l S 320 496 m 328 500 l 320 504 l f', lost: 0 },
    { why: 'a coloured square between texts, a picture too', drawn: '1 0 0 rg 300 500 10 10 re f', lost: 0 },
    {
      why: 'a square before its words, a bullet in Word',
      drawn: `1 0 0 rg 72 500 8 8 re f 0 g ${line('Rent', 86, 500)}`,
      lost: 0,
    },
    { why: 'a square under a white one', drawn: `${grid}${cells}1 0 0 rg 245 444 10 10 re f 1 g 244 443 12 12 re f`, lost: 0 },
    { why: 'the pale ground of a part of a cell', drawn: `${grid}${cells}.85 g 230 444 30 12 re f`, lost: 0 },
    { why: 'the ground behind words', drawn: `0 0 .6 rg 72 496 200 14 re f 1 g ${line('Your invoice', 76, 500)}`, lost: 0 },
    { why: "a table's lines and grounds", drawn: `.5 .8 .5 rg 72 460 200 20 re f 0 g ${grid}${cells}`, lost: 0 },
    {
      why: 'a line under words, one between texts and one to write on',
      drawn: `72 697 m 200 697 l 72 600 m 500 600 l 72 500 m 200 500 l S`,
      lost: 0,
    },
    { why: 'a box with round corners', drawn: '300 500 m 400 500 l 406 500 406 506 406 506 c 406 540 l S', lost: 0 },
    { why: 'lone short lines', drawn: '300 500 m 320 500 l 300 400 m 300 420 l S', lost: 0 },
  ])('$why: $lost told of as lost', async ({ drawn, lost }) => {
    const texts = [700, 687, 674, 300, 287].map(y => line(SENTENCE, 72, y)).join('');
    const { page } = await convert([{ content: texts + drawn }]);
    expect(page.lostDrawings ?? 0).toBe(lost);
  });

  test('a line that goes on past its words is no underline', async () => {
    const row = (y: number) => `${line('Signed:', 72, y)} 72 ${y - 2} m 400 ${y - 2} l S`;
    const { part } = await convert([{ content: `${row(600)} ${line('Read me', 72, 560)} 72 558 m 116 558 l S` }]);
    expect(
      part('document')
        .match(/<w:u .*?<w:t[^>]*>[^<]*/gs)!
        .map(run => run.split('>').at(-1)),
    ).toEqual(['Read me']);
    expect(part('document')).toContain('<w:pBdr><w:bottom');
  });

  test('nor is a longer one in another colour; a white one on a coloured page stays, too', async () => {
    const heading = `${line('Read me', 72, 560)} 1 1 0 RG 70 557 m 130 557 l S`;
    const { part } = await convert([
      { content: heading },
      { content: `0 0 1 rg 0 0 900 900 re f 1 g 1 G ${line('Read me', 72, 560)} 70 540 m 300 540 l S` },
    ]);
    const colours = part('document')
      .match(/<w:bottom [^>]*>/g)
      ?.map(border => /w:color="(\w+)"/.exec(border)?.[1]);
    expect([colours, part('document').includes('<w:u ')]).toEqual([['FFFF00', 'FFFFFF'], false]);
  });

  test.each([
    { why: 'of a title, with its blanks', gap: 2.4, isDrawn: () => true },
    { why: "of a program's text, without any", gap: 1.8, isDrawn: (letter: string) => letter !== ' ' },
  ])('words stay words where their letters are drawn apart: those $why', async ({ gap, isDrawn }) => {
    // All letters are as wide as each other.
    const [letter, blank] = [0.722 * 11 + gap, 0.278 * 11 + gap];
    const title = 'DU UND NUR DU';
    const placeOf = (at: number) => 72 + letter * at - (letter - blank) * (title.slice(0, at).split(' ').length - 1);
    const letters = [...title].map((sign, at) => (isDrawn(sign) ? line(sign, placeOf(at), 600) : '')).join('');
    expect((await convert([{ content: letters + line(SENTENCE, 72, 500) }])).texts).toEqual([title, SENTENCE]);
  });

  test('lines of text keep the coloured bars on which they stand', async () => {
    const bars = [600, 580].map(y => `.8 .9 1 rg 66 ${y} 400 14 re f 0 g ${line('Balance due', 72, y + 4)}`).join(' ');
    const { part } = await convert([{ content: `${bars} ${line(SENTENCE, 72, 500)}` }]);
    expect(part('document').match(/(?<=<w:pPr>(?:(?!<\/w:pPr>).)*)<w:shd [^>]*w:fill="CCE5FF"/gs)).toHaveLength(2);
  });

  test('a map of a thousand pieces is one picture, with labels that would be read as paragraphs', async () => {
    const pieces = Array.from({ length: 40 * 30 }, (_, piece) => {
      const [x, y] = [100 + 10 * (piece % 40), 300 + 10 * Math.floor(piece / 40)];
      return `${x} ${y} m ${x + 10} ${y + 10} l S`;
    });
    const labels = [520, 507, 494, 481, 468, 455, 442, 429].map(y => line('Mill Road', 250, y)).join('');
    const content = `${pieces.join(' ')} ${labels}${line('Harbour', 80, 400)}${line(SENTENCE, 72, 700)}`;
    expect(await convert([{ content }])).toMatchObject({ pictures: 1, texts: [SENTENCE] });
  });

  test('the log of a borehole is a picture of the page: beside other layers, its text would be untrue', async () => {
    const layers = Array.from({ length: 20 }, (_, layer) => {
      const y = 100 + 30 * layer;
      const text =
        line('Clay', 80, y + 10) + line(`${300 - 15 * layer} m`, 300, y + 10) + line('Marl and limestone', 360, y + 10);
      return `.8 g 200 ${y} m 280 ${y} l 270 ${y + 15} l 280 ${y + 30} l 200 ${y + 30} l f 0 g 60 ${y} m 560 ${y} l S ${text}`;
    });
    const { page, texts } = await convert([{ content: `${layers.join(' ')} 60 100 m 60 700 l S` }]);
    expect([page.scanned, texts.filter(Boolean)]).toEqual([true, []]);
  });

  test('a drawn column that lines join to the text beside it stays in its place', async () => {
    const column = '.8 g 100 300 m 160 310 l 150 600 l 110 590 l f 0 g 100 450 m 500 450 l 100 380 m 420 380 l S ';
    const text = [470, 457, 444, 431, 418, 405, 392].map(y => line(SENTENCE, 200, y)).join('');
    const { page } = await convert([{ content: column + text + line(SENTENCE, 72, 700) }]);
    expect(page.overlays).toMatchObject([{ type: 'picture', behind: true, bbox: [100, 242, 160, 542] }]);
    expect(page).not.toHaveProperty('lostDrawings');
  });

  test('a form whose frame joins its shaded headings is no diagram, and keeps its text', async () => {
    const headings = [700, 560].map((y, index) => `.8 g 72 ${y} 400 16 re f 0 g ${line(`Section ${index + 1}`, 250, y + 4)}`);
    const frame = `72 500 400 216 re ${[670, 640, 610, 580].map(y => `72 ${y} m 472 ${y} l`).join(' ')} S 72 698 m 472 698 l 472 700 l 72 699 l f`;
    const labels = [680, 650, 620, 590, 540, 520].map(y => line(SENTENCE, 80, y));
    const { texts } = await convert([{ content: [...headings, frame, ...labels].join(' ') }]);
    expect(texts.join(' ').split(SENTENCE)).toHaveLength(7);
  });

  test('an icon beside a title in a frame leaves the title text, and cells that are tinted twice are no bars', async () => {
    const icon = '.2 .4 .8 rg 430 640 m 450 640 l 440 660 l f 0 g ';
    const title = `72 620 400 60 re S ${icon}${line('Invoice of 29 January', 90, 650, 16)}`;
    const tints = [500, 470, 440].flatMap(y => [`72 ${y} 250 14 re`, `322 ${y} 90 14 re`, `412 ${y} 60 14 re`]);
    const rows = [503, 488, 473, 458, 443].map((y, row) => line(`Tax ${row + 1}`, 80, y) + line(`${row}.50`, 420, y));
    const table = `72 430 400 90 re S .8 g ${tints.map(tint => `${tint} f ${tint} f`).join(' ')} 0 g ${rows.join('')}`;
    const { page, texts } = await convert([{ content: title + table }]);
    expect(blocksOf(page)).toMatchObject([{ type: 'table' }, { type: 'table' }]);
    expect(texts.join(' ')).toMatch(/^Invoice of 29 January Tax 1.*Tax 5/);
  });

  test('a pie chart keeps its slices, though three lines of labels lie beside them', async () => {
    const slices = '1 0 0 rg 200 500 m 300 500 l 200 600 l f 0 0 1 rg 200 500 m 100 500 l 200 400 l f 0 g ';
    const labels = ['Georgia', '5%', '8%'].map((label, row) => line(label, 110, 560 - 13 * row)).join('');
    expect(await convert([{ content: slices + labels + line(SENTENCE, 72, 300) }])).toMatchObject({
      texts: [SENTENCE],
      pictures: 1,
    });
  });

  test('the heads over the columns of a timetable that is a drawing are in its picture', async () => {
    const row = (texts: string[], y: number) =>
      `BT /F1 6 Tf 130 ${y} Td [${texts.map(text => `(${text})`).join(' -900 ')}] TJ ET\n`;
    const times = Array.from({ length: 16 }, (_, at) => `${at + 10}35`);
    const rows = [695, 680, 665, 650].map(y => line('Stop', 72, y) + row(times, y)).join('');
    const tints = '1 0.9 0.8 rg 60 690 410 15 re f 60 660 410 15 re f';
    const arrow = '1 0.5 0 rg 420 645 m 450 645 l 465 675 l 450 706 l 420 706 l h f 0 g';
    const heads = row(Array(16).fill('U17'), 709);
    const { texts, page } = await convert([{ content: `${tints} ${arrow} ${heads}${rows}` }]);
    expect([texts.join(), picturesOf(page).length]).toEqual(['', 1]);
  });

  test('commands on grounds of their own are no bars, and stay beside what they do', async () => {
    const entries = [
      { command: 'make all', wide: 30, does: 'Builds the book and its index' },
      { command: 'make r', wide: 24, does: 'Draws the plots' },
      { command: 'make clean', wide: 41, does: 'Removes what was built' },
    ];
    const content = entries.map(({ command, wide, does }, row) => {
      const y = 700 - 13 * row;
      return `.9 .95 1 rg 69 ${y - 3} ${wide + 6} 10 re f 0 g ${line(command, 72, y, 8)}${line(does, 180, y, 10)}`;
    });
    const { texts } = await convert([{ content: content.join('') }]);
    expect(texts).toEqual(entries.flatMap(({ command, does }) => [command, does]));
  });

  test("a framed chart's grid lines and bars make no table", async () => {
    const gridLines = [150, 200, 250, 300, 350].map(x => `${x} 520 m ${x} 680 l`).join(' ');
    const bars = [90, 130, 170].map((length, row) => `150 ${535 + 50 * row} ${length} 25 re B`).join(' ');
    const drawing = `72 500 320 200 re 150 520 200 160 re ${gridLines} S 0.7 g ${bars} 0 g `;
    const { page } = await convert([{ content: drawing + line('45', 160, 543) + line('North', 90, 543) }]);
    expect(blocksOf(page)).toMatchObject([{ type: 'picture', drawing: true }]);
  });

  test('a chart in the cell of a table keeps the key below its curves', async () => {
    const cells = '72 500 440 200 re 300 500 m 300 700 l S';
    const curves = [0, 12].map(y => `100 ${640 + y} m 150 ${670 + y} 200 ${670 + y} 280 ${650 + y} c S`).join(' ');
    const plot = `100 540 180 145 re S ${curves} 210 561 m 225 561 l S 210 549 m 225 549 l S`;
    const key = line('Oak', 232, 558, 8) + line('Elm', 232, 546, 8);
    const { texts } = await convert([
      { content: `${cells} ${plot} ${key} ${line('Growth', 80, 510)} ${line('Orchard', 310, 600)}` },
    ]);
    expect(texts).toEqual(['Growth', 'Orchard']);
  });

  test('a plot of straight lines only is a picture, with the figures beside its axis', async () => {
    const heights = [520, 560, 600, 640];
    const marks = heights.map(y => `144 ${y} m 150 ${y} l`).join(' ');
    const lines = heights.map(y => `150 ${y} m 350 ${y} l ${y - 350} ${y - 5} m ${y - 350} ${y + 5} l`).join(' ');
    const figures = heights.map((y, index) => line(`${10 * index}`, 130, y - 3, 8)).join('');
    const { page } = await convert([{ content: `150 500 200 160 re ${marks} ${lines} S ${figures} ${line(SENTENCE, 72, 300)}` }]);
    expect(blocksOf(page)).toMatchObject([{ type: 'picture', drawing: true }, { type: 'paragraph' }]);
  });

  test('a table in small print stays one, though the sides of its sums stick out below', async () => {
    const boxes = [0, 1, 2, 3, 4].flatMap(row => [0, 1, 2].filter(column => row < 3 || column > 0).map(column => [column, row]));
    const cells = boxes.map(([column, row]) => {
      const [x, y] = [72 + 80 * column!, 600 - 9 * row!];
      return `${x} ${y} m ${x} ${y + 9} l ${x + 80} ${y + 9} l ${x + 80} ${y} l h S ${line(`${column}${row}`, x + 4, y + 2, 7)}`;
    });
    const { page } = await convert([{ content: cells.join('') + line(SENTENCE, 72, 300) }]);
    expect(blocksOf(page)).toMatchObject([{ type: 'table', ruled: true }, { type: 'paragraph' }]);
  });

  test('a heading keeps the number that stood apart from it', async () => {
    const content = line('2.', 72, 700, 18) + line('Methods', 140, 700, 18) + line(SENTENCE, 72, 660) + line(SENTENCE, 72, 647);
    const { texts, headings } = await convert([{ content }]);
    expect([texts[0], headings]).toEqual(['2. Methods', 1]);
  });

  test('Hebrew and Arabic words in a Latin line stay in it, the right way round', async () => {
    const page = '<style>body { font: 16px DejaVu Sans }</style><p>Dear <b>שרה</b> לוי and <i>علاء</i> السلام, thank you';
    expect((await convertFile(await printPage(page))).texts).toEqual(['Dear שרה לוי and علاء السلام, thank you']);
  });

  test.each([
    'في ١٢ مايو ٢٠٢٦ دفعنا ٣٬٥٠٠٫٢٥ ريال',
    'התקנת כיור (דגם X-200) – 890 ₪, הנחה 17% בלבד',
    'ההזמנה נשלחה אל Acme Ltd. (London), סכום: $1,250.50',
  ])('numbers and brackets keep their places in a line that reads from the right: %s', async text => {
    const page = `<style>body { font: 16px DejaVu Sans }</style><p dir="rtl">${text}`;
    expect((await convertFile(await printPage(page))).texts).toEqual([text]);
  });

  test('what lies behind a text that reads from the right hangs on a paragraph of its own, and so stays on its side', async () => {
    const ground =
      '<div style="position: absolute; left: 0; top: 0; width: 40%; height: 90vh; background: #fdb; z-index: -1"></div>';
    const page = `<style>@page { margin: 0 } body { font: 16px DejaVu Sans }</style>${ground}<p dir="rtl">חוזה שכירות ותעודת זהות`;
    const { part } = await convertFile(await printPage(page));
    const holders = (part('document').match(/<w:p>.*?<\/w:p>/gs) ?? []).filter(xml => xml.includes('<wp:anchor'));
    expect(holders.map(xml => xml.includes('<w:bidi/>'))).toEqual([false]);
  });

  test('the drawn bullets of a list that reads from the right are bullets', async () => {
    const page = '<style>body { font: 16px DejaVu Sans }</style><ul dir="rtl"><li>חוזה שכירות<li>תעודת זהות</ul>';
    const { paragraphs, pictures } = await convertFile(await printPage(page));
    const items = paragraphs.filter(({ xml }) => xml.includes('<w:numPr>')).map(({ text }) => text);
    expect([items, pictures]).toEqual([['חוזה שכירות', 'תעודת זהות'], 0]);
  });

  test('in a table that reads from the right, entries that touch or run over into the next cell stay in their own', async () => {
    const rows = ['יוסף כהן|ירושלים|540', 'שרה פרידמן|באר שבע|450', 'משה אברהם ביטון|נתניה|990'];
    const cells = rows.map(row => `<tr><td>${row.split('|').join('<td>')}`).join('');
    const look = 'body { font: 16px DejaVu Sans } td { border: 1px solid; padding: 0; white-space: nowrap }';
    const table = `<table dir="rtl" style="border-collapse: collapse; table-layout: fixed; width: 250px">${cells}</table>`;
    const { page, texts } = await convertFile(await printPage(`<style>${look}</style>${table}`));
    expect([texts.join('|'), page.readOtherwise]).toEqual([rows.join('|'), undefined]);
  });

  test('a table that a browser drew with raised borders and turned headings stays one', async () => {
    const turned = ' style="writing-mode: vertical-rl; transform: rotate(180deg)"';
    const page = `<p>${SENTENCE}<table border="1" cellspacing="0"><tr><th${turned}>Adults<th${turned}>Children<tr><td>12<td>3</table>`;
    const { texts, tables, part } = await convertFile(await printPage(page));
    expect([texts, tables]).toEqual([[SENTENCE, 'Adults', 'Children', '12', '3'], 1]);
    expect(part('document').match(/<w:textDirection w:val="btLr"\/>/g)).toHaveLength(2);
  });

  test('turned words show in a column that is narrower than the margins of the other cells', async () => {
    const rows = [0, 1, 2].map(
      row => `90 ${640 + 20 * row} m 390 ${640 + 20 * row} l ${line('Orchard', 102, 625 + 20 * row, 9)}`,
    );
    const turned = 'BT /F1 9 Tf 0 1 -1 0 84 632 Tm (Monday) Tj ET';
    const { paragraphs, part } = await convert([
      { content: `72 620 318 60 re 90 620 m 90 680 l ${rows.join(' S ')} S ${turned}` },
    ]);
    expect(part('document')).toMatch(/<w:tcMar>.*?<w:left w:type="dxa" w:w="0"\/>/);
    expect(paragraphs.find(({ text }) => text === 'Monday')?.xml).toMatch(/<w:ind w:left="0" w:right="0"\/>/);
  });

  test("a table stays one whose borders a printer's driver drew as bars with slanting ends", async () => {
    const level = (y: number) =>
      `72 ${y} m 72.4 ${y - 0.3} l 271 ${y - 0.3} l 272 ${y} l 271.2 ${y + 0.3} l 72.3 ${y + 0.3} l h f `;
    const upright = (x: number) =>
      `${x} 660 m ${x + 0.3} 660.9 l ${x + 0.3} 719 l ${x} 720 l ${x - 0.3} 719 l ${x - 0.3} 661 l h f `;
    const borders = [660, 690, 720].map(level).join('') + [72, 172, 272].map(upright).join('');
    const cells = line('Low', 80, 702) + line('1', 180, 702) + line('High', 80, 672) + line('2', 180, 672);
    const { page } = await convert([{ content: borders + cells }]);
    expect(blocksOf(page)).toMatchObject([{ type: 'table', ruled: true, cells: { length: 4 } }]);
  });

  test('letters that the file tells together make no gap in their word', async () => {
    const content = `/Span<</ActualText(ab)>>BDC ${line('a', 72, 700)}${line('b', 78, 700)}EMC ${line('c', 84, 700)}`;
    expect((await convert([{ content }])).texts).toEqual(['abc']);
  });

  test('what stands apart in a line comes before the next line', async () => {
    const content = line('total = 1', 72, 700) + line('a      =  5', 72, 687) + line('remove all the rest of it', 72, 674);
    const { texts } = await convert([{ content: content.replaceAll('/F1', '/F2') }]);
    expect(texts.join(' ').replace(/\s+/g, ' ')).toBe('total = 1 a = 5 remove all the rest of it');
  });

  test('rows that are each drawn in one go make a table', async () => {
    const row = (y: number, name: string) => `BT /F1 11 Tf 72 ${y} Td [(${name}) -9000 (12) -9000 (34)] TJ ET\n`;
    const { page } = await convert([{ content: row(700, 'Ann') + row(686, 'Bob') + row(672, 'Ken') }]);
    expect(blocksOf(page)).toMatchObject([{ type: 'table', cells: { length: 9 } }]);
    expect(
      paragraphsOf(page)
        .slice(0, 3)
        .map(cell => paragraphText(cell).trim()),
    ).toEqual(['Ann', '12', '34']);
  });

  test('so do those with a blank before each cell, and with figures that were drawn into their gaps', async () => {
    const row = (y: number, name: string) =>
      `BT /F1 11 Tf 72 ${y} Td [(${name}) -7000 ( 12) -9000 ( 34)] TJ ET ${line(`${y}`, 240, y)}`;
    const { page } = await convert([{ content: row(700, 'Ann') + row(686, 'Bob') + row(672, 'Ken') }]);
    expect(paragraphsOf(page).map(cell => paragraphText(cell).trim())).toEqual(
      ['Ann', 'Bob', 'Ken'].flatMap((name, at) => [name, '12', `${700 - 14 * at}`, '34']),
    );
  });

  test('each time of a timetable has a cell of its own, also below a head amid the rows', async () => {
    const stops = ['Elm Road to Mill', 'Old Church at Ely', 'Park Road to Mill', 'Upper Gate at Ely'];
    const times = (row: number) => Array.from({ length: 10 }, (_, hour) => `1${hour}${row}3`);
    const rows = stops.map((name, row) => {
      const y = 700 - 12 * (row < 2 ? row : row + 1);
      const head = row === 2 ? line('Sun', 240.7, 676, 7) : '';
      return `${head}${line(name, 72, y, 7)} 2.6 Tw ${line(times(row).join(' '), 200, y, 7)} 0 Tw `;
    });
    const { page } = await convert([{ content: rows.join('') }]);
    const [table, ...others] = blocksOf(page);
    const cells = table?.type === 'table' ? table.cells.flatMap(({ blocks }) => blocks) : [];
    expect(others).toEqual([]);
    expect(cells.map(cell => (cell.type === 'paragraph' ? paragraphText(cell).trim() : ''))).toEqual(
      stops.flatMap((name, row) => [...(row === 2 ? ['Sun'] : []), name, ...times(row)]),
    );
  });

  test('chords stay over their words, also over the first of a line', async () => {
    const words = ['When the fox runs home at night,', 'nobody can tell the way that he', 'will have taken in the morning'];
    const verse = (text: string, at: number) =>
      [72, 130, 190].map((x, chord) => line(['C', 'Am', 'G'][chord]!, x, 707.8 - 20.9 * at, 10)).join('') +
      line(text, 72, 700 - 20.9 * at, 10);
    const { texts } = await convert([{ content: words.map(verse).join('') }]);
    expect(texts).toEqual(words.flatMap(text => ['C\tAm\tG', text]));
  });

  test('two columns of text make no table, though short lines stand level in them by chance', async () => {
    const column = (x: number, paragraphs: [top: number, lines: number][]) =>
      paragraphs.flatMap(([top, lines]) =>
        Array.from({ length: lines }, (_, at) => line(SENTENCE.slice(0, 46), x, top - 11 * at, 10)),
      );
    const left = column(42, [
      [700, 7],
      [605, 1],
      [575, 1],
      [538, 8],
      [435, 8],
      [330, 8],
    ]);
    const right = column(318, [
      [690, 6],
      [605, 1],
      [575, 1],
      [520, 1],
      [490, 1],
      [455, 1],
      [410, 7],
      [310, 7],
    ]);
    const { page, tables } = await convert([{ content: [...left, ...right].join('') }]);
    expect([tables, page.bands.length]).toEqual([0, 1]);
  });

  test('the two columns of a menu make no table, as their lines are level only by chance', async () => {
    const dishes = (letter: string, x: number, step: number) =>
      Array.from(
        { length: 20 },
        (_, at) => line(`Dish ${letter}${at}`, x, 700 - step * at) + line(`S/${at + 5}`, x + 150, 700 - step * at),
      );
    const { texts } = await convert([{ content: [...dishes('a', 72, 14), ...dishes('b', 320, 15)].join('') }]);
    expect(texts.filter(text => text.startsWith('Dish')).map(text => text[5])).toEqual([...'a'.repeat(20), ...'b'.repeat(20)]);
  });
});

describe('figures', () => {
  const rowsOf = (page: PageLayout) =>
    blocksOf(page).flatMap(block =>
      block.type === 'table'
        ? block.ys
            .slice(1)
            .map((_, row) =>
              paragraphsInCells({ ...block, cells: block.cells.filter(cell => cell.row === row) }).map(paragraphText),
            )
        : [],
    );

  test('and the numbers before the names stay in their rows', async () => {
    const rows = [
      ['1.', 'Ann West', 'Chair'],
      ['2.', 'Bob North', 'Deputy'],
      ['3.', 'Ken South', 'Treasurer'],
    ];
    const content = rows.flatMap((row, index) =>
      row.map((text, column) => line(text, [72, 110, 220][column]!, 700 - 14 * index)),
    );
    expect(rowsOf((await convert([{ content: content.join('') }])).page)).toEqual(rows);
  });

  test('stand under their own headings, and long notes beside their own labels', async () => {
    const rows = [
      ['Drug', 'Morning', 'Noon', 'Evening', 'Note'],
      ['Ramipril', '1', '0', '0', 'with water'],
      ['Metformin', '1', '0', '1', 'with the meals'],
      ['Marcumar', '1', '1', '1', 'as the passport says'],
      ['Ibuprofen', '0', '0', '0', 'only if needed, and at most three of them in a day'],
    ];
    const wide = [72, 170, 230, 280, 350];
    const content = rows.map((row, index) =>
      row.map((text, column) => line(text, wide[column]! + (text.length === 1 ? 15 : 0), 700 - 19 * index)).join(''),
    );
    const found = rowsOf((await convert([{ content: content.join('') }])).page);
    expect(found.map(row => row.map(text => text.trim()))).toEqual(rows);
  });

  test('a short entry stays apart from the long one before it, whose lines stay in their row', async () => {
    const rows = [
      ['Chair', 'Leads the meetings, signs contracts above 5,000 euro', 'together with others', 'Vice'],
      ['Treasurer', 'Keeps the books, pays all bills, and reports to the board', 'about income', 'Chair'],
      ['Secretary', 'Writes the minutes and sends them in ten days to members', 'who have asked', '-'],
    ];
    const content = rows.map(([label, text, more, deputy], index) => {
      const y = 700 - 32 * index;
      return line(label!, 72, y) + line(text!, 150, y) + line(more!, 150, y - 13) + line(deputy!, 460, y);
    });
    const found = rowsOf((await convert([{ content: content.join('') }])).page);
    expect(found).toEqual(rows.map(([label, text, more, deputy]) => [label, `${text} ${more}`, deputy]));
  });

  test.each([
    {
      why: 'of a data sheet, one of which is long',
      step: 20,
      rows: [
        ['Noise', '< 52 dB'],
        ['Protection', 'IP 54'],
        ['Weight', '7.8 kg'],
        ['Material', 'cast iron, brass and a seal of rubber that withstands', 'diesel and weak acids'],
        ['Colour', 'blue'],
      ],
    },
    {
      why: 'of a career, beside its dates',
      step: 14,
      rows: [
        ['2019 \\226 today', 'Head of Translation, Lumen Publishers, Porto', 'Leads a team of six people and its budget'],
        ['2014 \\226 2019', 'Translator of novels and plays, freelance'],
        ['2011 \\226 2014', 'Editor of the weekend pages, Porto News'],
      ],
    },
    {
      why: 'that begin small',
      step: 14,
      rows: [
        ['Software', 'two editors, a spreadsheet'],
        ['Licence', 'B'],
        ['Interests', 'chess, sailing, old maps'],
      ],
    },
  ])('the values $why, stay beside their labels', async ({ step, rows }) => {
    let y = 700;
    const content = rows.map(([label = '', ...value]) => {
      const row = line(label, 72, y) + value.map((text, index) => line(text, 190, y - 12.5 * index)).join('');
      y -= step + 12.5 * (value.length - 1);
      return row;
    });
    const { texts } = await convert([{ content: content.join('') }]);
    const expected = rows.map(([label = '', ...value]) => `${label.replace('\\226', '–')}|${value.join(' ')}`).join('|');
    expect(texts.join('|').replaceAll('\t', '|')).toBe(expected);
  });

  test('that stand level with the end of a long label leave it whole', async () => {
    const rows = [
      ['Paint on all of the outer walls, with', 'the ladder', '2,400.00'],
      ['Windows in white, sanding and priming', 'of the frames', '1,980.00'],
    ];
    const content = rows.map(([text, more, sum], index) => {
      const y = 700 - 34 * index;
      return line(text!, 72, y) + line(more!, 72, y - 13) + line(sum!, 280, y - 13);
    });
    const found = rowsOf((await convert([{ content: content.join('') }])).page);
    expect(found).toEqual(rows.map(([text, more, sum]) => [`${text} ${more}`, sum]));
  });

  test('stay in the rows of a printed spreadsheet, at the last line of a long entry, at its first or between', async () => {
    const rows: [string, string[], string][] = [
      ['1 Dec', ['Balance'], '1,254.07'],
      ['2 Dec', ['Rent for December, house management Meyer ', 'and Sons, flat 3 on the left'], '850.00'],
      ['3 Dec', ['Salary'], '2,940.55'],
      ['5 Dec', ['Card payment at the supermarket in Leeds on 4 ', 'December at 18:22'], '63.18'],
      ['6 Dec', ['Cash'], '200.00'],
    ];
    for (const share of [1, 0, 0.5]) {
      let y = 700;
      const content = rows.map(([date, texts, sum]) => {
        const [first, last] = [y, y - 12 * (texts.length - 1)];
        y = last - 13;
        const level = first + share * (last - first);
        return texts.map((text, at) => line(text, 130, first - 12 * at)).join('') + line(date, 72, level) + line(sum, 400, level);
      });
      const found = rowsOf((await convert([{ content: content.join('') }])).page);
      expect(found).toEqual(rows.map(([date, texts, sum]) => [date, texts.join(''), sum]));
    }
  });

  test('stay in rows whose letters stand lower than their digits, and where one entry ends close before the next', async () => {
    const rows = [
      ['Item', 'Place', 'Pieces', 'Price'],
      ['Screws M4 x 20, galvanised', 'Cellar', '100', '3.20'],
      ['Ladder with 8 steps, rubber', 'Attic', '1', '89.00'],
      ['Tape', 'Kitchen', '4', '1.99'],
      ['Total', '', '', '94.19'],
      ['Paid', '', '', '90.00'],
    ];
    const content = rows.map((row, index) => {
      const y = 700 - 15 * index;
      return row.map((text, at) => (text ? line(`${text} `, [72, 214, 300, 400][at]!, y - (at < 2 ? 1.9 : 0)) : '')).join('');
    });
    const found = rowsOf((await convert([{ content: content.join('') }])).page);
    expect(found.map(row => row.map(text => text.trim()))).toEqual(rows.map(row => row.filter(text => text)));
  });

  test('stay in the rows of labels that read like running text, past white leaders', async () => {
    const rows = [
      ['apples', '12'],
      ['pears', '34'],
      ['plums', '56'],
    ];
    const labels = rows.map(([label], row) => line(label!, 72, 700 - 13 * row));
    const figures = rows.map(([, figure], row) => line(figure!, 400, 700 - 13 * row));
    const { page } = await convert([{ content: `${labels.join('')}${figures.join('')} 1 G 120 687 m 250 687 l S` }]);
    expect([rowsOf(page), blocksOf(page).length]).toEqual([rows, 1]);
  });

  test.each([
    '\\(020\\) 7946 0958',
    '12. May 2020',
    '01. Scope of the work',
    'A. Smith',
    'J. Miller and others',
    '7. This sentence has no neighbour',
    '- 250',
  ])('begin no list: %s', async text => {
    const { paragraphs } = await convert([{ content: line(text, 72, 700) + line(text, 72, 600) }]);
    expect(paragraphs.map(({ text, xml }) => [text.trim(), xml.includes('<w:numId')])).toEqual(
      Array.from({ length: 2 }, () => [text.replaceAll('\\', ''), false]),
    );
  });

  test('within a sentence begin no item, also where they stand further out than its first line', async () => {
    const lines = [
      line('The term of this engagement shall continue until the earlier of ninety', 90, 700),
      line('\\(90\\) days after the day on which the commission has told the company that', 72, 686),
      line('it will not review the statement, and the day on which the offer is closed', 72, 672),
      line('by the company.', 72, 658),
    ];
    const { texts } = await convert([{ content: lines.join('') }]);
    expect(texts).toHaveLength(1);
  });

  test('in brackets stay in their cells', async () => {
    const rows = [
      ['Rent', '1,200', '900'],
      ['Repairs', '\\(1\\)', '\\(2\\)'],
      ['Insurance', '\\(2\\)', '\\(3\\)'],
      ['Result', '1,197', '895'],
    ];
    const content = rows.flatMap((row, index) => row.map((text, column) => line(text, 72 + 120 * column, 700 - 16 * index)));
    const { part, texts, tables } = await convert([{ content: content.join('') }]);
    expect([tables, texts]).toEqual([1, rows.flat().map(text => text.replaceAll('\\', ''))]);
    expect(part('document')).not.toContain('<w:numId');
  });

  test('are not moved a second time by the spaces before them', async () => {
    const { paragraphs } = await convert([{ content: line('          1,250   ', 72, 700) }]);
    expect(paragraphs.map(({ text }) => text)).toEqual(['1,250']);
  });

  test('stay whole when their digits were drawn out of turn', async () => {
    const { page } = await convert([{ content: line('8', 72, 700) + line('29', 72, 600) }]);
    const [eight, rest] = paragraphsOf(page) as [WordParagraph, WordParagraph];
    const beside = (gap: number): WordParagraph => ({
      ...rest,
      bbox: eight.bbox.with(0, eight.bbox[2] + gap).with(2, 200) as Box,
    });
    const joined = [0, 3, 20].map(gap => paragraphText(tabbed([eight, beside(gap)], [0, 500], () => 0)));
    expect(joined).toEqual(['829', '8 29', '8\t29']);
  });
});

test('a page that can be drawn but not read is a picture, and costs the others nothing', async () => {
  const info = await engine.open(
    pdfOfPages([{ content: line('Read', 72, 700) }, { content: 'q Q '.repeat(800_000) + line('Drawn', 72, 700) }]),
  );
  const { layouts } = await convertToWord(engine.call.bind(engine), info);
  expect(layouts.map(({ notLaidOut }) => notLaidOut)).toEqual([undefined, true]);
  expect(picturesOf(layouts[1]!)).toMatchObject([{ page: true, bbox: [0, 0, layouts[0]!.width, layouts[0]!.height] }]);
});

test('a value that is longer than a page follows the text whole, outside any table', async () => {
  const value = `${SENTENCE} `.repeat(100).trim();
  const content = `72 600 200 60 re 172 600 m 172 660 l 72 630 m 272 630 l S ${line('Notes', 77, 640)}${line('End', 72, 500)}`;
  const { texts, part } = await convert([{ content, entries: `/Annots[${reference()}]` }], {
    catalog: `/AcroForm<</Fields[${reference()}]>>`,
    objects: [`<</Subtype/Widget/FT/Tx/T(Notes)/V(${value})/Rect[175 635 270 655]>>`],
  });
  expect(texts).toEqual(['Notes', 'End', value]);
  expect(part('document').split('</w:tbl>').at(-1)).toContain(value);
});

test.each([
  { why: 'years', cells: (row: number) => [`Firm ${'ABCDEFGHIJKLMNOPQRSTUVWXYZ'[row]} 1001`, `${row + 1} March 2026`] },
  { why: 'numbers of rooms', cells: (row: number) => [`Room ${row + 1}`, `Floor ${row % 4}`] },
])('a table whose cells end in $why is no index', async ({ cells }) => {
  const rows = Array.from({ length: 26 }, (_, row) => cells(row));
  const content = rows.map(([left, right], row) => line(left!, 72, 740 - 16 * row) + line(right!, 250, 740 - 16 * row));
  expect((await convert([{ content: content.join('') }])).texts).toEqual(rows.flat());
});

test('a picture at the head of a column, right under a title that reaches across, leaves the columns in their order', async () => {
  const linesAt = (word: string, x: number, top: number, count: number) =>
    Array.from({ length: count }, (_, row) => line(`${word} runs over the lazy dog and on to the other`, x, top - 11 * row, 9));
  const title = line('A title that reaches over both of the columns', 150, 720, 14);
  const content = [
    title,
    'q 180 0 0 100 72 595 cm /I Do Q ',
    ...linesAt('left', 72, 575, 20),
    ...linesAt('right', 310, 687, 7),
    ...linesAt('below', 310, 575, 20),
  ];
  const { page, texts } = await convert([withImage(content.join(''))], { objects: [jpeg(90).object] });
  expect([...new Set(texts.join(' ').match(/left|right|below/g))]).toEqual(['left', 'right', 'below']);
  expect(page.bands.map(({ columns }) => columns.length)).toEqual([1, 2]);
});

test('ingredients that were typed with tabs stay in the rows of their recipe', async () => {
  const rows = [
    ['Corn Dip'],
    ['2 cans sweet corn', '2 c. mayo'],
    ['1 pkg. shredded cheese', '1 c. Parmesan'],
    ['1 jar sliced peppers'],
    ['Mix all and bake at 350 for 35 min.'],
    [],
    ['Cheese Dip'],
    ['1 lb. soft cheese, cut up', '1 c. salsa'],
    ['Melt cheese and salsa together in the microwave for about 5 minutes, stirring after 3 minutes.'],
    [],
    ['Avocado Dip'],
    ['2 avocados, peeled', '1/4 to 1/2 t. garlic salt per avocado'],
    ['1/4 c. salsa, or more', '1 tomato, diced small'],
    ['Mash the avocados with a fork. Add the rest of the things and mix. Serve with warm bread.'],
  ];
  const content = rows.flatMap((row, at) => row.map((entry, column) => line(entry, 72 + 252 * column, 700 - 12 * at))).join('');
  const { texts } = await convert([{ content }]);
  expect(texts.join('|')).toContain(
    ['2 cans sweet corn\t2 c. mayo', '1 pkg. shredded cheese\t1 c. Parmesan', '1 jar sliced peppers'].join('|'),
  );
  expect(texts).toContain('1 lb. soft cheese, cut up\t1 c. salsa');
  expect(texts.filter(text => /avocado.*tomato/.test(text))).toEqual([]);
});

test('a drawing that was cut into pictures for the press stays whole with the lines between them', async () => {
  const board = [0, 50, 100, 150].map(
    step => `${150 + step} 400 m ${150 + step} 550 l S 150 ${400 + step} m 300 ${400 + step} l S`,
  );
  const pieces = [
    [152, 402, 46, 20],
    [152, 422, 46, 26],
    [202, 452, 46, 46],
  ].map(([x, y, width, height]) => `q ${width} 0 0 ${height} ${x} ${y} cm /I Do Q`);
  const { object } = jpeg(90);
  const content = line(SENTENCE, 72, 700) + [...board, ...pieces].join('\n') + line('1', 170, 520) + line('2', 220, 520);
  const { page, tables } = await convert([withImage(content)], { objects: [object] });
  expect([picturesOf(page).length, tables]).toEqual([1, 0]);
});

test('an index in columns is running text, and each of its entries a paragraph', async () => {
  const names = ['Address change', 'Alimony', 'Annuities', 'Blindness', 'Business income', 'Canceled debt', 'Dividends', 'Gifts'];
  const entriesAt = (x: number) => names.map((name, row) => `${name} ${x + row}, 9`);
  const columns = [42, 224, 406];
  const content = columns.flatMap(x => entriesAt(x).map((entry, row) => line(entry, x, 700 - 10 * row, 8)));
  const { page, texts } = await convert([{ content: content.join('') }]);
  expect(page.bands.map(({ columns, breaks }) => [columns.length, breaks])).toEqual([[3, true]]);
  expect(texts).toEqual(columns.flatMap(entriesAt));
});

test('amounts stay in their rows, though a recognised statement draws its columns one by one', async () => {
  const columns = [
    ['24/07', '25/07', '26/07', '27/07', '28/07'],
    ['Savory Morning', 'Metro Transit', 'Food Hub', 'Golden Toast', 'Urban Eats'],
    ['2.90', '17.16', '6.50', '13.45', '11.90'],
  ];
  const content = columns.flatMap((column, at) => column.map((text, row) => line(text, [72, 150, 450][at]!, 700 - 12 * row, 9)));
  const { texts, tables } = await convert([{ content: content.join('') }]);
  expect({ tables, texts }).toEqual({ tables: 1, texts: columns[0]!.flatMap((_, row) => columns.map(column => column[row])) });
});

test('two entries below a heading stay apart, however little the first is shorter than that', async () => {
  const entries = [
    'Recommended use*: Polymer; for industrial processing only',
    'Suitable for use in industrial sector: Polymers industry',
  ];
  const lines = ['Recommended use of the chemical and the restrictions on its use', ...entries].map((text, row) =>
    line(text, 72, 700 - 13 * row),
  );
  const { texts } = await convert([
    { content: lines[0]!.replace('700', '712') + lines[1]! + lines[2]! + line(`${SENTENCE} and on, and on, and on`, 72, 500) },
  ]);
  expect(texts.slice(1, 3)).toEqual(entries);
});

test('a line of contents becomes title, tab and page, also where the page stood apart', async () => {
  const dots = '. '.repeat(30);
  const content = line(`Roots ${dots}`, 72, 700) + line('7', 310, 700) + line(`Stems ${dots}12`, 72, 686);
  const long = line('The many uses of bark in old gardens . . . 19', 72, 672);
  const { texts, part } = await convert([{ content: `${content}${long}${line(`Seeds ${dots}21`, 72, 658)}` }]);
  expect(texts).toEqual(['Roots\t7', 'Stems\t12', 'The many uses of bark in old gardens\t19', 'Seeds\t21']);
  expect(part('document').match(/w:leader="dot"/g)).toHaveLength(4);
});

test('numbered lines of contents keep the width of their letters', async () => {
  const entry = (text: string, index: number) => line(`${index + 1}. ${text} ${'. '.repeat(30)}`, 72, 700 - 14 * index);
  const pages = [700, 686, 672].map(y => line('7', 310, y)).join('');
  const { part } = await convert([{ content: ['Roots', 'Stems', 'Leaves'].map(entry).join('') + pages }]);
  expect(part('document').match(/<w:numPr>/g)).toHaveLength(3);
  expect(part('document')).not.toContain('<w:w ');
});

test('a drop capital is the first letter of its paragraph', async () => {
  const beside = [700, 687].map(y => line(SENTENCE.slice(1), 96, y)).join('');
  const { texts } = await convert([{ content: line('T', 72, 687, 34) + beside + line(SENTENCE, 72, 674) }]);
  expect(texts).toEqual([`${SENTENCE} ${SENTENCE.slice(1)} ${SENTENCE}`]);
});

test('a grid with a missing edge has a merged cell, and a rule under a word underlines it', async () => {
  const grid = '72 600 200 60 re 72 630 m 272 630 l 172 600 m 172 630 l 77 638.5 m 102 638.5 l S';
  const { part, texts } = await convert([
    { content: `${grid} ${line('Head line', 77, 640)}${line('a', 77, 610)}${line('b', 177, 610)}` },
  ]);
  expect(texts).toEqual(['Head line', 'a', 'b']);
  expect(part('document')).toMatch(/<w:gridSpan w:val="2"\/>.*<w:u w:val="single"\/><\/w:rPr><w:t[^>]*>Head</s);
});

test("a clause's number, and a date, stand in their paragraph, with a tab and a hanging indent", async () => {
  const clause = (label: string, y: number) =>
    line(label, 72, y) + [0, 13, 26].map(drop => line(SENTENCE, 170, y - drop)).join('');
  const content =
    line('1', 72, 740) + line('Rent', 144, 740) + clause('1.1', 700) + clause('1.2', 650) + clause('12 May 2020', 600);
  const { paragraphs, tables } = await convert([{ content }]);
  const text = [SENTENCE, SENTENCE, SENTENCE].join(' ');
  expect(paragraphs.map(({ text }) => text)).toEqual(['1\tRent', `1.1\t${text}`, `1.2\t${text}`, `12 May 2020\t${text}`]);
  expect([tables, paragraphs.map(({ xml }) => /w:framePr|w:hanging="\d+"/.exec(xml)?.[0])]).toEqual([
    0,
    [1440, 1960, 1960, 1960].map(width => `w:hanging="${width}"`),
  ]);
});

test('a label close to its text goes into the paragraph, and those of a letterhead stay beside their values', async () => {
  const clause = line('1.1', 72, 700) + [0, 13].map(drop => line(SENTENCE, 90, 700 - drop)).join('');
  const head = [
    ['Issue:', '1.3'],
    ['Date:', '28 May 2020'],
    ['Page:', '4'],
  ].map(([label = '', value = ''], row) => line(label, 300, 780 - 13 * row) + line(value, 350, 780 - 13 * row));
  const { texts, page } = await convert([{ content: head.join('') + clause }]);
  expect(texts).toEqual(['Issue:', '1.3', 'Date:', '28 May 2020', 'Page:', '4', `1.1\t${SENTENCE} ${SENTENCE}`]);
  expect(blocksOf(page)).toMatchObject([{ type: 'table', cells: { length: 6 } }, { hang: 90 }]);
  const prices = line('1 000 EUR', 300, 700) + line('700 EUR', 309.2, 686);
  expect((await convert([{ content: prices }])).texts).toEqual(['1 000 EUR', '700 EUR']);
});

test.each([
  { why: 'rows stay a table, though a note is printed over one of them', notes: [655], made: [1, true] },
  { why: 'rows keep their places where notes over two of them would move them', notes: [655, 580], made: [undefined, false] },
])('$why', async ({ notes, made }) => {
  const rows = Array.from({ length: 20 }, (_, at) => {
    const y = 700 - 15 * at;
    return line(`Screen ${at}`, 72, y) + line(`12/2${at}`, 200, y) + line(`Daily ${at}`, 320, y);
  });
  const note = (y: number) =>
    line('This order is subject to change', 90, y + 4, 6) + line('All times are subject to change', 90, y - 3, 6);
  const { page, part } = await convert([{ content: rows.join('') + notes.map(note).join('') }]);
  expect([page.readOtherwise, part('document').includes('<w:tbl>')]).toEqual(made);
});

test('a contract is no table, and the years above its amounts stay whole', async () => {
  const clause = (number: string, y: number) => line(number, 72, y) + [0, 13].map(drop => line(SENTENCE, 108, y - drop)).join('');
  const years = line('2025', 400, 500) + line('GBP', 416, 487);
  const { texts, tables } = await convert([
    { content: ['1.1', '1.2', '1.3'].map((number, row) => clause(number, 700 - 30 * row)).join('') + years },
  ]);
  const text = `${SENTENCE} ${SENTENCE}`;
  expect([texts, tables]).toEqual([[`1.1\t${text}`, `1.2\t${text}`, `1.3\t${text}`, '2025', 'GBP'], 0]);
});

test.each([
  { why: 'only their places in the font', ranges: '1 beginbfrange <00> <7f> <0000> endbfrange' },
  { why: 'joined signs', ranges: '2 beginbfrange <1b> <1b> <fb00> <20> <7f> <0020> endbfrange' },
])("TeX's ligatures are letters also where the file tells $why", async ({ ranges }) => {
  const map = `1 begincodespacerange <00> <ff> endcodespacerange ${ranges}`;
  const font = `<</Subtype/Type1/BaseFont/Helvetica/FirstChar 0/LastChar 127/Widths[${'500 '.repeat(128)}]/ToUnicode ${reference()}>>`;
  const content = 'BT /T 12 Tf 72 700 Td (di\\033erent) Tj ET';
  const { texts } = await convert([{ content, resources: `/Font<</T ${font}>>` }], { objects: [stream(map)] });
  expect(texts).toEqual(['different']);
});

test('the title of most pages is no header where others have their own, nor is the line below it where the first page begins higher', async () => {
  const text = [690, 676].map(y => line(SENTENCE, 72, y)).join('');
  const titles = ['Riders', 'Clauses', 'Clauses', 'Clauses', 'Clauses', 'Clauses'];
  const pages = titles.map(title => ({ content: `${line(title, 72, 760)} 72 750 m 520 750 l S ${text}` }));
  const { part, texts } = await convert([{ content: line('Lease', 72, 790, 20) + line(SENTENCE, 72, 740) }, ...pages]);
  expect([texts.filter(text => text === 'Clauses').length, part('header1')]).toEqual([5, '']);
  expect(Number(/w:top="(\d+)"/.exec(part('document'))![1]) / 20).toBeLessThan(842 - 790);
});

test('a line above the running rules keeps its place and its tab, though it differs from page to page', async () => {
  const text = [700, 686, 672].map(y => line(SENTENCE, 72, y)).join('');
  const pages = ['Boats', 'Nets', 'Ropes', 'Sails'].map(title => ({
    content: `${line(title, 72, 790)}${line(`All of ${title}`, 440, 790)}72 780 m 520 780 l S ${text}`,
  }));
  const { paragraphs } = await convert(pages);
  const titles = paragraphs.filter(({ text }) => /^(Boats|Nets|Ropes|Sails)/.test(text));
  expect(titles.map(({ xml }) => /<w:framePr /.test(xml) && /<w:tab w:val/.test(xml))).toEqual([true, true, true, true]);
});

test('a footer that stands beside a logo is a footer, and the logo stays', async () => {
  const content = `${line(SENTENCE, 72, 700)}${line('Wednesday, 28 April', 72, 40)} q 60 0 0 40 480 30 cm /I Do Q`;
  const page = { content, resources: `/XObject<</I ${pageObject(3)} 0 R>>` };
  const { part, texts, pictures } = await convert([page, page, page], { objects: [jpeg(90).object] });
  expect([texts, pictures]).toEqual([[SENTENCE, SENTENCE, SENTENCE], 3]);
  expect(wordParagraphs(part('footer1')).map(({ text }) => text)).toEqual(['Wednesday, 28 April']);
});

test("what stands at a letter's foot stays there when its text gets longer, and the text's own last line goes on with it", async () => {
  const drawnFoot = `.5 w 72 58 m 520 58 l S ${line('Page 1', 72, 40)}`;
  const pages = [drawnFoot, line(SENTENCE, 72, 62)].map(foot => ({ content: line(SENTENCE, 72, 700) + foot }));
  const { part, paragraphs } = await convert(pages);
  expect(paragraphs.map(({ text, xml }) => [text, xml.includes('w:framePr')])).toEqual([
    ['Page 1', true],
    ...[1, 2, 3].map(() => [SENTENCE, false]),
  ]);
  expect(part('document')).toMatch(/<w:pPr><w:framePr [^>]*><w:pBdr>/);
});

test('an item that Word would count otherwise opens a list of its own', async () => {
  const items = [
    line('1. First', 72, 700),
    line('\\(a\\) One', 100, 680),
    line('\\(c\\) Three', 100, 660),
    line('\\(d\\) Four', 100, 640),
    line('2. Second', 72, 620),
  ];
  const { paragraphs, part } = await convert([{ content: items.join('') }]);
  const [first, a, c, , second] = paragraphs.map(({ xml }) => /<w:numId w:val="(\d+)"/.exec(xml)![1]);
  expect([a === first, c === first, second === first]).toEqual([true, false, true]);
  expect(part('numbering')).toMatch(/<w:start w:val="3"\/><w:numFmt w:val="lowerLetter"/);
});

test('an entry whose beginning the edge of its cell hides stands in that cell, and one that runs across the edge stays whole', async () => {
  const grid = `${[600, 620, 640].map(y => `72 ${y} m 272 ${y} l`).join(' ')} ${[72, 132, 272].map(x => `${x} 600 m ${x} 640 l`).join(' ')} S `;
  const heads = `${line('Kg', 80, 626)}q 132 600 140 40 re W n ${line('Price for each', 126, 626)}Q `;
  const { texts } = await convert([{ content: grid + heads + line('All that was sold', 80, 606) }]);
  expect(texts.filter(Boolean)).toEqual(['Kg', 'Price for each', 'All that was sold']);
});

test('a short entry whose lines are as long as each other by chance is not justified', async () => {
  const grid = '72 600 200 40 re 172 600 m 172 640 l S ';
  const entry = line('Monday or', 97, 624) + line('or Monday', 97, 611);
  const { page } = await convert([{ content: grid + entry + line('Ashby', 200, 617) }]);
  expect(paragraphsOf(page).map(({ align }) => align)).toEqual(['centre', 'left']);
});

test('a number in the middle of its cell is text, as Word would set it outside', async () => {
  const grid = `${[600, 620, 640, 660].map(y => `72 ${y} m 322 ${y} l`).join(' ')} 72 600 m 72 660 l 192 600 m 192 660 l 322 600 m 322 660 l S `;
  const rows = ['XIII. Result', 'XIV. Total income', 'XV. Total costs'].map((label, row) => {
    const y = 646 - 20 * row;
    return line(label, 132 - 2.75 * label.length, y).replace('/F1', '/F2') + line(`${row + 1}00,00`, 250, y);
  });
  const { paragraphs } = await convert([{ content: grid + rows.join('') }]);
  const labels = paragraphs.filter(({ text }) => text.startsWith('X'));
  expect(labels.map(({ text, xml }) => [text, /<w:numPr>/.test(xml)])).toEqual([
    ['XIII. Result', false],
    ['XIV. Total income', false],
    ['XV. Total costs', false],
  ]);
});

test("a chapter's title is no header, while the page numbers start where the pages' own do", async () => {
  const pages = Array.from({ length: 9 }, (_, index) => ({
    content:
      line(['Spring', 'Summer', 'Autumn'][Math.floor(index / 3)]!, 72, 800) +
      line(SENTENCE, 72, 500) +
      `${index ? 0 : 1} g ${line(`${index + 5}`, 295, 40)}`,
  }));
  const { texts, part } = await convert(pages);
  // The white number of a cover would be unseen on all others.
  expect(part('footer1')).not.toContain('FFFFFF');
  expect(texts.filter(text => text !== SENTENCE)).toHaveLength(9);
  expect([part('header1'), /w:pgNumType w:start="(\d+)"/.exec(part('document'))?.[1]]).toEqual(['', '5']);
});

test.each([
  { where: 'in the middle', from: (width: number) => width / 2 - 3 },
  { where: 'at the right', from: (width: number) => width - 80 },
])('page numbers $where of upright and of wide pages are one footer', async ({ from }) => {
  const sizes: [number, number][] = [595, 595, 842, 595, 842].map(width => [width, 1437 - width]);
  const pages = sizes.map((size, index) => ({
    size,
    content: line(SENTENCE, 72, 400) + line(`${index + 1}`, from(size[0]), 30),
  }));
  const { part, texts } = await convert(pages);
  expect(part('footer1')).toContain('PAGE');
  expect(texts).toEqual(pages.map(() => SENTENCE));
});

test('a page number that ends a header goes on ending where it did', async () => {
  const pages = Array.from({ length: 4 }, (_, index) => ({
    content:
      line('Report', 72, 800) +
      line('Draft', 250, 800) +
      line(`Page ${index + 1}`, 470, 800) +
      line(SENTENCE, 72, 500) +
      line(SENTENCE, 250, 450),
  }));
  const { part } = await convert(pages);
  expect(part('header1').match(/<w:tab w:val="\w+"/g)).toEqual(['<w:tab w:val="left"', '<w:tab w:val="right"']);
});

test('a header of two lines beside a page number has a blank between them', async () => {
  const pages = Array.from({ length: 4 }, (_, index) => ({
    content:
      line('Letter to the committee on orchards and their care from Jane Author', 72, 800) +
      line('26 October 2021', 72, 788) +
      line(`Page ${index + 1}`, 470, 800) +
      line(SENTENCE, 72, 500),
  }));
  const { part } = await convert(pages);
  expect(part('header1').replace(/<[^>]*>/g, '')).toContain('from Jane Author 26 October 2021Page');
});

test('odd and even pages keep their own headers, whose page numbers stand within the line', async () => {
  const pages = Array.from({ length: 8 }, (_, index) => ({
    content:
      (index % 2
        ? line(`${index + 4}`, 72, 800) + line('Jane Author', 450, 800)
        : line('The orchard', 72, 800) + line(`${index + 4}`, 550, 800)) +
      line('Kept by hand', 72, 40) +
      line(SENTENCE, 72, 500),
  }));
  const { part, texts } = await convert(pages);
  const headers = [1, 2].map(index =>
    part(`header${index}`)
      .replace(/<w:tab\/>/g, '|')
      .replace(/<[^>]*>/g, ''),
  );
  expect(headers.sort()).toEqual(['PAGE|Jane Author', 'The orchard|PAGE']);
  expect(part('settings')).toContain('<w:evenAndOddHeaders');
  // The first page carries the number 4.
  expect(part('document')).toMatch(/w:type="even"/);
  expect(texts).toEqual(pages.map(() => SENTENCE));
  const [, stop, end] = /w:pos="(\d+)".*?w:right="(-?\d+)"/.exec(part('header1'))!.map(Number);
  const [, right, left] = /<w:pgMar [^>]*w:right="(\d+)"[^>]*w:left="(\d+)"/.exec(part('document'))!.map(Number);
  expect(stop).toBeLessThanOrEqual(595 * 20 - left! - right! - end! + 20);
});

test.each([
  { why: 'a sentence that a page breaks off is one paragraph', end: '', breaks: 0 },
  { why: 'a page that ends with its paragraph stays a page', end: '.', breaks: 1 },
])('$why', async ({ end, breaks }) => {
  const page = Array.from({ length: 45 }, (_, index) => line(SENTENCE + (index === 44 ? end : ''), 72, 700 - 14 * index));
  const { part, texts } = await convert([{ content: page.join('') }, { content: line('until the evening.', 72, 700) }]);
  expect(part('document').match(/<w:pageBreakBefore/g) ?? []).toHaveLength(breaks);
  expect(texts).toHaveLength(breaks + 1);
  expect(texts.join(' ')).toMatch(/runs on\.? until the evening\.$/);
});

describe('a sentence stays in one paragraph', () => {
  const textAt = (x: number, top: number, text: string, count: number) =>
    Array.from({ length: count }, (_, row) => line(text, x, top - 13 * row)).join('');

  test('where a figure parts it, which then stands below', async () => {
    const figure = '0 0 1 rg 200 500 m 300 580 l 400 500 l f 0 g ';
    const content = textAt(72, 700, SENTENCE, 6) + figure + textAt(72, 470, SENTENCE.toLowerCase(), 3);
    const { texts, part } = await convert([{ content }]);
    expect(texts.filter(Boolean)).toEqual([[...Array(6).fill(SENTENCE), ...Array(3).fill(SENTENCE.toLowerCase())].join(' ')]);
    expect(part('document')).toMatch(/the quick.*<w:drawing/s);
  });

  test('where it goes on in the next column, though the page has room left', async () => {
    const [left, right] = [SENTENCE.slice(0, 43), SENTENCE.slice(4, 43)];
    const { texts, part } = await convert([{ content: textAt(72, 700, left, 15) + textAt(316, 700, right, 15) }]);
    expect(texts.filter(Boolean)).toEqual([[...Array(15).fill(left), ...Array(15).fill(right)].join(' ')]);
    expect(part('document').match(/<w:br w:type="column"\/>/g)).toHaveLength(1);
  });
});

test('the two lines of a subject stay apart, though none around them tells how wide the column is', async () => {
  const subject = ['Grant of an allowance for your flat under the Housing Act (HA)', 'Your letter of 2 May, and our call'];
  const lines = [...subject, ...Array<string>(5).fill(''), `${SENTENCE} and on, and on, and on again`];
  const { texts } = await convert([{ content: lines.map((text, index) => line(text, 72, 700 - 13 * index)).join('') }]);
  expect(texts.slice(0, 2)).toEqual(subject);
});

test('the first page gets no more of a header than it has', async () => {
  const pages = Array.from({ length: 6 }, (_, index) => ({
    content: line('Confidential', 72, 810) + (index ? line('The orchard', 450, 770) : '') + line(SENTENCE, 72, 500),
  }));
  const { part, texts } = await convert(pages);
  const headers = [1, 2].map(index => part(`header${index}`).replace(/<[^>]*>/g, ''));
  expect(headers.sort()).toEqual(['Confidential', 'ConfidentialThe orchard']);
  expect(texts).toEqual(pages.map(() => SENTENCE));
});

test('numbers that count no pages, or in another way, stay on theirs as they stand', async () => {
  const footers = (index: number) => [
    'August 05, 2025',
    `Page ${index + 1} of 5, version 5`,
    `AB-000${index + 7}`,
    `${index + 312}`,
  ];
  const pages = Array.from({ length: 5 }, (_, index) => ({
    content:
      line(SENTENCE, 72, 500) +
      footers(index)
        .map((text, place) => line(text, 72, 105 - 25 * place))
        .join(''),
  }));
  const { part, texts } = await convert(pages);
  expect(part('footer1').replace(/<[^>]*>/g, '')).toBe('August 05, 2025Page PAGE of NUMPAGES, version 5');
  expect(texts).toEqual(pages.flatMap((_, index) => [SENTENCE, ...footers(index).slice(2)]));
});

describe('a page holds what it held', () => {
  const lines = (texts: string[], x: number, y: number, step = 13) =>
    texts.map((text, index) => line(text, x, y - step * index)).join('');
  const inFont = (name: string): PageSketch => ({
    content: `BT /F2 10 Tf 72 700 Td (${SENTENCE}) Tj ET`,
    resources: `/Font<</F2<</Subtype/Type1/BaseFont/${name}/FirstChar 32/LastChar 126/Widths[${'500 '.repeat(95)}]
      /FontDescriptor<</Flags 32>>>>>>`,
  });

  test.each([
    { why: 'a font whose measures we have sets its own line height', name: 'Arial', rule: 'auto' },
    { why: 'any other of Word keeps its name, and gets lines of a fixed height', name: 'Georgia', rule: 'exact' },
    { why: 'a font without flags is judged by its name', name: 'RareSerif', standIn: 'Cambria', rule: 'auto' },
    { why: 'for one that Word lacks stands the one whose letters are as wide', name: 'Rarity', standIn: 'Calibri', rule: 'auto' },
  ])('$why', async ({ name, standIn = name, rule }) => {
    const { xml } = (await convert([inFont(name)])).paragraphs[0]!;
    expect([/w:ascii="(.*?)"/, /w:lineRule="(.*?)"/].map(pattern => pattern.exec(xml)![1])).toEqual([standIn, rule]);
  });

  test.each([
    { why: 'lines with squeezed spaces are narrowed', spacing: -1, isNarrowed: true },
    { why: 'lines that fit are left alone', spacing: 0, isNarrowed: false },
  ])('$why', async ({ spacing, isNarrowed }) => {
    const text = SENTENCE.toLowerCase();
    const { paragraphs } = await convert([{ content: `${spacing} Tw ${lines([text, text, text], 72, 700)}` }]);
    expect(paragraphs.map(({ xml }) => /<w:w w:val="9\d"/.test(xml))).toEqual([isNarrowed]);
  });

  test.each([
    {
      why: 'sentences',
      texts: ['See section 1 of the Act of 2011.', 'See section 2 of the Act of 2012.', 'See section 3 of the Act of 2013.'],
    },
    {
      why: 'ways to reach someone',
      texts: ['Telephone (030) 1234 5678', 'Telefax (030) 1234 56799', '14 Quay St, Leeds LS1 4AP'],
    },
  ])('equally long lines that are $why stay apart', async ({ texts }) => {
    expect((await convert([{ content: lines(texts, 72, 700) + line(SENTENCE, 72, 500) }])).texts.slice(0, -1)).toEqual(texts);
  });

  test('an address keeps its lines, and the table beside it stays there', async () => {
    const address = ['Ms Jane Miller', 'Ashby Orchards', 'Long Mill Lane', 'Thorpe TH3 9QQ'];
    const table = `400 660 150 50 re 400 685 m 550 685 l S ${lines(['Invoice 117', 'Due in June'], 405, 694, 25)}`;
    const { texts, page } = await convert([{ content: lines(address, 72, 700) + table }]);
    expect([texts, blocksOf(page).length]).toEqual([[...address, 'Invoice 117', 'Due in June'], 1]);
  });

  test('entries that are centred on each other are one row', async () => {
    const row = (y: number) => lines(['Consulting', 'On site'], 72, y) + line('3', 300, y - 6) + line('120.00', 400, y - 6);
    const { page } = await convert([{ content: [700, 660, 620].map(row).join('') }]);
    expect(blocksOf(page).map(block => block.type === 'table' && [block.xs.length - 1, block.ys.length - 1])).toEqual([[3, 3]]);
  });

  test('a grid that is too wide for Word is no table', async () => {
    const upright = Array.from({ length: 66 }, (_, index) => `${30 + 8 * index} 600 m ${30 + 8 * index} 620 l`);
    const { part, texts } = await convert([{ content: `30 600 520 20 re ${upright.join(' ')} S ${line('7', 31, 606)}` }]);
    expect([texts, part('document').split('<w:gridCol').length <= 64]).toEqual([['7'], true]);
  });

  test('a photo that is larger than a page of Word can be is scaled down', async () => {
    const { part } = await convert([{ ...withImage('3000 0 0 4000 0 0 cm /I Do'), size: [3000, 4000] }], {
      objects: [jpeg(90).object],
    });
    expect(part('document')).toContain('w:w="23760" w:h="31680"');
  });

  test('so is a poster, with its text', async () => {
    const { page } = await convert([{ size: [3168, 1584], content: line('Orchard', 200, 800, 80) }]);
    const [title] = paragraphsOf(page);
    expect([page.width, page.height, title!.size, Math.round(title!.bbox[0])]).toEqual([1584, 792, 40, 100]);
  });

  test('a footer keeps its distance from the edge on pages of two sizes', async () => {
    const content = line(SENTENCE, 72, 400) + line('Orchard report', 72, 40);
    const wide: PageSketch = { content, size: [842, 595] };
    const { part } = await convert([{ content: line('Title', 72, 400) }, wide, wide, wide]);
    const distances = [...part('document').matchAll(/w:footer="(\d+)"/g)].map(([, twips]) => Math.round(Number(twips) / 20));
    expect(distances).toEqual([37, 37]);
  });
});

describe('what the other tools leave on a page', () => {
  const text = [700, 687, 674].map(y => line(SENTENCE, 72, y)).join('');
  const whole = [SENTENCE, SENTENCE, SENTENCE].join(' ');

  async function convertAfter(content: string, change: (page: { docId: string; pageId: number }) => Promise<unknown>) {
    const { docId, pages } = await engine.open(pdfOfPages([{ content }]));
    await change({ docId, pageId: pages[0]!.id });
    return convertFile(new Uint8Array((await engine.call('core.save', { docId })).bytes));
  }

  test('a redacted word is a black stretch of its paragraph', async () => {
    const { texts, pictures } = await convertAfter(text.replace('jumps', 'leaps'), async ({ docId }) => {
      const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'leaps over' } });
      await engine.call('redact.markHits', { docId, hits });
      const options = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true } as const;
      await engine.call('redact.apply', { docId, options });
    });
    expect([texts.map(text => text.replace(/█+/g, '█')), pictures]).toEqual([[whole.replace('jumps over', '█')], 0]);
  });

  test.each([
    { why: 'between the lines of an address', around: line('Payable to', 72, 700) + line('Zuchwil', 72, 674) },
    { why: 'behind a label in another column', around: line('Contact:', 300, 687) + line('Payable to', 72, 700) },
  ])('a redacted line is black text $why', async ({ around }) => {
    const { texts, pictures } = await convert([{ content: `${around} 72 684.5 60 11 re f` }]);
    expect([texts.filter(text => /^█+$/.test(text)).length, texts.join(' '), pictures]).toEqual([
      1,
      expect.stringContaining('Payable to'),
      0,
    ]);
  });

  test('a level watermark lies behind the text', async () => {
    const spec = { kind: 'watermark', text: 'COPY', opacity: 0.2, rotation: 0, size: 120 } as const;
    const middle = [430, 417, 404].map(y => line(SENTENCE, 150, y)).join('');
    const { texts, page } = await convertAfter(middle, ({ docId }) => engine.call('pages.stamp', { docId, spec }));
    expect([texts, page.overlays?.map(({ behind }) => behind)]).toEqual([[whole], [true]]);
  });

  test('a word typed on a white shape stands for the word that the shape hides', async () => {
    const specs: AnnotationSpec[] = [
      { type: 'Square', rect: [90, 132, 130, 146], color: [1, 1, 1], interiorColor: [1, 1, 1] },
      { type: 'FreeText', rect: [90, 130, 130, 146], fontSize: 11, borderWidth: 0, contents: 'Bob' },
    ];
    const letter = line('Dear', 60, 700) + line('Maria', 92, 700) + line('and all others', 134, 700);
    const { texts, page } = await convertAfter(letter, async onPage => {
      for (const spec of specs) await engine.call('annots.create', { ...onPage, spec });
    });
    expect(texts.join().split(/\s+/)).toEqual(['Dear', 'Bob', 'and', 'all', 'others']);
    expect(page.overlays?.map(({ behind }) => behind)).toEqual([true]);
  });

  test('a signature that reaches over such a shape stays in front of the text', async () => {
    const ink: [number, number][] = [
      [120, 140],
      [200, 150],
    ];
    const specs: AnnotationSpec[] = [
      { type: 'Square', rect: [90, 132, 130, 146], interiorColor: [1, 1, 1] },
      { type: 'FreeText', rect: [90, 130, 130, 146], fontSize: 11, borderWidth: 0, contents: 'Bob' },
      { type: 'Ink', color: [0, 0, 1], ink: [ink] },
    ];
    const { page } = await convertAfter(line('Signed by', 40, 700), async onPage => {
      for (const spec of specs) await engine.call('annots.create', { ...onPage, spec });
    });
    expect(page.overlays?.map(({ behind = false }) => behind)).toEqual([true, false]);
  });

  test('typed text fills its blank, or stands by itself, and a signature leaves the words under it', async () => {
    const typed = { type: 'FreeText', fontSize: 11, borderWidth: 0 } as const;
    const specs: AnnotationSpec[] = [
      { ...typed, rect: [110, 130, 200, 146], contents: 'Ada' },
      { ...typed, rect: [110, 300, 300, 316], contents: 'Seen and agreed' },
      {
        type: 'Ink',
        color: [0, 0, 1],
        ink: [
          [
            [70, 430],
            [120, 450],
          ],
        ],
      },
    ];
    const form = line(`Name: ${'_'.repeat(20)}`, 72, 700) + line('Signed', 72, 400);
    const { texts, page } = await convertAfter(form, async onPage => {
      for (const spec of specs) await engine.call('annots.create', { ...onPage, spec });
    });
    expect(texts).toEqual([expect.stringMatching(/^Name: _*Ada_+$/), 'Seen and agreed', 'Signed']);
    expect(page.overlays).toHaveLength(1);
  });

  test('parts of a name that were typed behind one another are one line with what is printed before them', async () => {
    const typed = { type: 'FreeText', fontSize: 11, borderWidth: 0 } as const;
    const { texts } = await convertAfter(line('Miller', 72, 700), async onPage => {
      await engine.call('annots.create', { ...onPage, spec: { ...typed, rect: [98, 131, 160, 147], contents: 'Baker, ' } });
      await engine.call('annots.create', { ...onPage, spec: { ...typed, rect: [132, 131, 180, 147], contents: 'Ltd' } });
    });
    expect(texts).toEqual(['Miller Baker, Ltd']);
  });

  test('what a see-through pen has marked lies over its colour', async () => {
    const marker: AnnotationSpec = {
      type: 'Ink',
      color: [1, 1, 0],
      opacity: 0.6,
      ink: [
        [
          [70, 405],
          [120, 405],
        ],
      ],
    };
    const { page } = await convertAfter(line('Marked', 72, 400), onPage =>
      engine.call('annots.create', { ...onPage, spec: marker }),
    );
    expect(page.overlays?.map(({ behind }) => behind)).toEqual([true]);
  });
});

test('characters that XML forbids are dropped', async () => {
  const { docId, pages } = await engine.open(pdfOfPages([{ text: 'Text' }]));
  const page = await engine.call('word.page', { docId, pageId: pages[0]!.id });
  Object.assign(paragraphsOf(page).flatMap(runsOf)[0]!, {
    text: 'a\uffffb',
    font: 'F\ufffe',
    link: 'https://example.org/\uffff',
  });
  const { bytes } = await engine.call('word.build', { docId, pages: [page], title: 'T\ufffe\x01' });
  expect(wordParagraphs(unpackWordFile(bytes).get('word/document.xml')).map(({ text }) => text)).toEqual(['ab']);
  await expect(engine.call('word.build', { docId, pages: [], title: '' })).rejects.toThrow('Choose at least one page.');
});

test('the last row of accounts stays in the table, close as the text below may be, and tabbed values keep their labels', async () => {
  const rows = [
    ['Revenue', '1,204,500', '1,098,200'],
    ['Cost of sales', '803,120', '750,004'],
    ['Profit for the year', '401,380', '348,196'],
  ].map(([label = '', ...years], row) => {
    const y = 740 - 13.5 * row;
    return line(label, 78, y) + years.map((text, column) => line(text, 330 + 90 * column, y)).join('');
  });
  const below = [`${SENTENCE} after the summer that was`, SENTENCE].map((text, row) => line(text, 72, 699 - 13.5 * row)).join('');
  const facts = [
    ['Name', 'Miriam Haddad'],
    ['Born', '7 May 1988 in Tunis'],
    ['Address', 'Rue du Lac 4, 1200 Geneva'],
  ].map(([label = '', value = ''], row) => line(label, 72, 600 - 19.5 * row) + line(value, 182, 600 - 19.5 * row));
  const { texts } = await convert([{ content: rows.join('') + below + facts.join('') }]);
  expect(texts.join('|').split(/[|\t]/)).toEqual([
    ...['Revenue', '1,204,500', '1,098,200', 'Cost of sales', '803,120', '750,004'],
    ...['Profit for the year', '401,380', '348,196', `${SENTENCE} after the summer that was ${SENTENCE}`],
    ...['Name', 'Miriam Haddad', 'Born', '7 May 1988 in Tunis', 'Address', 'Rue du Lac 4, 1200 Geneva'],
  ]);
});

test('two pages of a booklet on one sheet keep their lines in place, and two columns with one number do not', async () => {
  const recipe = (x: number) =>
    line('Apple soup', x, 500, 20) +
    [400, 386, 372, 358, 344, 330].map(y => line('Stir and boil the apples for a long', x, y, 12)).join('');
  const number = (x: number) => line(String(x), x, 40);
  const sheets = [recipe(72) + recipe(450) + number(150) + number(550), recipe(72) + recipe(450) + number(390)];
  const { layouts } = await convertToWord(
    engine.call.bind(engine),
    await engine.open(pdfOfPages(sheets.map(content => ({ content, size: [792, 612] })))),
  );
  expect(layouts.map(page => paragraphsOf(page).every(({ side }) => side))).toEqual([true, false]);
});

test('entries that touch are cut where the page begins to draw the next one', async () => {
  const rows = [700, 680, 660].map((y, row) => line('Marketing', 72, y, 10) + line(`Sales ${row}`, 116.5, y, 10)).join('');
  const grid =
    [72, 116, 170].map(x => `${x - 1} 654 m ${x - 1} 714 l`).join(' ') +
    [654, 674, 694, 714].map(y => ` 71 ${y} m 169 ${y} l`).join('');
  const { texts } = await convert([{ content: `${rows} .5 w ${grid} S` }]);
  expect(texts).toEqual(['Marketing', 'Sales 0', 'Marketing', 'Sales 1', 'Marketing', 'Sales 2']);
});

test('a small dot that stands raised before its line is its bullet', async () => {
  const items = ['Peel the apples', 'Boil the water', 'Add some sugar'];
  const content = items.map((text, row) => line('\\225', 72, 704 - 20 * row, 5) + line(text, 100, 700 - 20 * row, 12)).join('');
  const { paragraphs } = await convert([{ content }]);
  expect(paragraphs.filter(({ xml }) => xml.includes('<w:numPr>')).map(({ text }) => text)).toEqual(items);
});

test('a bold heading and the plain words that stand further in below it are two paragraphs', async () => {
  const bold = '/F2<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold/Encoding/WinAnsiEncoding>>';
  const heading = 'Apples with cinnamon and a little of the sugar from last year';
  const text = [
    'Peel them first, and boil them in the water for a very long time',
    'until they are soft and brown, and go on with the',
  ];
  const content = line(heading, 72, 700).replace('F1', 'F2') + text.map((words, row) => line(words, 84, 686 - 14 * row)).join('');
  const { texts } = await convert([{ content, entries: `/Resources<</Font<</F1 3 0 R${bold}>>>>` }]);
  expect(texts).toEqual([heading, text.join(' ')]);
});

test('amounts in narrow columns are cells of their own', async () => {
  const row = (y: number, item: string, price: string, sum: string) =>
    line(item, 72, y) + line(`${price} `, 400, y) + line(sum, 407 + 5.5 * price.length, y);
  const { page } = await convert([
    {
      content:
        row(700, 'Travel', '148.60', '148.60') +
        row(680, 'Workshop', '780.00', '156.00') +
        row(660, 'Hotline', '145.25', '226.25'),
    },
  ]);
  const cells = blocksOf(page).flatMap(block => (block.type === 'table' ? paragraphsInCells(block).map(paragraphText) : []));
  expect(cells.map(text => text.trim())).toEqual([
    'Travel',
    '148.60',
    '148.60',
    'Workshop',
    '780.00',
    '156.00',
    'Hotline',
    '145.25',
    '226.25',
  ]);
});

test('paragraphs whose last line is full are parted by their distance', async () => {
  const lines = [700, 686.5, 667, 653.5, 634, 620.5].map(y => line(`${SENTENCE}.`, 72, y)).join('');
  const { texts } = await convert([{ content: lines }]);
  expect(texts).toEqual(Array(3).fill(`${SENTENCE}. ${SENTENCE}.`));
});

test('the drawn bullets of a list stay in the cell of a table, and in a coloured box', async () => {
  const dot = (x: number, y: number) =>
    `${x} ${y} m ${x} ${y + 4} ${x + 4} ${y + 4} ${x + 4} ${y} c ${x + 4} ${y - 4} ${x} ${y - 4} ${x} ${y} c f`;
  const list = (x: number, y: number) =>
    ['Pen', 'Paper'].map((text, row) => `${dot(x, y + 4 - 15 * row)} ${line(text, x + 12, y - 15 * row)}`).join('');
  const grid = '72 600 200 60 re 172 600 m 172 660 l S';
  const box = '1 .9 .7 rg 72 500 200 60 re f 0 g';
  const { paragraphs } = await convert([
    { content: `${grid} ${line('Tools', 77, 640)} ${list(180, 640)} ${box} ${list(80, 540)}` },
  ]);
  const items = paragraphs.filter(({ xml }) => xml.includes('<w:numPr>')).map(({ text }) => text);
  expect(items).toEqual(['Pen', 'Paper', 'Pen', 'Paper']);
});

test('the drawings beside a list of parts stay level with them', async () => {
  const part = (name: string, y: number) =>
    line(name, 72, y) +
    line(`${name} bolt`, 150, y) +
    line('16', 250, y) +
    `.9 .5 .2 rg 460 ${y - 15} m 500 ${y + 20} l 540 ${y - 15} l f 0 g `;
  const { page } = await convert([{ content: part('Short', 700) + part('Long', 650) + part('Round', 600) }]);
  expect(page.overlays?.map(({ bbox }) => Math.round(bbox[1]))).toEqual([121, 171, 221]);
});

test('the dotted lines of a table, which browsers draw in squares, leave its text be', async () => {
  const rows = [
    ['Flow', '200 l/min'],
    ['Weight', '14.5 kg'],
    ['Order no.', '0815'],
  ].map(([label = '', value = ''], row) => {
    const y = 700 - 18 * row;
    const dots = Array.from({ length: 100 }, (_, dot) => `${72 + 1.5 * dot} ${y - 5} .75 .75 re f`).join(' ');
    return `${line(label, 74, y)}${line(value, 150, y)}${dots} `;
  });
  const { texts, page } = await convert([{ content: rows.join('') }]);
  expect(texts).toEqual(['Flow', '200 l/min', 'Weight', '14.5 kg', 'Order no.', '0815']);
  expect(picturesOf(page)).toEqual([]);
});

test('the three dots under an abbreviation underline it', async () => {
  const dots = [72, 75, 78].map(x => `${x} 698 1.5 1.2 re f`).join(' ');
  const { page, paragraphs } = await convert([{ content: `${line('c. 944', 72, 700)}${dots}` }]);
  expect(picturesOf(page)).toEqual([]);
  expect(paragraphs[0]!.xml).toContain('<w:u ');
});

test('a line that begins with a bold label begins a paragraph, as the first one did', async () => {
  const bold = '/Font<</F1 3 0 R/F2<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>>>';
  const entry = (label: string, x: number, text: string, y: number) =>
    `BT /F2 11 Tf 72 ${y} Td (${label}) Tj ET ${line(text, x, y)}`;
  const rows = [
    entry('Members in attendance:', 206, 'Sanae Ferrier, Jeff Kroesch, Dawn McBride, Ken', 700),
    line('Ota, Catrina Murphy, Darren Sampson, Noha Shawki, Kyle Silver, Akiko Wil', 72, 687),
    entry('Excused Absence:', 174, 'Cody Hendricks', 674),
  ];
  const { texts } = await convert([{ content: rows.join(''), resources: bold }]);
  expect(texts.map(text => text.split(':')[0])).toEqual(['Members in attendance', 'Excused Absence']);
});

test('the lines of an address stay apart, however long they are', async () => {
  const lines = ['Studio Karpathia', 'Str. Lung 55', '500035 Brasov'].map((text, row) => line(text, 475, 700 - 13.5 * row));
  const { texts } = await convert([{ content: line('Invoice', 72, 700) + lines.join('') }]);
  expect(texts.flatMap(text => text.split('\t'))).toEqual(['Invoice', 'Studio Karpathia', 'Str. Lung 55', '500035 Brasov']);
});

/** A Type 3 font whose glyphs say nothing of what they are, and 14 glyphs to a text size of 10. */
const muteFont = (glyphs: Record<number, string>) => {
  const codes = Object.keys(glyphs).map(Number);
  const widths = Array.from({ length: 256 }, () => 500).join(' ');
  const names = codes.map(code => `${code}/g${code}`).join(' ');
  const drawn = codes.map((code, index) => `/g${code} ${pageObject(1) + 1 + index} 0 R`).join('');
  const font = `<</Type/Font/Subtype/Type3/FontBBox[0 0 0 0]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 0/LastChar 255/Widths[${widths}]/Encoding<</Differences[${names}]>>/CharProcs<<${drawn}>>>>`;
  return { resources: `/Font<</F1 3 0 R/T ${reference()}>>`, objects: [font, ...codes.map(code => stream(glyphs[code]!))] };
};

test('signs without a character are known by their shape; others are small pictures, or within a word boxes that are counted', async () => {
  const { resources, objects } = muteFont({
    1: '600 0 d0 60 230 480 40 re f',
    2: '600 0 d0 60 0 200 900 re 300 300 240 500 re f',
    72: '600 0 d0 60 0 90 700 re 450 0 90 700 re 60 320 480 80 re f',
  });
  const sign = (code: string, x: number, y: number) => `BT /T 11 Tf ${x} ${y} Td <${code}> Tj ET `;
  const frost = line('Frost of', 72, 700) + sign('01', 118, 700) + line('7 degrees', 124, 700);
  const content = frost + line('Field', 72, 660) + sign('02', 104, 660) + sign('4802', 72, 620);
  const { texts, page, part } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
  expect(texts.map(text => text.replace(/\s/g, ''))).toEqual(['Frostof−7degrees', 'Field', 'H□']);
  expect([page.unreadSigns, part('document').split('<wp:inline').length - 1]).toEqual([1, 1]);
});

test('an icon that is told by its name is a small picture, and the words beside it read as they are drawn', async () => {
  const name = [...'HOUSE-CHIMNEY'].map(letter => `00${letter.charCodeAt(0).toString(16)}`).join('');
  const map = `1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <41> <${name}> endbfchar`;
  const font = `<</Type/Font/Subtype/Type3/FontBBox[0 0 900 900]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 65/LastChar 65/Widths[900]/Encoding<</Differences[65/a]>>/CharProcs<</a ${reference(1)}>>/ToUnicode ${reference()}>>`;
  const span = `/Span<</ActualText(homepage: www.example.org)>>BDC BT /F2 11 Tf 72 700 Td (A) Tj ET ${line('www.example.org', 84, 700)} EMC`;
  const page = { content: `${span} ${line(SENTENCE, 72, 660)}`, resources: `/Font<</F1 3 0 R/F2 ${font}>>` };
  const { texts, part } = await convert([page], { objects: [stream(map), stream('900 0 0 0 900 900 d1 0 0 900 400 re f')] });
  expect([texts, part('document').split('<wp:inline').length - 1]).toEqual([['www.example.org', SENTENCE], 1]);
});

test('an icon that looks a little like a letter is none beside others that are like nothing', async () => {
  const { resources, objects } = muteFont({
    2: '600 0 d0 60 0 200 900 re 300 300 240 500 re f',
    10: '700 0 d0 40 0 240 90 re 420 0 240 90 re 190 90 90 160 re 420 90 90 160 re 40 250 150 330 re 510 250 150 330 re 120 580 460 120 re 190 250 320 170 re f',
  });
  const row = (code: string, y: number) => `BT /T 11 Tf 72 ${y} Td <${code}> Tj ET ${line(SENTENCE, 90, y)}`;
  const { texts } = await convertFile(pdfOfPages([{ content: row('0a', 700) + row('02', 660), resources }], { objects }));
  expect(texts.map(text => text.trim())).toEqual([SENTENCE, SENTENCE]);
});

test('pictures that a font gives private codes or those of letters are no letters in Word, also where they are large or stand side by side', async () => {
  const codes = ['e800', '017d'].map((unicode, at) => `<4${at + 1}> <${unicode}>`);
  const map = `1 begincodespacerange <00> <ff> endcodespacerange 2 beginbfchar ${codes.join(' ')} endbfchar`;
  const art = '0 0 900 200 re 0 400 900 400 re f';
  // Some are drawn at once, as if they were no letters.
  const icons = [`900 0 d0 ${art}`, `900 0 0 0 900 900 d1 ${art}`];
  const glyphs = [1, 2].map(at => `/${'ab'[at - 1]} ${reference(at)}`).join('');
  const fontOf = (name: string) =>
    `<</Type/Font/Subtype/Type3/Name/${name}/FontBBox[0 0 900 900]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 65/LastChar 66/Widths[900 900]/Encoding<</Differences[65/a/b]>>/CharProcs<<${glyphs}>>/ToUnicode ${reference()}>>`;
  const resources = `/Font<</F1 3 0 R/F2 ${fontOf('X')}/F3 ${fontOf('Y')}/F4 ${fontOf('Z')}/F5 ${fontOf('W')}>>`;
  const row = (font: string, sign: string, text: string, y: number) =>
    `BT /${font} 11 Tf 72 ${y} Td (${sign}) Tj ET ${line(text, 90, y)}`;
  const others = 'BT /F4 40 Tf 72 600 Td (B) Tj ET ' + [72, 82, 92].map(x => `BT /F5 11 Tf ${x} 560 Td (B) Tj ET `).join('');
  const content = row('F2', 'A', '01502 716370', 700) + row('F3', 'B', SENTENCE, 660) + others;
  const { texts, page, part } = await convert([{ content, resources }], {
    objects: [stream(map), ...icons.map(icon => stream(icon))],
  });
  expect(texts).toEqual(['01502 716370', SENTENCE]);
  expect([page.unreadSigns, page.formulas, part('document').split('<wp:inline').length - 1]).toEqual([undefined, undefined, 6]);
});

test('a letter without a character is known by its shape where it stands in a word', async () => {
  const { resources, objects } = muteFont({ 1: '300 0 d0 60 0 100 470 re 60 610 100 100 re f' });
  const letter = (x: number, y: number) => `BT /T 11 Tf ${x} ${y} Td <01> Tj ET `;
  const content = `${line('w', 72, 700)}${letter(80, 700)}${line('nter', 83.3, 700)}`;
  const { texts, page } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
  expect([texts, page.unreadSigns]).toEqual([['winter'], undefined]);
});

test.each([
  { why: 'a decimal point', code: 58, drawn: '86 0 105 105 re f', around: ['0', '05'], text: '0.05' },
  { why: 'a range', code: 123, drawn: '0 250 500 30 re f', around: ['5', '10'], text: '5–10' },
  { why: 'a bar, drawn twice as high', code: 106, drawn: '200 -500 90 2000 re f', around: ['n', 'k'], text: 'n|k' },
])("$why of TeX's bitmap fonts reads as it looks, and not as its code", async ({ code, drawn, around, text }) => {
  const { resources, objects } = muteFont({ [code]: `500 0 d0 ${drawn}` });
  const sign = `BT /T 11 Tf 78.1 700 Td <${code.toString(16)}> Tj ET `;
  const content = line(around[0]!, 72, 700) + sign + line(around[1]!, 83.6, 700);
  const { texts } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
  expect(texts.map(found => found.replace(/\s/g, ''))).toEqual([text]);
});

test('a table of contents in bitmap fonts can be read, however many dots it has', async () => {
  const letters = [...'deti.'].map(letter => [letter.charCodeAt(0), '500 0 d0 60 0 360 450 re f']);
  const { resources, objects } = muteFont(Object.fromEntries(letters));
  const content = `BT /T 11 Tf 72 700 Td (edit${'.'.repeat(40)}) Tj ET`;
  const { page } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
  expect(page.scanned).toBeUndefined();
});

test("a ligature in a word of TeX's bitmap fonts is no Greek letter", async () => {
  const letters = [...'deti'].map(letter => [letter.charCodeAt(0), '500 0 d0 60 0 360 450 re f']);
  const { resources, objects } = muteFont({
    ...Object.fromEntries(letters),
    11: '500 0 d0 30 0 520 450 re 120 80 340 290 re f*',
  });
  const content = `${line('He', 72, 700)}BT /T 11 Tf 72 680 Td (di\\013eted edited) Tj ET`;
  const { texts } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
  expect(texts.join(' ')).toContain('diffeted');
});

test.each([
  { why: 'upright', width: 70, slant: 0, word: 'held', look: [false, false] },
  { why: 'slanted', width: 70, slant: 0.17, word: 'held', look: [false, true] },
  { why: 'heavy', width: 120, slant: 0, word: 'held', look: [true, false] },
  { why: 'heavy and slanted', width: 120, slant: 0.25, word: 'HELD', look: [true, true] },
  {
    why: 'small capitals, whose stems are wide for their height',
    width: 70,
    slant: 0,
    word: 'hele',
    low: 0.72,
    look: [false, false],
  },
  { why: 'without a letter that tells', width: 120, slant: 0.25, word: 'tact', look: [false, false] },
])('the stems of a bitmap font without a name tell bold and italic: $why', async ({ width, slant, word, low, look }) => {
  const height = 700 * (low ?? 1);
  const drawn = (letter: string) => {
    const top = letter === 'e' && !low ? 430 : height;
    return `500 0 0 0 500 700 d1 80 0 m ${80 + width} 0 l ${80 + width + slant * top} ${top} l ${80 + slant * top} ${top} l f`;
  };
  const { resources, objects } = muteFont(Object.fromEntries([...word].map(letter => [letter.charCodeAt(0), drawn(letter)])));
  const content = `${line(SENTENCE, 72, 700)}BT /T 10 Tf 72 660 Td (${word}) Tj ET`;
  const { paragraphs } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
  const { xml } = paragraphs.at(-1)!;
  expect(paragraphs.map(({ text }) => text.trim())).toEqual([SENTENCE, word]);
  expect([/<w:b\/>/, /<w:i\/>/].map(mark => mark.test(xml))).toEqual(look);
});

test("TeX's large signs are no letters, whatever the file says", async () => {
  const map = '1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfrange <50> <5a> <0050> endbfrange';
  const font = `<</Subtype/Type1/BaseFont/ABCDEF+CMEX10/FirstChar 88/LastChar 90/Widths[600 600 600]/ToUnicode ${reference()}>>`;
  const content = `${line('S =', 72, 700)}BT /T 11 Tf 92 700 Td (X) Tj ET ${line('a +', 102, 700)}BT /T 11 Tf 122 700 Td (Z) Tj ET`;
  const { texts } = await convert([{ content, resources: `/Font<</F1 3 0 R/T ${font}>>` }], { objects: [stream(map)] });
  expect(texts.join('').replace(/\s/g, '')).toBe('S=∑a+∫');
});

test('a sign and the stroke that is drawn over it are one', async () => {
  const map = '1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <36> <0338> endbfchar';
  const font = `<</Subtype/Type1/BaseFont/Helvetica/FirstChar 54/LastChar 54/Widths[0]/ToUnicode ${reference()}>>`;
  const content = `${line('a', 72, 700)}BT /T 11 Tf 81 700 Td (6) Tj ET ${line('= b', 81, 700)}`;
  const { texts } = await convert([{ content, resources: `/Font<</F1 3 0 R/T ${font}>>` }], { objects: [stream(map)] });
  expect(texts).toEqual(['a ≠ b']);
});

test('so are those of a font whose names only the PDF library knows, behind a blank', async () => {
  const names = '/Encoding<</Differences[54/negationslash 61/element]>>';
  const font = `<</Subtype/Type1/BaseFont/Symbol/FirstChar 54/LastChar 61/Widths[0 0 0 0 0 0 0 600]${names}>>`;
  const content = `${line('a', 72, 700)}BT /T 11 Tf 81 700 Td (6=) Tj ET ${line('b', 92, 700)}`;
  const { texts } = await convert([{ content, resources: `/Font<</F1 3 0 R/T ${font}>>` }]);
  expect(texts).toEqual(['a ∉ b']);
});

test('the picture of words at an angle holds none of the level words that are drawn with them', async () => {
  const [alone, together] = await Promise.all(
    ['', '1 0 0 1 100 540 Tm (Level words across) Tj'].map(level =>
      convert([{ content: `BT /F1 20 Tf .7 .7 -.7 .7 100 500 Tm (Words at an angle) Tj ${level} ET` }]),
    ),
  );
  expect(together!.texts).toContain('Level words across');
  expect(together!.page.overlays?.map(({ data }) => Buffer.from(data))).toEqual([Buffer.from(alone!.page.overlays![0]!.data)]);
});

test('words at an angle stay as they are in a box, too, where Word could only set them upright', async () => {
  const turned = 'BT /F1 10 Tf 0.94 0.34 -0.34 0.94 110 610 Tm (Share it with all of your guests) Tj ET';
  const { page, texts } = await convert([{ content: `0.1 w 100 600 170 75 re S ${turned} ${line('Router', 72, 700)}` }]);
  const isAround = ({ bbox }: { bbox: Box }) => bbox[0] < 115 && bbox[2] > 220;
  expect([texts.filter(Boolean), page.overlays?.some(isAround)]).toEqual([['Router'], true]);
});

test('letters and lines that are both turned over stay in their line', async () => {
  const map = '1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfrange <00> <7f> <0000> endbfrange';
  const font = `<</Type/Font/Subtype/Type3/FontBBox[0 -200 600 800]/FontMatrix[.001 0 0 -.001 0 0]/FirstChar 65/LastChar 65/Widths[600]
    /Encoding<</Differences[65/A]>>/CharProcs<</A ${reference(1)}>>/ToUnicode ${reference(2)}>>`;
  const content = `${line('The grades', 72, 700)}BT /T 11 Tf 1 0 0 -1 130 700 Tm (AAA) Tj ET ${line('and what they cost', 153, 700)}${line(SENTENCE, 72, 687)}`;
  const page = { content, resources: `/Font<</F1 3 0 R/T ${reference()}>>` };
  const { texts } = await convertFile(pdfOfPages([page], { objects: [font, stream('600 0 d0 0 0 500 700 re f'), stream(map)] }));
  expect(texts).toEqual(['The grades AAA and what they cost', SENTENCE]);
});

test('a page of letters that nobody can tell is a picture', async () => {
  const { resources, objects } = muteFont(
    Object.fromEntries([1, 2, 3, 4, 5].map(code => [code, `500 0 d0 0 0 ${80 * code} 500 re f`])),
  );
  const { page } = await convertFile(
    pdfOfPages([{ content: 'BT /T 11 Tf 72 700 Td <010203040501020304050102030405> Tj ET', resources }], { objects }),
  );
  expect(page.scanned).toBe(true);
});

/** Its objects, from the one with this number. The codes are those of the glyphs. */
const namelessFont = (program: Uint8Array, first: number, entries = '') => [
  `<</Type/Font/Subtype/Type0/BaseFont/F/Encoding/Identity-H/DescendantFonts[${first + 1} 0 R]${entries}>>`,
  `<</Type/Font/Subtype/CIDFontType2/BaseFont/F/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/DW 600/CIDToGIDMap/Identity/FontDescriptor ${first + 2} 0 R>>`,
  `<</Type/FontDescriptor/FontName/F/Flags 4/FontBBox[0 0 1000 1000]/ItalicAngle 0/Ascent 900/Descent -200/CapHeight 700/StemV 80/FontFile2 ${first + 3} 0 R>>`,
  stream(latinText(program)),
];

test.each([
  { face: 'LiberationSans-Regular', look: [false, false] },
  { face: 'LiberationSans-Bold', look: [true, false] },
  { face: 'LiberationSerif-Italic', look: [false, true] },
  { face: 'LiberationSerif-BoldItalic', look: [true, true] },
])('so do those of any other font without a name: $face', async ({ face, look }) => {
  const program = readFileSync(`resources/fonts/${face}.ttf`);
  const codes = destroyAfter(new mupdf.Font('F', program), font =>
    Array.from('Held', letter =>
      [font.encodeCharacter(letter.charCodeAt(0)), letter.charCodeAt(0)].map(code => code.toString(16).padStart(4, '0')),
    ),
  );
  const first = pageObject(1);
  const pairs = codes.map(([code, letter]) => `<${code}> <${letter}>`).join(' ');
  const map = stream(`1 begincodespacerange <0000> <ffff> endcodespacerange 4 beginbfchar ${pairs} endbfchar`);
  const objects = [...namelessFont(program, first, `/ToUnicode ${first + 4} 0 R`), map];
  const content = `BT /U 20 Tf 72 700 Td <${codes.map(([code]) => code).join('')}> Tj ET`;
  const resources = `/Font<</F1 3 0 R/U ${first} 0 R>>`;
  const { paragraphs } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
  expect(paragraphs.map(({ text }) => text)).toEqual(['Held']);
  expect([/<w:b\/>/, /<w:i\/>/].map(mark => mark.test(paragraphs[0]!.xml))).toEqual(look);
});

test('a form that is as dense as a drawing stays text', async () => {
  const marks = Array.from({ length: 1200 }, (_, at) => {
    const [x, y] = [72 + 10 * (at % 40), 300 + 12 * Math.floor(at / 40)];
    return `${x} ${y} m ${x + 10} ${y + 12} l S`;
  }).join(' ');
  const labels = ['Weight', 'Value', 'Total'];
  const texts = labels.map((label, row) => line(label, 76, 650 - 60 * row)).join('');
  const fields = labels.map((label, row) => {
    const y = 646 - 60 * row;
    return `<</Subtype/Widget/Rect[200 ${y} 300 ${y + 14}]/FT/Tx/T(${label})/V(12)/DA(/F1 10 Tf 0 g)>>`;
  });
  const { page } = await convert([{ content: marks + texts, entries: `/Annots[${fields.join('')}]` }]);
  expect(paragraphsOf(page).map(paragraphText)).toEqual(expect.arrayContaining(labels));
});

test('the tick boxes and bullets of a font that only its program calls Wingdings', async () => {
  const tables = readTables(readFileSync('resources/fonts/LiberationSans-Regular.ttf'))!;
  const record = [0, 0, 0, 1, 0, 18, 0, 3, 0, 1, 4, 9, 0, 1, 0, 18, 0, 0];
  tables.set('name', Uint8Array.from([...record, ...[...'Wingdings'].flatMap(letter => [0, letter.charCodeAt(0)])]));
  const program = buildFont(
    '\0\x01\0\0',
    Array.from(tables, ([tag, data]) => ({ tag, data })),
  );
  const first = pageObject(1);
  const map = '1 begincodespacerange <0000> <ffff> endcodespacerange 2 beginbfchar <0024> <f071> <0025> <f0a7> endbfchar';
  const objects = [...namelessFont(program, first, `/ToUnicode ${first + 4} 0 R`), stream(map)];
  const content = `BT /U 11 Tf 72 700 Td <0024> Tj 100 0 Td <0024> Tj 0 -40 Td <0025> Tj ET ${line('Paid', 90, 700)}${line('Due', 190, 700)}`;
  const { texts } = await convertFile(pdfOfPages([{ content, resources: `/Font<</F1 3 0 R/U ${first} 0 R>>` }], { objects }));
  expect(texts.join(' ').replace(/\s+/g, ' ')).toBe('☐ Paid ☐ Due ▪');
});

test('the unseen mark in the place of a number is neither the sign of its code nor that number', async () => {
  const tables = readTables(readFileSync('resources/fonts/LiberationSans-Regular.ttf'))!;
  const spaceForAll = new Array<number>(256).fill(3);
  tables.set('cmap', Uint8Array.from([0, 0, 0, 1, 0, 1, 0, 0, 0, 0, 0, 12, 0, 0, 1, 6, 0, 0, ...spaceForAll]));
  const program = buildFont(
    '\0\x01\0\0',
    Array.from(tables, ([tag, data]) => ({ tag, data })),
  );
  const descriptor = `<</Type/FontDescriptor/FontName/Mark/Flags 32/FontFile2 ${reference(1)}>>`;
  const font = `<</Type/Font/Subtype/TrueType/BaseFont/Mark/Encoding/WinAnsiEncoding/FirstChar 33/LastChar 33/Widths[500]/FontDescriptor ${descriptor}/ToUnicode ${reference(2)}>>`;
  const map = '1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfrange <21> <21> <0000> endbfrange';
  const content = `${line('Page', 72, 700)}BT /U 11 Tf 102 700 Td (!) Tj ET ${line('2', 102, 700)}`;
  const page = { content, resources: `/Font<</F1 3 0 R/U ${reference()}>>` };
  expect((await convert([page], { objects: [font, stream(latinText(program)), stream(map)] })).texts).toEqual(['Page 2']);
});

test.each(['', 'OS/2'])(
  'of fonts that are named alike, their programs tell which is bold, also without the table "%s"',
  async left => {
    const first = pageObject(1);
    const programOf = (face: string) => {
      const tables = [...readTables(readFileSync(`resources/fonts/LiberationSans-${face}.ttf`))!];
      return buildFont(
        '\0\x01\0\0',
        tables.filter(([tag]) => tag !== left).map(([tag, data]) => ({ tag, data })),
      );
    };
    const objects = ['Regular', 'Bold'].flatMap((face, at) => [
      `<</Type/Font/Subtype/TrueType/BaseFont/MillSans/Encoding/WinAnsiEncoding/FirstChar 32/LastChar 126/Widths[${'556 '.repeat(95)}]/FontDescriptor ${first + 3 * at + 1} 0 R>>`,
      `<</Type/FontDescriptor/FontName/MillSans/Flags 32/FontBBox[0 0 1000 1000]/ItalicAngle 0/Ascent 900/Descent -200/CapHeight 700/StemV 80/FontFile2 ${first + 3 * at + 2} 0 R>>`,
      stream(latinText(programOf(face))),
    ]);
    const content = `${line('Rent', 72, 700).replace('F1', 'B')}${line('is due on Monday', 72, 660).replace('F1', 'R')}`;
    const resources = `/Font<</R ${first} 0 R/B ${first + 3} 0 R>>`;
    const { paragraphs } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
    expect(paragraphs.map(({ text, xml }) => [text, /<w:b\/>/.test(xml)])).toEqual([
      ['Rent', true],
      ['is due on Monday', false],
    ]);
  },
);

test('a font that tells no letter is read by all of its shapes, and of others only what nobody can tell is a picture', async () => {
  const program = readFileSync('resources/fonts/LiberationSerif-Regular.ttf');
  const text = 'Où sont les 27 fontaines du vieux village, près de la forêt ?';
  const codes = destroyAfter(new mupdf.Font('F', program), font =>
    Array.from(text, letter => font.encodeCharacter(letter.codePointAt(0)!).toString(16).padStart(4, '0')).join(''),
  );
  const mute = muteFont(Object.fromEntries([1, 2, 3, 4, 5].map(code => [code, `500 0 d0 0 0 ${80 * code} 500 re f`])));
  const next = pageObject(1) + mute.objects.length;
  const objects = [...mute.objects, ...namelessFont(program, next)];
  const unread = 'BT /T 11 Tf 72 600 Td <010203040501020304050102030405> Tj ET';
  const content = `BT /U 11 Tf 72 700 Td <${codes}> Tj ET ${unread} ${line(SENTENCE, 72, 500)}${line(SENTENCE, 72, 400)}`;
  const resources = mute.resources.replace('/T ', `/U ${next} 0 R/T `);
  const { texts, page } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
  expect(texts).toEqual([text, SENTENCE, SENTENCE]);
  expect(page).toMatchObject({ lettersByShape: text.replaceAll(' ', '').length, unreadTexts: 1 });
  expect(picturesOf(page)).toHaveLength(1);
});

test('a text that nobody can read is a picture in its place also on a form', async () => {
  const mute = muteFont(Object.fromEntries([1, 2, 3, 4, 5].map(code => [code, `500 0 d0 0 0 ${80 * code} 500 re f`])));
  const unread = 'BT /T 11 Tf 72 740 Td <010203040501020304050102030405> Tj ET';
  const fields = Array.from({ length: 20 }, (_, row) => widgetAt(600 - 20 * row, '/FT/Tx/V(Ann)'));
  const sketch = {
    content: `${line(SENTENCE, 72, 700)}${line(SENTENCE, 72, 670)}${line(SENTENCE, 72, 640)}${unread}`,
    resources: mute.resources,
    entries: `/Annots[${fields.join('')}]`,
  };
  const { page, texts } = await convertFile(pdfOfPages([sketch], { objects: mute.objects }));
  expect([texts[0], page.unreadTexts, page.overlays?.length]).toEqual([SENTENCE, 1, 1]);
  expect(paragraphsOf(page).every(({ side }) => side)).toBe(true);
});

test('on a form, numbers that are spread over the pins of a plug keep their distance', async () => {
  const fields = Array.from({ length: 20 }, (_, row) => widgetAt(600 - 20 * row, '/FT/Tx/V(Ann)'));
  const content = 'BT /F1 7 Tf 9 Tc 72 740 Td (123) Tj ET';
  const { page } = await convert([{ content, entries: `/Annots[${fields.join('')}]` }]);
  expect(paragraphsOf(page)[0]!.lines[0]!.runs).toMatchObject([{ text: '123', pitch: expect.closeTo(12.9, 1) }]);
});

test('joined letters without a character are known by those that they join', async () => {
  const first = pageObject(1);
  const program = readFileSync('resources/fonts/LiberationSans-Bold.ttf');
  const codes = destroyAfter(new mupdf.Font('F', program), font =>
    Array.from('filel\ufb01', letter => font.encodeCharacter(letter.charCodeAt(0)).toString(16).padStart(4, '0')),
  );
  const told = [...'file'].map((letter, at) => `<${codes[at]}> <${letter.charCodeAt(0).toString(16).padStart(4, '0')}>`);
  const map = `1 begincodespacerange <0000> <ffff> endcodespacerange 4 beginbfchar ${told.join(' ')} endbfchar`;
  const objects = [...namelessFont(program, first, `/ToUnicode ${first + 4} 0 R`), stream(map)];
  const show = (text: string, x: number) => `BT /U 11 Tf ${x} 700 Td <${text}> Tj ET `;
  const content = show(codes.slice(0, 4).join(''), 72) + show(codes.slice(5).concat(codes.slice(2, 4)).join(''), 110);
  const resources = `/Font<</F1 3 0 R/U ${first} 0 R>>`;
  const { texts, page } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
  expect([texts.join(' ').replace(/\s+/g, ' '), page.unreadSigns]).toEqual(['file file', undefined]);
});

/** A Type 1 program that draws a prime for the code of "0", as TeX's fonts of signs do. */
function primeFont(): string {
  const encrypted = (text: string) => {
    let key = 55665;
    return latinText(
      latinBytes(text).map(byte => {
        const coded = byte ^ (key >> 8);
        key = ((coded + key) * 52845 + 22719) & 0xffff;
        return coded;
      }),
    );
  };
  const [advance, box] = ['\x8b\xf7\xc0\x0d', '\xef\xf8\x24\x15\xc7\x06\xf7\x5c\x07\x4f\x06\x09'];
  const glyph = (name: string, drawn: string) => `/${name} ${drawn.length} RD ${drawn} ND\n`;
  const glyphs = glyph('.notdef', `${advance}\x0e`) + glyph('prime', `${advance}${box}\x0e`);
  const names = '/Encoding 256 array 0 1 255 {1 index exch /.notdef put} for dup 48 /prime put readonly def';
  const hidden = `dup /Private 4 dict dup begin /lenIV -1 def /RD {string currentfile exch readstring pop} def /ND {def} def
    /Subrs 0 array def 2 index /CharStrings 2 dict dup begin\n${glyphs}end end readonly put put dup/FontName get exch definefont pop mark currentfile closefile\n`;
  return `%!PS-AdobeFont-1.0: Signs
    9 dict begin /FontName /Signs def /PaintType 0 def /FontType 1 def /FontMatrix [0.001 0 0 0.001 0 0] readonly def
    ${names} /FontBBox {0 0 500 700} readonly def currentdict end\ncurrentfile eexec\n${encrypted(`0000${hidden}`)}`;
}

test('a prime of which only the program of its font tells is no zero', async () => {
  const first = pageObject(1);
  const objects = [
    `<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+Signs/FirstChar 48/LastChar 48/Widths[300]/FontDescriptor ${first + 1} 0 R/ToUnicode ${first + 3} 0 R>>`,
    `<</Type/FontDescriptor/FontName/ABCDEF+Signs/Flags 4/FontBBox[0 0 500 700]/ItalicAngle 0/Ascent 700/Descent 0/CapHeight 700/StemV 80/FontFile ${first + 2} 0 R>>`,
    stream(primeFont()),
    stream('1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <37> <21a6> endbfchar'),
  ];
  const content = `${line('within 5', 72, 700)}BT /S 8 Tf 110.5 704 Td (0) Tj ET ${line('of it', 116, 700)}`;
  const bytes = pdfOfPages([{ content, resources: `/Font<</F1 3 0 R/S ${first} 0 R>>` }], { objects });
  expect((await convertFile(bytes)).texts).toEqual(['within 5′ of it']);
  // Nor is TeX's euro a "D" for who corrects the sum before it.
  const { paragraphs } = await engine.call('text.paragraphs', { docId: (await engine.open(bytes)).docId, pageId: 1 });
  expect(paragraphs.map(({ text }) => text).join('')).toContain('5′');
});

test('a sign that the file calls a blank, as another one of its font, is seen', async () => {
  const first = pageObject(1);
  const program = readFileSync('resources/fonts/LiberationSans-Regular.ttf');
  const [sign, blank] = destroyAfter(new mupdf.Font('F', program), font =>
    ['№', ' '].map(letter => font.encodeCharacter(letter.charCodeAt(0)).toString(16).padStart(4, '0')),
  );
  const map = `1 begincodespacerange <0000> <ffff> endcodespacerange 2 beginbfchar <${sign}> <0020> <${blank}> <0020> endbfchar`;
  const objects = [...namelessFont(program, first, `/ToUnicode ${first + 4} 0 R`), stream(map)];
  const content = `BT /U 11 Tf 72 700 Td <${sign}${blank}> Tj ET ${line('of the paper', 90, 700)}`;
  const resources = `/Font<</F1 3 0 R/U ${first} 0 R>>`;
  const { texts, part } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
  expect([texts, part('document').split('<wp:inline').length - 1]).toEqual([['of the paper'], 1]);
});

test("the letters of Word's equations are known by their numbers, and others by another part of their font", async () => {
  const program = readFileSync('resources/fonts/LiberationSans-Regular.ttf');
  const first = pageObject(1);
  const codeOf = (letter: string) =>
    destroyAfter(new mupdf.Font('F', program), font =>
      font.encodeCharacter(letter.codePointAt(0)!).toString(16).padStart(4, '0'),
    );
  const codesOf = (text: string) => Array.from(text, codeOf).join('');
  const told = (letters: string) => {
    const pairs = Array.from(letters, letter => `<${codeOf(letter)}> <${letter.charCodeAt(0).toString(16).padStart(4, '0')}>`);
    return stream(
      `1 begincodespacerange <0000> <ffff> endcodespacerange ${pairs.length} beginbfchar ${pairs.join(' ')} endbfchar`,
    );
  };
  const fontAt = (at: number, letters: string) => [...namelessFont(program, at, `/ToUnicode ${at + 4} 0 R`), told(letters)];
  const equations = fontAt(first + 10, '=').map(object => object.toString().replaceAll('/BaseFont/F', '/BaseFont/CambriaMath'));
  const objects = [...fontAt(first, 'né;s'), ...fontAt(first + 5, 'ns'), ...equations];
  const show = (font: string, codes: string, y: number) => `BT /${font} 11 Tf 72 ${y} Td <${codes}> Tj ET `;
  const content = show('U', codesOf('né;s'), 700) + show('V', codesOf('nés;n'), 660) + show('W', '0723074a07440b36', 620);
  const resources = `/Font<</F1 3 0 R/U ${first} 0 R/V ${first + 5} 0 R/W ${first + 10} 0 R>>`;
  const { texts, page } = await convertFile(pdfOfPages([{ content, resources }], { objects }));
  expect([texts, page.unreadSigns]).toEqual([['né;s', 'nés;n', '𝐴𝑛ℎ2'], undefined]);
});

test('letters of formulas of which a file tells half a character, and accents of which it tells none, read as they are seen', async () => {
  const first = pageObject(1);
  const told = ['07e4', '07ea', '07ec', '074f'].map(code => `<${code}> <d835>`).concat('<0ddc> <0000>');
  const map = `1 begincodespacerange <0000> <ffff> endcodespacerange ${told.length} beginbfchar ${told.join(' ')} endbfchar`;
  const fonts = namelessFont(readFileSync('resources/fonts/LiberationSans-Regular.ttf'), first, `/ToUnicode ${first + 4} 0 R`);
  const objects = [...fonts.map(object => object.replace('/BaseFont/F', '/BaseFont/CambriaMath')), stream(map)];
  const content = 'BT /U 11 Tf 72 700 Td <07e407ea07ec> Tj 0 -40 Td <074f> Tj <0ddc> Tj ET';
  const bytes = pdfOfPages([{ content, resources: `/Font<</U ${first} 0 R>>` }], { objects });
  expect((await convertFile(bytes)).texts).toEqual(['𝜇𝜎𝜏', '𝑠\u0302']);
  const { docId } = await engine.open(bytes);
  expect(await engine.call('core.search', { docId, query: 'στ', caseSensitive: false, wholeWord: false })).toHaveLength(1);
  expect(await engine.call('core.hiddenWords', { docId, pageId: 1 })).toBeUndefined();
});

test('a letter that is told as unknown, or by half, is a box that is counted, wherever its text comes from', async () => {
  const told = (text: string, y: number) => `/Span<</ActualText<feff${text}>>>BDC ${line('axb', 72, y)}EMC `;
  const typed = `<</Subtype/FreeText/Rect[72 500 172 514]/Contents()/AP<</N ${reference()}>>>>`;
  const font = `/Font<</F <</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode ${reference(1)}>>>>`;
  const { texts, page } = await convert(
    [
      {
        content: told('0061d835', 700) + told('0061fffd0062', 650),
        entries: `/Annots[${widgetAt(600, '/FT/Tx/V<feff0061fffd0062>')}${typed}]`,
      },
    ],
    {
      objects: [
        stream('BT /F 11 Tf 2 2 Td (axb) Tj ET', `/Type/XObject/Subtype/Form/BBox[0 0 100 14]/Resources<<${font}>>`),
        stream('1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <78> <d835> endbfchar'),
      ],
    },
  );
  expect([texts, page.unreadSigns]).toEqual([['a□', 'a□b', 'a□b', 'a□b'], 4]);
});

test("the numbers of a form's lines stay beside their texts, though one column holds them all", async () => {
  const rows = [23, 24, 25, 26].map((number, row) => {
    const y = 680 - 18 * row;
    const amount = `400 ${y - 4} 20 18 re 420 ${y - 4} 80 18 re S ${line(`${number}`, 404, y)}`;
    return `${line(`${number}`, 104, y)}${line(`Enter amount ${row}`, 124, y)}${amount}`;
  });
  const column = '60 700 m 500 700 l 60 610 m 390 610 l 100 700 m 100 610 l 120 700 m 120 610 l S ';
  const { page } = await convert([{ content: column + line('Owners', 62, 680) + rows.join('') }]);
  const [table] = blocksOf(page).filter(block => block.type === 'table');
  const texts = groupBy(table!.cells, ({ row }) => row).map(cells => paragraphsInCells({ cells }).map(paragraphText).join(' '));
  expect(texts.filter(text => /\d/.test(text))).toEqual(
    [23, 24, 25, 26].map((number, row) => `${number} Enter amount ${row} ${number}`),
  );
});

test('rows whose letters touch those of the next are one table, tinted or not', async () => {
  const rows = ['Ada', 'Ben', 'Cleo', 'Dora', 'Emil', 'Fay'].map((name, row) => {
    const y = 700 - 9 * row;
    return [name, `${row + 3}1`, `${row + 5}07`].map((text, column) => line(text, 72 + 150 * column, y)).join('');
  });
  const tint = [1, 3].map(row => `.93 .96 1 rg .93 .96 1 RG 70 ${698 - 9 * row} 400 9 re B 0 g `);
  for (const ground of ['', tint.join('')]) {
    const { page } = await convert([{ content: `${ground}${rows.join('')}` }]);
    expect(blocksOf(page).map(block => block.type === 'table' && block.ys.length - 1)).toEqual([6]);
  }
});

test('sheet music stays a picture of its page, and a table in small print with as many lines does not', async () => {
  const staff = (y: number) => [0, 6, 12, 18, 24].map(step => `72 ${y + step} m 500 ${y + step} l S `).join('');
  const notes = [100, 130, 160, 190].map((x, at) => line(at % 2 ? '\\234' : 'w', x, 706 + 3 * at, 16)).join('');
  const staves = `${staff(700)}${staff(620)}${line('U-bi ca-ri-tas et a-mor', 100, 680)}${line('De-us i-bi est', 100, 600)}`;
  expect((await convert([{ content: staves + notes + line('Percusión', 30, 707, 7) }])).page.scanned).toBe(true);
  expect((await convert([{ content: staves + line('Widths of small print', 100, 707, 5) }])).page.scanned).toBeUndefined();
});

test('a page whose letters are shapes is one picture of text', async () => {
  const letters = ['0 0 m 0 8 l 5 8 l 0 4 m 3 4 l', '0 8 m 0 0 l 5 0 l', '0 0 m 0 8 l 5 0 l 5 8 l', '0 8 m 6 8 l 3 8 m 3 0 l'];
  const word = [...letters, ...letters].map((lines, at) => `q 1 0 0 1 ${40 + 8 * at} 0 cm ${lines} S Q`).join(' ');
  const rows = (count: number) => Array.from({ length: count }, (_, at) => `q 1 0 0 1 0 ${700 - 20 * at} cm ${word} Q`).join(' ');
  expect((await convert([{ content: rows(6) }])).page.scanned).toBe(true);
  expect((await convert([{ content: rows(1) }])).page.scanned).toBeUndefined();
  // A few words may have been typed on it.
  const slanted = ['0 0 m 3 8 l 6 0 l S', '0 8 m 2 0 l 4 8 l S', '0 0 m 2 8 l 4 0 l 6 8 l S'];
  const form = Array.from({ length: 1050 }, (_, at) => {
    const [x, y] = [40 + 9 * (at % 50) + 20 * Math.floor((at % 50) / 10), 740 - 33 * Math.floor(at / 50)];
    return `q 1 0 0 1 ${x} ${y} cm ${slanted[Math.floor(at * 0.7) % 3]} Q`;
  });
  const typed = line('Acme Ltd, 10 Orchard Road, Leeds', 72, 20);
  expect((await convert([{ content: `${form.join(' ')} ${typed}` }])).page.scanned).toBe(true);
});

test('answers stand beside their own questions, though a longer one follows below', async () => {
  const blank = '_'.repeat(30);
  const questions = [`Have you ever been there?`, `Describe what you have seen: ${blank}`, `How often? ${blank}${blank}`];
  const content = questions.map((text, row) => line(text, 72, 700 - 13 * row)).join('') + line('Yes / No', 330, 700);
  const { texts } = await convert([{ content }]);
  expect(texts).toEqual([`${questions[0]}\tYes / No`, ...questions.slice(1)]);
});

test('tinted rows of two lengths are no bars of a chart', async () => {
  const rows = ['Net sales', 'Abroad', 'At home', 'Growth', 'Profit', 'Taxes'].map((name, row) => {
    const y = 700 - 14 * row;
    const tint = row % 2 ? '' : `.8 .93 1 rg 72 ${y - 4} ${row ? 390 : 300} 14 re f 0 g `;
    return tint + [name, `${row + 3}1`, `${row + 5}07`].map((text, column) => line(text, 76 + 130 * column, y)).join('');
  });
  const { page } = await convert([{ content: line(SENTENCE, 72, 760) + rows.join('') }]);
  expect(blocksOf(page).map(({ type }) => type)).toEqual(['paragraph', 'table']);
});

test('curves across a grid with labels are a picture, and an arrow in a form is none', async () => {
  const grid = [0, 60, 120, 180].map(step => `${72 + step} 500 m ${72 + step} 680 l S 72 ${500 + step} m 252 ${500 + step} l S `);
  const labels = ['QW', '1/3', '2/5', '(a)', '(b)'].map((text, index) => line(text, 80 + 32 * index, 520 + 31 * index, 8));
  const content = `${line(SENTENCE, 72, 760)}${line(SENTENCE, 72, 747)}${grid.join('')}${labels.join('')}`;
  const typesOf = async (drawn: string) => blocksOf((await convert([{ content: content + drawn }])).page).map(({ type }) => type);
  expect(await typesOf('75 510 m 120 700 160 450 245 670 c S')).toEqual(['paragraph', 'picture']);
  expect(await typesOf('75 510 m 80 515 85 508 90 512 c S')).toEqual(['paragraph', 'table']);
  // Measured so often that each step is next to upright, as office programs draw it.
  const measured = Array.from(
    { length: 1200 },
    (_, step) => `${75 + 0.14 * step} ${510 + 150 * Math.exp(-step / 300) + (step % 3)} l `,
  );
  expect(await typesOf(`75 510 m ${measured.join('')}S`)).toEqual(['paragraph', 'picture']);
});

test('a row of equal signs tells how wide a receipt is, whose entries stay apart', async () => {
  const entries = [
    'Store #0342 - Downtown SF',
    '11/23/2024 14:32:18 PST',
    'TXN: TXN-98765-2024',
    'Cashier: Emily Rodriguez',
    'Register: POS-07',
  ];
  const texts = ['='.repeat(35), ...entries];
  const content = texts.map((text, row) => line(text, 17, 700 - 9 * row - Number(row > 0) * 4, row ? 8 : 7)).join('');
  const resources = '/Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>';
  expect((await convert([{ content, resources, size: [216, 800] }])).texts).toEqual(texts);
});

test('a letter of two pages has a footer', async () => {
  const pages = [1, 2].map(number => ({
    content: line(`${SENTENCE} ${number}`, 72, 700) + line(`Page ${number} of 2`, 280, 40),
  }));
  const { texts, part } = await convert(pages);
  expect(texts).toEqual([`${SENTENCE} 1`, `${SENTENCE} 2`]);
  expect(part('footer1')).toContain('PAGE');
});

test('the table at the foot of a letter keeps its head', async () => {
  const board = ['Anna Miller', 'Ben Baker'].flatMap((name, at) => [
    line(name, 72, 90 - 14 * at),
    line(`0170/12345${at}`, 300, 90 - 14 * at),
  ]);
  const foot = line('Board:', 72, 106) + board.join('') + line('www.example.org', 200, 40);
  const { part, texts } = await convert([700, 500].map(y => ({ content: line(SENTENCE, 72, y) + foot })));
  expect(wordParagraphs(part('footer1')).map(({ text }) => text)).toEqual(['www.example.org']);
  expect(texts.slice(0, 3)).toEqual([SENTENCE, 'Board:', 'Anna Miller']);
});

test('the number of a page that ends early is its footer, too', async () => {
  const pages = [60, 400, 60].map((y, index) => ({ content: line(SENTENCE, 72, 700) + line(`${24 + index}`, 300, y) }));
  const { part, texts } = await convert(pages);
  expect([part('footer1'), texts]).toEqual([expect.stringContaining('PAGE'), [SENTENCE, SENTENCE, SENTENCE]]);
});

test('a footer that counts fewer pages than there are stays on its own', async () => {
  const pages = ['1 / 2', '2 / 2', ''].map(text => ({ content: line(SENTENCE, 72, 700) + line(text, 500, 40) }));
  expect((await convert(pages)).texts).toEqual([SENTENCE, '1 / 2', SENTENCE, '2 / 2', SENTENCE]);
});

test('a footer that stands a little aside behind the cover is there once', async () => {
  const pages = [280, 280, 289, 289, 289].map((x, index) => ({
    content: line(`${SENTENCE} ${index}`, 72, 700) + line('CLASS ACTION COMPLAINT', x, 40),
  }));
  const { texts, part } = await convert(pages);
  expect(texts).toEqual(pages.map((_, index) => `${SENTENCE} ${index}`));
  expect(part('footer1')).toContain('CLASS ACTION COMPLAINT');
});

test('below the first line of a numbered paragraph, the others go back to the margin', async () => {
  const item = (number: number, y: number) =>
    line(`${number}.`, 108, y) +
    line(SENTENCE, 144, y) +
    line(`into the wood where ${SENTENCE}`, 72, y - 13) +
    line('again.', 72, y - 26);
  const { paragraphs } = await convert([{ content: item(1, 700) + item(2, 640) }]);
  const twips = (xml: string, name: string) => Number(new RegExp(`w:${name}="(\\d+)"`).exec(xml)![1]);
  for (const { xml } of paragraphs) {
    expect(xml).toContain('w:numPr');
    expect(twips(xml, 'firstLine')).toBe(20 * (108 - 72));
    expect(twips(xml, 'pos') - twips(xml, 'left')).toBe(20 * (144 - 72));
  }
});

test('a pale tint stays pale, and the shadow around a white card is its outline, and no ground', async () => {
  const shadow = stream(
    '.2 g 60 440 300 100 re f',
    '/Type/XObject/Subtype/Form/BBox[0 0 595 842]/Group<</S/Transparency/CS/DeviceGray>>',
  );
  const { page, part } = await convertFile(
    pdfOfPages(
      [
        {
          content:
            `q /Pale gs .1 .1 .6 rg 72 600 300 40 re f Q ${line('The office is closed.', 80, 615)}` +
            `q /Soft gs 0 g 60 440 300 100 re f Q 1 g 64 444 292 92 re f 0 g ${line('Prices on demand.', 80, 490)}`,
          resources: `/ExtGState<</Pale<</ca .1>>/Soft<</SMask<</S/Luminosity/G ${reference()}>>>>>>`,
        },
      ],
      { objects: [shadow] },
    ),
  );
  const fills = blocksOf(page).flatMap(block =>
    block.type === 'table' ? block.cells.map(({ fill }) => fill?.map(value => Math.round(value * 100))) : [],
  );
  expect(fills).toEqual([[91, 91, 96], undefined]);
  expect(part('document').match(/<w:top w:val="single"/g)).toHaveLength(1);
  expect(part('document')).not.toMatch(/w:fill="000000"/);
});

test('drawn lines that run on above header and footer leave no blank pages', async () => {
  const pages = Array.from({ length: 4 }, (_, index) => ({
    content: `.5 w 72 806 m 520 806 l S 72 40 m 520 40 l S ${line('Harbour report', 72, 790, 9)}${line(`Page ${index + 1}`, 72, 28, 9)}${line(SENTENCE, 72, index ? 740 : 800)}${line('More', 72, 80)}`,
  }));
  const { part } = await convert(pages);
  const ruled = (name: string) => /<w:pBdr>/.test(part(name));
  expect(['header1', 'footer1', 'document'].map(ruled)).toEqual([true, true, false]);
  const [, top] = /<w:pgMar w:top="(\d+)"/.exec(part('document'))!;
  expect(Number(top)).toBeGreaterThan(20 * (842 - 790));
});

test('short values stay beside their labels, though they begin small', async () => {
  const rows = [
    ['Spanish', 'mother tongue'],
    ['English', 'fluent'],
    ['Portuguese', 'very good'],
  ];
  const { texts } = await convert([
    { content: rows.map(([label, value], row) => line(label!, 72, 700 - 13 * row) + line(value!, 150, 700 - 13 * row)).join('') },
  ]);
  expect(texts.flatMap(text => text.split('\t'))).toEqual(rows.flat());
});

test('rows that only level lines part are one table, whose values keep their columns', async () => {
  const rows = [
    ['Article', 'Unit', 'Price'],
    ['Rope', 'm', '2.40'],
    ['Shackle with a pin', 'piece', '8.90'],
    ['Fender', 'piece', '24.00'],
    ['Sum', '', '35.30'],
  ];
  const entries = rows.flatMap(([article, unit, price], row) => {
    const y = 700 - 20 * row;
    const under = row < rows.length - 1 ? `72 ${y - 6} m 400 ${y - 6} l S ` : '';
    return [under, line(article!, 76, y), line(unit!, 250, y), line(price!, 360, y)];
  });
  const { page } = await convert([{ content: `.5 w ${entries.join('')}` }]);
  const [table] = blocksOf(page);
  expect(blocksOf(page)).toHaveLength(1);
  const cells = table?.type === 'table' ? table.cells : [];
  const textAt = (row: number, col: number) =>
    cells
      .filter(cell => cell.row === row && cell.col === col)
      .flatMap(cell => cell.blocks.flatMap(block => (block.type === 'paragraph' ? paragraphText(block).trim() : [])))
      .join();
  expect(rows.map((row, index) => row.map((_, col) => textAt(index, col)))).toEqual(rows);
});

test("a form's questions stand in the rows of their amounts, and a button to print it is left out", async () => {
  const questions = ['Wages as your employer states them', 'Interest that was paid to you', 'Sum of both'];
  const rows = questions.map((question, row) => {
    const y = 700 - 20 * row;
    const dots = line('.'.repeat((315 - 5.5 * question.length) / 3.06), 78 + 5.5 * question.length, y);
    return `400 ${y - 6} 20 20 re 420 ${y - 6} 80 20 re S ${line(question, 72, y)}${dots}${line(String(row + 1), 406, y)}`;
  });
  const look = stream('0 0 100 14 re S', '/Subtype/Form/BBox[0 0 100 14]');
  const { page } = await convert(
    [{ content: rows.join(''), entries: `/Annots[${widgetAt(40, `/FT/Btn/Ff 65536/T(Print)/AP<</N ${reference()}>>`)}]` }],
    { objects: [look] },
  );
  const [table, ...others] = blocksOf(page);
  const texts =
    table?.type === 'table' ? table.cells.map(({ blocks }) => blocks.filter(isParagraph).map(paragraphText).join()) : [];
  expect({ texts: texts.map(text => text.replace(/[\t.]+$/, '')), others }).toEqual({
    texts: questions.flatMap((question, row) => [question, String(row + 1), '']),
    others: [],
  });
});

test("a form's questions follow the heading close above them, and its boxes to choose from stay in their lines", async () => {
  const map = '1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <41> <25a1> endbfchar';
  const font = `<</Type/Font/Subtype/TrueType/BaseFont/Boxes/FirstChar 65/LastChar 65/Widths[600]/ToUnicode ${reference()}>>`;
  const choice = (text: string, x: number) => `BT /F2 11 Tf ${x} 700 Td (A) Tj ET\n${line(text, x + 8, 700)}`;
  const question = (text: string, y: number) =>
    `${line(text, 340, y)}${line('No', 430, y)}${line('Yes:', 460, y)}340 ${y - 2} m 482 ${y - 2} l S\n`;
  const content = [
    choice('Mother', 72),
    choice('Father, who has signed this paper', 130),
    line('History of the patient, if any', 240, 656),
    ...['Complications:', 'Birth weight:', 'Chickenpox:'].map((text, row) => line(text, 72, 630 - 46 * row)),
    ...['Allergies:', 'Operations:', 'Illnesses:'].map((text, row) => question(text, 630 - 46 * row)),
  ];
  const page = { content: content.join(''), entries: `/Resources<</Font<</F1 3 0 R/F2 ${font}>>>>` };
  const { texts } = await convert([page], { objects: [stream(map)] });
  expect(texts.slice(0, 2)).toEqual(['□Mother\t□Father, who has signed this paper', 'History of the patient, if any']);
});

test('a table in the other column of a page takes in none of the text beside it', async () => {
  const rows = Array.from({ length: 6 }, (_, row) => {
    const y = 700 - 20 * row;
    const entry = line(`Films of up to ${row + 1}5 minutes`, 326, y, 9) + line(`${row}29,12`, 506, y, 9);
    return `320 ${y - 6} 180 20 re 500 ${y - 6} 60 20 re S ${line('The fee is due on this day', 72, y)}${entry}`;
  });
  const { page } = await convert([{ content: rows.join('') }]);
  const [outer] = blocksOf(page);
  const cells = outer?.type === 'table' ? outer.cells : [];
  expect(cells.map(({ blocks }) => blocks.map(({ type }) => type))).toEqual([Array(6).fill('paragraph'), ['table']]);
});

test.each([
  { why: 'gives room out of its gaps', picture: '', gives: true },
  { why: 'but not above a picture that stands beside its text', picture: 'q 60 0 0 60 480 300 cm /I Do Q', gives: false },
])('a page that is full to its foot $why', async ({ picture, gives }) => {
  const body = Array.from({ length: 40 }, (_, index) => line(`${SENTENCE} and on`, 72, 580 - 14 * index));
  const { paragraphs } = await convert([withImage(line('Report', 72, 780) + body.join('') + picture)], {
    objects: [jpeg(99).object],
  });
  const first = paragraphs.find(({ text }) => text.startsWith('The quick'))!;
  const before = Number(/w:before="(\d+)"/.exec(first.xml)![1]) / 20;
  expect(before < 175).toBe(gives);
});

test('where only the columns of a table are ruled, short entries that stand level make its rows', async () => {
  const grid = '72 600 300 100 re 172 600 m 172 700 l 272 600 m 272 700 l S';
  const rows = [
    ['Ashby', 'small', '12'],
    ['Thorpe', 'very large', '7'],
    ['Milford', 'closed', '0'],
  ];
  const entries = rows.flatMap((row, index) => row.map((text, col) => line(text, 80 + 100 * col, 670 - 14 * index)));
  const { page } = await convert([{ content: `.5 w ${grid} ${entries.join('')}` }]);
  const [table] = blocksOf(page);
  expect(table?.type === 'table' && table.ys).toHaveLength(4);
});

test('of two photos beside text, the one that was painted last covers the other', async () => {
  const dishes = line('First dish', 180, 700) + line('Second dish', 180, 600);
  const photos = 'q 90 0 0 90 72 560 cm /I Do Q q 90 0 0 90 72 640 cm /J Do Q ';
  const { part } = await convert([withImage(dishes + photos, `/J ${reference(1)}`)], {
    objects: [jpeg(99).object, jpeg(180).object],
  });
  const [upper, lower] = [...part('document').matchAll(/relativeHeight="(\d+)"/g)].map(([, level]) => Number(level));
  expect(upper).toBeGreaterThan(lower!);
});

test('the lines to write on beside a question of several lines stand one below another', async () => {
  const question = Array.from({ length: 6 }, (_, row) => line(SENTENCE.slice(0, 40), 72, 700 - 12 * row, 10));
  const lines = [690, 668, 646].map(y => `340 ${y} m 520 ${y} l S `);
  const { part } = await convert([{ content: question.join('') + lines.join('') }]);
  const gaps = [...part('document').matchAll(/<w:pBdr>.*?w:before="(\d+)"/g)].map(([, before]) => Number(before) / 20);
  expect(gaps.slice(1).every(gap => gap > 15)).toBe(true);
  expect(gaps).toHaveLength(3);
});

test('words below chords are as wide as on the page, and chords that are near each other stand over theirs', async () => {
  const song = [0, 1, 2].map(
    row =>
      `90 Tz ${line('Em', 72, 700 - 40 * row)}${line('H C', 150, 700 - 40 * row)}${line('The river runs down to the sea', 72, 688 - 40 * row)}`,
  );
  const { page, paragraphs } = await convert([{ content: song.join('') }]);
  const [chords, words] = paragraphs.filter(({ text }) => text);
  expect(chords!.text).toBe('Em\tH\tC');
  expect(words!.xml).toMatch(/<w:w w:val="(89|90)"\/>/);
  expect(paragraphsOf(page)[0]!.tabs!.map(({ x }) => Math.round(x))).toEqual([150, 160]);
});

test('text runs on around a box at its side', async () => {
  const lines = Array.from({ length: 12 }, (_, row) => line(SENTENCE.slice(0, row < 8 ? 40 : 55), 72, 700 - 14 * row));
  const { page, part, paragraphs } = await convert([
    { content: `.5 w 340 600 190 110 re S ${line('At a glance', 350, 690)}${line('84 boats', 350, 670)}${lines.join('')}` },
  ]);
  expect(blocksOf(page).map(block => block.type === 'table' && block.float)).toContain(true);
  expect(part('document')).toMatch(/<w:tblpPr [^>]*w:vertAnchor="page"/);
  const [, end] = /<w:ind [^>]*w:right="(-?\d+)"/.exec(paragraphs.find(({ text }) => text.startsWith('The quick'))!.xml)!;
  expect(Number(end)).toBeLessThanOrEqual(0);
});

test.each([
  { why: 'that touch their notes', x: 75.2, seam: '' },
  { why: 'from which a tab parts their notes', x: 108, seam: '\t' },
])('raised numbers $why stand before them, and the notes apart from the text above', async ({ x, seam }) => {
  const text = line(SENTENCE, 72, 140) + line(SENTENCE, 72, 126);
  const notes = [1, 2].map(
    number => line(String(number), 72, 112 - 11 * number, 5) + line(`Miller, page ${number}`, x, 109 - 11 * number, 9),
  );
  const { paragraphs } = await convert([{ content: `${text} .5 w 72 114 m 180 114 l S ${notes.join('')}` }]);
  expect(paragraphs.map(({ text }) => text).slice(-2)).toEqual([`1${seam}Miller, page 1`, `2${seam}Miller, page 2`]);
  expect(paragraphs.at(-1)!.xml).toMatch(/<w:vertAlign w:val="superscript"/);
});

describe('the numbers beside the lines', () => {
  const LINES = [
    'The court finds that the orchard was',
    'let to the tenant for a year, and that',
    'no rent was paid for it since then.',
  ];
  const prose = Array.from({ length: 21 }, (_, index) => LINES[index % 3]!);
  const numbered = (sides: string, texts: string[]) => ({
    content:
      sides +
      texts
        .map((text, row) => line(String(row + 1), row < 9 ? 56 : 49.9, 700 - 24 * row) + line(text, 90, 700 - 24 * row))
        .join(''),
  });

  test.each([
    { why: 'of a court paper', sides: '78 0 m 78 842 l 81 0 m 81 842 l 560 0 m 560 842 l S\n', pictures: 2 },
    { why: 'of a bill', sides: '', pictures: 1 },
  ])('$why stay where they stood, as a picture on each page, while its sentences go on', async ({ sides, pictures }) => {
    const page = numbered(sides, prose);
    const { texts, tables, part } = await convert([page, page]);
    expect(tables).toBe(0);
    expect(texts.filter(Boolean).join(' ')).toBe([...prose, ...prose].join(' '));
    expect(part('header1').match(/<w:drawing>/g)).toHaveLength(pictures);
  });

  test.each([
    { why: 'rows of a table', rows: ['Apples', 'Pears', 'Plums', 'Cherries', 'Quinces', 'Medlars'] },
    {
      why: 'entries of a list, though they begin small and have no stops',
      rows: [
        'sugar for the cake',
        'flour made of the old sorts of wheat',
        'butter from the farm',
        'a pinch of salt',
        'eggs of the brown hens next door',
        'some fresh milk',
      ],
    },
  ])('but not those of the $why', async ({ rows }) => {
    const { texts } = await convert([numbered('', rows)]);
    expect(texts.join(' ')).toMatch(new RegExp(`1\\s+${rows[0]}.*6\\s+${rows[5]}`));
  });
});

describe('of forms and pages from the web', () => {
  const art = (x: number, y: number) => `.2 .4 .8 rg ${x} ${y} m ${x + 40} ${y + 50} l ${x + 80} ${y} l f 0 g `;
  const box = (x: number, y: number, across: number, down: number) => `.5 w ${x} ${y} ${across} ${down} re S `;
  const typesIn = (block?: WordBlock) =>
    block?.type === 'table' ? block.cells.map(cell => cell.blocks.map(({ type }) => type)) : [];

  test('a logo in the cell of a table stays', async () => {
    const cells = box(72, 600, 120, 70) + box(192, 600, 200, 70) + art(85, 610) + line('Report no. 88', 200, 640);
    const { page } = await convert([{ content: cells + line(SENTENCE, 72, 560) }]);
    expect(typesIn(blocksOf(page)[0])).toEqual([['picture'], ['paragraph']]);
  });

  test('a box of facts with a picture is text, and ends the line under a title that runs on behind it', async () => {
    const facts = Array.from(
      { length: 9 },
      (_, row) => line(`Fact ${row}`, 350, 580 - 14 * row) + line(`${row} km`, 430, 580 - 14 * row),
    );
    const text = Array.from({ length: 14 }, (_, row) => line(SENTENCE.slice(0, 40), 72, 690 - 14 * row));
    const panel = `72 540.2 450 .6 re f .97 .97 1 rg 340 440 182 270 re f 0 g ${box(340, 440, 182, 270)}`;
    const { page, texts } = await convert([{ content: panel + art(380, 620) + facts.join('') + text.join('') }]);
    const facing = blocksOf(page).find(block => block.type === 'table');
    expect(typesIn(facing)).toHaveLength(1);
    expect(typesIn(facing)[0]).toContain('picture');
    expect(texts).toContain('Fact 8\t8 km');
  });

  test('the names of a ballot stay in their boxes, also within the cell of a table', async () => {
    const ballot = ['Ann', 'Ben'].map((name, row) => {
      const y = 640 - 24 * row;
      return box(82, y, 24, 24) + box(106, y, 140, 24) + line(name, 112, y + 8);
    });
    const { page } = await convert([
      { content: box(72, 560, 200, 150) + box(272, 560, 200, 150) + line('Vote', 82, 690) + ballot.join('') },
    ]);
    const outer = blocksOf(page)[0]!;
    const inner = outer.type === 'table' ? outer.cells[0]!.blocks.find(({ type }) => type === 'table') : undefined;
    const cells = inner?.type === 'table' ? inner.cells : [];
    expect(cells.map(cell => paragraphsInCells({ cells: [cell] }).map(paragraphText))).toEqual([[], ['Ann'], [], ['Ben']]);
  });

  test('boxes to fill in stay, also within a frame', async () => {
    const letters = (x: number, y: number) => [0, 1, 2, 3].map(place => box(x + 14 * place, y, 14, 17)).join('');
    const content =
      line('Born', 72, 700) +
      letters(110, 696) +
      box(300, 640, 200, 80) +
      line('File', 310, 660) +
      letters(350, 655) +
      line('Signature', 72, 600) +
      box(72, 540, 200, 50) +
      line(SENTENCE, 72, 500);
    const { part } = await convert([{ content }]);
    // A row for the frame and what stands beside it, and one for the letters of each.
    expect(part('document').match(/<w:tbl>/g)!.length).toBeGreaterThanOrEqual(4);
    expect(part('document').match(/<w:tc>/g)!.length).toBeGreaterThanOrEqual(10);
  });

  test('lines to write on are longer than the names under them', async () => {
    const field = (name: string, x: number, y: number) => `.5 w ${x} ${y} m ${x + 200} ${y} l S ${line(name, x, y - 8, 7)}`;
    const content = [700, 660].map(y => field('Name', 72, y) + field('First name', 290, y)).join('') + line(SENTENCE, 72, 600);
    const { page } = await convert([{ content }]);
    expect(blocksOf(page)[0]!.bbox[2]).toBeGreaterThan(485);
  });

  test('lines to write on make no table, though names stand side by side under a few of them', async () => {
    const names = ['Signature', 'Address', 'City|Telephone', 'Signature', 'Address', 'City|Telephone', 'Signature', 'Address'];
    const content = names.map((under, row) => {
      const y = 700 - 24 * row;
      return `.5 w 300 ${y} m 560 ${y} l S ${under.split('|').map((name, at) => line(name, 300 + 200 * at, y - 8, 7))}`;
    });
    const { page } = await convert([{ content: content.join('').replaceAll(',', '') }]);
    const rows = blocksOf(page).flatMap(block => (block.type === 'table' ? block.ys.length - 1 : []));
    expect(rows.filter(count => count > 2)).toEqual([]);
  });

  test('a date above the columns of a newspaper makes no table of their first lines', async () => {
    const column = (x: number, first: number) =>
      Array.from({ length: 14 }, (_, row) => {
        const isLast = row === first - 1;
        return line(SENTENCE.slice(0, isLast ? 20 : 43), x, 700 - 10 * row - (row < first ? 0 : 8), 8);
      }).join('');
    const date = line('No. 3', 72, 730) + line('March', 245, 730) + line('Free', 418, 730);
    const { page } = await convert([{ content: date + column(72, 1) + column(245, 3) + column(418, 2) }]);
    expect(blocksOf(page).filter(({ type }) => type === 'table')).toEqual([]);
  });
});

describe('footnotes', () => {
  const text = (y: number, rows: number) => Array.from({ length: rows }, (_, row) => line(SENTENCE, 72, y - 14 * row)).join('');
  const withSign = (own: string, number: string, y: number) =>
    `BT /F1 11 Tf 72 ${y} Td (${own}) Tj /F1 7 Tf 4 Ts (${number}) Tj 0 Ts ET\n`;

  test('stay at the foot of their page, and out of a sentence that goes on on the next', async () => {
    const body = withSign(SENTENCE, '1', 740) + withSign(SENTENCE, '2', 726) + text(712, 38);
    const notes = [
      line('1', 72, 163, 6),
      line('See the report, page 12.', 76, 160, 9),
      line('2', 72, 151, 6),
      line('Ibid.', 76, 148, 9),
    ];
    const next = line('incontrovertibly over the next lazy dog.', 72, 740) + text(700, 3);
    const { part, texts } = await convert([{ content: `${body}72 172 m 200 172 l S ${notes.join('')}` }, { content: next }]);
    expect(texts.filter(Boolean)[0]).toMatch(/^The quick.* runs on incontrovertibly over the next/);
    expect(part('document').match(/<w:footnoteReference w:id="\d"\/>/g)).toHaveLength(2);
    expect(part('document')).not.toContain('report');
    const written = wordParagraphs(part('footnotes')).map(({ text }) => text.trim());
    expect(written.filter(Boolean)).toEqual(['See the report, page 12.', 'Ibid.']);
  });

  test('do not go on in the small print two pages on', async () => {
    const body = withSign(SENTENCE, '1', 740) + text(726, 39);
    const note = line('1', 72, 163, 6) + line('Listed at the end of the article', 76, 160, 9);
    const print = text(740, 39) + line('initial treatment, London 1986.', 72, 160, 9);
    const { part } = await convert([{ content: body + note }, { content: text(740, 30) }, { content: print }]);
    expect([part('footnotes').includes('Listed'), part('document').includes('initial treatment')]).toEqual([true, true]);
  });

  test.each([
    { why: 'without a number in the text', own: '' },
    { why: 'where only a power has their number', own: withSign('The park covers 12 km', '2', 500) },
    { why: 'in a list of works', own: withSign(SENTENCE, '2', 500) + line('References', 72, 186) },
  ])('are none $why', async ({ own }) => {
    const works = ['1 Smith, All foxes, London 1986.', '2 Miller, A short history of dogs, London 1988.'];
    const content =
      withSign(SENTENCE, '1', 740) + text(726, 10) + own + works.map((work, row) => line(work, 72, 170 - 11 * row, 9));
    const { texts } = await convert([{ content }]);
    expect(texts).toContain(works[1]);
  });
});

test('a chart whose bars have outlines is a picture, with the names beside them', async () => {
  const bars = ['Ashby', 'Thorpe', 'Milford', 'Stanton', 'Weston'].map((town, row) => {
    const [y, length] = [700 - 20 * row, 200 - 33 * row];
    return `.6 .6 1 rg 150 ${y} ${length} 10 re B 0 g ${line(town, 100, y + 1)}${line(String(60 * length), 155 + length, y + 1)}`;
  });
  const { texts, page } = await convert([{ content: `.5 w 150 610 240 110 re S ${bars.join('')}` }]);
  expect(texts).toEqual([]);
  expect(picturesOf(page)).toHaveLength(1);
});

test('a chart whose frame touches the border of its cell stays whole, beside the rows of the table', async () => {
  const names = ['Ashby', 'Thorpe', 'Milford', 'Stanton'];
  const rows = names.map((name, row) => `${line(name, 76, 686 - 30 * row)}72 ${670 - 30 * row} m 200 ${670 - 30 * row} l S `);
  const across = [1, 2, 3].map(at => `240 ${600 + 20 * at} m 380 ${600 + 20 * at} l S `);
  const labels = ['9.00', '8.00', '7.00', '6.00', '5.00'].map((text, at) => line(text, 212, 676 - 20 * at, 8));
  const curve = '240 610 m 280 670 330 590 380 660 c S ';
  const chart = `202 581 196 118 re S 240 600 140 80 re S ${across.join('')}${curve}${labels.join('')}${line('Prices', 280, 685)}`;
  const content = `.5 w 72 580 328 120 re S 200 580 m 200 700 l S ${rows.slice(0, 3).join('')}${line('Stanton', 76, 596)}${chart}`;
  const { texts, page } = await convert([{ content }]);
  expect(texts.filter(Boolean)).toEqual(names);
  expect(page.overlays).toHaveLength(1);
});

test('the black ground of the cells on a black page makes no drawing of the table', async () => {
  const rows = ['Adana', 'Tavuk', 'Pommes', 'Ayran'].map((name, row) => {
    const y = 700 - 16 * row;
    const cells = `72 ${y - 4} 60 15 re f 132 ${y - 4} 200 15 re f 332 ${y - 4} 100 15 re f `;
    return `.1 g ${cells} 1 g ${line(name, 140, y)}${line(`${row + 4},00`, 380, y)}`;
  });
  const { texts } = await convert([{ content: `.1 g 0 0 595 842 re f ${rows.join('')}` }]);
  expect(texts.filter(Boolean)).toEqual(['Adana', '4,00', 'Tavuk', '5,00', 'Pommes', '6,00', 'Ayran', '7,00']);
});

test('an arrow past some stops of a timetable leaves the times at its ends in their rows', async () => {
  const rows = [
    ['Gainsborough Road', '0657', '0727', '0757', '0831'],
    ['The Gatehouse', '0742', '0812', '0845', '0915'],
    ['Interchange', '', '0817', '0850', '0920'],
    ['Academy', '0750', '0825', '0858', '0928'],
  ];
  const content = rows.flatMap((row, at) =>
    row.map((text, column) => (text ? line(text, 72 + 40 * column + (column && 60), 700 - 14 * at, 8) : '')),
  );
  const arrow = '180 680 m 180 670 l S 177.5 672 m 182.5 672 l 180 667 l h f ';
  const { page } = await convert([{ content: content.join('') + arrow }]);
  expect(rowsOf(blocksOf(page))).toEqual([rows]);
});

test('a tick that somebody drew on a box stays on it, as its line keeps its place', async () => {
  const choice = (text: string, y: number) => `BT /F2 11 Tf 72 ${y} Td (o) Tj ET ${line(text, 88, y)}`;
  const content = choice('Yes', 700) + choice('No', 684);
  const tick = `<</Type/Annot/Subtype/Ink/Rect[70 698 84 712]/F 4/InkList[[71 705 75 699 83 711]]/AP<</N ${reference()}>>>>`;
  const shown = stream('0 6 m 5 1 l 13 12 l S', '/Subtype/Form/BBox[0 0 14 14]');
  const fonts = '/Resources<</Font<</F1 3 0 R/F2<</Type/Font/Subtype/Type1/BaseFont/ZapfDingbats>>>>>>';
  const places = async (entries: string) =>
    paragraphsOf((await convert([{ content, entries: fonts + entries }], { objects: [shown] })).page).map(({ side }) => side);
  expect((await places(`/Annots[${tick}]`)).every(Boolean)).toBe(true);
  expect((await places('')).some(Boolean)).toBe(false);
});

test('a form keeps each line in its place where the strokes of a date would be lost', async () => {
  const asked = ['Name', 'Town', 'Phone'].map(
    (text, at) => `${line(text, 72, 700 - 20 * at)}120 ${698 - 20 * at} m 400 ${698 - 20 * at} l S `,
  );
  const strokes = [160, 260].map(x => `${x} 634 m ${x + 14} 651 l S ${x + 16} 636 m ${x + 36} 636 l S `);
  const { page } = await convert([
    { content: `60 620 420 100 re S ${asked.join('')}${line('Born', 72, 640)}${line('Died', 220, 640)}${strokes.join('')}` },
  ]);
  expect(paragraphsOf(page).map(({ side }) => side)).toEqual([true, true, true, true, true]);
});

test('the lines to write on stay where they lie between the rows of a text', async () => {
  const rows = ['Client', 'Writer', 'Family'].map((text, at) => {
    const y = 700 - 24 * at;
    return `${line(text, 72, y)}${line('Name', 160, y)}${line('Seal', 420, y)}200 ${y - 3} m 400 ${y - 3} l S `;
  });
  const { page } = await convert([{ content: rows.join('') }]);
  expect(paragraphsOf(page).filter(({ rule }) => rule)).toHaveLength(3);
});

test('a line to write on that leads from a name to its seal goes through both cells', async () => {
  const rows = [600, 560].map(y => `${line('Client', 72, y)}${line('Seal', 400, y)} 72 ${y - 3} 370 0.8 re f\n`);
  const { page } = await convert([{ content: line('I agree to all of this.', 72, 700) + rows.join('') }]);
  const [table] = blocksOf(page).filter(block => block.type === 'table');
  const isLined = ({ blocks, borders }: WordCell) => !!borders.bottom || blocks.some(block => isParagraph(block) && block.rule);
  expect(table?.cells.map(isLined)).toEqual([true, true, true, true]);
});

test('an account beside a text that reaches into its cell keeps its digits, apart from that text', async () => {
  const { texts } = await convert([
    { content: `${line('Correction of F2026-0004 - durand', 72, 700)}${line('401000', 191.2, 700)}` },
  ]);
  expect(texts).toEqual(['Correction of F2026-0004 - durand 401000']);
});

test("the ornament around a page, a ring of small pictures, lies behind the text, and the text's own pictures stay in it", async () => {
  const tile = (x: number, y: number) => `q 20 0 0 20 ${x} ${y} cm /I Do Q `;
  const across = Array.from({ length: 25 }, (_, at) => tile(40 + 20 * at, 40) + tile(40 + 20 * at, 780));
  const down = Array.from({ length: 36 }, (_, at) => tile(40, 60 + 20 * at) + tile(520, 60 + 20 * at));
  const { object } = jpeg(90);
  const { page, texts } = await convert(
    [withImage(`${across.join('')}${down.join('')}${line('Menu', 72, 700)}${tile(90, 600)}${line('Soup', 72, 500)}`)],
    { objects: [object] },
  );
  expect([texts.filter(Boolean), page.ground?.length, picturesOf(page).length]).toEqual([['Menu', 'Soup'], 1, 1]);
});

/** A page's tables with the texts of their cells, row by row. */
function rowsOf(blocks: WordBlock[]): string[][][] {
  const tables = blocks.filter(block => block.type === 'table');
  const textOf = (cell: WordCell) =>
    cell.blocks.flatMap(block => (block.type === 'paragraph' ? paragraphText(block).trim() : []));
  return tables.flatMap(({ ys, cells }) => [
    ys.slice(1).map((_, row) => cells.filter(cell => cell.row === row).map(cell => textOf(cell).join(' '))),
    ...cells.flatMap(cell => rowsOf(cell.blocks)),
  ]);
}

test('figures stay in their columns where cells stand as close as words, or are empty', async () => {
  const places = [72, 112, 176, 210, 246];
  const rows = [
    ['Date', 'Text', 'Debit', 'Credit', 'Sum'],
    ['01.03.', 'Opening', '', '', '1,200'],
    ['02.03.', 'Rent March', '900', '', '300'],
    ['05.03.', 'Salary', '', '2,450', '2,750'],
    ['07.03.', 'Books', '75', '', '2,675'],
  ];
  const content = rows.flatMap((row, at) => row.map((text, column) => (text ? line(text, places[column]!, 700 - 14 * at) : '')));
  const { page } = await convert([{ content: content.join('') }]);
  expect(rowsOf(blocksOf(page))).toEqual([rows]);
});

test('amounts keep their right edge behind a currency sign and in brackets, and years their left one', async () => {
  const rows = [
    ['Sales', '$', '1,204', '2021'],
    ['Costs', '', '(702)', '2022'],
    ['Profit', '$', '502', '2023'],
  ];
  // Of Helvetica.
  const widthOf = (text: string) => [...text].reduce((sum, sign) => sum + ({ ',': 0.278, '(': 0.333 }[sign] ?? 0.556), 0);
  const content = ['', 'Year', ...rows].map((row, at) => {
    if (typeof row === 'string') return row && line('Amount', 170, 700) + line(row, 300, 700);
    const [name, sign, amount, year] = row as [string, string, string, string];
    const left = 230 - 11 * widthOf(amount.replace(')', ''));
    const y = 714 - 14 * at;
    return line(name, 72, y) + (sign && line(sign, 160, y)) + line(amount, left, y) + line(year, 300, y);
  });
  const { page } = await convert([{ content: content.join('') }]);
  expect(blocksOf(page)).toMatchObject([{ type: 'table' }]);
  expect(paragraphsOf(page).map(entry => `${entry.align} ${paragraphText(entry)}`)).toEqual([
    ...['right Amount', 'left Year'],
    ...['left Sales', 'right $ 1,204', 'left 2021'],
    ...['left Costs', 'right (702)', 'left 2022'],
    ...['left Profit', 'right $ 502', 'left 2023'],
  ]);
});

test('the table of an invoice begins with its coloured head, not at the line under the name of the firm', async () => {
  const rows = ['Drawings', 'Visits', 'Postage'].map(
    (text, row) =>
      line(text, 76, 560 - 20 * row) +
      line(`${row + 1}0.00`, 360, 560 - 20 * row) +
      `72 ${554 - 20 * row} m 400 ${554 - 20 * row} l S `,
  );
  const address = ['Billed to', 'Orchard Housing', 'Quay Street 12', 'Galway'].map((text, row) => line(text, 72, 670 - 14 * row));
  const project = ['Project', 'Six flats', 'Canal Road', 'Phase 2'].map((text, row) => line(text, 250, 670 - 14 * row));
  const head = `0 .4 .3 rg 72 574 328 20 re f 1 g ${line('Service', 76, 580)}${line('Amount', 355, 580)} 0 g `;
  const content = `72 690 m 400 690 l S ${[...address, ...project].join('')}${head}${rows.join('')}`;
  const { page } = await convert([{ content }]);
  const invoice = blocksOf(page).findLast(block => block.type === 'table')!;
  expect(rowsOf([invoice])).toEqual([
    [
      ['Service', 'Amount'],
      ['Drawings', '10.00'],
      ['Visits', '20.00'],
      ['Postage', '30.00'],
    ],
  ]);
  expect(invoice.cells.map(({ fill }) => fill !== undefined)).toEqual([true, true, ...Array<boolean>(6).fill(false)]);
});

test("a résumé's coloured side makes no rows with what stands beside it, nor do the lines under its headings", async () => {
  const titled = (title: string, y: number, x: number, end: number) =>
    `${line(title, x, y, 13)}${x} ${y - 4} m ${end} ${y - 4} l S `;
  const skills = ['Languages', 'Skills', 'Tools'].map((title, part) => {
    const y = 740 - 90 * part;
    const entries = [1, 2, 3].map(
      row => line(`${title[0]}${row}`, 20, y - 4 - 15 * row) + line(`good ${part}${row}`, 120, y - 4 - 15 * row),
    );
    return titled(title, y, 20, 160) + entries.join('');
  });
  const work = ['2019', '2014', '2011', '2007'].map(
    (year, row) => line(year, 220, 721 - 15 * row) + line(`Firm ${row} in Bristol`, 290, 721 - 15 * row),
  );
  const { page } = await convert([
    { content: `.8 .9 1 rg 0 0 190 842 re f 0 g ${skills.join('')}${titled('Work', 735, 220, 560)}${work.join('')}` },
  ]);
  const [whole, ...tables] = rowsOf(blocksOf(page));
  expect(whole).toHaveLength(1);
  expect(tables.flat()).toEqual(
    expect.arrayContaining([
      ['L1', 'good 01'],
      ['S2', 'good 12'],
      ['T3', 'good 23'],
      ['2019', 'Firm 0 in Bristol'],
      ['2007', 'Firm 3 in Bristol'],
    ]),
  );
});

test('a coloured panel with its title, and values beside their labels, keeps its colour', async () => {
  const values = ['Employees', 'Boats', 'Founded'].map(
    (label, row) => line(label, 350, 670 - 18 * row) + line(`${7 * row + 61}`, 480, 670 - 18 * row),
  );
  const text = Array.from({ length: 9 }, (_, row) => line(SENTENCE.slice(0, 40), 72, 700 - 14 * row));
  const { page } = await convert([
    { content: `1 .9 .7 rg 340 580 170 130 re f 0 g ${line('In figures', 350, 692)}${values.join('')}${text.join('')}` },
  ]);
  const panel = blocksOf(page).find(block => block.type === 'table');
  expect(panel?.cells.map(({ fill }) => fill?.map(channel => channel.toFixed(1)).join())).toEqual(['1.0,0.9,0.7']);
});

test.each([
  ['below text', ''],
  ['in the box of a form', '60 600 400 120 re S'],
])('each of several lines to write on is seen %s', async (_, box) => {
  const lines = '72 660 m 400 660 l 72 630 m 400 630 l S';
  const { part } = await convert([{ content: `${line('Allergies:', 72, 700)} ${lines} ${box}` }]);
  const indents = part('document').match(/(?<=<w:pBdr>.*?)<w:ind [^>]*>/gs)!;
  // Word draws the border of neighbours that are alike only once.
  expect(new Set(indents).size).toBe(2);
});

test('each line to write on stands behind its label, in the last column too', async () => {
  const labels = ['Start date', 'End date', 'Rent amount'];
  const row = (label: string, y: number) =>
    `${line(label, 72, y)}${line('Deposit', 320, y)} 200 ${y - 3} m 300 ${y - 3} l 440 ${y - 3} m 540 ${y - 3} l S `;
  const { page } = await convert([{ content: labels.map((label, at) => row(label, 700 - 34 * at)).join('') }]);
  const [table] = blocksOf(page).filter(block => block.type === 'table');
  const linesIn = table!.cells.map(({ blocks }) => blocks.filter(block => isParagraph(block) && block.rule).length);
  expect([blocksOf(page).length, linesIn]).toEqual([1, labels.flatMap(() => [1, 1])]);
});

test('a frame of narrow pictures stays around the text, and pushes nothing away', async () => {
  const sides = ['560 0 0 3 20 700', '560 0 0 3 20 100', '3 0 0 600 20 100', '3 0 0 600 577 100'].map(
    at => `q ${at} cm /I Do Q `,
  );
  const square = stream('~', '/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray');
  const { page } = await convert([withImage(sides.join('') + line(SENTENCE, 72, 640))], { objects: [square] });
  expect([blocksOf(page).length, page.overlays?.map(({ behind }) => behind)]).toEqual([1, [true, true, true, true]]);
});

test("an upright line beside text keeps its place, but not those that are left of a form's boxes", async () => {
  const text = [700, 670, 640].map(y => line(SENTENCE, 72, y)).join('');
  const lines = (xs: number[]) => `${text}${xs.map(x => `${x} 630 m ${x} 710 l`).join(' ')} S`;
  const [one, many] = await Promise.all([[60], [60, 400, 450, 500]].map(xs => convert([{ content: lines(xs) }])));
  expect(one!.page.overlays).toMatchObject([{ type: 'picture', bbox: [59, 131, 61, 213] }]);
  expect(many!.page).not.toHaveProperty('overlays');
});

test('small pictures in a row of text stay in it, each once and in its place', async () => {
  const places = [72, 200, 330];
  const row = places.map((x, index) => `${line(`Kind ${index}:`, x, 700)} q 14 0 0 14 ${x + 50} 697 cm /I Do Q `).join('');
  const square = stream('~', '/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray');
  const { page, part } = await convert([withImage(row + line(SENTENCE, 72, 640))], { objects: [square] });
  expect(blocksOf(page)).toHaveLength(2);
  const written = [...part('document').matchAll(/<w:drawing>|Kind \d/g)].map(([found]) => found);
  expect(written).toEqual(places.flatMap((_, index) => [`Kind ${index}`, '<w:drawing>']));
});

test('pictures of boxes to tick stand between the words of their cell', async () => {
  const grid = '72 690 300 24 re 172 690 m 172 714 l S ';
  const answer =
    'BT /F1 11 Tf 180 698 Td [(Yes ) -2000 (No)] TJ ET q 10 0 0 10 204 697 cm /I Do Q q 10 0 0 10 243 697 cm /I Do Q ';
  const square = stream('~', '/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray');
  const { part } = await convert([withImage(grid + line('Married', 80, 698) + answer)], { objects: [square] });
  const written = [...part('document').matchAll(/<w:drawing>|Yes|No\b/g)].map(([found]) => found);
  expect(written).toEqual(['Yes', '<w:drawing>', 'No', '<w:drawing>']);
});

test('signs in a row are a mark that somebody gives, and no bullets', async () => {
  const { texts } = await convert([{ content: line('\\225\\225\\225 Budgets', 72, 700), resources: '' }]);
  expect(texts).toEqual(['••• Budgets']);
});

describe('formulas', () => {
  const sum = (x: number, y: number) => `${line('v =', x, y)}${line('2s', x + 24, y + 7)}${line('t', x + 28, y - 8)}
    ${x + 23} ${y + 3} 14 .4 re f `;

  test('that stand by themselves and are more than a line are pictures, beside their numbers', async () => {
    const text = [700, 640].map(y => line(SENTENCE, 72, y)).join('');
    const { texts, page } = await convert([{ content: text + sum(190, 670) + line('(1)', 335, 670) }]);
    expect(texts).toEqual([SENTENCE, '(1)', SENTENCE]);
    expect(blocksOf(page).map(({ type }) => type)).toEqual(['paragraph', 'table', 'paragraph']);
    expect(page.formulas).toBe(1);
  });

  test('in one of two columns stay beside their numbers', async () => {
    const column = (x: number, gap: number) =>
      Array.from({ length: 24 }, (_, row) => line(SENTENCE.slice(0, 42), x, 760 - 14 * row - (row > 9 ? gap : 0))).join('');
    const content = column(60, 30) + column(310, 0) + sum(130, 606) + line('(1)', 258, 606);
    const { page } = await convert([{ content }]);
    const table = blocksOf(page).find(block => block.type === 'table');
    expect(table?.cells.map(({ blocks }) => blocks.map(({ type }) => type).join())).toEqual(['picture', 'paragraph']);
    expect(page.bands.map(({ columns }) => columns.length)).toEqual([2]);
  });

  test('of two rows that touch are two, and whole, whatever stands at the foot of the page', async () => {
    const rows = ['Speed:', 'Way back:'].map(
      (label, row) => line(label, 72, 700 - 23 * row) + sum(170, 700 - 23 * row) + line('-', 188, 700 - 23 * row),
    );
    const { texts, page } = await convert([{ content: rows.join('') + line(SENTENCE, 190, 40) }]);
    expect([page.formulas, texts.join(' ').includes('v =')]).toEqual([2, false]);
  });

  test('within a sentence stand in it as pictures, at their height', async () => {
    const { texts, page, paragraphs } = await convert([
      { content: line('The speed is', 72, 700) + sum(140, 700) + line('in all of these cases', 182, 700) },
    ]);
    expect(texts.map(text => text.replace(/\s+/g, ' '))).toEqual(['The speed is v = in all of these cases']);
    expect(paragraphs[0]!.xml).toMatch(/<w:position w:val="-\d+"\/>.*?<w:drawing>/);
    expect(page.formulas).toBe(1);
  });

  test('within a sentence hold the exponent on top of them, and the count over dots', async () => {
    const power = `${line('a', 142, 705, 7)}${line('n', 146.2, 708.5, 4)}${line('bc', 140.5, 695, 7)}139.5 702.5 9.5 .4 re f `;
    const { texts } = await convert([
      {
        content:
          line('The value is', 72, 700) +
          power +
          line('and', 152, 700) +
          line('\\267', 190, 700) +
          line('m', 189, 708, 6) +
          line('then some more of these.', 200, 700),
      },
    ]);
    expect(texts.map(text => text.replace(/\s+/g, ' '))).toEqual(['The value is and then some more of these.']);
  });

  test('beside signs alone keep their places among them', async () => {
    const half = (x: number, above: string) => `${line(above, x, 707)}${line('2', x, 692)}${x - 1} 703 8 .4 re f `;
    const { page } = await convert([
      {
        content: `${line('Now solve', 72, 700)}${half(130, 'a')}${line('-', 142, 700)}${half(150, 'b')}${line('= 2', 162, 700)}`,
      },
    ]);
    const runs = paragraphsOf(page).flatMap(runsOf);
    expect(runs.map(({ text, shows }) => (shows ? Math.round(shows.picture.bbox[0]) : text.trim())).join(' ')).toMatch(
      /^Now solve 1(28|29) - 1(48|49) = 2$/,
    );
  });

  test('within sentences stand in them, however many a page has', async () => {
    const sentences = Array.from({ length: 28 }, (_, row) => {
      const y = 800 - 26 * row;
      return line(`Speed ${row} is`, 72, y) + sum(150, y) + line('here, and', 192, y) + sum(250, y) + line('there.', 292, y);
    });
    const { page } = await convert([{ content: sentences.join('') }]);
    const lines = paragraphsOf(page).flatMap(paragraph => paragraph.lines);
    const shown = lines.flatMap(({ runs, baseline }) =>
      runs.flatMap(({ shows }) => (shows ? `${shows.picture.bbox[0] > 200} ${Math.round(baseline)}` : [])),
    );
    expect(shown).toEqual(Array.from({ length: 56 }, (_, index) => `${index % 2 > 0} ${42 + 26 * Math.floor(index / 2)}`));
  });

  test('may be fractions of bare digits, on a page without any other', async () => {
    const half = `${line('1', 131, 704, 7)}${line('72', 129, 694, 7)}129 702 8 .4 re f `;
    const { texts, page } = await convert([{ content: line('The share is', 64, 700) + half + line('of all', 141, 700) }]);
    expect(texts.map(text => text.replace(/\s+/g, ' '))).toEqual(['The share is of all']);
    expect(page.formulas).toBe(1);

    const alone = `${line('1', 200, 677)}${line('2', 200, 662)}200 673 6.1 .4 re f `;
    const text = [700, 640].map(y => line(SENTENCE, 64, y)).join('') + line('2', 340, 644, 7);
    expect((await convert([{ content: text + alone }])).page.formulas).toBe(1);
  });

  test('are no rows of a table, whose first line is no underline of its title', async () => {
    const table = [
      ['Group', 'n', 'Mean', 'p'],
      ['Control', '120', '-0.93', '< 0.001'],
      ['Treated', '118', '1.24', '0.034'],
    ];
    const cells = table.flatMap((row, at) => row.map((cell, column) => line(cell, 200 + 52 * column, 686 - 13 * at)));
    const rules = [697, 682, 656].map(y => `194 ${y} 210 .6 re f `).join('');
    const text = [740, 600].map(y => line(SENTENCE, 130, y)).join('') + line('Table 1: Results by group', 235, 699.5);
    const resources = '/Font<</M<</Type/Font/Subtype/Type1/BaseFont/CMMI10>>>>';
    const sign = `BT /M 11 Tf 420 600 Td (x) Tj ET `;
    const { page, part } = await convert([{ content: text + cells.join('') + rules + sign, resources }]);
    const found = blocksOf(page).find(block => block.type === 'table');
    expect(
      found?.cells.map(({ blocks }) => blocks.map(block => (block as WordParagraph).lines.map(lineText).join()).join()),
    ).toEqual(table.flat());
    expect(part('document')).not.toContain('<w:u ');
  });

  test('are no words: an underlined sign over a short word, and the "arg" of "arguments" over small print', async () => {
    const lines = [
      `${line('give the', 72, 700)}${line('<number>', 120, 700)}${line('of all', 174, 700)}120 698 50 .4 re f `,
      `${line('as three', 84, 687)}${line('values', 128, 687)}${line('or more', 174, 687)}`,
      `${line('for all', 72, 600)}${line('arg', 106, 600)}${line('uments', 121.9, 600)}${line('in small print', 90, 590, 8)}`,
    ];
    expect((await convert([{ content: lines.join('') }])).page.formulas).toBeUndefined();
  });

  test('are no sums that are drawn under their parts', async () => {
    const { page } = await convert([{ content: `${line('40.00', 200, 700)}200 696 28 .4 re f ${line('40.00', 200, 684)}` }]);
    expect(page.formulas).toBeUndefined();
  });

  test('have the line over a letter close below another line of text, and that of an empty root is none to write on', async () => {
    const resources =
      '/Font<</F1 3 0 R/M<</Type/Font/Subtype/Type1/BaseFont/CMMI10>>/R<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+Yhcmex>>>>';
    const root = 'BT /R 12 Tf 140 709 Td <c8> Tj ET 149 708.7 40 .4 re f ';
    const overline = 'BT /M 11 Tf 160 687 Td (A) Tj ET 160 696.2 7.3 .4 re f ';
    const content = `${line('Now fill in', 72, 700)}${root}${line('= 4, page', 192, 700)}${line('and then the', 72, 687)}${overline}`;
    const { texts, page } = await convert([{ content, resources }]);
    expect(texts.join()).not.toMatch(/[_»]/);
    expect(page.formulas).toBe(1);
  });

  test('on one line keep their marks: those close below the line, those on others, and rings for degrees', async () => {
    const marks = [
      line('CO', 72, 700),
      line('2', 88.5, 698.4, 7),
      line('x', 200, 700),
      line('y', 205.6, 704, 7),
      line('2', 209.2, 707, 5),
    ];
    const ring = `${line('at 20', 300, 700)}BT /D 7 Tf 325.5 704 Td (A) Tj ET ${line('C', 329.5, 700)}`;
    const font = '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding<</Differences[65/openbullet]>>>>';
    const { paragraphs } = await convert([{ content: marks.join('') + ring, resources: `/Font<</F1 3 0 R/D ${font}>>` }]);
    const xml = paragraphs.map(paragraph => paragraph.xml).join('');
    const runs = [...xml.matchAll(/<w:vertAlign w:val="(\w+)"\/><\/w:rPr><w:t[^>]*>(.*?)</g)];
    expect(runs.map(([, script, text]) => `${script} ${text!.trim()}`)).toEqual(['subscript 2', 'superscript y²']);
    expect(paragraphs.map(({ text }) => text).join()).toContain('20°C');
  });
});

describe('text that is drawn with art stays text', () => {
  const shading =
    '/Shading<</S<</ShadingType 2/ColorSpace/DeviceRGB/Coords[60 0 540 0]/Function<</FunctionType 2/N 1/Domain[0 1]/C0[.7 .8 1]/C1[.3 .5 1]>>>>>>';
  const TITLE = 'Chapter four';
  const rows = [690, 676, 662, 648, 634];
  const leaf = (x: number, y: number) => `${x} ${y} m ${x + 70} ${y + 20} l ${x + 60} ${y + 90} l f `;
  const star = '72 700 m 74 708 l 77 701 l 80 708 l 83 701 l 86 708 l 89 701 l 92 708 l 95 700 l f ';
  test.each([
    {
      why: 'on a band whose colours run into each other',
      art: 'q 60 690 480 30 re W n /S sh Q ',
      text: line(TITLE, 72, 700, 16),
    },
    { why: 'that is drawn once more as a shape', art: '', text: `${line(TITLE, 72, 700)}${star}` },
    { why: 'over pale art that runs off the page', art: `.8 g ${leaf(60, 690)}${leaf(0, 650)} 0 g `, text: line(TITLE, 72, 700) },
  ])('$why', async ({ art, text }) => {
    const { page, texts } = await convert([
      { content: art + text + line(SENTENCE, 72, 600), resources: `/Font<</F1 3 0 R>>${shading}` },
    ]);
    expect(texts.filter(Boolean)).toEqual([TITLE, SENTENCE]);
    expect(page.linesInPictures).toBeUndefined();
  });

  test('and keeps its band where a white card on it is its commonest colour', async () => {
    const art = 'q 0 780 595 62 re W n /S sh Q 1 g 250 790 100 40 re f ';
    const { page, texts } = await convert([
      { content: `${art}${line(TITLE, 72, 800, 16)}0 g ${line(SENTENCE, 72, 600)}`, resources: `/Font<</F1 3 0 R>>${shading}` },
    ]);
    expect([texts.filter(Boolean), page.ground?.length]).toEqual([[TITLE, SENTENCE], 1]);
  });

  test('as the times of a timetable on an arrow', async () => {
    const arrow = '1 .9 .8 rg 120 625 m 310 625 l 340 662 l 310 705 l 120 705 l f 0 g ';
    const row = (y: number, at: number) => [0, 1, 2, 3, 4].map(x => line(`${10 + x}${10 + at}`, 130 + 36 * x, y)).join('');
    const { texts } = await convert([{ content: arrow + rows.map((y, at) => line(`Stop ${at}`, 60, y) + row(y, at)).join('') }]);
    expect(texts.join(' ')).toMatch(/Stop 0.*1010.*1410.*Stop 4.*1014.*1414/);
  });
});

test('bars that are the letters of a font are a picture, and so are the strokes that show where to fold a page', async () => {
  const resources = '/Font<</F1 3 0 R/B<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+Free3of9>>>>';
  const { page, texts } = await convert([
    { content: `${line('Ticket', 72, 700)}BT /B 24 Tf 72 640 Td (*4711*) Tj ET ${line('l', 300, 838)}`, resources },
  ]);
  const pictures = [...picturesOf(page), ...(page.overlays ?? [])];
  expect([texts.filter(Boolean), pictures.length, page.ground?.length]).toEqual([['Ticket'], 1, 1]);
});

test.each([
  { font: 'MSBM10', why: 'the letters for sets of numbers are double-struck, as their font has them', letter: 'R', sign: 'ℝ' },
  { font: 'MSBM7', why: 'so is that for a domain', letter: 'D', sign: '𝔻' },
  { font: 'TeX-feymr10', why: 'the euro sign that a file calls an "e"', letter: 'e', sign: '€' },
])('$why', async ({ font, letter, sign }) => {
  const resources = `/Font<</F1 3 0 R/S<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+${font}>>>>`;
  const { page, texts } = await convert([
    { content: `${line('All x of', 72, 700)}BT /S 11 Tf 118 700 Td (${letter}) Tj ET`, resources },
  ]);
  expect([texts.join(' ').replace(/\s+/g, ' '), page.readOtherwise]).toEqual([`All x of ${sign}`, undefined]);
});

test('a word that is blacked out as high as its font says stands in its line', async () => {
  const descriptor =
    '/FontDescriptor<</Type/FontDescriptor/FontName/High/Flags 32/Ascent 1100/Descent -800/ItalicAngle 0/StemV 80/CapHeight 700/FontBBox[0 -800 1000 1100]>>';
  const widths = `/FirstChar 32/LastChar 126/Widths[${Array.from({ length: 95 }, () => 500).join(' ')}]`;
  const resources = `/Font<</F1<</Type/Font/Subtype/TrueType/BaseFont/High/Encoding/WinAnsiEncoding${widths}${descriptor}>>>>`;
  const rows = line('It was paid to', 72, 700) + line('in May.', 200, 700) + line('All else is open.', 72, 685);
  const { texts } = await convert([{ content: `${rows}152 691.2 44 20.9 re f`, resources }]);
  expect(texts[0]).toMatch(/paid to ?█+ ?in May/);
});

test('closing quotes that are lowered to the baseline open a quotation, as in older German documents', async () => {
  const font = '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding<</Differences[65/quotedblright 66/quoteright]>>>>';
  const low = (sign: string, x: number, drop: number) => `BT /Q 11 Tf ${x} ${700 - drop} Td (${sign}) Tj ET `;
  const content =
    line('Er sagt:', 72, 700) + low('A', 116, 6.5) + line('Gut', 119.8, 700) + low('A', 138, 0) + line('und', 146, 700) +
    low('B', 170, 6.5) + line('so', 172.5, 700); // prettier-ignore
  const { texts } = await convert([{ content, resources: `/Font<</F1 3 0 R/Q ${font}>>` }]);
  expect(texts.map(text => text.replace(/\s+/g, ' '))).toEqual(['Er sagt: „Gut” und ‚so']);
});

test('the exponents of a line of powers stay raised, though they are most of its letters', async () => {
  const power = (x: number, exponent: string) => line('b', x, 700, 11) + line(exponent, x + 6.2, 703.9, 7);
  const { paragraphs } = await convert([{ content: power(72, '0,5') + line('=', 92, 700, 11) + power(102, '0,25+1') }]);
  const runs = [...paragraphs[0]!.xml.matchAll(/<w:vertAlign w:val="(\w+)"\/><\/w:rPr><w:t[^>]*>(.*?)</g)];
  expect(runs.map(([, script, text]) => `${script} ${text!.trim()}`)).toEqual(['superscript 0,5', 'superscript 0,25+1']);
});

test('words with the stroke of a marker behind them are marked, and no more of their line', async () => {
  const content = `1 1 0 rg 93.4 697 80 13 re f 0 g ${line('Ask Beacons Woods for it, or tell them to come here', 72, 700)}`;
  const { page } = await convert([{ content }]);
  const marked = runsOf(paragraphsOf(page)[0]!).filter(({ shading }) => shading);
  expect(marked.map(({ text }) => text.trim())).toEqual(['Beacons Woods']);
});

test('the corner of a figure does not end the sentence above it', async () => {
  const sentence = 'Show that both of the triangles below have a right angle, and tell how long their sides are.';
  const { texts } = await convert([
    { content: `${line(sentence, 72, 700)}${line('D', 72, 686)} 84 680 m 200 680 l 160 600 l s` },
  ]);
  expect(texts.filter(Boolean)).toEqual([sentence]);
});

test('names in a frame, over whose corner a picture lies, are an emblem', async () => {
  const frame = `80 640 110 48 re S ${line('SISTER', 90, 668, 18)}${line('CITIES', 110, 648, 18)}`;
  const content = `${frame} q 34 0 0 34 66 626 cm /I Do Q ${line('27 Lone Oak Court', 66, 600)}`;
  const { texts } = await convert([withImage(content)], { objects: [jpeg(99).object] });
  expect(texts.filter(Boolean)).toEqual(['27 Lone Oak Court']);
});

test('a menu whose dishes end at their prices keeps its two columns apart', async () => {
  const courier = (text: string, right: number, y: number) => `BT /F2 10 Tf ${right - 6 * text.length} ${y} Td (${text}) Tj ET\n`;
  const dish = (name: string) =>
    Array.from({ length: 14 }, (_, row) => `${name}${' or more'.slice(0, row % 8)} ${row + 10}`.replace(/ +/g, ' '));
  const columns = [dish('Wine'), dish('Vodka')].map((dishes, at) =>
    dishes.map(
      (name, row) =>
        courier(name, 200 + 250 * at, 700 - 24 * row - 9 * at) + courier(`${300 + row}`, 226 + 250 * at, 700 - 24 * row - 9 * at),
    ),
  );
  const resources = '/Font<</F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>';
  const { texts } = await convert([{ content: columns.flat().join(''), entries: `/Resources<<${resources}>>` }]);
  const names = texts.flatMap(text => /Wine|Vodka/.exec(text)?.[0] ?? []);
  expect(names).toEqual([...Array(14).fill('Wine'), ...Array(14).fill('Vodka')]);
});

test('the blanks of a typewriter are no tabs, however wide its letters, and emojis that are drawn as pictures stand once', async () => {
  const map = '1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <41> <d83dde80> endbfchar';
  const emoji = `<</Type/Font/Subtype/Type3/FontBBox[0 0 0 0]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 65/LastChar 65/Widths[1200]/Encoding<</Differences[65/a]>>/CharProcs<</a ${reference(1)}>>/ToUnicode ${reference(2)}>>`;
  const fonts = `/Font<</F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>/F3 ${emoji}>>`;
  const typed =
    'BT /F2 20 Tf 120 Tz 72 700 Td (Free open software) Tj ET BT /F3 20 Tf 72 660 Td (A) Tj ET q 24 0 0 24 72 656 cm /I Do Q';
  const page = { content: typed, entries: `/Resources<<${fonts}/XObject<</I ${reference()}>>>>` };
  const { texts, ...file } = await convert([page], { objects: [jpeg(99).object, stream('1200 0 d0'), stream(map)] });
  expect([texts.filter(Boolean), picturesOf(file.page), file.page.overlays]).toEqual([
    ['Free open software', '🚀'],
    [],
    undefined,
  ]);
});

test('a drawing takes no label that reaches below the text beside it', async () => {
  const text = [
    'The square of the longest side of any',
    'triangle with a right angle is as large',
    'as those of both other sides together.',
  ];
  const above = text.map((words, row) => line(words, 72, 700 - 14 * row)).join('');
  const art = (x: number, y: number, size: number) => `${x} ${y} m ${x + size} ${y} l ${x + size / 3} ${y + size} l s `;
  const content = above + line('Example: find the side that is missing here.', 72, 640) + art(288, 590, 130) + art(90, 590, 40);
  const { page, texts } = await convert([{ content }]);
  expect(texts.join(' ')).toContain(text.join(' '));
  expect([...picturesOf(page), ...(page.overlays ?? [])]).toHaveLength(2);
});

test('chords do not run on behind the words above, nor do they count as read otherwise', async () => {
  const verse = (y: number, words: [string, number][], chords: [string, number][]) =>
    chords.map(([chord, x], at) => line(chord, x, y + 7.8, 10) + (words[at] ? line(...words[at], y, 10) : '')).join('');
  const first = line('So when I do ', 72, 698, 10) + verse(698, [['not jump and break no bones of', 133.2]], [['Dm', 133.2]]);
  expect((await convert([{ content: first }])).page.readOtherwise).toBeUndefined();

  const words: [string, number][] = [
    ['Just as if I was not ', 72],
    ['in here, then', 158],
  ];
  const second = verse(677.6, words, [['E', 72], ['E7', 158], ['E', 207]]); // prettier-ignore
  const { page, texts } = await convert([{ content: first + second }]);
  expect([texts[1], page.readOtherwise]).toEqual(['So when I do not jump and break no bones of', undefined]);
});

test('signs that Symbol has under codes of its own are written as what they show', async () => {
  const font = '<</Type/Font/Subtype/Type1/BaseFont/Symbol/Encoding<</Differences[65/uniF0A3/uniF0D2]>>>>';
  const content = `${line('x', 72, 700)}BT /S 12 Tf 84 700 Td (A) Tj ET ${line('5 Ultra', 96, 700)}BT /S 12 Tf 138 700 Td (B) Tj ET`;
  const { paragraphs } = await convert([{ content, resources: `/Font<</F1 3 0 R/S ${font}>>` }]);
  expect(
    paragraphs
      .map(({ text }) => text)
      .join()
      .replaceAll(' ', ''),
  ).toBe('x≤5Ultra®');
});

test('the underlined number of a note is not struck through', async () => {
  const { part } = await convert([{ content: `${line('the force', 72, 700)}${line('[2]', 118, 704, 7)}118 702.6 9 .4 re f` }]);
  expect(part('document')).toMatch(/<w:u /);
  expect(part('document')).not.toContain('<w:strike');
});

test('the logos that a slide covers with a ground of its own stay out', async () => {
  const text = line(SENTENCE, 72, 600) + line(SENTENCE, 72, 580);
  const { page } = await convert([withImage(`q 50 0 0 50 100 100 cm /I Do Q q 595 0 0 842 0 0 cm /I Do Q ${text}`)], {
    objects: [jpeg(90).object],
  });
  expect([picturesOf(page).length, page.ground?.length ?? page.overlays?.length]).toEqual([0, 1]);
});

test('figures of a narrow sheet stand under their own headings, also those of its first row', async () => {
  const sheet = [
    ['Month', 'Revenue', 'Costs', 'Result', 'Staff'],
    ['January', '8212.87', '5602.8', '-1955', '4'],
    ['February', '5690.39', '6044.21', '3416', '20'],
    ['March', '8930.88', '3351.58', '3728', '20'],
    ['April', '8602.58', '8470.35', '-195', '11'],
  ];
  const [lefts, rights] = [
    [57, 115, 163, 207, 244],
    [0, 161, 205, 242, 272],
  ];
  const content = sheet.flatMap((row, at) =>
    row.map((text, column) => {
      const width = 5.56 * text.replace(/[.-]/g, '').length + 2.78 * (text.match(/[.]/g)?.length ?? 0);
      const x = at && column ? rights[column]! - width - (text.startsWith('-') ? 3.33 : 0) : lefts[column]!;
      return line(text, x, 755 - 12.8 * at, 10);
    }),
  );
  const { page } = await convert([{ content: content.join('') }]);
  const table = blocksOf(page).find(block => block.type === 'table')!;
  const texts = table.cells.map(({ blocks }) => blocks.map(block => lineText((block as WordParagraph).lines[0]!).trim()).join());
  expect(texts).toEqual(sheet.flat());
});

test('the few lines of a last right column stay out of the left one', async () => {
  const text = Array.from({ length: 30 }, (_, row) => line(SENTENCE.slice(0, 42), 72, 700 - 13 * row)).join('');
  const notes = line('Thanks to all readers.', 316, 700) + line('The data are free.', 316, 687);
  const { page } = await convert([{ content: text + notes + line('7', 303, 40) }]);
  expect(page.bands.map(({ columns }) => columns.length)).toEqual([2]);
});

test('links stay links, and a line whose words stand a little higher or lower is one', async () => {
  const link = '/Annots[<</Type/Annot/Subtype/Link/Rect[100 697 160 711]/A<</S/URI/URI(https://example.org/apples)>>>>]';
  const raised = line('Total sum:', 72, 600) + line('$12.50', 126, 604);
  const { part, texts } = await convert([{ content: line('See our orchard today', 72, 700) + raised, entries: link }]);
  expect(part('document')).toMatch(/<w:hyperlink [^>]*>(?:(?!<\/w:hyperlink>).)*orchard/s);
  expect(texts).toEqual(['See our orchard today', 'Total sum: $12.50']);
});

test('what stands on a coloured side makes no rows with what stands beside it', async () => {
  const side = ['Contact', 'Ashby Road 4', 'Thorpe', 'Languages', 'Danish', 'Welsh'];
  const beside = [
    'Gardener at Miller',
    'Since the summer',
    'A large orchard',
    'Teacher in Ashby',
    'For two years',
    'Of small children',
  ];
  const down = (texts: string[], x: number) => texts.map((text, row) => line(text, x, 700 - 28 * row)).join('');
  const { page } = await convert([{ content: `.8 .9 1 rg 0 0 200 792 re f 0 g ${down(side, 40)}${down(beside, 240)}` }]);
  expect(rowsOf(blocksOf(page))).toEqual([[[side.join(' '), beside.join(' ')]]]);
});

describe('where the grids of a form overlap', () => {
  const box = (x: number, y: number, width: number, height: number) => `${x} ${y} ${width} ${height} re S\n`;
  const amounts = Array.from(
    { length: 10 },
    (_, row) => box(450, 300 + 40 * row, 100, 40) + line(`${row + 1}`, 460, 312 + 40 * row),
  );
  const asked = [...'ABCD'].map(
    (letter, at) =>
      box(200 + 60 * (at % 2), 340 + 40 * (at >> 1), 60, 40) + line(letter, 210 + 60 * (at % 2), 352 + 40 * (at >> 1)),
  );
  const form = [
    box(50, 300, 500, 400),
    box(50, 300, 100, 80),
    line('Office', 60, 330),
    ...amounts,
    ...asked,
    line('Name    ', 60, 670),
  ].join('');

  test('each line keeps its place on it', async () => {
    const { page, paragraphs } = await convert([{ content: form }]);
    const placed = paragraphs.flatMap(({ text, xml }) =>
      text ? `${text} ${Number(/framePr [^>]*w:x="(\d+)"/.exec(xml)?.[1]) / 20}` : [],
    );
    expect(placed.slice(7, 11)).toEqual(['4 460', 'C 210', 'D 270', '3 460']);
    expect([placed.length, page.ground?.length]).toEqual([16, 1]);
  });

  test('digits stand in their boxes, a box to tick is as large as it was, and a button keeps its caption', async () => {
    const widgets = [
      widgetAt(600, '/FT/Tx/Ff 16777216/MaxLen 5/V(1234)/DA(/F1 10 Tf 0 g)'),
      widgetAt(560, '/FT/Btn/Ff 65536/MK<</CA(Print)>>'),
    ];
    const content = form + box(60, 500, 16, 16) + line('Single', 82, 504);
    const { page, paragraphs } = await convert([{ content, entries: `/Annots[${widgets.join('')}]` }]);
    const look = (text: string, pattern: RegExp) => {
      const { xml } = paragraphs.find(one => one.text === text)!;
      return [...xml.matchAll(pattern)].map(([, value]) => Number(value));
    };
    // Twenty points from middle to middle, less the width of a digit.
    expect(look('1234', /<w:spacing w:val="(\d+)"/g)).toEqual([289, 289, 289]);
    expect(look('\u2610', /<w:r>.*<w:sz w:val="(\d+)"/g)).toEqual([44]);
    expect(page.overlays?.map(({ bbox }) => bbox.map(Math.round))).toEqual([[72, 268, 172, 282]]);
  });

  test('a box to click that draws its own frame over a printed one stands where that is, once', async () => {
    const look = stream('1 0 0 RG 2 w 1 1 16 16 re S', '/Type/XObject/Subtype/Form/BBox[0 0 18 18]');
    const field = `<</Subtype/Widget/Rect[60 500 78 518]/FT/Btn/T(Single)/AS/Off/MK<</BC[1 0 0]>>/AP<</N<</Off ${reference()}>>>>>>`;
    const content = form + box(65, 502, 12, 14) + line('Single', 84, 504);
    const { page, paragraphs } = await convert([{ content, entries: `/Annots[${field}]` }], { objects: [look] });
    const sign = paragraphs.find(({ text }) => text === '\u2610')!;
    expect([/<w:r>.*<w:sz w:val="(\d+)"/.exec(sign.xml)?.[1], redsIn({ ...page, overlays: page.ground })]).toEqual(['49', [0]]);
  });
});

describe('where pictures would take the words of a page along', () => {
  const [columns, rows] = [
    [0, 1, 2, 3],
    [0, 1, 2, 3],
  ];
  const steps = rows.flatMap(row =>
    columns.map(column => {
      const [x, y] = [72 + 120 * column, 600 - 60 * row];
      const arrow = `${x + 82} ${y + 10} m ${x + 114} ${y + 10} l S ${x + 114} ${y + 14} m ${x + 120} ${y + 10} l ${x + 114} ${y + 6} l f`;
      return `.85 g ${x} ${y - 10} 80 40 re f 0 g ${arrow} ${line(`Step ${'ABCD'[row]}${column + 1}`, x + 8, y + 6)}`;
    }),
  );
  const chart = steps.join('');

  test('each keeps its place as text, over what the page draws', async () => {
    const { page, texts } = await convert([{ content: chart }]);
    expect(texts.filter(Boolean)).toEqual([...'ABCD'].flatMap(row => [1, 2, 3, 4].map(column => `Step ${row}${column}`)));
    expect([page.ground?.length, page.overlays, page.linesInPictures]).toEqual([1, undefined, undefined]);
  });

  test('each time of a row that was typed with a space between keeps its column', async () => {
    const times = 'BT /F1 8 Tf 72 720 Td [(18) -900 ( 38) -900 ( 58)] TJ ET ';
    const { texts } = await convert([{ content: times + chart }]);
    expect(texts.slice(0, 3)).toEqual(['18', '38', '58']);
  });

  test('the letters of a line end where they did, however narrow, wide or outlined they were', async () => {
    const narrow = `40 Tz ${line('A narrow title', 72, 720)} 100 Tz `;
    const spread = `4 Tc ${line('Menu', 300, 720)} 0 Tc `;
    const outlined = `1 g ${line('Seven', 420, 720)} .2 .4 .6 rg ${line('Seven', 420, 720)} 0 g `;
    const through = `q BT 7 Tr /F1 11 Tf 72 690 Td (Honey) Tj ET 1 0 0 rg 60 680 200 30 re f Q `;
    const { page, paragraphs } = await convert([{ content: narrow + spread + outlined + through + chart }]);
    const look = (text: string, pattern: RegExp) => pattern.exec(paragraphs.find(one => one.text === text)!.xml)?.[1];
    expect(look('A narrow title', /<w:w w:val="(\d+)"/)).toBe('70');
    expect(Number(look('A narrow title', /<w:r>.*?<w:sz w:val="(\d+)"/))).toBeLessThan(15);
    expect(Number(look('Menu', /<w:r>.*?<w:spacing w:val="(\d+)"/))).toBeGreaterThan(50);
    expect(look('Seven', /<w:color w:val="(\w+)"/)).toBe('336699');
    expect(redsIn({ ...page, overlays: page.ground })).toEqual([0]);
  });
});

test('words on a white card of a coloured page stay on it, though a title reaches into their lines', async () => {
  const rows = [0, 1, 2, 3].map(row => line(SENTENCE, 72, 741 - 9 * row, 8));
  const card = `.2 .4 .7 rg 0 0 595 842 re f 1 g 60 600 300 148 re f ${line('Our news', 72, 750, 40)} 0 g `;
  const { page } = await convert([{ content: card + rows.join('') }]);
  expect(paragraphsOf(page).map(({ side }) => side)).toEqual([true, true]);
});

test.each([
  { why: 'keeps its lines in place', foot: 4, inPlace: true },
  { why: 'unless there is room below them', foot: 40, inPlace: false },
])('a menu that fills its page to the edge $why', async ({ foot, inPlace }) => {
  const dishes = Array.from(
    { length: 14 },
    (_, row) => line(`Dish ${row}`, 72, foot + 50 * row) + line('5.00', 400, foot + 50 * row),
  );
  const { page } = await convert([{ content: dishes.join('') }]);
  expect(paragraphsOf(page).every(({ side }) => side)).toBe(inPlace);
});

test('but not one with Hebrew text, whose lines nobody knows to be as long in Word, unless it stands on a picture', async () => {
  const row = (text: string, y: number) => `<p style="position: absolute; margin: 0; bottom: ${y}px">${text}`;
  const dishes = Array.from({ length: 14 }, (_, at) =>
    row(`Dish ${at} of the long menu of our house <span style="margin-left: 200px">5.00</span>`, 70 * at),
  );
  const text = `<p dir="rtl" style="width: 300px">${'זהו משפט ארוך שנמשך על פני כמה שורות של טקסט '.repeat(2)}`;
  const places = async (more: string) => {
    const page = `<style>@page { margin: 0 } body { font: 16px DejaVu Sans }</style>${dishes.join('')}${more}`;
    return paragraphsOf((await convertFile(await printPage(page))).page).map(({ side }) => side === true);
  };
  expect(new Set(await places(''))).toEqual(new Set([true]));
  expect(await places(text)).toContain(false);
  const picture = Buffer.from(jpeg(200).bytes).toString('base64');
  const ground = `<img src="data:image/jpeg;base64,${picture}" style="position: fixed; z-index: -1; inset: 0; width: 100%; height: 100%">`;
  expect(new Set(await places(text + ground))).toEqual(new Set([true]));
});

test('a page with many lines to write on keeps each beside its label', async () => {
  const rows = Array.from({ length: 16 }, (_, row) => 760 - 40 * row);
  const content = rows.map(y => `${line('Name of the applicant', 72, y)} 300 ${y} m 500 ${y} l S`).join(' ');
  const { page } = await convert([{ content }]);
  expect(paragraphsOf(page).map(({ side, rule }) => [side, rule])).toEqual(rows.map(() => [true, undefined]));
});

test('a page that is there to be filled in keeps its lines in place, and out of header and footer', async () => {
  const fields = Array.from({ length: 20 }, (_, row) => widgetAt(100 + 30 * row, '/FT/Tx'));
  const content = line('Your name', 300, 760) + line('Employer', 300, 500);
  const { part, paragraphs } = await convert(
    Array.from({ length: 3 }, () => ({ content, entries: `/Annots[${fields.join('')}]` })),
  );
  const placed = paragraphs.map(({ text, xml }) => `${text} ${Number(/framePr [^>]*w:x="(\d+)"/.exec(xml)?.[1]) / 20}`);
  expect(placed).toEqual([1, 2, 3].flatMap(() => ['Your name 300', 'Employer 300']));
  expect(wordParagraphs(part('header1'))).toEqual([]);
});
