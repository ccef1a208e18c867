// Writes the footnotes to which the text has referred.
import type { Document, Paragraph } from 'docx';
import type { Footnote } from '../../../shared/word/pageLayout';
import { extent } from '../measures/blocks';
import { stacked } from './heights';
import { writeBlock } from './paragraphs';
import type { Writer } from './writer';

/** The builder's own way would put a number before each, also before those that have a sign of their own. */
export function addFootnotes(document: Document, writer: Writer): void {
  for (const [footnote, { id }] of writer.footnotes) {
    const attributes = { id: { key: 'w:id', value: id } };
    const note = new writer.docx.BuilderElement({ name: 'w:footnote', attributes, children: paragraphsOf(footnote, writer) });
    document.FootNotes.View.addChildElement(note);
  }
}

function paragraphsOf({ paragraphs, column }: Footnote, writer: Writer): Paragraph[] {
  const area = { left: column[0], right: column[1] };
  const whole = paragraphs.filter(({ isContinuation }) => !isContinuation);
  return stacked(whole, extent(whole[0]!)[0]).map(({ block, before }) => writeBlock(writer, block, { area, before }));
}
