// What the user should know of a finished Word file.
import { plural } from '../../../shared/plural';
import type { PageLayout } from '../../../shared/word/pageLayout';
import { formatPageRange } from '../../services/pages/pageTexts';

type Told = Pick<PageLayout, 'index'> & Partial<PageLayout>;
type Count = 'formulas' | 'unreadTexts' | 'lostDrawings' | 'unreadSigns' | 'linesInPictures' | 'readOtherwise';

/** `leftOut` holds page numbers. */
export function exportNotes(pages: Told[], leftOut: number[]): string[] {
  const notes: string[] = [];
  /** Names all of the pages: each has to be looked at. */
  function tell(count: Count, noun: string, one: string, more: string): void {
    const found = pages.filter(page => page[count]);
    const total = found.reduce((sum, page) => sum + page[count]!, 0);
    const on = `${found.length === 1 ? 'page' : 'pages'} ${formatPageRange(found.map(({ index }) => index))}`;
    if (total) notes.push(`${plural(total, noun)} on ${on} ${total === 1 ? one : more}`);
  }
  const failed = pages.flatMap(({ notLaidOut, index }) => (notLaidOut ? index + 1 : []));
  const pictures = pages.filter(page => page.scanned && !page.recognised).length - failed.length;
  if (pictures === 1) notes.push('1 page is a picture of text: it is in the Word file as a picture.');
  if (pictures > 1) notes.push(`${pictures} pages are pictures of text: they are in the Word file as pictures.`);
  if (failed.length) {
    const are = failed.length === 1 ? 'it is in the Word file as a picture' : 'they are in the Word file as pictures';
    notes.push(`${pagesText(failed)} could not be turned into text: ${are}.`);
  }
  const recognised = pages.filter(page => page.recognised && !page.scanned);
  if (recognised[0]) {
    const scans =
      recognised.length === 1
        ? `Page ${recognised[0].index + 1} is a scan. Its`
        : `${recognised.length} pages are scans, first page ${recognised[0].index + 1}. Their`;
    notes.push(`${scans} text was recognised by a program: look for mistakes, above all in numbers.`);
  }
  tell('formulas', 'formula', 'is in the Word file as a picture.', 'are in the Word file as pictures.');
  const [byShape] = pages.filter(page => page.lettersByShape);
  if (byShape)
    notes.push(
      `Some fonts don't tell their letters, first on page ${byShape.index + 1}. They were read by their shape: look for mistakes.`,
    );
  const unread = 'could not be read, and';
  tell('unreadTexts', 'paragraph', `${unread} is in the Word file as a picture.`, `${unread} are there as pictures.`);
  tell('lostDrawings', 'drawing', 'is not in the Word file.', 'are not in the Word file.');
  tell('unreadSigns', 'sign', `${unread} stands as □ in the Word file.`, `${unread} stand as □ in the Word file.`);
  tell('linesInPictures', 'line', 'is in the Word file as part of a picture.', 'are in the Word file as part of a picture.');
  tell('readOtherwise', 'line', 'may read otherwise in the Word file.', 'may read otherwise in the Word file.');
  if (leftOut.length)
    notes.push(`${pagesText(leftOut)} could not be read and ${leftOut.length === 1 ? 'was' : 'were'} left out.`);
  return notes;
}

function pagesText(numbers: number[]): string {
  return numbers.length === 1 ? `Page ${numbers[0]}` : `Pages ${numbers.slice(0, -1).join(', ')} and ${numbers.at(-1)}`;
}
