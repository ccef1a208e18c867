/*
 * Checks where blanks are seen between placed letters and which pieces make up one line. The first
 * table writes each line as a drawing, whose signs become gaps or drawn blanks; `lettersOf` turns
 * it into positions, `gapsBefore` judges these, and the verdicts are written back into the text to
 * be compared with `read`. Cases that such a drawing can't express, such as pieces on another
 * baseline, letters of uneven width and letters without width, place their letters by hand. All
 * use size 10, so a distance of 3 is a gap of 0.3.
 */
import { expect, test } from 'vitest';
import type { PlacedLetter } from './placedLetters';
import { continuesLine, gapsBefore } from './wordGaps';

/** Signs of the drawings below: gaps in which nothing is drawn, as shares of the letters' size. */
const GAPS: Record<string, number> = { '.': 0.1, ':': 0.15, '+': 0.2, '-': 0.3, '~': 0.5, '=': 0.6 };

/** Blanks and full stops that are drawn. */
const DRAWN: Record<string, string> = { _: ' ', '·': '.' };

/**
 * Each letter is 5 wide and only gap signs leave room: "I-am" puts "I" at 0 to 5, "a" at 8 to 13
 * and "m" at 13 to 18.
 */
function lettersOf(drawing: string): PlacedLetter[] {
  const letters: PlacedLetter[] = [];
  let at = 0;
  for (const sign of drawing) {
    if (GAPS[sign]) at += 10 * GAPS[sign];
    else letters.push({ text: DRAWN[sign] ?? sign, start: at, end: (at += 5), baseline: 0, size: 10 });
  }
  return letters;
}

/**
 * A drawn blank is a letter of its own and shows up through its text, so the blank here stands
 * only for one that was inferred.
 */
const SIGNS = { none: '', blank: ' ', doubtful: '?' };

// prettier-ignore
test.each([
  { why: 'blanks that are drawn', drawing: 'the_cat_sat', read: 'the cat sat' },
  { why: 'blanks that are not', drawing: 'the-cat-sat', read: 'the cat sat' },
  { why: 'a line that is set tight', drawing: 'cases,.dynamic', read: 'cases, dynamic' },
  { why: 'small letters that stand unevenly', drawing: 'Round_H.ill', read: 'Round Hill' },
  { why: 'spaced out, with drawn blanks', drawing: 'J:O:H:N:_:S:M:I:T:H', read: 'JOHN SMITH' },
  { why: 'spaced out, with wider gaps for blanks', drawing: 'J-O-H-N=S-M-I-T-H', read: 'JOHN SMITH' },
  { why: 'short words of a line that is spaced out', drawing: 'O-F_-T-H-E-S-E', read: 'OF THESE' },
  { why: 'one word that is spaced out', drawing: 'dear_S-M-I-T-H_and', read: 'dear SMITH and' },
  { why: 'the same where no blank is drawn', drawing: 'dear-S-M-I-T-H-and', read: 'dear S?M?I?T?H and' },
  { why: 'the same at its start', drawing: 'S-M-I-T-H-and-sons-in-London', read: 'S?M?I?T?H and sons in London' },
  { why: 'two short words that are spaced out', drawing: 'J-O_D-E', read: 'J?O D?E' },
  { why: 'single letters evenly apart', drawing: 'a-b-c-d-e-f', read: 'a?b?c?d?e?f' },
  { why: 'a heading, less far apart than words', drawing: 'S:K:I:L:L:S', read: 'SKILLS' },
  { why: 'numbers of two columns', drawing: 'a_total_of-50=7_things', read: 'a total of 50 7 things' },
  { why: 'a short word that is spaced out', drawing: 'dear_D-O-E_and_sons', read: 'dear D?O?E and sons' },
  { why: 'digits that an office program sets off from Korean', drawing: '보낸_12+일자', read: '보낸 12일자' },
  { why: 'digits further off, where a blank may be meant', drawing: '보낸_12-일자', read: '보낸 12?일자' },
  { why: 'the same in Japanese, which draws no blanks', drawing: '2026-年-9-月', read: '2026年9月' },
  { why: 'a blank of Chinese that is not drawn', drawing: '第一节~重要提示', read: '第一节 重要提示' },
  { why: 'the same beside boxes and ticks', drawing: '□~适用~√~不适用', read: '□ 适用 √ 不适用' },
  { why: 'Korean words beside a Chinese letter', drawing: '새-法을-만든다', read: '새?法을 만든다' },
  { why: 'a line of Japanese that is stretched to its column', drawing: 'ご-不-明-な=03ab-、-メ', read: 'ご不明な03ab、メ' },
  { why: 'Korean words without drawn blanks', drawing: '어느-당사자도-30일', read: '어느 당사자도?30일' },
  { why: 'the same in a line that also draws some', drawing: '서류를-잘_받았다', read: '서류를 잘 받았다' },
  { why: 'a Hindi letter with room beside it', drawing: 'त-रुटि_हो', read: 'तरुटि हो' },
  { why: 'the room of a Hindi letter that is told at another’s place', drawing: 'भक्=ति_हो', read: 'भक्ति हो' },
  { why: 'Arabic letters that don’t join', drawing: 'الثانو.ية-بأن', read: 'الثانوية بأن' },
  { why: 'a name before dots that lead to a page number', drawing: `Ann-Roe${'-·'.repeat(20)}-7`, read: `Ann Roe .${'?.'.repeat(19)}?7` },
  { why: 'dots to write on, which stand closer', drawing: `Name${'+·'.repeat(9)}`, read: `Name ${'.'.repeat(9)}` },
  { why: 'a short word first', drawing: 'I-am', read: 'I am' },
])('$why', ({ drawing, read }) => {
  const letters = lettersOf(drawing);
  // In "J-O_D-E" both gaps are 0.3, above the 0.15 allowed beside drawn blanks, but the letters on
  // either side stand alone, so both end up doubtful.
  const gaps = gapsBefore(letters);
  expect(letters.map(({ text }, at) => SIGNS[gaps[at]!] + text).join('')).toBe(read);
});

// At size 10 a gap must lie between -5 and 8, and baselines must differ by less than 2.
test.each([
  { why: 'the next word', gap: 3, continues: true },
  { why: 'a letter that is moved back', gap: -2, continues: true },
  { why: 'the next column', gap: 12, continues: false },
  { why: 'the start of the next line', gap: -200, baseline: 12, continues: false },
  { why: 'a raised note', gap: 0, baseline: -4, continues: false },
])('$why', ({ gap, baseline = 0, continues }) => {
  const before: PlacedLetter = { text: 'a', start: 0, end: 5, baseline: 0, size: 10 };
  expect(continuesLine(before, { ...before, start: 5 + gap, end: 10 + gap, baseline })).toBe(continues);
});

// With share 0 letters begin at equal steps, with 0.5 their middles do; each needs its own measure
// of the pitch.
test.each([0, 0.5])('in the boxes of a form a narrow letter leaves no blank beside it, and an empty box does (%d)', share => {
  const widths: Record<string, number> = { i: 2, l: 2, W: 9 };
  const letters = [...'Willi Keller'].flatMap((text, box): PlacedLetter[] => {
    const width = widths[text] ?? 5;
    const start = 12 * box - share * width;
    // The blank is dropped but its box still counts, so "K" lies two steps of 12 after the "i",
    // where its neighbours lie one apart.
    return text === ' ' ? [] : [{ text, start, end: start + width, baseline: 0, size: 10 }];
  });
  const gaps = gapsBefore(letters);
  // Gaps beside narrow letters may still be doubtful; only "K" may have a certain blank before it.
  expect(letters.flatMap(({ text }, at) => (gaps[at] === 'blank' ? [text] : []))).toEqual(['K']);
});

test('no blank stands within a Hindi word whose letters are all told at the first glyph of their syllable', () => {
  const placed = (text: string, start: number, end: number): PlacedLetter => ({ text, start, end, baseline: 0, size: 10 });
  // The next syllable starts 6 after the first glyph ends, a gap of 0.6. It is closed because the
  // letter before it has no width, and only in a line that draws blanks, hence the blank placed
  // here.
  const letters = [placed('त', 0, 3), ...['्', 'र', 'ि'].map(text => placed(text, 3, 3)), placed('प', 9, 14), placed(' ', 14, 17)];
  expect(gapsBefore([...letters, placed('ह', 17, 22)]).filter(gap => gap !== 'none')).toEqual([]);
});
