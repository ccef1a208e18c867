// Learns from a document's own words which hyphens at line ends belong to the word, and which only to the line.
import type { WordParagraph } from '../../../shared/word/pageLayout';
import { lineText } from '../measures/texts';

const KEEP_THEIR_HYPHEN = new Set(['all', 'co', 'half', 'ill', 'non', 'quasi', 'self', 'vice', 'well']);
const SOFT_HYPHEN = '\u00ad';
const ENDS_BROKEN = /\p{L}[-\u2010\u00ad]$/u;
/** Fewer lines don't show whether their typesetting breaks words. */
const FEW_LINES = 12;

export class Hyphens {
  private readonly compounds = new Set<string>();
  /** Without the halves of broken words. */
  private readonly words = new Set<string>();
  /** The document's own typesetting breaks words. Most web pages break only compounds, at their own hyphens. */
  private readonly hyphenates: boolean;
  private readonly isShort: boolean;

  constructor(paragraphs: WordParagraph[]) {
    const texts = paragraphs.map(({ lines }) => lines.map(line => lineText(line).trimEnd()));
    const broken = texts.flatMap(lines => this.learn(lines));
    const { length } = texts.flat();
    const isOften = broken.length >= 3 && broken.length >= 0.03 * length;
    // Of a text's own compounds, most stand within a line.
    const isUsual = broken.length >= 2 && broken.length > this.compounds.size;
    this.hyphenates = isOften || isUsual || broken.some(word => this.words.has(word));
    this.isShort = length < FEW_LINES;
  }

  /** `first` is the letters before the hyphen, `next` the text of the next line. Another hyphen may stand before these, as in "cup-of-". */
  onlyForTheLine(first: string, sign: string, next: string, isJoined = false): boolean {
    if (sign === SOFT_HYPHEN) return true;
    if (!/^\p{Ll}/u.test(next)) return false;
    const [head, tail] = [first.toLowerCase(), /^\p{L}+/u.exec(next)![0].toLowerCase()];
    if (this.compounds.has(`${head}-${tail}`) || (isJoined && this.words.has(head))) return false;
    if (this.words.has(head + tail)) return true;
    const doublesVowel = /[aeiou]$/.test(head) && tail[0] === head.at(-1);
    if (head.length === 1 || doublesVowel || KEEP_THEIR_HYPHEN.has(head)) return false;
    return this.hyphenates || (this.isShort && !(this.words.has(head) && this.words.has(tail)));
  }

  /** Answers the words that these lines break, each written whole. */
  private learn(lines: string[]): string[] {
    return lines.flatMap((line, index) => {
      const lower = line.toLowerCase();
      if (lower.includes('-')) for (const [compound] of lower.matchAll(/\p{L}+-\p{L}+/gu)) this.compounds.add(compound);

      const words: string[] = lower.match(/\p{L}+/gu) ?? [];
      const next = lines[index + 1];
      const head = next !== undefined && ENDS_BROKEN.test(line) ? words.pop() : undefined;
      for (const word of words.slice(ENDS_BROKEN.test(lines[index - 1] ?? '') ? 1 : 0)) this.words.add(word);
      const tail = head && /^\s*(\p{Ll}+)/u.exec(next!)?.[1];
      return tail ? head + tail : [];
    });
  }
}
