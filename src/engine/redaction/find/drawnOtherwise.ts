// The words of pages on which tags state that some read otherwise than they are drawn, or as nothing: people see them all the same.
import type { PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { readText, TEXT_OPTIONS } from '../../../mupdf/text/readText';
import { forDrawnText } from '../../../mupdf/text/told/lostText';
import { tagsState } from '../../../mupdf/text/told/statedPhrases';
import type { TextLine } from '../../../shared/operations/core';
import { entries, firstVisits, get, latin } from '../../base/pdfObjects';
import { drawingOf, drawingOfPage } from '../../content/drawings';
import type { Reading } from '../../document/readings';
import { CONTENT_TEXT, sightOf } from '../../sight/shownText';
import { lettersOf } from '../allLetters';

const OPTIONS = forDrawnText(TEXT_OPTIONS);
/** Fewer are the letters that a font has for bullets and the like. */
const FEWEST_LETTERS = 2;
const BYTES_OF_CHAR = 200;

/** As they are drawn. None where the usual text has all their letters, as it does with tags for hyphens and ligatures. */
export const DRAWN_OTHERWISE: Reading<TextLine[]> = {
  name: 'text drawn otherwise',
  of: 'content',
  kept: 'text',
  sizeOf: lines => lines.reduce((sum, line) => sum + line.chars.length, 0) * BYTES_OF_CHAR,
  make({ pdf, index, read }) {
    return destroyAfter(pdf.loadPage(index), page => {
      if (!tagsState(page, /^/) && !contentStates(page.getObject())) return [];
      const drawn = destroyAfter(page.toStructuredText(OPTIONS), text => text.asText());
      const stated = read(CONTENT_TEXT).lines.map(({ text }) => text);
      return lettersBeyond(lettersOf(stated.join(' ')), lettersOf(drawn)) < FEWEST_LETTERS
        ? []
        : readText(page, OPTIONS, undefined, sightOf({ pdf, index, read }));
    });
  },
};

/** How many letters the second text has more of, wherever they stand. */
function lettersBeyond(text: string, other: string): number {
  const left = new Map<string, number>();
  for (const letter of text) left.set(letter, (left.get(letter) ?? 0) + 1);
  for (const letter of other) left.set(letter, (left.get(letter) ?? 0) - 1);
  return [...left.values()].reduce((sum, count) => sum - Math.min(count, 0), 0);
}

/** Reading a page once more takes far longer than looking for the entry's name. */
function contentStates(page: PDFObject): boolean {
  const isNew = firstVisits();
  const waiting = [drawingOfPage(page)];
  for (const { streams, resources } of waiting) {
    const properties = entries(get(resources, 'Properties'));
    if (properties.some(([, tag]) => get(tag, 'ActualText').isString())) return true;
    if (streams.some(stream => latin(stream).includes('/ActualText'))) return true;
    for (const [, form] of entries(get(resources, 'XObject'))) {
      const inner = isNew(form) && drawingOf(form, resources);
      if (inner) waiting.push(inner);
    }
  }
  return false;
}
