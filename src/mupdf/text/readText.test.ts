/*
 * Builds small PDFs in memory, lets `readText` read their first page, and compares the text of the
 * lines, in three tests also the boxes of letters. The pieces of the big table become page content
 * in `textOf`, which hands it to `textOfContent`; there a font with a map made from `LETTERS`
 * decides what each code reads as. `drawnText` does the like with a Type 3 font whose glyphs look
 * the same. The other tests write their content and objects by hand, so the numbers in references
 * have to agree with the order of `objects`.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { pageObject, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { mupdf } from '../library';
import { startMuPDFInNode } from '../node';
import { readText } from './readText';

// The table of `test.each` and the font's map are built while the module loads, before this hook
// runs. They hold plain data only; whatever opens a document has to stay inside a test or a helper
// that tests call.
beforeAll(startMuPDFInNode);

/**
 * PDF wants UTF-16 with the high byte first, which Buffer has no encoding for, hence the swap:
 * U+05D0 is written as d0 05 and becomes "05d0". No byte order mark is added. The map needs none,
 * but an /ActualText has to put "feff" before it.
 */
const hex = (text: string) => Buffer.from(text, 'utf16le').swap16().toString('hex');

/** `1` to `4` stand for Hebrew letters, `#` is a wide sign that has no name, `L` for the Arabic ligature of two, `{` and `}` for its letters; `}` has no width. */
const LETTERS = {
  1: 'א',
  2: 'ב',
  3: 'ג',
  4: 'ד',
  5: 'ה',
  L: 'لا',
  S: 'س',
  M: 'م',
  '{': 'ل',
  '}': 'ا',
  '^': 'ˆ',
  '!': 'ı',
  $: '甲',
  '=': '乙',
  '*': '\uf0b7',
  '%': 'ी',
  _: '"',
  // A dash in the font, as flat as the Persian zero.
  '±': '0',
  '~': '=',
  // Only its shape tells what it is.
  '.': '\ufffd',
  ';': '.',
  '#': 'أُ',
};
/**
 * The count before `beginbfchar` has to match the entries, so it is taken from `LETTERS`. Codes
 * are written as latin1 because the code space has one byte: "±" is b1, where UTF-8 would give two
 * bytes. One code may stand for several letters, as "L" does. Codes without an entry, such as "A",
 * are left to the font's own encoding.
 */
const toUnicode = `1 begincodespacerange <00> <ff> endcodespacerange ${Object.keys(LETTERS).length} beginbfchar
${Object.entries(LETTERS)
  .map(([code, text]) => `<${Buffer.from(code, 'latin1').toString('hex')}> <${hex(text)}>`)
  .join('\n')} endbfchar`;

/** Each piece is drawn from its place on, counted in letters, and on its row. */
function textOf(pieces: [place: number, codes: string, row?: number][]): string {
  // A letter is 5 points wide, so place 3 begins at 50 + 15 = 65, and row 1 lies at 90 - 12 = 78.
  // `Tm` sets the place anew for each piece. The order of the pieces is thus only the order of
  // drawing, which many rows of the table change on purpose. Codes go into a PDF string as they
  // are, so brackets in them need a backslash.
  return textOfContent(
    pieces.map(([place, codes, row = 0]) => `1 0 0 1 ${50 + 5 * place} ${90 - 12 * row} Tm (${codes}) Tj`).join('\n'),
  );
}

function textOfContent(content: string): string {
  // Codes 32 to 177 make 146 widths. Index 3 is code 35, "#", which is 10.1 points wide at size
  // 10; index 93 is code 125, "}", which has no width.
  const widths = Array(146).fill(500).with(3, 1010).with(93, 0).join(' ');
  const font = `<</Type/Font/Subtype/TrueType/BaseFont/Courier/FirstChar 32/LastChar 177/Widths[${widths}]/ToUnicode ${pageObject(1)} 0 R>>`;
  const page = { content: `BT /F2 10 Tf ${content} ET`, entries: `/Resources<</Font<</F2 ${font}>>>>` };
  const file = pdfOfPages([page], { objects: [stream(toUnicode)] });
  const pdf = mupdf.Document.openDocument(file, 'application/pdf').asPDF()!;
  // A "|" in an expected text therefore marks where one line ends and the next begins.
  return readText(pdf.loadPage(0))
    .map(({ text }) => text)
    .join('|');
}

// prettier-ignore
test.each<{ why: string; pieces: [number, string, number?][]; text: string }>([
  { why: 'drawn from the left in one go', pieces: [[0, '54 321']], text: 'אבג דה' },
  { why: 'drawn from the left, with the blanks apart', pieces: [[0, '54'], [2, ' '], [3, '321']], text: 'אבג דה' },
  { why: 'drawn from the right, word by word', pieces: [[3, '321'], [0, '54']], text: 'אבג דה' },
  { why: 'under a watermark in Latin letters', pieces: [[1.3, '54 321'], [0, 'X', 1], [0, 'Unregistered']], text: 'אבג דה|X|Unregistered' },
  { why: 'cells of a table, from the right', pieces: [[30, '54 321'], [0, '98']], text: 'אבג דה|98' },
  { why: 'a cell that ends in Latin letters, beside numbers', pieces: [[30, 'X 321'], [0, '98']], text: 'אבג X|98' },
  { why: 'drawn from the right, letter by letter', pieces: [[5, '1'], [4, '2'], [3, '3'], [1, '4'], [0, '5']], text: 'אבג דה' },
  { why: 'between other words', pieces: [[0, 'To '], [3, '54'], [5, ' '], [6, '321'], [9, ' now']], text: 'To אבג דה now' },
  { why: 'around other words and a number', pieces: [[0, '54 Ab 98-76 321']], text: 'אבג Ab 98-76 דה' },
  { why: 'a telephone number', pieces: [[0, '54 +98-76 321']], text: 'אבג +98-76 דה' },
  { why: 'a telephone number in groups', pieces: [[0, '54 +98 76 321']], text: 'אבג +98 76 דה' },
  { why: 'a blank over a word’s last letter, as office programs draw it', pieces: [[0.2, ' '], [0, 'MS'], [4, 'SM'], [3, ' ']], text: 'مس سم' },
  { why: 'a half-space, drawn over the letter before it', pieces: [[0, 'MSSM'], [2, ' ']], text: 'مس\u200cسم' },
  { why: 'a ligature’s letters keep their order', pieces: [[0, 'MLS']], text: 'سلام' },
  { why: 'a ligature behind its first letter', pieces: [[0, 'L{S']], text: 'سللا' },
  { why: 'the same letters as glyphs of their own', pieces: [[0, 'M}{S {}{S']], text: 'سلال سلام' },
  { why: 'a word’s stretch, which the font names as a quotation mark', pieces: [[0, 'M_S']], text: 'سـم' },
  { why: 'a number with a flat zero', pieces: [[0, '7\\2619 M_S']], text: 'سـم 709' },
  { why: 'or as an equals sign', pieces: [[0, 'M~S']], text: 'سـم' },
  { why: 'but not a flat one in a formula', pieces: [[0, 'AB~CD'], [0, 'M~S', 1]], text: 'AB=CD|سـم' },
  { why: 'one as short as those of Nastaliq, which the font doesn’t name', pieces: [[0, 'M.S']], text: 'سـم' },
  { why: 'brackets are drawn mirrored', pieces: [[0, '\\(54\\) 321']], text: 'אבג (דה)' },
  { why: 'one bracket of a pair, beside a whole one', pieces: [[0, '\\(54\\) 321'], [0, '54 \\(321', 1]], text: 'אבג (דה)|אבג) דה' },
  { why: 'a telephone number whose hyphens come from another font', pieces: [[13, '1'], [12, ' '], [5, '-'], [8, '-'], [3, '98'], [6, '76'], [9, '89'], [2, ' '], [1, '2'], [0, '3']], text: 'א 98-76-89 בג' },
  { why: 'an address whose hyphen comes from another font', pieces: [[13, '1'], [12, ' '], [8, '-'], [3, 'abcde'], [9, 'fgh'], [2, ' '], [1, '2'], [0, '3']], text: 'א abcde-fgh בג' },
  { why: 'a name with "&" at a line’s end', pieces: [[0, 'Ab & 321']], text: 'אבג Ab &' },
  { why: 'letters of another font, drawn after those beside them', pieces: [[0, 'B'], [2, 'ller & B'], [11, 'hne'], [1, 'u'], [10, 'o']], text: 'Buller & Bohne' },
  { why: 'the beginning of a number, drawn after the rest', pieces: [[1, '98-76'], [0, 'B']], text: 'B98-76' },
  { why: 'an accent over the letter before it', pieces: [[0, 'Age'], [2.1, '^'], [3, 'ncia']], text: 'Agência' },
  { why: 'an accent drawn before its letter', pieces: [[0, 'na'], [2.1, '^'], [2, '!'], [3, 've']], text: 'naîve' },
  { why: 'an accent beside a letter', pieces: [[0, 'a^b']], text: 'aˆb' },
  { why: 'a blank that a word is drawn over', pieces: [[0, 'Q'], [0.8, ' '], [1, 'uantity']], text: 'Quantity' },
  { why: 'a soft hyphen drawn as a blank', pieces: [[0, 'Zimmer '], [6, 'mann']], text: 'Zimmermann' },
  { why: 'a line stretched to its column', pieces: [[0, 'down the road'], [0, 'I', 1], [4, 'went', 1], [11, 'on', 1], [0, 'to the west;', 2]], text: 'down the road|I went on|to the west.' },
  { why: 'a wide blank between sentences', pieces: [[0, 'down the road;'], [0, 'Yes;', 1], [7, 'It was;', 1]], text: 'down the road.|Yes. It was.' },
  { why: 'a table under its title', pieces: [[0, 'Rent and heat'], [0, 'Rent', 1], [7, 'Heat', 1], [0, 'due', 2], [7, 'paid', 2]], text: 'Rent and heat|Rent|Heat|due|paid' },
  { why: 'Chinese from the top down, with upright digits', pieces: [[0, '$'], [0, '=', 0.9], [-0.5, 'ab', 1.8], [0, '$', 2.7]], text: '甲乙ab甲' },
  { why: 'single Chinese letters in the rows of a table', pieces: [[0, '$'], [0, '=', 1.5], [0, '$', 3]], text: '甲|乙|甲' },
  { why: 'the bullet of a symbol font', pieces: [[0, '* ab*']], text: '• ab\uf0b7' },
])('$why', ({ pieces, text }) => expect(textOf(pieces)).toBe(text));

test('a heading in an older Cyrillic font, which tells Western letters, reads as what it shows', () => {
  const cyrillic = stream('1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfrange <41> <5a> <0410> endbfrange');
  // The heading's bytes are those of Windows-1251: \300 is C0, "А" there but "À" in Western fonts.
  // The second line is mapped properly by its own font, from 41 to U+0410 on, so "ABCD" has to
  // read as "АБВГ" whatever is done to the heading.
  const content = 'BT /F1 18 Tf 40 700 Td (\\300\\357\\360\\345\\353\\374 17.08) Tj /F2 9 Tf 0 -40 Td (ABCD) Tj ET';
  const font = `<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode ${pageObject(1)} 0 R>>`;
  const file = pdfOfPages([{ content, resources: `/Font<</F1 3 0 R/F2 ${pageObject(1) + 1} 0 R>>` }], {
    objects: [cyrillic, font],
  });
  const pdf = new mupdf.PDFDocument(file);
  expect(readText(pdf.loadPage(0)).map(({ text }) => text)).toEqual(['Апрель 17.08', 'АБВГ']);
});

test('signs of Symbol read as what they show, though the file has codes of its own for them', () => {
  // Codes 65 and 66, "A" and "B", get names from the private area. Their last byte is the sign's
  // code in Symbol: B1 is "±" and A3 is "≤".
  const font = '<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+Symbol/Encoding<</Differences[65/uniF0B1/uniF0A3]>>>>';
  const content = 'BT /F2 18 Tf 40 50 Td (A) Tj /F1 18 Tf ( 1.5 V ) Tj /F2 18 Tf (B) Tj /F1 18 Tf ( 2 V) Tj ET';
  const file = pdfOfPages([{ content, resources: `/Font<</F1 3 0 R/F2 ${font}>>` }]);
  const pdf = mupdf.Document.openDocument(file, 'application/pdf').asPDF()!;
  expect(readText(pdf.loadPage(0)).map(({ text }) => text)).toEqual(['± 1.5 V ≤ 2 V']);
});

test('a vowel sign within the text that the file states is told once', () => {
  // The stated text already ends with U+0940, and the font's map gives the same sign for "%".
  // Taking both would double it.
  expect(textOfContent('/Span<</ActualText<feff0936094d09300940>>>BDC 50 90 Td (?%) Tj EMC')).toBe('श्री');
});

test('a vowel sign that is told twice, first on a line of its own, is told once', () => {
  // "#" is 10.1 points wide, so the second `Td` puts "%" exactly where it ends, on the same
  // baseline. Both lie within one span, whose text has the vowel sign already.
  expect(textOfContent('/Span<</ActualText<feff091d0940>>>BDC 50 90 Td (#) Tj 10.1 0 Td (%) Tj EMC')).toBe('झी');
});

test('a letter that the file states gets no vowel sign from its font, which names it with one', () => {
  const text = textOfContent('50 90 Td (S#M) Tj /Span<</ActualText<feff0623>>>BDC 15 0 Td (#) Tj EMC');
  // The plain "#" reads as the letter with its U+064F, the tagged one as the bare letter that the
  // file states. One match in the whole text means that the first kept its sign and the second got
  // none.
  expect(text.match(/\u064f/g)).toHaveLength(1);
});

test('a letter whose text the file states has the place of its glyph', () => {
  const content = 'BT /F1 18 Tf 40 50 Td /Span<</ActualText(HELLO)>>BDC (HeLlo) Tj EMC ET';
  const pdf = mupdf.Document.openDocument(pdfOfPages([{ content }]), 'application/pdf').asPDF()!;
  const [{ text, chars }] = readText(pdf.loadPage(0)) as [ReturnType<typeof readText>[0]];
  // The numbers fit Helvetica's widths: H, e, L and l take 722 + 556 + 556 + 222 = 2056
  // thousandths, 37 points at size 18. The last glyph so goes from 40 + 37 = 77 to 87. It is the
  // drawn "o" that counts, not the stated "O".
  expect([text, Math.round(chars.at(-1)!.quad[0]), Math.round(chars.at(-1)!.quad[2])]).toEqual(['HELLO', 77, 87]);
});

test('Persian words that Word prints as pictures are read from the right, with the blanks between them', () => {
  // Each is one sign wider than its word.
  const picture = (text: string, left: number) =>
    `/Span<</ActualText<feff${hex(text)}>>>BDC q ${5 * (text.length + 1)} 0 0 12 ${left} 50 cm BI /W 1 /H 1 /IM true /BPC 1 ID 0 EI Q EMC`;
  // Without their spare sign, the pictures cover 150 to 170, 122 to 147, 117 to 122 and 94 to 114.
  // The second and third meet at 122 and make one word, while gaps of 3 points part the others.
  // With the spare sign the second would reach to 152, into the word before it.
  const content = [picture('نام:', 150), picture('افسان', 122), picture('ه', 117), picture('2993', 94)].join(' ');
  const pdf = mupdf.Document.openDocument(pdfOfPages([{ content }]), 'application/pdf').asPDF()!;
  expect(readText(pdf.loadPage(0)).map(({ text }) => text)).toEqual(['نام: افسانه 2993']);
});

test('letters whose text a tag states for several lines at once stand where they are drawn', () => {
  const content = '/P<</MCID 0>>BDC BT /F1 18 Tf 40 90 Td (Ann Smith) Tj 0 -24 Td (Bob Jones) Tj 0 -24 Td (Eve) Tj ET EMC';
  const [root, tag] = [pageObject(1), pageObject(1) + 1];
  // The page's key 3 leads through the parent tree to a list, in which MCID 0 finds the tag. Root
  // and tag have to stay in this order, as their numbers were worked out from it.
  const objects = [
    `<</Type/StructTreeRoot/K ${tag} 0 R/ParentTree<</Kids[<</Limits[3 3]/Nums[3[${tag} 0 R]]>>]>>>>`,
    `<</Type/StructElem/S/P/P ${root} 0 R/Pg ${pageObject(0)} 0 R/K 0/ActualText(Ann Smith Bob Jones Eve)>>`,
  ];
  const bytes = pdfOfPages([{ content, entries: '/StructParents 3' }], { catalog: `/StructTreeRoot ${root} 0 R`, objects });
  const lines = readText(mupdf.Document.openDocument(bytes, 'application/pdf').loadPage(0));
  expect(lines.map(({ text }) => text)).toEqual(['Ann Smith', 'Bob Jones', 'Eve']);
});

test('tags that are listed in a circle keep no page from being read', () => {
  const [root, list] = [pageObject(1), pageObject(1) + 1];
  // The list names itself ten times as its own child, and its limits include the page's key 3. A
  // search without a stop would go down forever, so a failure may show as a hang and not as a
  // wrong text.
  const kids = `${list} 0 R `.repeat(10);
  const objects = [`<</Type/StructTreeRoot/ParentTree ${list} 0 R>>`, `<</Limits[0 9]/Kids[${kids}]>>`];
  const page = { content: 'BT /F1 18 Tf 40 90 Td (Ann Smith) Tj ET', entries: '/StructParents 3' };
  const bytes = pdfOfPages([page], { catalog: `/StructTreeRoot ${root} 0 R`, objects });
  const lines = readText(mupdf.Document.openDocument(bytes, 'application/pdf').loadPage(0));
  expect(lines.map(({ text }) => text)).toEqual(['Ann Smith']);
});

test('tabs and line ends that a program has drawn read as the blanks that they look like', () => {
  // The doubled backslashes reach the PDF string as its own escapes, so codes 10 and 9 are drawn
  // as characters and move nothing.
  const content = 'BT /F1 18 Tf 40 50 Td (Dear\\nMr\\tMiller) Tj ET';
  const pdf = mupdf.Document.openDocument(pdfOfPages([{ content }]), 'application/pdf').asPDF()!;
  expect(readText(pdf.loadPage(0)).map(({ text }) => text)).toEqual(['Dear Mr Miller']);
});

test('a blank behind a ligature, whose width is taken back, parts no word', () => {
  const ligature = '/Span<</ActualText(ff)>>BDC (W) Tj EMC';
  // Numbers in `TJ` are thousandths of the size, and positive ones go back. After the ligature it
  // goes back 5 points, draws a blank of 2.78 (Helvetica's) and goes on by 2.22, so "t" stands
  // right behind the ligature and the blank lies over it. The second W states no other text, and
  // the blank after it has to count.
  const content = `BT /F1 10 Tf 40 50 Td (scha) Tj ${ligature} [500 ( ) -222 (t) -300 (W) 500 ( ) (t)] TJ ET`;
  const pdf = mupdf.Document.openDocument(pdfOfPages([{ content }]), 'application/pdf').asPDF()!;
  expect(readText(pdf.loadPage(0)).map(({ text }) => text)).toEqual(['schafft W t']);
});

test('letters beside some that are squeezed, as in recognised text, keep their height', () => {
  const heightOf = (content: string) => {
    const pdf = mupdf.Document.openDocument(pdfOfPages([{ content }]), 'application/pdf').asPDF()!;
    const { quad } = readText(pdf.loadPage(0))[0]!.chars.at(-1)!;
    return Math.round(quad[5] - quad[1]);
  };
  // Compared with the same word unsqueezed, so that no height of the font is written down here.
  // Were the font taken for one of untrue size, `withHeights` would change "ous" as well, for it
  // goes by the font and not by the letter.
  expect(heightOf('BT /F1 18 Tf 40 50 Td 10 Tz (moment) Tj 100 Tz (ous) Tj ET')).toBe(
    heightOf('BT /F1 18 Tf 40 50 Td (momentous) Tj ET'),
  );
});

describe('fonts that draw their letters', () => {
  /** All glyphs are a box, 5 points wide and 7 high at this size. Their names tell the places in the font. */
  function drawnText(
    content: string,
    { matrix = '.001 0 0 .001 0 0', unit = 1, nameOf = (code: number) => `a${code}`, entries = '' } = {},
  ) {
    // In units of the glyph. `unit` has to make up for `matrix` and the size in `content`: 500 ×
    // .001 × 10 and 50 × 1 × .1 both give 5 points. The ink is only 4 points wide, which leaves a
    // point between letters.
    const [width, edge, top] = [500 * unit, 400 * unit, 700 * unit];
    const glyph = stream(`${width} 0 0 0 ${edge} ${top} d1 0 0 ${edge} ${top} re f`);
    const codes = [...Array(256).keys()];
    const names = codes.map(code => `/${nameOf(code)}`);
    // One stream serves as the glyph of all 256 codes, so shapes tell nothing apart. What a letter
    // is can only follow from codes, names, `entries` and the text around.
    const font = `<</Type/Font/Subtype/Type3${entries}/FontBBox[0 0 ${width} ${top}]/FontMatrix[${matrix}]/FirstChar 0/LastChar 255/Widths[${codes.map(() => width).join(' ')}]/Encoding<</Differences[0${names.join('')}]>>/CharProcs<<${names.map(name => `${name} ${pageObject(1)} 0 R`).join('')}>>>>`;
    const page = { content: `BT ${content} ET`, entries: `/Resources<</Font<</F2 ${font}>>>>` };
    const pdf = mupdf.Document.openDocument(pdfOfPages([page], { objects: [glyph] }), 'application/pdf').asPDF()!;
    return readText(pdf.loadPage(0));
  }

  test('ligatures and bullets of TeX, of which a file tells only the places', () => {
    expect(drawnText('/F2 10 Tf 50 50 Td (\\210 pro\\034le) Tj').map(({ text }) => text)).toEqual(['• profile']);
  });

  test("letters of TeX's European fonts, as pdfTeX calls them; a font that shows no words may be another", () => {
    const read = (codes: string) => drawnText(`/F2 10 Tf 50 50 Td (${codes}) Tj`, { entries: '/Name/F2' })[0]!.text;
    // Code 255 is "ß" within a word but "ÿ" beside a lone digit, where no word bears out the TeX
    // encoding.
    expect([read('\\025 Fu\\377ball'), read('7 \\377')]).toEqual(['– Fußball', '7 ÿ']);
  });

  test("quotes and dashes of TeX's older fonts, which their ligatures tell", () => {
    // Here \016 is "ffi", \134 and the quotation mark are the two quotes, and the brace is the
    // dash, which the fonts of the test before have at \025.
    const [line] = drawnText('/F2 10 Tf 50 50 Td (e\\016cient \\134hints" 5{10) Tj', { entries: '/Name/F2' });
    expect(line!.text).toBe('efficient “hints” 5–10');
  });

  test('letters that such a font tells by their names', () => {
    const names = new Map([...'Fubal C'].map(c => [c.charCodeAt(0), c === ' ' ? 'space' : c]));
    // Only some codes get telling names; the digits keep names like "a51". "ß" is at DF here and
    // not at FF, so the names have to win over the places that TeX's encoding would suggest.
    const told = new Map([...names, [0xa7, 'section'], [0xb0, 'degree'], [0xdf, 'germandbls']]);
    const nameOf = (code: number) => told.get(code) ?? `a${code}`;
    const lines = drawnText('/F2 10 Tf 50 50 Td (\\247 3 Fu\\337ball 20 \\260C) Tj', { entries: '/Name/F2', nameOf });
    expect(lines.map(({ text }) => text)).toEqual(['§ 3 Fußball 20 °C']);
  });

  test('words and heights, where the font states a hundredth of its size, is upside down and names digits by themselves', () => {
    const nameOf = (code: number) => (code > 48 && code < 58 ? String.fromCharCode(code) : `a${code}`);
    // "imp" is 15 points wide, so 15.5 leaves half a point, which must not part the word. After
    // the 35 points of "ortance" and the 10 of "of", steps of 38 and 13 leave 3 points, which are
    // blanks. Measured by the stated size of .1, even half a point would be a wide gap.
    const moves = '(imp) Tj 15.5 0 Td (ortance) Tj 38 0 Td (of) Tj 13 0 Td (1998) Tj';
    const [line, ...others] = drawnText(`/F2 .1 Tf 50 50 Td ${moves}`, { matrix: '1 0 0 -1 0 0', unit: 0.1, nameOf });
    expect([line!.text, others]).toEqual(['importance of 1998', []]);
    // The baseline is at 792, counted from the top, and the upside-down box hangs from it to 799.
    // The width is still the advance of 5 points, not the 4 of the ink, since only the heights are
    // taken from the drawing.
    expect(line!.chars[0]!.quad.map(Math.round)).toEqual([50, 792, 55, 792, 50, 799, 55, 799]);
  });
});

test('thousands of lines in one place, as a field holds that is too low for its text, are read in a moment', () => {
  // All lines lie on row 0. As 7 and 11 share no divisor, the places run through 0 to 10 in a
  // mixed order: 0, 7, 3, 10 and so on.
  const lines = Array.from({ length: 2500 }, (_, at): [place: number, codes: string] => [(at * 7) % 11, 'word by word']);
  // Each line has 12 characters, so none may be dropped as a double. Time is not measured here; a
  // slow reading fails by the test runner's own limit.
  expect(textOf(lines).length).toBeGreaterThan(2500 * 12);
});
