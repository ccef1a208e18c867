// Tells an index set in columns from a table: it is running text, whose lines stand level only by chance.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { gutters } from '../../../base/boxes';
import { lineText } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { cutParagraph, isPlainText, lineSize } from './lineMeasures';

const FEWEST_ENTRIES = 20;
/** Words, and then the pages on which they stand. A longer number is a year or the number of an invoice. */
const ENTRY = /\p{L}.*?[\s,]\d{1,3}([-\u2013]\d{1,3})?(, ?\d{1,3}([-\u2013]\d{1,3})?)*$/u;
const ENDS_IN_COLON = /:$/;

const textOf = (line: WordLine) => lineText(line).trim();
const namesPages = (line: WordLine) => ENTRY.test(textOf(line));

/** A table's cells often say the same before their numbers. */
const areAlike = (entries: WordLine[]) => new Set(entries.map(line => textOf(line).replace(/\d/g, ''))).size < entries.length / 4;

/** Nothing when the page holds no such index. */
export function indexEntries(paragraphs: WordParagraph[], body: number, nextId: NextId): WordParagraph[] | undefined {
  const lines = paragraphs.filter(paragraph => isPlainText(paragraph) && !paragraph.tabs).flatMap(({ lines }) => lines);
  const entries = lines.filter(namesPages);
  if (entries.length < Math.max(FEWEST_ENTRIES, lines.length / 2) || areAlike(entries)) return undefined;
  if (!gutters(entries, body).length) return undefined;
  return paragraphs.flatMap(paragraph =>
    isPlainText(paragraph)
      ? cutParagraph({ ...paragraph, entry: true }, (line, above) => !goesOn(line, above), nextId)
      : paragraph,
  );
}

/** What an entry's first line leaves over stands further in, and goes on below words or a comma. */
function goesOn(line: WordLine, above: WordLine): boolean {
  return line.bbox[0] > above.bbox[0] - lineSize(line) / 4 && !namesPages(above) && !ENDS_IN_COLON.test(textOf(above));
}
