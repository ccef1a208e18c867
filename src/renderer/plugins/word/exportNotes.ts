// What the user should know of a finished Word file.
import type { PageLayout } from '../../../shared/word/pageLayout';

/** `leftOut` holds page numbers. */
export function exportNotes(pages: (Pick<PageLayout, 'index'> & Partial<PageLayout>)[], leftOut: number[]): string[] {
  const notes: string[] = [];
  const pictures = pages.filter(page => page.scanned && !page.recognised).length;
  if (pictures === 1) notes.push('1 page is a picture of text: it is in the Word file as a picture.');
  if (pictures > 1) notes.push(`${pictures} pages are pictures of text: they are in the Word file as pictures.`);
  const recognised = pages.filter(page => page.recognised && !page.scanned);
  if (recognised[0]) {
    const scans =
      recognised.length === 1
        ? `Page ${recognised[0].index + 1} is a scan. Its`
        : `${recognised.length} pages are scans, first page ${recognised[0].index + 1}. Their`;
    notes.push(`${scans} text was recognised by a program: look for mistakes, above all in numbers.`);
  }
  const formulas = pages.reduce((sum, page) => sum + (page.formulas ?? 0), 0);
  if (formulas === 1) notes.push('1 formula is in the Word file as a picture.');
  if (formulas > 1) notes.push(`${formulas} formulas are in the Word file as pictures.`);
  const [byShape] = pages.filter(page => page.lettersByShape);
  if (byShape)
    notes.push(
      `Some fonts don't tell their letters, first on page ${byShape.index + 1}. They were read by their shape: look for mistakes.`,
    );
  const [withUnread] = pages.filter(page => page.unreadTexts);
  const texts = pages.reduce((sum, page) => sum + (page.unreadTexts ?? 0), 0);
  if (withUnread) {
    const [count, are] =
      texts === 1
        ? ['1 paragraph', 'It is in the Word file as a picture.']
        : [`${texts} paragraphs`, 'They are in the Word file as pictures.'];
    notes.push(`${count} could not be read, first on page ${withUnread.index + 1}. ${are}`);
  }
  const [withLost] = pages.filter(page => page.lostDrawings);
  const drawings = pages.reduce((sum, page) => sum + (page.lostDrawings ?? 0), 0);
  if (withLost) {
    const count = drawings === 1 ? '1 drawing is' : `${drawings} drawings are`;
    notes.push(`${count} not in the Word file, first on page ${withLost.index + 1}.`);
  }
  const unread = pages.filter(page => page.unreadSigns);
  const signs = unread.reduce((sum, page) => sum + page.unreadSigns!, 0);
  if (unread[0]) {
    const [count, stand] = signs === 1 ? ['1 sign', 'It stands'] : [`${signs} signs`, 'They stand'];
    notes.push(`${count} could not be read, first on page ${unread[0].index + 1}. ${stand} as □ in the Word file.`);
  }
  const [withWords] = pages.filter(page => page.linesInPictures);
  const inPictures = pages.reduce((sum, page) => sum + (page.linesInPictures ?? 0), 0);
  if (withWords) {
    const count = inPictures === 1 ? '1 line is' : `${inPictures} lines are`;
    notes.push(`${count} in the Word file as part of a picture, first on page ${withWords.index + 1}.`);
  }
  const otherwise = pages.filter(page => page.readOtherwise);
  const lines = otherwise.reduce((sum, page) => sum + page.readOtherwise!, 0);
  if (otherwise[0]) {
    const count = lines === 1 ? '1 line' : `${lines} lines`;
    notes.push(`${count} may read otherwise than on the page, first on page ${otherwise[0].index + 1}.`);
  }
  if (leftOut.length)
    notes.push(`${pagesText(leftOut)} could not be read and ${leftOut.length === 1 ? 'was' : 'were'} left out.`);
  return notes;
}

function pagesText(numbers: number[]): string {
  return numbers.length === 1 ? `Page ${numbers[0]}` : `Pages ${numbers.slice(0, -1).join(', ')} and ${numbers.at(-1)}`;
}
