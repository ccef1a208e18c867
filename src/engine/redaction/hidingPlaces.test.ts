// One small file for each place in which a redacted word could stay behind.
import type { PDFObject } from 'mupdf';
import { beforeAll, expect, test } from 'vitest';
import { form, openPdf } from '../../../test/support/fixtures/contentFixture';
import { pdfOfObjects, stream } from '../../../test/support/fixtures/pdfFile';
import { holdsText, unpackedText } from '../../../test/support/holdsText';
import { textsInSecondReader } from '../../../test/support/secondReader';
import { startTestEngine, type TestEngine } from '../../../test/support/testEngine';
import { mupdf } from '../../mupdf/library';
import type { RedactionOptions } from '../../shared/operations/redact';
import { entries, latin } from '../base/pdfObjects';

interface Sketch {
  why: string;
  /** Of the first page. The mark covers 90 to 200 across and 90 to 120 up. */
  content?: string | string[];
  page?: string;
  nextPage?: string;
  catalog?: string;
  /** Both pages inherit them. */
  resources?: string;
  /** More of them beside F1. */
  fonts?: string;
  /** Numbered from 10. The first page is 3. */
  objects?: string[];
  /** What must still be in the file. */
  stays?: string[];
}

const OPTIONS: RedactionOptions = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true };
const show = (text: string, y = 100) => `BT /F1 12 Tf 100 ${y} Td (${text}) Tj ET`;
const SECRET = show('Secret');
const LARGE = '/BBox[0 0 300 300]';
const UNDER_MARK = '/Rect[100 100 150 112]';
/** Twenty pixels of a point each, of which the mark covers the first ten. */
const GREY = '/Subtype/Image/Width 20/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray';
const PIXELS = 'Secret....--Visible-';
const placed = (picture: string) => `q 20 0 0 1 190 100 cm ${picture} Q`;
const tile = (content: string, resources: string, step = 300) =>
  stream(content, `/PatternType 1/PaintType 1/TilingType 1/XStep ${step}/YStep ${step}${LARGE}/Resources<<${resources}>>`);
const patternOver = (box: string) => ({ content: `q /Pattern cs /P scn ${box} re f Q`, resources: '/Pattern<</P 10 0 R>>' });
const maskOver = (box: string) => ({
  content: `q /G gs ${box} re f Q`,
  resources: '/ExtGState<</G<</SMask<</S/Alpha/G 10 0 R>>>>>>',
});
const GROUP = `${LARGE}/Group<</S/Transparency>>`;
const FONT = '/Font<</F1 5 0 R>>';
const INLINE = `BI /W 20 /H 1 /BPC 8 /CS /G ID ${PIXELS} EI`;
const IN_FORM = { content: '/X Do', resources: '/XObject<</X 10 0 R>>', objects: [form(SECRET, LARGE)] };
const IN_FONT = {
  content: 'BT /F2 12 Tf 100 100 Td (abc) Tj ET',
  fonts: '/F2 10 0 R',
  objects: ['<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding<</Differences[97/Secret]>>>>'],
};
const IN_SHADING = {
  content: 'q 100 95 50 20 re W n /S sh Q',
  resources: '/Shading<</S 10 0 R>>',
  objects: ['<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 1 1]/Name(Secret)/Function<</FunctionType 2/Domain[0 1]/N 1>>>>'],
};
const IN_PROPERTIES = {
  content: `/Span /P BDC ${show('x')} EMC`,
  resources: '/Properties<</P 10 0 R>>',
  objects: ['<</ActualText(Secret)>>'],
};
/** The page doesn't say where its tags are listed. */
const IN_TAGGED_CONTENT = {
  content: `/P <</MCID 0>> BDC ${SECRET} EMC`,
  catalog:
    '/StructTreeRoot<</K<</S/P/ActualText(Secret)/T(The Secret)/Alt(Other)/Pg 3 0 R/K<</Type/MCR/Pg 3 0 R/Stm 7 0 R/MCID 0>>>>>>',
  stays: ['/MCR'],
};
const IN_STRAY_PAGE = {
  catalog: '/StructTreeRoot<</K<</S/P/Pg 10 0 R/K 0>>>>',
  objects: ['<</Type/Page/Contents 7 0 R/PieceInfo<</App(Secret)>>>>'],
};
const IN_EDITORS_VERSION = {
  catalog: '/PieceInfo<</AdobePhotoshop<</Private(Secret)>>>>',
  page: '/Thumb 11 0 R/PieceInfo<</Illustrator 10 0 R/InDesign<</DocumentID(Other)>>>>',
  nextPage: '/PieceInfo<</Illustrator 10 0 R>>',
  objects: ['<</Private(Secret)>>', stream(PIXELS, GREY)],
  stays: ['Other'],
};
const IN_SIGNATURE = {
  page: '/Annots[10 0 R]',
  catalog: '/AcroForm<</Fields[10 0 R]/DR<</XObject<</FRM 13 0 R>>>>>>/Perms<</DocMDP 11 0 R>>/DSS<</Certs[(Secret)]>>',
  objects: [
    `<</Subtype/Widget/FT/Sig/T(a)/V 11 0 R/AP<</N 12 0 R>>${UNDER_MARK}>>`,
    '<</Type/Sig/Name(Secret)>>',
    form('/FRM Do', `${LARGE}/Resources<</XObject<</FRM 13 0 R>>>>`),
    form(SECRET, LARGE),
  ],
};
const IN_TWIN = {
  page: '/Annots[11 0 R]',
  catalog: '/AcroForm<</Fields[10 0 R 12 0 R]>>',
  objects: ['T(a)/V(Secret)', 'T(a)/V(Secret)', 'T(b)/V(Other)'].map(field => `<</Subtype/Widget/FT/Tx/${field}${UNDER_MARK}>>`),
  stays: ['Other'],
};
const IN_INDEX = { catalog: '/PieceInfo<</SearchIndex<</Private(Secret)>>>>' };
const IN_PREVIEW = {
  catalog: '/Metadata 10 0 R',
  page: '/Metadata 11 0 R',
  objects: ['<xmpGImg:image>Secret/9j&#xA;/</xmpGImg:image><Other/>', '<rdf:li xmpGImg:image="Secret/9j"/>'].map(xmp =>
    stream(xmp),
  ),
  stays: ['<Other/>'],
};
const IN_XFA = { catalog: '/AcroForm<</Fields[]/XFA 10 0 R>>', objects: [stream('<text>Secret</text>')] };
const IN_MASK = { ...maskOver('0 0 300 300'), objects: [form(`${SECRET} ${show('Rest', 250)}`, GROUP)], stays: ['Rest'] };
const TYPE3 =
  '/Type/Font/Subtype/Type3/FontMatrix[.001 0 0 .001 0 0]/FontBBox[0 0 900 900]/FirstChar 97/LastChar 97/Widths[900]/Encoding<</Differences[97/a]>>';

function fileOf({
  content = SECRET,
  page = '',
  nextPage = '',
  catalog = '',
  resources = '',
  fonts = '',
  objects = [],
}: Omit<Sketch, 'why'>) {
  const [first = '', second = ''] = [content].flat();
  return pdfOfObjects([
    `<</Type/Catalog/Pages 2 0 R${catalog}>>`,
    `<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 300 300]/Resources<</Font<</F1 5 0 R${fonts}>>${resources}>>>>`,
    `<</Type/Page/Parent 2 0 R/Contents[6 0 R 7 0 R 8 0 R]${page}>>`,
    `<</Type/Page/Parent 2 0 R/Contents 9 0 R${nextPage}>>`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>',
    ...[show('Public', 200), first, second, show('Next')].map(text => stream(text)),
    ...objects,
  ]);
}

// prettier-ignore
const PLACES: Sketch[] = [
  { why: 'a string' },
  { why: 'an operation that runs over two streams', content: ['BT /F1 12 Tf 100 100 Td [(Sec)', '(ret)] TJ ET'] },
  { why: 'lines that are placed by the leading', content: `BT /F1 12 Tf 40 TL 100 140 Td (Above) Tj (Secret) ' 1 1 (Below) " ET`, stays: ['Above', 'Below'] },
  { why: 'a string beside a path that is built and thrown away', content: `100 100 m 100 100 l n 100 100 20 20 re n ${SECRET}` },
  { why: 'a form in shared resources', content: '/X Do', resources: '/XObject<</X 10 0 R>>', objects: [form(SECRET + show('Rest', 50), LARGE)], stays: ['Rest'] },
  { why: 'a form in a form', content: '/X Do', resources: '/XObject<</X 10 0 R/Y 11 0 R>>', objects: [form('/Y Do', LARGE), form(SECRET, LARGE)] },
  { why: 'a picture in shared resources', content: placed('/X Do'), resources: '/XObject<</X 10 0 R>>', objects: [stream(PIXELS, GREY)], stays: ['Visible'] },
  { why: 'the mask of a picture', content: placed('/X Do'), resources: '/XObject<</X 10 0 R>>', objects: [stream('x'.repeat(20), `${GREY}/SMask 11 0 R`), stream(PIXELS, GREY)], stays: ['Visible'] },
  { why: 'another version of a picture', content: placed('/X Do'), resources: '/XObject<</X 10 0 R>>', objects: [stream(PIXELS, `${GREY}/Alternates[<</Image 11 0 R>>]`), stream(PIXELS, GREY)] },
  { why: 'an inline image', content: placed(INLINE), stays: ['Visible'] },
  { why: 'marked content', content: `/P <</Alt (Secret)>> BDC /Span <</ActualText (Secret) /E (Secret)>> BDC ${SECRET} EMC EMC /Span <</Alt (Other)>> BDC ${show('x', 50)} EMC`, stays: ['Other'] },
  { why: 'marked content in a form that is drawn twice', content: '/X Do 1 0 0 1 5 0 cm /X Do', resources: '/XObject<</X 10 0 R>>', objects: [form(`/Span <</ActualText (Secret)>> BDC ${SECRET} EMC`, LARGE)] },
  { why: 'named properties', content: `/Span /P BDC ${SECRET} EMC`, resources: '/Properties<</P<</ActualText(Secret)>>>>' },
  { why: 'tags and their parents', content: `/P <</MCID 0>> BDC ${SECRET} EMC /P <</MCID 1>> BDC ${show('x', 50)} EMC`, catalog: '/StructTreeRoot<</K 10 0 R>>', objects: ['<</S/Sect/T(Secret)/Pg 3 0 R/K[<</S/P/ActualText(Secret)/K 0>><</S/P/Alt(Other)/K 1>>]>>'], stays: ['Other'] },
  { why: 'a tagged form', content: '/X Do', resources: '/XObject<</X 10 0 R>>', catalog: '/StructTreeRoot<</K<</S/P/Alt(Secret)/K<</Type/MCR/Stm 10 0 R/MCID 0>>>>>>', objects: [form(`/P <</MCID 0>> BDC ${SECRET} EMC`, `${LARGE}/StructParents 0`)] },
  { why: 'a text box of ours', content: `/PellixTextBox_a BMC ${SECRET} EMC`, page: '/PellixTextBoxes<</PellixTextBox_a(Secret)/PellixTextBox_b(Other)>>', stays: ['Other', 'PellixTextBox_a BMC'] },
  { why: 'a stamp of ours', content: '/PellixStamp_1 Do', resources: '/XObject<</PellixStamp_1 10 0 R>>', objects: [form(SECRET, `${LARGE}/PellixStamp<</Id(1)/Spec 11 0 R>>`), '<</Json(Secret)>>'], stays: ['/PellixStamp_1 Do', '/Spec'] },
  { why: "a page's content as it was, which its tags name", content: `/P <</MCID 0>> BDC ${SECRET} EMC`, catalog: '/StructTreeRoot<</K<</S/P/ActualText(Secret)/K<</Type/MCR/Pg 3 0 R/Stm 7 0 R/MCID 0>>>>>>' },
  { why: "a page's content as it was before an earlier change, which its tags still name", content: `/P <</MCID 0>> BDC ${SECRET} EMC`, catalog: '/StructTreeRoot<</K<</S/P/ActualText(Secret)/K<</Type/MCR/Pg 3 0 R/Stm 10 0 R/MCID 0>>>>>>', objects: [stream(`/P <</MCID 0>> BDC ${SECRET} EMC`)] },
  { why: 'a form that no page draws any more, which a tag still names', content: `/P <</MCID 0>> BDC ${SECRET} EMC`, catalog: '/StructTreeRoot<</K<</S/P/K<</Type/MCR/Pg 3 0 R/Stm 10 0 R/MCID 0>>>>>>', objects: [form(SECRET, LARGE)] },
  { why: 'such a form beside boxes and hidden stamps, which tags name, too', content: `/P <</MCID 0>> BDC ${SECRET} EMC`, page: '/Annots[14 0 R 15 0 R]', catalog: '/StructTreeRoot<</K<</S/P/K[10 11 12 13]>>>>'.replace(/1\d/g, '<</Type/MCR/Pg 3 0 R/Stm $& 0 R/MCID 0>>'), objects: [...['Secret', 'Ticked', 'Empty', 'Stamp'].map(text => form(show(text), LARGE)), '<</Subtype/Widget/FT/Btn/T(a)/AS/Off/Rect[0 0 9 9]/AP<</N<</Yes 11 0 R/Off 12 0 R>>>>>>', '<</Subtype/Stamp/F 2/Rect[0 0 9 9]/AP<</N 13 0 R>>>>'], stays: ['Ticked', 'Empty', 'Stamp'] },
  { why: 'a tag that is no longer in the tree', content: `/P <</MCID 0>> BDC ${SECRET} EMC`, page: '/StructParents 0', catalog: '/StructTreeRoot<</K<</S/Document>>/ParentTree<</Nums[0[10 0 R]]>>>>', objects: ['<</S/P/ActualText(Secret)/Pg 3 0 R/K 0>>'] },
  { why: 'a comment with a reply and a tag', page: '/Annots[10 0 R 11 0 R]', catalog: '/StructTreeRoot<</K<</S/Annot/Alt(Secret)/K<</Type/OBJR/Obj 10 0 R>>>>>>', objects: [`<</Subtype/Text${UNDER_MARK}/Contents(Secret)>>`, '<</Subtype/Text/Rect[0 0 9 9]/IRT 10 0 R/Contents(Reply)>>'], stays: ['Reply'] },
  { why: 'a link that is written in place', page: `/Annots[<</Subtype/Link${UNDER_MARK}/A<</S/URI/URI(Secret)>>>><</Subtype/Link/Rect[0 0 9 9]/A<</S/URI/URI(Other)>>>>]`, stays: ['Other'] },
  { why: 'a field, its parent, an action and XFA', page: '/Annots[11 0 R]', catalog: '/AcroForm<</Fields[10 0 R]/CO[10 0 R]/XFA 12 0 R>>/OpenAction<</S/ResetForm/Fields[10 0 R]>>', objects: ['<</FT/Tx/T(a)/V(Secret)/Kids[11 0 R]>>', `<</Subtype/Widget${UNDER_MARK}/Parent 10 0 R>>`, stream('<a>Secret</a>')] },
  { why: "the page's thumbnail and private data", page: '/Thumb 10 0 R/PieceInfo<</App<</Private(Secret)>>>>', objects: [stream(PIXELS, GREY)] },
  { why: 'invisible text', content: `q 3 Tr ${SECRET} Q` },
  { why: 'text that is clipped away', content: `q 0 0 1 1 re W n ${SECRET} Q` },
  { why: 'a hidden layer', content: `/OC /L BDC ${SECRET} EMC`, resources: '/Properties<</L 10 0 R>>', catalog: '/OCProperties<</OCGs[10 0 R]/D<</OFF[10 0 R]>>>>', objects: ['<</Type/OCG/Name(L)>>'] },
  { why: 'text of no size', content: 'BT /F1 0 Tf 100 100 Td (Secret) Tj ET' },
  { why: 'a form without a box', content: '/X Do', resources: '/XObject<</X 10 0 R>>', objects: [form(SECRET, '')] },
  { why: "a picture that a form takes from the page's resources", content: '/X Do', resources: '/XObject<</X 10 0 R/Y 11 0 R>>', objects: [form(placed('/Y Do'), `${LARGE}/Resources<<>>`), stream(PIXELS, GREY)], stays: ['Visible'] },
  { why: "text in a font that a form takes from the page's resources", content: '/X Do', resources: '/XObject<</X 10 0 R>>', fonts: '/F2 11 0 R', objects: [form('BT /F2 20 Tf 12 100 Td (iiiiiiiSecret) Tj ET', `${LARGE}/Resources<<>>`), '<</Type/Font/Subtype/Type1/BaseFont/Courier>>'] },
  { why: 'the letters of a font that wrote nothing else', ...IN_FONT },
  { why: 'a Type 3 glyph', content: 'BT /F2 12 Tf 100 100 Td (a) Tj ET', fonts: '/F2 10 0 R', objects: [`<<${TYPE3}/CharProcs<</a 11 0 R>>>>`, stream(`900 0 d0 900 0 0 900 0 0 cm BI /W 20 /H 1 /BPC 8 /CS /G ID ${PIXELS} EI`)] },
  { why: 'text in a pattern', ...patternOver('0 0 300 300'), objects: [tile(SECRET + show('Rest', 50), FONT)], stays: ['Rest'] },
  { why: 'a picture in a pattern', ...patternOver('0 0 300 300'), objects: [tile(placed('/X Do'), '/XObject<</X 11 0 R>>'), stream(PIXELS, GREY)], stays: ['Visible'] },
  { why: 'a pattern that filled only what is marked', ...patternOver('100 95 50 20'), objects: [tile(SECRET, FONT, 2)] },
  { why: 'a soft mask over only what is marked', ...maskOver('100 95 50 20'), objects: [form(SECRET, GROUP)] },
  { why: 'a page that only a field leads to', catalog: '/AcroForm<</Fields[11 0 R]>>', objects: ['<</Type/Page/Contents 12 0 R>>', '<</Subtype/Widget/FT/Tx/T(a)/P 10 0 R>>', stream(SECRET)] },
  { why: 'a field whose other widget is on no page', page: '/Annots[11 0 R]', catalog: '/AcroForm<</Fields[10 0 R]>>', objects: ['<</FT/Tx/T(a)/V(Secret)/Kids[11 0 R 12 0 R]>>', `<</Subtype/Widget${UNDER_MARK}/Parent 10 0 R>>`, '<</Subtype/Widget/Rect[0 0 9 9]/Parent 10 0 R>>'] },
  { why: "the page's text in XFA", ...IN_XFA },
  { why: 'a search index', ...IN_INDEX },
  { why: 'the thumbnail of another page with the same field', page: '/Annots[10 0 R]', nextPage: '/Annots[10 0 R]/Thumb 11 0 R', catalog: '/AcroForm<</Fields[10 0 R]>>', objects: [`<</Subtype/Widget/FT/Tx/T(a)/V(Secret)${UNDER_MARK}>>`, stream(PIXELS, GREY)] },
  { why: "an editor's version of the document on another page", nextPage: '/PieceInfo<</Illustrator<</Private(Secret)>>>>' },
  { why: 'a picture of the page in the metadata', ...IN_PREVIEW },
  { why: 'text in a soft mask', ...IN_MASK },
  { why: 'a picture in a soft mask', ...maskOver('0 0 300 300'), objects: [form(placed('/X Do'), `${GROUP}/Resources<</XObject<</X 11 0 R>>>>`), stream(PIXELS, GREY)], stays: ['Visible'] },
  { why: 'a soft mask that is ended, not restored', content: '/G gs 100 95 50 20 re f /N gs 0 0 9 9 re f', resources: '/ExtGState<</G<</SMask<</S/Alpha/G 10 0 R>>>>/N<</SMask/None>>>>', objects: [form(SECRET, GROUP)] },
  { why: 'a soft mask that goes on over other content', ...maskOver('100 95 50 20 re f 0 0 9 9'), objects: [form(placed(INLINE), GROUP)], stays: ['Visible'] },
  { why: 'a pattern that fills another shape too', ...patternOver('100 95 50 20 re f 0 0 9 9'), objects: [tile(SECRET, FONT)] },
  { why: 'an inline image in a pattern', ...patternOver('0 0 300 300'), objects: [tile(placed(INLINE), '')], stays: ['Visible'] },
  { why: 'a comment in the content', content: `% Secret\r${show('100%', 50)} % Secret\n${SECRET} % Secret`, stays: ['100%'] },
  { why: 'a shading', ...IN_SHADING },
  { why: 'a form that is listed and not drawn', ...IN_FORM, content: SECRET },
  { why: "another program's header", content: `/Artifact <</Contents (Secret) /Type /Pagination>> BDC ${SECRET} EMC` },
  { why: 'the tag of text that an edit has set anew', content: `/P <</MCID 0/Alt(Secret)>> BDC EMC /P <</MCID 1>> BDC EMC /P <</MCID 2>> BDC ${show('x', 50)} EMC ${SECRET}`, catalog: '/StructTreeRoot<</K 10 0 R>>', objects: ['<</S/Sect/Pg 3 0 R/K[<</S/P/ActualText(Secret)/K 0>><</S/Figure/Alt(Other)/K[1 2]>>]>>'], stays: ['Other'] },
  { why: "a formula's source, a file that hangs on its tag", content: `/Formula <</MCID 0>> BDC ${SECRET} EMC`, catalog: '/StructTreeRoot<</K<</S/Formula/Pg 3 0 R/K 0/AF[10 0 R]>>>>', objects: ['<</Type/Filespec/F(a.tex)/EF<</F 11 0 R>>>>', stream('Secret')] },
  { why: 'a digital signature', ...IN_SIGNATURE },
  { why: 'the description of a picture that is not marked', content: SECRET, catalog: '/StructTreeRoot<</K[<</S/Figure/Alt(Photo of Secret)/K 9>><</S/Figure/Alt(Other)/A[<</O/Table/Summary(Secret)>>]>>]>>', stays: ['Other'] },
  { why: 'the same in the content of the page', content: `${SECRET} /Figure <</Alt(Photo of Secret)/MCID 0>> BDC ${show('Other', 50)} EMC`, stays: ['Other', 'MCID 0'] },
  { why: 'fields that hold it without showing it', content: SECRET, page: '/Annots[10 0 R 11 0 R]', catalog: '/AcroForm<</Fields[10 0 R 11 0 R]>>/StructTreeRoot<</K<</S/P/K<</Type/MCR/Pg 3 0 R/Stm 12 0 R/MCID 0>>>>>>', objects: ['<</Subtype/Widget/FT/Tx/T(a)/V(Secret)/F 2/Rect[0 0 9 9]/AP<</N 12 0 R>>>>', '<</Subtype/Widget/FT/Tx/T(b)/V(Other)/DV(Secret)/TU(Not Secret)/Rect[0 20 9 29]>>', form(SECRET, LARGE)], stays: ['Other'] },
  { why: 'a hidden field that shares its looks with one that shows', content: SECRET, page: '/Annots[10 0 R]', nextPage: '/Annots[11 0 R]', catalog: '/AcroForm<</Fields[10 0 R 11 0 R]>>', objects: ['<</Subtype/Widget/FT/Tx/T(a)/V(Secret)/F 2/Rect[0 0 9 9]/AP<</N 12 0 R>>>>', '<</Subtype/Widget/FT/Tx/T(b)/V(Other)/F 4/Rect[0 0 9 9]/AP<</N 12 0 R>>>>', form(show('Shown'), LARGE)], stays: ['Shown'] },
  { why: "the names of places, which browsers make of headings", content: SECRET, page: '/Annots[10 0 R 11 0 R]', catalog: '/Dests<</on-Secret[4 0 R/FitV 77]/other[4 0 R/Fit]>>/Names<</Dests<</Kids[<</Limits[(MySecret)(MySecret)]/Names[(MySecret)[4 0 R/FitH 88]]>>]>>>>', objects: ['<</Subtype/Link/Rect[0 0 9 9]/Dest/on-Secret/Contents(To Secret)>>', '<</Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D(MySecret)>>>>'], stays: ['FitV 77', 'FitH 88', 'other'] },
  { why: "a photo's own data", content: `${SECRET} q 50 0 0 50 0 0 cm /X Do Q`, resources: '/XObject<</X 10 0 R>>', objects: [stream(`\xff\xd8\xff\xe1\0\x10Exif\0\0\0Secret\0\xff\xda\0\x02..\xff\xd9`, `${GREY}/Filter/DCTDecode`)] },
  { why: 'what an earlier version stored with a header', content: `${SECRET} /PellixStamp_1 Do`, resources: '/XObject<</PellixStamp_1 10 0 R>>', objects: [form(show('Rest', 50), `${LARGE}/PellixStamp<</Id(1)/Spec 11 0 R>>`), '<</Json({"kind":"header-footer","texts":{"topLeft":"Other"},"fileName":"Secret.pdf"})>>'], stays: ['Other'] },
  { why: 'the title of an article', catalog: '/Threads[<</I<</Title(To Secret)/Author(Other)>>>>]', stays: ['Other'] },
  { why: "a field's twin that is on no page", ...IN_TWIN },
  { why: 'a field that names the page, which does not list it', catalog: '/AcroForm<</Fields[10 0 R]>>', objects: [`<</Subtype/Widget/FT/Tx/T(a)/V(Secret)/P 3 0 R${UNDER_MARK}>>`] },
];

let engine: TestEngine;
beforeAll(async () => void (engine = await startTestEngine()));

async function redacted(sketch: Omit<Sketch, 'why'>) {
  const { docId } = await engine.open(fileOf(sketch));
  await engine.call('redact.markAreas', { docId, pageId: 1, rects: [[90, 180, 200, 210]] });
  await engine.call('redact.apply', { docId, options: OPTIONS });
  await engine.call('core.undo', { docId });
  const { residuals } = await engine.call('redact.apply', { docId, options: OPTIONS });
  return { residuals, bytes: (await engine.call('core.save', { docId })).bytes };
}

test.each(PLACES)('nothing stays in $why', async sketch => {
  const { residuals, bytes } = await redacted(sketch);
  const unpacked = unpackedText(bytes);
  expect(residuals).toEqual([]);
  expect(holdsText(unpacked, 'Secret')).toBe(false);
  expect((sketch.stays ?? []).filter(text => !holdsText(unpacked, text))).toEqual([]);
  expect(await textsInSecondReader(bytes)).toEqual([expect.stringContaining('Public'), 'Next']);
});

/** Each answers the file that it makes, if that is a new one. */
const OTHER_REMOVALS = {
  deleting: (docId: string) => engine.call('pages.delete', { docId, pageIds: [1] }),
  extracting: async (docId: string) => (await engine.call('pages.extract', { docId, pageIds: [2] })).files[0]!,
  cropping: (docId: string) =>
    engine.call('pages.crop', { docId, pageIds: [1], margins: { left: 0, right: 0, top: 0, bottom: 150 }, removeContent: true }),
  erasing: (docId: string) => engine.call('erase.area', { docId, pageId: 1, rect: [90, 180, 200, 210], scope: 'page' }),
  async 'deleting text'(docId: string) {
    const { paragraphs } = await engine.call('text.paragraphs', { docId, pageId: 1 });
    const paragraphIds = paragraphs.filter(({ text }) => text === 'Secret').map(({ id }) => id);
    return engine.call('text.delete', { docId, pageId: 1, paragraphIds });
  },
  async 'correcting text'(docId: string) {
    const { paragraphs, revision } = await engine.call('text.paragraphs', { docId, pageId: 1 });
    const paragraphId = paragraphs.find(({ text }) => text === 'Secret')!.id;
    return engine.call('text.commit', { docId, pageId: 1, paragraphId, expectedRevision: revision, spans: [{ text: 'Soon' }] });
  },
};

test("a text that is corrected anew after Undo leaves nothing in the page's earlier content, either", async () => {
  const { docId } = await engine.open(fileOf(IN_TAGGED_CONTENT));
  await OTHER_REMOVALS['correcting text'](docId);
  const { paragraphs, revision } = await engine.call('text.paragraphs', { docId, pageId: 1 });
  const paragraphId = paragraphs.find(({ text }) => text === 'Soon')!.id;
  await engine.call('text.commit', { docId, pageId: 1, paragraphId, expectedRevision: revision, spans: [{ text: 'Later' }] });
  for (let step = 0; step < 2; step++) await engine.call('core.undo', { docId });
  await OTHER_REMOVALS['correcting text'](docId);
  expect(holdsText(unpackedText((await engine.call('core.save', { docId })).bytes), 'Secret')).toBe(false);
});

test.each<Sketch & { removal: keyof typeof OTHER_REMOVALS }>([
  { removal: 'deleting', why: 'a font', ...IN_FONT },
  { removal: 'deleting', why: 'a shading', ...IN_SHADING },
  { removal: 'deleting', why: 'named properties', ...IN_PROPERTIES },
  { removal: 'deleting', why: 'a digital signature', ...IN_SIGNATURE },
  { removal: 'deleting', why: "a field's twin", ...IN_TWIN },
  { removal: 'deleting', why: 'a search index', ...IN_INDEX },
  { removal: 'deleting', why: 'a picture of the page in the metadata', ...IN_PREVIEW },
  { removal: 'deleting', why: "an editor's version of the document", ...IN_EDITORS_VERSION, stays: [] },
  { removal: 'extracting', why: 'a shading', ...IN_SHADING },
  { removal: 'extracting', why: 'named properties', ...IN_PROPERTIES },
  { removal: 'cropping', why: 'a soft mask', ...IN_MASK },
  { removal: 'cropping', why: 'XFA', ...IN_XFA },
  { removal: 'erasing', why: 'a soft mask', ...IN_MASK },
  { removal: 'erasing', why: 'a search index', ...IN_INDEX },
  { removal: 'erasing', why: 'a picture of the page in the metadata', ...IN_PREVIEW },
  { removal: 'erasing', why: "an editor's version of the document", ...IN_EDITORS_VERSION, stays: [] },
  { removal: 'deleting text', why: 'a form in shared resources', ...IN_FORM },
  { removal: 'deleting text', why: "the page's earlier content, which its tags name", ...IN_TAGGED_CONTENT },
  { removal: 'deleting', why: 'a page that is no longer in the document, with the same content', ...IN_STRAY_PAGE },
  { removal: 'correcting text', why: 'a page that is no longer in the document, with the same content', ...IN_STRAY_PAGE },
  {
    removal: 'correcting text',
    why: 'a form that such a page draws, too',
    ...IN_FORM,
    catalog: '/StructTreeRoot<</K<</S/P/Pg 11 0 R/K 0>>>>',
    objects: [...IN_FORM.objects, '<</Type/Page/Contents 7 0 R/Resources<</XObject<</X 10 0 R>>>>>>'],
  },
  {
    removal: 'correcting text',
    why: "an editor's version of a placed drawing",
    ...IN_FORM,
    objects: [form(SECRET, `${LARGE}/PieceInfo<</Illustrator<</Private(Secret)>>>>`)],
  },
  { removal: 'correcting text', why: 'a search index', ...IN_INDEX },
  { removal: 'correcting text', why: 'a picture of the page in the metadata', ...IN_PREVIEW },
  { removal: 'correcting text', why: "the page's thumbnail and an editor's version of the document", ...IN_EDITORS_VERSION },
  { removal: 'correcting text', why: "the page's earlier content, which its tags name", ...IN_TAGGED_CONTENT },
])('after $removal nothing stays in $why', async ({ removal, ...sketch }) => {
  const { docId } = await engine.open(fileOf(sketch));
  const result = await OTHER_REMOVALS[removal](docId);
  const { bytes } = 'bytes' in result ? result : await engine.call('core.save', { docId });
  const unpacked = unpackedText(bytes);
  expect(holdsText(unpacked, 'Secret')).toBe(false);
  expect(['Next', 'Helvetica', ...(sketch.stays ?? [])].filter(text => !holdsText(unpacked, text))).toEqual([]);
});

// prettier-ignore
test.each<Sketch & { warns: boolean }>([
  { why: 'text in a pattern that repeats', warns: true, ...patternOver('0 0 300 300'), objects: [tile(SECRET, FONT, 50)] },
  { why: 'a small picture in a pattern that repeats', warns: true, ...patternOver('0 0 300 300'), objects: [tile('/X Do', '/XObject<</X 11 0 R>>', 50), stream(PIXELS, GREY)] },
  { why: 'an inline image in a pattern that repeats', warns: true, ...patternOver('0 0 300 300'), objects: [tile(INLINE, '', 50)] },
  { why: 'a scribble in a pattern that repeats', warns: true, ...patternOver('0 0 300 300'), objects: [tile(`0 0 m ${'1 2 3 4 5 6 c '.repeat(50)} S`, '', 50)] },
  { why: 'a pattern beside the mark', warns: false, ...patternOver('0 0 50 50'), objects: [tile(SECRET, FONT)] },
  { why: 'a pattern without text', warns: false, ...patternOver('0 0 300 300'), objects: [tile('0 0 5 5 re f', '')] },
  { why: 'a fading soft mask', warns: false, ...maskOver('0 0 300 300'), objects: [form('0 0 9 9 re f', GROUP)] },
  { why: 'a string that no operator shows', warns: true, content: 'BT /F1 12 Tf 100 100 Td (Secret) ET' },
  { why: 'an array for a string', warns: true, content: 'BT /F1 12 Tf 100 100 Td [(Secret)] Tj ET' },
  { why: 'a string at the end of the content', warns: true, content: 'BT /F1 12 Tf 100 100 Td (Secret)' },
  { why: 'a matrix that is cut short', warns: true, content: 'BT /F1 12 Tf 1 0 0 100 100 Tm (Secret) Tj ET' },
  { why: 'a form that does not say what it is', warns: true, content: '/X Do', resources: '/XObject<</X 10 0 R>>', objects: [stream(SECRET, LARGE)] },
  { why: 'a colour that is only guessed', warns: false, content: `/C cs 0 sc ${SECRET}`, resources: '/ColorSpace<</C/DeviceGray>>' },
])('$why: warns $warns', async sketch => {
  const { residuals } = await redacted(sketch);
  expect(residuals.some(({ source }) => source === 'content')).toBe(sketch.warns);
});

test('a page that cannot be read to its end is not redacted in part', async () => {
  const { docId } = await engine.open(fileOf({ content: `BI /W 900 /H 900 /BPC 8 /CS /G ID x ${SECRET}` }));
  await engine.call('redact.markAreas', { docId, pageId: 1, rects: [[90, 180, 200, 210]] });
  const applying = engine.call('redact.apply', { docId, options: OPTIONS });
  await expect(applying).rejects.toThrow('Part of page 1 cannot be read, so nothing was redacted.');
  expect(await engine.call('redact.marks', { docId })).toHaveLength(1);
});

test('a field that is kept under a mark is reported with its text', async () => {
  const objects = [`<</Subtype/Widget/FT/Tx/T(a)/V(Secret)/F 4/DA(/Helv 9 Tf 0 g)${UNDER_MARK}>>`];
  const { docId } = await engine.open(fileOf({ page: '/Annots[10 0 R]', objects }));
  await engine.call('redact.markAreas', { docId, pageId: 1, rects: [[90, 180, 200, 210]] });
  const { residuals } = await engine.call('redact.apply', { docId, options: { ...OPTIONS, removeAnnotations: false } });
  expect(residuals).toEqual([{ pageIndex: 0, text: 'Secret', source: 'extraction' }]);
});

function greysOf(bytes: ArrayBuffer | Uint8Array): Buffer {
  const pixmap = openPdf(new Uint8Array(bytes)).loadPage(0).toPixmap(mupdf.Matrix.identity, mupdf.ColorSpace.DeviceGray);
  return Buffer.from(pixmap.getPixels());
}

function greyAt(bytes: ArrayBuffer, [x, y]: [number, number]): number {
  return greysOf(bytes)[(300 - y) * 300 + x]!;
}

// prettier-ignore
test.each<Sketch & { grey: number }>([
  { why: 'what showed only through removed letters does not spread', grey: 255, content: `q 7 Tr ${SECRET} 0 0 300 300 re f Q` },
  { why: 'the rest of a soft mask goes on showing, with its opacity', grey: 128, content: '/G gs 0 0 300 300 re f', resources: '/ExtGState<</G<</ca .5/SMask<</S/Alpha/G 10 0 R>>>>>>', objects: [form(`${SECRET} 18 18 4 4 re f`, GROUP)] },
  { why: 'the rest of a soft mask goes on hiding', grey: 255, ...IN_MASK },
  { why: 'the rest of a pattern keeps its place and its colour', grey: 0, ...patternOver('0 0 300 300'), content: '.5 0 0 .5 9 9 cm /Pattern cs /P scn 0 0 500 500 re f', objects: [tile(`${SECRET} 18 18 4 4 re f`, FONT)] },
])('$why', async sketch => {
  expect(greyAt((await redacted(sketch)).bytes, [20, 20])).toBe(sketch.grey);
});

/** The library rounds the ends of lines to a fraction of a pixel, and what was cut has other ends. */
function expectOnlyTheBox(bytes: ArrayBuffer, content: string): void {
  const expected = greysOf(fileOf({ content: `${content} [] 0 d 0 g 90 90 110 30 re f` }));
  const differences = greysOf(bytes).map((grey, at) => Math.abs(grey - expected[at]!));
  expect(Math.max(...differences), 'the page looks as if only the box had been added').toBeLessThan(20);
}

test.each(['S', 'f', 'W n 0 0 300 300 re f'])('of a signature whose tail is not marked, only that stays: %s', async painting => {
  const hidden = '123.45 115 130 95 140 110 c 150 95 l 160 115 170 115 180 100 c';
  const content = `q 1 j 20 20 m 100 100 l ${hidden} 250 20 l ${painting} Q`;
  const { bytes } = await redacted({ content });
  expect(unpackedText(bytes)).not.toMatch(/123\.45|150 95/);
  expectOnlyTheBox(bytes, content);
});

// prettier-ignore
test.each([
  { why: 'a bar',                     content: '.5 g 20 95 157 20 re f' },
  { why: 'a bar with a border',       content: '.5 g 20 95 157 20 re b' },
  { why: 'an open shape with a border',content: '.5 g 20 20 m 157 110 l 250 20 l B' },
  { why: 'a bar drawn as a line',     content: '10 w 20 105 m 157 105 l S' },
  { why: 'a dashed line',             content: '[7 3] 2 d 20 100 m 157 100 l S' },
  { why: 'a dashed line with a bend', content: '[7 3] 0 d 20 20 m 157 110 l 250 20 l S' },
  { why: 'a line of few points',      content: '20 20 m 157 110 l 250 20 l s' },
  { why: 'a curve',                   content: '20 20 m 60 157 157 157 250 20 c S' },
])('nobody reads under the box how far $why goes', async ({ content }) => {
  const { bytes } = await redacted({ content });
  expect(unpackedText(bytes)).not.toMatch(/\b157\b/);
  expectOnlyTheBox(bytes, content);
});

test('a shape goes under two boxes that meet on it, and a frame around what shows stays', async () => {
  const { docId } = await engine.open(fileOf({ content: '100 95 77 20 re f 95 20 66 260 re f' }));
  const rects: [number, number, number, number][] = [
    [90, 180, 130, 210],
    [130, 180, 200, 210],
  ];
  await engine.call('redact.markAreas', { docId, pageId: 1, rects });
  await engine.call('redact.apply', { docId, options: OPTIONS });
  const unpacked = unpackedText((await engine.call('core.save', { docId })).bytes);
  expect(unpacked).not.toMatch(/\b(77|177)\b/);
  expect(unpacked).toContain('95 20 66 260 re');
});

test('a broken picture is not filled up: each reader goes on showing it its own way', async () => {
  const objects = [stream(PIXELS, GREY.replace('Height 1', 'Height 5'))];
  const { bytes } = await redacted({ content: placed('/X Do'), resources: '/XObject<</X 10 0 R>>', objects });
  const [[, picture]] = entries(openPdf(new Uint8Array(bytes)).findPage(0).get('Resources', 'XObject')) as [[string, PDFObject]];
  expect(latin(picture)).toBe(`${'\xff'.repeat(10)}--Visible-`);
});

test('in vertical writing the letter that was found goes, and not the next', async () => {
  const system = '/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>';
  const letters = `<</Type/Font/Subtype/CIDFontType0/BaseFont/Mincho${system}/FontDescriptor<</FontName/Mincho/Flags 4>>>>`;
  const objects = [`<</Type/Font/Subtype/Type0/BaseFont/Mincho/Encoding/UniJIS-UCS2-V/DescendantFonts[${letters}]>>`];
  const { docId } = await engine.open(
    fileOf({ content: 'BT /V 20 Tf 50 150 Td <304230443046> Tj ET', fonts: '/V 10 0 R', objects }),
  );
  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'い' } });
  await engine.call('redact.markHits', { docId, hits });
  expect((await engine.call('redact.apply', { docId, options: OPTIONS })).residuals).toEqual([]);
  const [text] = await textsInSecondReader((await engine.call('core.save', { docId })).bytes);
  expect(text!.replace(/\s/g, '')).toBe('Publicあう');
});

test('a marked field that names its page as its parent goes alone', async () => {
  const { bytes } = await redacted({
    content: show('Rest', 50),
    page: '/Annots[10 0 R]',
    catalog: '/AcroForm<</Fields[10 0 R]>>',
    objects: [`<</Subtype/Widget/FT/Tx/T(a)/V(Secret)/Parent 3 0 R${UNDER_MARK}>>`],
  });
  expect(holdsText(unpackedText(bytes), 'Secret')).toBe(false);
  expect(await textsInSecondReader(bytes)).toEqual([expect.stringMatching(/Public\s*Rest/), 'Next']);
});

test('of glyphs that lie on the other side of the baseline than their font says, the marked ones go', async () => {
  const font = TYPE3.replace('.001 0 0 .001', '1 0 0 1').replace('97/a', '97/a/b').replace('LastChar 97', 'LastChar 98');
  const { bytes } = await redacted({
    content: 'BT /F2 .02 Tf 1 0 0 -1 100 91 Tm (a) Tj 1 0 0 -1 100 125 Tm (b) Tj ET',
    fonts: '/F2 10 0 R',
    objects: [`<<${font}/CharProcs<</a 11 0 R/b 11 0 R>>>>`, stream('900 0 0 -900 900 0 d1 0 -900 900 900 re f')],
  });
  expect((await textsInSecondReader(bytes))[0]).toMatch(/^Public\s+b$/);
});

test('what another page still draws stays', async () => {
  const file = fileOf({ content: '/X Do', resources: '/XObject<</X 10 0 R>>', objects: [form(SECRET, LARGE)] });
  const { docId } = await engine.open(
    Buffer.from(Buffer.from(file).toString('latin1').replace('Contents 9', 'Contents 7'), 'latin1'),
  );
  await engine.call('redact.markAreas', { docId, pageId: 1, rects: [[90, 180, 200, 210]] });
  await engine.call('redact.apply', { docId, options: OPTIONS });
  expect(await textsInSecondReader((await engine.call('core.save', { docId })).bytes)).toEqual(['Public', 'Secret']);
});
