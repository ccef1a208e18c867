// Writes the signs by which text and footnotes refer to each other.
import type { XmlComponent } from 'docx';
import type { Footnote } from '../../../shared/word/pageLayout';
import type { Writer } from './writer';

/** Word counts those whose number it would give them anyway, and goes on counting when some are added. Others keep their sign. */
export function footnoteSign({ docx, footnotes }: Writer, footnote: Footnote, text: string): (XmlComponent | string)[] {
  const behind = text.slice(text.indexOf(footnote.sign) + footnote.sign.length);
  const known = footnotes.get(footnote);
  if (known) return known.isCounted ? [new docx.FootnoteReferenceElement(), behind] : [text];

  const counted = [...footnotes.values()].filter(({ isCounted }) => isCounted).length;
  const [id, isCounted] = [footnotes.size + 1, footnote.sign === String(counted + 1)];
  footnotes.set(footnote, { id, isCounted });
  const attributes = {
    ...(!isCounted && { hasOwnSign: { key: 'w:customMarkFollows', value: '1' } }),
    id: { key: 'w:id', value: id },
  };
  return [new docx.BuilderElement({ name: 'w:footnoteReference', attributes }), isCounted ? behind : text];
}
