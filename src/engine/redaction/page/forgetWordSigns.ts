// One sign of a font may stand for a whole word, such as a name in a company's own font. The font's table of what its signs read as
// then goes on telling that word after the sign has gone from the pages.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { latinBytes } from '../../base/latinText';
import { get, identityOf, latin } from '../../base/pdfObjects';
import { Usage } from '../../content/changing/pruneResources';
import { drawingOfPage } from '../../content/drawings';
import { interpretPage } from '../../content/interpretPage';
import type { Glyph } from '../../content/model';
import { getPageDetails, lookUp } from '../../content/pageDetails';
import { streamLike } from '../streams';

/** Ligatures have no more letters. */
const LONGEST_LIGATURE = 3;

export interface WordSign {
  font: PDFObject;
  /** As the font's table writes it: hexadecimal digits. */
  code: string;
}

export const isWordSign = ({ unicode }: Glyph) => [...unicode].length > LONGEST_LIGATURE;

export function codeOf({ code, byteLength }: Glyph): string {
  return code.toString(16).padStart(2 * byteLength, '0');
}

/** Those that a page still shows stay. */
export function forgetWordSigns(pdf: PDFDocument, signs: WordSign[]): void {
  const keyOf = (font: PDFObject, code: string) => `${identityOf(font)} ${code}`;
  const gone = new Map(signs.map(sign => [keyOf(sign.font, sign.code), sign]));
  for (let index = 0, count = gone.size && pdf.countPages(); index < count; index++) {
    const usage = new Usage();
    usage.read(drawingOfPage(pdf.findPage(index)));
    const mayShow = [...gone].filter(([, { font }]) => !font.isIndirect() || usage.objects.has(font.asIndirect()));
    if (!mayShow.length) continue;
    const model = attempt(() => interpretPage(pdf, index, { fallback: false, formsBorrow: true }));
    // A page that can't be read may show all of them.
    if (!model) for (const [key] of mayShow) gone.delete(key);
    for (const { object, source } of model ? getPageDetails(model).objects.values() : []) {
      if (object.kind !== 'text') continue;
      const font = lookUp(source, 'Font', object.fontResName);
      for (const glyph of object.glyphs.filter(isWordSign)) gone.delete(keyOf(font, codeOf(glyph)));
    }
  }
  for (const { font, code } of gone.values()) {
    const table = get(font, 'ToUnicode');
    if (!table.isStream()) continue;
    font.put('ToUnicode', streamLike(pdf, table, latinBytes(withoutSign(latin(table), parseInt(code, 16)))));
  }
}

const UNKNOWN = '<FFFD>';
const numberOf = (digits: string) => parseInt(digits.replace(/[<>\s]/g, ''), 16);

function withoutSign(table: string, code: number): string {
  return table
    .replace(/beginbfchar[^]*?endbfchar/g, block =>
      block.replace(/(<[^>]*>)\s*<[^>]*>/g, (entry, own: string) => (numberOf(own) === code ? `${own} ${UNKNOWN}` : entry)),
    )
    .replace(/beginbfrange[^]*?endbfrange/g, block =>
      block.replace(/(<[^>]*>)\s*(<[^>]*>)\s*(<[^>]*>|\[[^\]]*\])/g, (entry, first: string, last: string, texts: string) => {
        const place = code - numberOf(first);
        if (place < 0 || code > numberOf(last)) return entry;
        let at = 0;
        // A range without a list counts on from one text, which is the same for all its signs but for the last letter.
        const left = texts.replace(/<[^>]*>/g, text => (texts.startsWith('<') || at++ === place ? UNKNOWN : text));
        return `${first} ${last} ${left}`;
      }),
    );
}
