import { expect, test } from 'vitest';
import { form } from '../../../../test/support/fixtures/contentFixture';
import { pdfOfPages, stream, type PageSketch } from '../../../../test/support/fixtures/pdfFile';
import { photo } from '../../../../test/support/fixtures/sizeFixture';
import { holdsText, unpackedText } from '../../../../test/support/holdsText';
import { startTestEngine } from '../../../../test/support/testEngine';
import { emptyCounts, type SanitizeKey } from '../../../shared/sanitizeKinds';

const engine = await startTestEngine();

interface Case extends PageSketch {
  why: string;
  kind: SanitizeKey;
  count: number;
  catalog?: string;
  trailer?: string;
  /** Numbered from 8: 6 is a hidden layer, 7 one that shows. */
  objects?: string[];
  stays?: string;
}

const LAYERS = '/OCProperties<</OCGs[6 0 R 7 0 R]/D<</OFF[6 0 R]/Order[[6 0 R] 7 0 R]>>>>';
const SCRIPT = '<</S/JavaScript/JS(Secret)>>';
const SECRET = 'BT /F1 12 Tf 20 20 Td (Secret) Tj ET';
const HIDDEN = `/OC /H BDC ${SECRET} EMC`;
const PROPERTIES = '/Properties<</H 6 0 R>>';
const OWN = `/BBox[0 0 99 99]/Resources<</Font<</F1 3 0 R>>${PROPERTIES}>>`;
const PICTURE = '/Subtype/Image/Width 6/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray';
/** With the camera's data behind its first two bytes, and a second picture behind its end. */
const PHOTO = `\xff\xd8\xff\xe1\0\x0eExif\0\0Secret\xff\xeb\0\x0aJPSecret${photo('jpeg').slice(2)}\xff\xd8 Secret of another picture`;
const PHOTO_ENTRIES = '/Subtype/Image/Width 300/Height 300/BitsPerComponent 8/ColorSpace/DeviceRGB/Filter/DCTDecode';
const FILE = ['<</Type/Filespec/F(a)/EF<</F 9 0 R>>>>', stream('Secret')];
const annotation = (subtype: string, entries: string) => `<</Subtype/${subtype}/Rect[0 0 99 99]${entries}>>`;
const inLayer = { kind: 'hiddenLayers', count: 1, resources: PROPERTIES } as const;

// prettier-ignore
const CASES: Case[] = [
  { why: 'properties and private data', kind: 'metadata', count: 2, trailer: '/Info 8 0 R', entries: '/PieceInfo<</A(Secret)>>', objects: ['<</Author(Secret)>>'] },
  { why: 'XMP on a picture', kind: 'metadata', count: 1, content: '/X Do', resources: '/XObject<</X 8 0 R>>', objects: [stream('Public', `${PICTURE}/Metadata 9 0 R`), stream('Secret')], stays: 'Public' },
  { why: "a form's private data", kind: 'metadata', count: 1, content: '/X Do', resources: '/XObject<</X 8 0 R>>', objects: [form('', `${OWN}/PieceInfo<</A(Secret)>>`)] },
  { why: 'what the camera wrote into a photo', kind: 'metadata', count: 1, content: '99 0 0 99 0 0 cm /X Do', resources: '/XObject<</X 8 0 R>>', objects: [stream(PHOTO, PHOTO_ENTRIES)] },
  { why: 'the same in a photo that was packed once more', kind: 'metadata', count: 1, content: '99 0 0 99 0 0 cm /X Do', resources: '/XObject<</X 8 0 R>>', objects: [stream(`${Buffer.from(PHOTO, 'latin1').toString('hex')}>`, PHOTO_ENTRIES.replace('/DCTDecode', '[/ASCIIHexDecode/DCTDecode]'))] },
  { why: 'what an earlier version stored with a header', kind: 'metadata', count: 1, content: '/PellixStamp_1 Do', resources: '/XObject<</PellixStamp_1 8 0 R>>', objects: [form('', `${OWN}/PellixStamp<</Id(1)/Spec 9 0 R>>`), '<</Json({"kind":"header-footer","texts":{"topLeft":"Public"},"fileName":"Secret.pdf"})>>'], stays: 'Public' },
  { why: 'a form that nothing draws', kind: 'metadata', count: 1, resources: '/XObject<</X 8 0 R>>', objects: [form(SECRET, OWN)] },
  { why: 'a page that only a tag leads to', kind: 'metadata', count: 1, catalog: '/StructTreeRoot<</K<</S/P/Pg 8 0 R>>>>', objects: ['<</Type/Page/Contents 9 0 R/MediaBox[0 0 9 9]>>', stream(SECRET)] },
  { why: 'scripts of the document', kind: 'javascript', count: 3, catalog: `/Names<</JavaScript<</Names[]>>>>/OpenAction${SCRIPT}`, entries: `/AA<</O${SCRIPT}>>` },
  { why: 'a hidden page from which scripts make new ones', kind: 'javascript', count: 1, catalog: '/Names<</Templates<</Names[(a)8 0 R(b)4 0 R]>>>>/AcroForm<</Fields[<</FT/Tx/T(a)/P 8 0 R>>]>>', objects: ['<</Type/Page/Contents 9 0 R/MediaBox[0 0 9 9]>>', stream(SECRET)], text: 'Public', stays: 'Public' },
  { why: 'a script behind a web link', kind: 'javascript', count: 1, entries: `/Annots[${annotation('Link', `/Border[0 0 0]/A<</S/URI/URI(Public)/Next[<</S/Named/Next${SCRIPT}>>]>>`)}]`, stays: 'Public' },
  { why: 'a script in a bookmark', kind: 'javascript', count: 1, catalog: '/Outlines 8 0 R', objects: ['<</First 9 0 R/Last 9 0 R>>', `<</Title(Public)/Parent 8 0 R/A${SCRIPT}>>`], stays: 'Public' },
  { why: 'a file in the list and under AF', kind: 'embeddedFiles', count: 1, catalog: '/Names<</EmbeddedFiles<</Names[(a) 8 0 R]>>>>/AF[8 0 R]', objects: FILE },
  { why: 'a file only under AF', kind: 'embeddedFiles', count: 1, entries: '/AF[8 0 R]', objects: FILE },
  { why: 'the files of a film', kind: 'embeddedFiles', count: 1, entries: `/Annots[${annotation('RichMedia', '/F 2/RichMediaContent<</Assets<</Names[(a)8 0 R]>>/Configurations[<</Instances[<</Asset 8 0 R>>]>>]>>')}]`, objects: FILE },
  { why: 'the script of a 3D drawing', kind: 'javascript', count: 1, entries: `/Annots[${annotation('3D', '/F 2/3DD 8 0 R')}]`, objects: [stream('Public', '/Subtype/U3D/OnInstantiate 9 0 R'), stream('Secret')], stays: 'Public' },
  { why: 'a tagged comment and its popup', kind: 'annotations', count: 1, entries: '/Annots[8 0 R 9 0 R]', catalog: '/StructTreeRoot<</K<</S/Annot/K[<</Obj 8 0 R>>]>>>>', objects: [annotation('Text', '/F 2/Contents(Secret)/Popup 9 0 R'), annotation('Popup', '/Parent 8 0 R')] },
  { why: 'a comment, but not a header that lies over the page as a watermark', kind: 'annotations', count: 1, entries: '/Annots[8 0 R 9 0 R]', objects: [annotation('Text', '/F 2/Contents(Secret)'), annotation('Watermark', '/AP<</N 10 0 R>>'), form('BT /F1 12 Tf 20 20 Td (Public) Tj ET', OWN)], stays: 'Public' },
  { why: 'a comment that only a tag leads to', kind: 'annotations', count: 1, catalog: '/StructTreeRoot<</K<</S/Annot/K[<</Obj 8 0 R>>]>>>>', objects: [annotation('Text', '/Contents(Secret)')] },
  { why: 'links', kind: 'links', count: 2, catalog: '/URI<</Base(Secret)>>', entries: `/Annots[${annotation('Link', '/Border[0 0 0]/A<</S/URI/URI(Secret)>>')}]` },
  { why: 'actions of a field, once each', kind: 'formActions', count: 3, entries: '/Annots[8 0 R]', catalog: '/AcroForm<</Fields[8 0 R]/XFA(Secret)>>', objects: [annotation('Widget', `/F 2/FT/Tx/T(Public)/A${SCRIPT}/AA<</K${SCRIPT}>>`)], stays: 'Public' },
  { why: 'what hidden fields hold', kind: 'formActions', count: 2, entries: '/Annots[8 0 R 9 0 R]', catalog: '/AcroForm<</Fields[8 0 R 9 0 R 10 0 R]>>', objects: [annotation('Widget', '/F 2/FT/Tx/T(a)/V(Secret)'), annotation('Widget', '/F 4/FT/Tx/T(b)/V(Public)'), '<</FT/Tx/T(c)/DV(Secret)>>'], stays: 'Public' },
  { why: 'a thumbnail', kind: 'thumbnails', count: 1, entries: '/Thumb 8 0 R', objects: [stream('Secret', PICTURE)] },
  { ...inLayer, why: 'a section whose colour, matrix, clip and text position count later', content: '/OC /H BDC 1 0 0 rg 1 0 0 1 9 9 cm 0 0 70 70 re W f BT /F1 12 Tf 5 20 Td (Secret) Tj EMC (Public) Tj ET', stays: 'Public' },
  { ...inLayer, why: 'a section in a form', content: '/X Do', resources: '/XObject<</X 8 0 R>>', objects: [form(HIDDEN, OWN)] },
  { ...inLayer, why: 'a section in a pattern', content: '/Pattern cs /P scn 0 0 99 99 re f', resources: '/Pattern<</P 8 0 R>>', objects: [stream(HIDDEN, `/PatternType 1/PaintType 1/TilingType 1/XStep 99/YStep 99${OWN}`)] },
  { ...inLayer, why: 'a section in an appearance', entries: `/Annots[${annotation('Stamp', '/AP<</N 8 0 R>>')}]`, objects: [form(HIDDEN, OWN)] },
  { ...inLayer, why: 'a pattern that only hidden content uses', content: '/OC /H BDC q /Pattern cs /P scn 0 0 99 99 re f Q EMC', resources: `${PROPERTIES}/Pattern<</P 8 0 R>>`, objects: [stream(SECRET, `/PatternType 1/PaintType 1/TilingType 1/XStep 99/YStep 99${OWN}`)] },
  { ...inLayer, why: 'a soft mask that only hidden content uses', content: '/OC /H BDC q /G gs 0 0 99 99 re f Q EMC', resources: `${PROPERTIES}/ExtGState<</G<</SMask<</S/Alpha/G 8 0 R>>>>>>`, objects: [form(SECRET, OWN)] },
  { ...inLayer, why: 'a graphics state that counts later', content: '/OC /H BDC q Q /G gs EMC 0 0 99 99 re f', resources: `${PROPERTIES}/ExtGState<</G 8 0 R>>`, objects: ['<</ca .5>>'] },
  { ...inLayer, why: 'a hidden picture', content: '50 0 0 50 0 0 cm /X Do', resources: '/XObject<</X 8 0 R>>', objects: [stream('Secret', `${PICTURE}/OC 6 0 R`)] },
  { ...inLayer, why: 'a hidden comment', entries: `/Annots[${annotation('Text', '/OC 6 0 R/Contents(Secret)')}]` },
  { ...inLayer, why: 'a group on which shown content depends', content: `${HIDDEN} /OC /M BDC 0 0 9 9 re f EMC`, resources: '/Properties<</H 6 0 R/M<</Type/OCMD/P/AnyOff/OCGs[6 0 R 7 0 R]>>>>', stays: 'Draft' },
];

async function open({ catalog = '', trailer, objects = [], ...page }: Partial<Case>): Promise<string> {
  const all = ['<</Type/OCG/Name(Draft)>>', '<</Type/OCG/Name(Final)>>', ...objects];
  return (await engine.open(pdfOfPages([{ size: [99, 99], ...page }], { catalog: LAYERS + catalog, trailer, objects: all })))
    .docId;
}
const savedText = async (docId: string) => unpackedText((await engine.call('core.save', { docId })).bytes);

test.each(CASES)('$kind: $why', async ({ kind, count, stays, ...sketch }) => {
  const docId = await open(sketch);
  const args = { docId, options: { [kind]: true } };
  const look = async () => Buffer.from((await engine.call('core.render', { docId, pageId: 1, scale: 1 })).pixels!);
  const before = await look();
  const counts = { ...emptyCounts(), [kind]: count };
  expect(await engine.call('security.sanitizeScan', args)).toEqual(counts);
  expect(await engine.call('security.sanitize', args)).toMatchObject({ changed: true, counts });
  expect(await engine.call('security.sanitize', args)).toEqual({ changed: false, counts: emptyCounts() });
  expect((await look()).equals(before), 'the page looks as before').toBe(true);
  const saved = await savedText(docId);
  expect([holdsText(saved, 'Secret'), !stays || holdsText(saved, stays)]).toEqual([false, true]);
});

test('a layer that hides part of a glyph stays, or that part would show', async () => {
  const font = `<</Type/Font/Subtype/Type3/FontMatrix[1 0 0 1 0 0]/FontBBox[0 0 1 1]/CharProcs<</a 9 0 R>>/Resources<<${PROPERTIES}>>>>`;
  const objects = [
    form('BT /T 9 Tf (a) Tj ET', `/BBox[0 0 99 99]/Resources<</Font<</T ${font}>>>>`),
    stream('1 0 d0 /OC /H BDC 0 0 1 1 re f EMC'),
  ];
  const docId = await open({ content: '/X Do', resources: '/XObject<</X 8 0 R>>', objects });
  expect(await engine.call('security.sanitize', { docId, options: { hiddenLayers: true } })).toMatchObject({ changed: false });
});

test('what an expression hides goes with its layer, and the list of layers follows through Undo', async () => {
  const docId = await open({ content: HIDDEN, resources: '/Properties<</H<</Type/OCMD/VE[/And 7 0 R[/Not[/Not 6 0 R]]]>>>>' });
  const layers = async () =>
    (await engine.call('layers.list', { docId })).map(({ name, visible }) => `${name} ${visible}`).sort();
  const before = await layers();
  await engine.call('security.sanitize', { docId, options: { hiddenLayers: true } });
  expect(await savedText(docId)).not.toMatch(/Secret|Draft/);
  expect(await layers()).toEqual(['Final true']);
  await engine.call('core.undo', { docId });
  expect(await layers()).toEqual(before);
});
