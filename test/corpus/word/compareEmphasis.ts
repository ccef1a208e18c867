// Whether the italic and bold words of a page are so in its Word file, too. The names of the page's fonts tell, as pdf.js reads them.
import type { PDFDocumentProxy } from '../../support/secondReader';

const KINDS = ['italic', 'bold'] as const;
type Emphasis = (typeof KINDS)[number];
export type WordsByLook = Record<Emphasis | 'all', string[]>;

/** TeX's own names end in a size: CMTI10 slants, CMBX12 is heavy. */
const NAMED: Record<Emphasis, RegExp> = {
  italic: /ital|obli|slant|[-,](bold)?it\b|^(cm|sf|ec)(bx)?(ti|sl|itt|sltt|ssi|ssqi|u)\d+$/i,
  bold: /bold|black|heavy|demi(?!light)|medi(ital)?$|^(cm|sf|ec)(bx|b|ssbx|ssdc|bxti|bxsl)\d+$/i,
};
const MARKS: Record<Emphasis, RegExp> = { italic: /<w:i\/>/, bold: /<w:b\/>/ };
/** Single letters are signs of a formula more often than words. */
const WORD = /\p{L}{2,}/gu;

const wordsOf = (text: string) => text.normalize('NFKC').toLowerCase().match(WORD) ?? [];

export async function wordsByLook(document: PDFDocumentProxy, pageIndexes: number[]): Promise<WordsByLook> {
  const found: WordsByLook = { all: [], italic: [], bold: [] };
  for (const index of pageIndexes) {
    const page = await document.getPage(index + 1);
    // The fonts' names come with the drawing.
    await page.getOperatorList();
    const { items } = await page.getTextContent();
    for (const item of items) {
      if (!('str' in item) || !page.commonObjs.has(item.fontName)) continue;
      const name = String(page.commonObjs.get(item.fontName).name ?? '').replace(/^[A-Z]{6}\+/, '');
      found.all.push(...wordsOf(item.str));
      for (const kind of KINDS) if (NAMED[kind].test(name)) found[kind].push(...wordsOf(item.str));
    }
  }
  return found;
}

/** The words that are plain more often in the Word file than on the pages. Running lines are there only once. */
export function lostEmphasis(source: WordsByLook, documentXml: string): Record<Emphasis, string[]> {
  const runs = [...documentXml.matchAll(/<w:r>(.*?)<\/w:r>|<\/w:p>/gs)].map(([, run = '']) => run);
  const textOf = (run: string) => /<w:t(?: [^>]*)?>([^<]*)<\/w:t>/.exec(run)?.[1]!.replace(/&\w+;/g, ' ') ?? ' ';
  const lost = (kind: Emphasis) => {
    const marked = countsOf(wordsOf(runs.map(run => (MARKS[kind].test(run) ? textOf(run) : ' ')).join('')));
    const present = countsOf(wordsOf(runs.map(textOf).join('')));
    const [all, wanted] = [countsOf(source.all), countsOf(source[kind])];
    return [...wanted].flatMap(([word, count]) => {
      const plain = (present.get(word) ?? 0) - (marked.get(word) ?? 0);
      const missing = Math.min(count - (marked.get(word) ?? 0), plain - (all.get(word)! - count));
      return Array<string>(Math.max(0, missing)).fill(word);
    });
  };
  return { italic: lost('italic'), bold: lost('bold') };
}

function countsOf(words: string[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1);
  return counts;
}
