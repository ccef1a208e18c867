import { beforeAll, expect, test } from 'vitest';
import { drawnLetters, LETTERS } from '../../../test/support/fixtures/drawnLetters';
import { pageObject, pdfOfPages, stream, type PageSketch } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine, type TestEngine } from '../../../test/support/testEngine';

let engine: TestEngine;
beforeAll(async () => void (engine = await startTestEngine()));

const rows = (count: number) =>
  Array.from({ length: count }, (_, at) => drawnLetters([...LETTERS, ...LETTERS], 40, 700 - 20 * at)).join('');
/** Over the whole page. */
const PICTURE: PageSketch = { content: 'q 595 0 0 842 0 0 cm /X Do Q', resources: `/XObject<</X ${pageObject(1)} 0 R>>` };
const onPicture = (content: string) => ({ ...PICTURE, content: `${PICTURE.content} ${content}` });
const shade = stream('\x80', '/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray');
/** A font that doesn't tell its "&", which no other sign looks like. */
const inFont = (text: string): PageSketch => ({
  content: `BT /F2 9 Tf 9 9 Td (${text}) Tj ET`,
  resources: `/Font<</F2 ${pageObject(1) + 2} 0 R>>`,
});
/** A row of letters from (100, 200) on, at an angle in degrees. */
function turned(angle: number, size = 1, colour = '0 G', letters = [...LETTERS, ...LETTERS.slice(0, 2)]): string {
  const [cos, sin] = [Math.cos, Math.sin].map(of => (size * of((angle / 180) * Math.PI)).toFixed(3));
  return `q ${colour} ${cos} ${sin} ${-Number(sin)} ${cos} 100 200 cm ${drawnLetters(letters, 0, 0)} Q `;
}
const fullOfText = Array.from(
  { length: 40 },
  (_, at) => `BT /F1 12 Tf 40 ${780 - 18 * at} Td (${'The tenant agrees. '.repeat(5)}) Tj ET `,
);
const unseen = (text: string, y: number) => `BT 3 Tr /F1 12 Tf 40 ${y} Td (${text}) Tj ET `;

test.each<{ why: string; page: PageSketch; hidden?: string }>([
  { why: 'plain text', page: { text: 'Frank Bold' } },
  { why: 'five rows of letters that are lines', page: { text: 'Plan', content: rows(5) }, hidden: 'many' },
  { why: 'a letterhead in shapes', page: { text: 'Dear Ms Bold', content: rows(1) }, hidden: 'few' },
  { why: 'white letters on a dark ground', page: { content: `0 0 595 842 re f 1 G ${rows(1)}` }, hidden: 'few' },
  { why: 'letters of lines with their text laid unseen on them', page: { content: rows(1) + unseen('FLNTO FLNTO', 700) } },
  { why: 'a stamp in shapes, at an angle', page: { text: 'Lease', content: turned(45) }, hidden: 'few' },
  { why: 'a label in shapes that runs up', page: { text: 'Lease', content: turned(90) }, hidden: 'few' },
  { why: 'one that runs down', page: { text: 'Lease', content: turned(-90) }, hidden: 'few' },
  { why: 'a large pale watermark behind text', page: { content: turned(55, 9, '0.87 G') + fullOfText.join('') }, hidden: 'few' },
  {
    why: 'one of four letters',
    page: { content: turned(50, 14, '0.85 G', LETTERS.slice(1)) + fullOfText.join('') },
    hidden: 'few',
  },
  { why: 'text at an angle', page: { content: 'BT /F1 40 Tf .7 .7 -.7 .7 100 200 Tm (Frank Bold) Tj ET' } },
  { why: 'a row of boxes to fill in', page: { content: drawnLetters(Array(12).fill(LETTERS[4]), 40, 700) } },
  {
    why: 'a stamp that was placed as a comment',
    page: { entries: `/Annots[<</Subtype/Stamp/Rect[0 0 595 842]/AP<</N ${pageObject(1) + 1} 0 R>>>>]` },
    hidden: 'few',
  },
  {
    why: 'a signature of which nothing tells what it says',
    page: { text: 'Agreed', entries: '/Annots[<</Subtype/Stamp/Rect[9 9 99 39]/PellixFillSign/signature/Contents(Signature)>>]' },
    hidden: 'few',
  },
  { why: 'letters of a font that doesn’t tell them', page: { text: '!"#$%&&\'( )*+,-' }, hidden: 'many' },
  { why: 'a font that tells some of a word', page: inFont('&yron'), hidden: 'few' },
  { why: 'a font that tells nothing of a word', page: inFont('Frank &&&'), hidden: 'few' },
  { why: 'a font with a code of its own for a letter', page: inFont('Jo?n Smith'), hidden: 'few' },
  { why: 'signs that a font doesn’t tell', page: inFont('& Frank &&') },
  { why: 'an Indic word that has lost the letter before its vowel sign', page: inFont('> =>'), hidden: 'few' },
  { why: 'a Russian month in Western letters', page: { text: 'Àïðåëü 2027' }, hidden: 'few' },
  { why: 'a cry in accented letters', page: { text: 'Ééé, là' } },
  { why: 'an Indic word with its letters', page: inFont('> >=') },
  { why: 'a scan that a program has read', page: onPicture(unseen('Byron was here', 600)), hidden: 'recognised' },
  {
    why: 'a scan that lies on what a program has read',
    page: { ...PICTURE, content: `BT /F1 12 Tf 40 600 Td (Byron was here) Tj ET ${PICTURE.content}` },
    hidden: 'recognised',
  },
  {
    why: 'a picture with no more than a page number, which may be of handwriting',
    page: onPicture('BT /F1 18 Tf 40 9 Td (Page 3) Tj ET'),
    hidden: 'few',
  },
  { why: 'a photo behind text', page: onPicture('BT /F1 18 Tf 40 600 Td (A brochure of our new machines) Tj ET') },
])('$why', async ({ page, hidden }) => {
  const objects = [
    shade,
    stream(rows(1), '/Subtype/Form/BBox[0 0 595 842]'),
    `<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode ${pageObject(1) + 3} 0 R>>`,
    stream(
      '1 begincodespacerange <00><ff> endcodespacerange 4 beginbfchar <26><fffd> <3f><e001> <3e><0915> <3d><093f> endbfchar endcmap',
    ),
  ];
  const { docId } = await engine.open(pdfOfPages([page], { objects }));
  expect(await engine.call('core.hiddenWords', { docId, pageId: 1 })).toBe(hidden);
});
