/*
 * Checks how `flow` joins the lines of a paragraph into running text, above all what becomes of a
 * hyphen at the end of a line. Each test builds bare paragraphs, gives them to `Hyphens` as the
 * text to learn from, and compares the texts of the resulting runs. The paragraph under test is
 * itself part of what `Hyphens` gets, next to any other text that may tip the decision.
 */
import { expect, test } from 'vitest';
import type { WordParagraph } from '../../../shared/word/pageLayout';
import { Hyphens } from './Hyphens';
import { flow } from './runs';

/**
 * One run for each line, with only what joining reads. Colour is needed because `areAlike` turns
 * it into hex; the looks left out are equal, so the runs merge into one.
 */
function paragraphOf(texts: string[]): WordParagraph {
  return { lines: texts.map(text => ({ runs: [{ text, color: [0, 0, 0] }] })) } as unknown as WordParagraph;
}

// In `1914– ` the dash touches a digit, so `joinsNext` closes the gap; in `1914 –` a blank stands
// before it and the next line follows after a space.
test.each([
  { lines: ['Hello', 'world'], elsewhere: '', joined: 'Hello world' },
  { lines: ['Hello ', 'world'], elsewhere: '', joined: 'Hello world' },
  { lines: ['日本', '語'], elsewhere: '', joined: '日本語' },
  { lines: ['ออกไปอีก', 'หนึ่งปี'], elsewhere: '', joined: 'ออกไปอีกหนึ่งปี' },
  { lines: ['exam-', 'ple'], elsewhere: '', joined: 'example' },
  { lines: ['exam- ', 'ple'], elsewhere: '', joined: 'example' },
  { lines: ['well\u00ad', 'Known'], elsewhere: '', joined: 'wellKnown' },
  { lines: ['well-', 'known'], elsewhere: '', joined: 'well-known' },
  { lines: ['data-', 'Base'], elsewhere: '', joined: 'data-Base' },
  { lines: ['re-', 'enter'], elsewhere: '', joined: 're-enter' },
  { lines: ['re-', 'enter'], elsewhere: 'reenter', joined: 'reenter' },
  { lines: ['foot-', 'ball'], elsewhere: 'foot and ball', joined: 'foot-ball' },
  { lines: ['long-', 'term'], elsewhere: 'long-term', joined: 'long-term' },
  { lines: ['Vor-', 'und Nachteile'], elsewhere: '', joined: 'Vor- und Nachteile' },
  { lines: ['call 206-231-', '3195'], elsewhere: '', joined: 'call 206-231-3195' },
  { lines: ['in 1914– ', '18'], elsewhere: '', joined: 'in 1914–18' },
  { lines: ['in 1914 –', '18'], elsewhere: '', joined: 'in 1914 – 18' },
  {
    lines: ['ann@', 'mail.example and/', 'or https://', 'a.example/'],
    elsewhere: '',
    joined: 'ann@mail.example and/or https://a.example/',
  },
  { lines: ['a cup-of-', 'ramen'], elsewhere: 'of', joined: 'a cup-of-ramen' },
  { lines: ['a well-docu-', 'mented case'], elsewhere: '', joined: 'a well-documented case' },
  { lines: ['see a.example/', 'for more'], elsewhere: '', joined: 'see a.example/ for more' },
  { lines: ['https://a.example/foot-', 'path-', 'way/'], elsewhere: 'footpath', joined: 'https://a.example/foot-path-way/' },
])('$lines beside "$elsewhere" flow as $joined', ({ lines, elsewhere, joined }) => {
  const paragraph = paragraphOf(lines);
  // `elsewhere` reaches only `Hyphens`, never `flow`, so it can change the decision but not appear
  // in the result.
  expect(flow(paragraph, new Hyphens([paragraph, paragraphOf([elsewhere])])).map(run => run.text)).toEqual([joined]);
});

test.each([
  { why: 'that breaks no other word keeps the hyphen of a compound', other: ['words'], joined: 'a climate-controlled room' },
  {
    why: 'that has its compounds within lines keeps it',
    other: ['so-', 'called', 'up-to-date, long-term'],
    joined: 'a climate-controlled room',
  },
  { why: 'whose hyphens all end lines breaks words', other: ['exam-', 'ple'], joined: 'a climatecontrolled room' },
])('a text of many lines $why', ({ other, joined }) => {
  const paragraph = paragraphOf(['a climate-', 'controlled room']);
  // The hundred lines of filler have no hyphens, so the cases differ only by what `other` adds.
  const others = paragraphOf([...Array(100).fill('other words'), ...other]);
  expect(flow(paragraph, new Hyphens([paragraph, others])).map(({ text }) => text)).toEqual([joined]);
});

test('a soft hyphen that is drawn within a line is a hyphen, and stays soft where it has no width', () => {
  // The first soft hyphen spans 10 to 14, more than a tenth of the size, and becomes a hyphen; the
  // second starts and ends at 36.
  const run = { text: 'W\u00ad2 ab\u00adc', color: [0, 0, 0], size: 10, x1: 42, xs: [0, 10, 14, 20, 24, 30, 36, 36] };
  const paragraph = { lines: [{ runs: [run] }] } as unknown as WordParagraph;
  expect(flow(paragraph, new Hyphens([paragraph])).map(({ text }) => text)).toEqual(['W-2 ab\u00adc']);
});
