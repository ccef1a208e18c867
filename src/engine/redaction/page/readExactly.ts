// Reads a page with every glyph where the PDF library draws it. Most fonts state their widths; the others are measured.
import type { PDFDocument, PDFObject, Text } from 'mupdf';
import { copier } from '../../../mupdf/objects/copier';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { listen } from '../../../mupdf/drawing/listen';
import { expand, type Rect } from '../../base/geometry';
import { get, latin } from '../../base/pdfObjects';
import { interpretPage } from '../../content/interpretPage';
import type { PageModel } from '../../content/model';
import { serializeValue } from '../../content/syntax/operands';
import type { DecodedCode, ResolvedFont } from '../../fonts/types';
import { intersects, type Patch } from '../areas';

/** How many bytes the code has that begins with these two. */
type CodeLength = (first: number, second: number) => number;

/** By the name of a character map that files use without holding it. All others have codes of two bytes. */
const CODE_LENGTHS: [RegExp, CodeLength][] = [
  [/UTF32/, () => 4],
  [/UTF16/, first => (first >= 0xd8 && first <= 0xdb ? 4 : 2)],
  [/UTF8/, first => (first < 0xc0 ? 1 : first < 0xe0 ? 2 : first < 0xf0 ? 3 : 4)],
  [/RKSJ/, first => ((first > 0x80 && first < 0xa0) || (first >= 0xe0 && first <= 0xfc) ? 2 : 1)],
  [/GBK2K/, (first, second) => (first <= 0x80 ? 1 : second < 0x40 ? 4 : 2)],
  [/CNS-EUC/, first => (first <= 0x80 ? 1 : first === 0x8e ? 4 : 2)],
  [/EUC|GBK|B5|UHC|Johab/, first => (first <= 0x80 ? 1 : 2)],
];

/** In points: more than anything is measured off by. */
const BESIDE = 2;

/** Only the runs around the patches have glyphs, and of the paths only those around them are listed. */
export function readExactly(pdf: PDFDocument, index: number, patches: Patch[]): PageModel {
  let scratch: PDFDocument | undefined;
  const adjusted = new Map<ResolvedFont, ResolvedFont>();
  function adjustFont(font: ResolvedFont, ref: PDFObject): ResolvedFont {
    if (!adjusted.has(font)) {
      const needsRuler = ref.isDictionary() && !statesWidths(font, ref);
      adjusted.set(font, needsRuler ? measured(font, ref, rulerFor(pdf, ref, (scratch ??= new mupdf.PDFDocument()))) : font);
    }
    return adjusted.get(font)!;
  }
  const needsGlyphs = (box: Rect) => patches.some(patch => intersects(patch.box, box));
  const needsPath = (box: Rect) => needsGlyphs(expand(box, BESIDE));
  const needs = { adjustFont, needsGlyphs, needsPath, withoutClips: true };
  try {
    return interpretPage(pdf, index, { fallback: false, formsBorrow: true, entersMasks: true, ...needs });
  } finally {
    scratch?.destroy();
  }
}

function statesWidths({ info }: ResolvedFont, ref: PDFObject): boolean {
  if (info.subtype === 'Type0') return /^(Identity-[HV])?$/.test(outsideMap(ref));
  return get(ref, 'Widths').isArray() || info.subtype === 'Type3' || (info.standard14 !== undefined && !info.embedded);
}

/** The name of the character map that a composite font uses, or that its own map builds on; else "". */
function outsideMap(ref: PDFObject): string {
  const encoding = get(ref, 'Encoding');
  return encoding.isName() ? encoding.asName() : (/\/(\S+)\s+usecmap/.exec(latin(encoding))?.[1] ?? '');
}

function measured(font: ResolvedFont, ref: PDFObject, measure: (code: Uint8Array) => number): ResolvedFont {
  const lengthOf = CODE_LENGTHS.find(([names]) => names.test(outsideMap(ref)))?.[1] ?? (() => 2);
  const widths = new Map<number, number>();

  function decode(bytes: Uint8Array): DecodedCode[] {
    const decoded: DecodedCode[] = [];
    for (let at = 0; at < bytes.length;) {
      const piece = bytes.subarray(at, at + (font.info.subtype === 'Type0' ? lengthOf(bytes[at]!, bytes[at + 1] ?? 0) : 1));
      const code = piece.reduce((value, byte) => value * 256 + byte, 0);
      if (!widths.has(code) && font.info.wmode === 0) widths.set(code, measure(piece));
      decoded.push({ code, cid: code, unicode: font.decode(piece)[0]!.unicode, byteLength: piece.length });
      at += piece.length;
    }
    return decoded;
  }
  return { ...font, decode, width: code => widths.get(code) ?? font.width(code) };
}

/** Measures a code by where the library puts the glyph that follows it. */
function rulerFor(pdf: PDFDocument, ref: PDFObject, scratch: PDFDocument): (code: Uint8Array) => number {
  const fonts = { F: copier(pdf, scratch).copy(ref), Next: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' } };
  const pageIndex = scratch.countPages();
  const pageObject = scratch.addPage([0, 0, 1, 1], 0, { Font: fonts }, 'BT ET');
  scratch.insertPage(pageIndex, pageObject);
  return bytes => {
    pageObject.get('Contents').writeStream(`BT /F 1000 Tf ${serializeValue({ type: 'string', bytes })} Tj /Next 1 Tf (x) Tj ET`);
    let lastX = 0;
    const fillText = (text: Text) => destroyAfter(text, () => text.walk({ showGlyph: (_font, matrix) => (lastX = matrix[4]) }));
    const { device, finish } = listen({ fillText });
    try {
      destroyAfter(scratch.loadPage(pageIndex), page => page.runPageContents(device, mupdf.Matrix.identity));
    } finally {
      finish();
    }
    return lastX;
  };
}
