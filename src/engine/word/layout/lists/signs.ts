// Knows the bullets and numbers that start list items.
import { shownBullet } from '../../../../shared/bullets';
import type { ListMarker, WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { isFigure, lineText } from '../../measures/texts';
import { isPlainText } from '../paragraphs/lineMeasures';
import { isMonth } from './monthNames';
import { readNumber, type NumberReading } from './readNumber';

/** A marker without its places. */
export type Sign = Omit<ListMarker, 'x' | 'textX' | 'strip'>;

export interface LineSign {
  sign: Sign;
  /** A dash, a star or an "o", which may as well be text. */
  isWeak: boolean;
  /** The characters before the item's text. */
  length: number;
}

const BULLET_SIGNS = '•◦▪▫■□●○◆◇►▸▹➢➤❖✓✔✗✘‣⁃∙·\x80-\x9f\ue000-\uf8ff';
const BULLET = new RegExp(`^[${BULLET_SIGNS}–—*-]$`);
/** Signs in a row, as in "●●●○○", are a mark that somebody gives. */
const BULLET_START = new RegExp(`^[${BULLET_SIGNS}](?![${BULLET_SIGNS}])[\\s\u200b]*(?=\\S)`);
const WEAK_START = /^[-–—*o][\s\u200b]+(?=\S)/;

const bullet = (sign: string): Sign => ({
  kind: 'bullet',
  text: shownBullet(sign),
});

function number({ text, value, format, pattern, alt }: NumberReading): Sign {
  return { kind: 'number', text, value, format, pattern, ...(alt && { alt }) };
}

const INITIAL = /^\(?\p{Lu}\.$/u;
/** A surname, and what shows that no sentence begins with it. */
const NAME = /^(\p{Lu}\.|(v[ao]n|de[rnl]?|d[aiu]|la|le) |\p{Lu}[\p{L}'’-]*([,;.]|$| (\p{Lu}|and |und |et |[&(\d])))/u;

/** Whether the number before `text` counts an item. In doubt it is an amount, a date or a name, and stays as it stands. */
export function countsItem({ kind, text: sign, format, pattern, value }: Sign, text: string): boolean {
  if (kind === 'bullet') return true;
  const isWrittenAlike = format !== 'decimal' || pattern?.replace('%1', String(value)) === sign;
  const [word = ''] = /^["'“”‘’«»„([]*\p{L}\S*/u.exec(text.trim()) ?? [];
  return isWrittenAlike && word !== '' && !/\d/.test(word) && !isMonth(word) && !(INITIAL.test(sign) && NAME.test(text.trim()));
}

/** The sign of a paragraph that is nothing else. */
export function loneSign(paragraph: WordParagraph): Sign | undefined {
  if (paragraph.lines.length !== 1 || !isPlainText(paragraph)) return undefined;
  const text = lineText(paragraph.lines[0]!).replaceAll('\u200b', '').trim();
  if (BULLET.test(text)) return bullet(text);
  const reading = readNumber(text);
  return reading?.text === text ? number(reading) : undefined;
}

export function signAt(line: WordLine): LineSign | undefined {
  const whole = lineText(line);
  const text = whole.trimStart();
  const lead = whole.length - text.length;
  const strong = BULLET_START.exec(text);
  const start = strong ?? WEAK_START.exec(text);
  // A minus before an amount.
  if (start && !strong && isFigure(text.slice(1))) return undefined;
  // Boxes in one line, as in "□ Yes □ No", are there to choose from.
  if (/^[□○]/.test(text) && text.includes(text[0]!, 1)) return undefined;
  if (start) return { sign: bullet(text[0]!), isWeak: !strong, length: lead + start[0].length };
  const reading = readNumber(text);
  if (!reading || !countsItem(number(reading), text.slice(reading.length))) return undefined;
  return { sign: number(reading), isWeak: false, length: lead + reading.length };
}
