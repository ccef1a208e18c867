import { beforeAll, expect, test } from 'vitest';
import { documentOf, readContent, rounded, type ContentSketch } from '../../../test/support/fixtures/contentFixture';
import { stream } from '../../../test/support/fixtures/pdfFile';
import { startMuPDFInNode } from '../../mupdf/node';
import { interpretPage } from '../content/interpretPage';
import { detectParagraphs } from './detectParagraphs';
import { layoutBasis } from './layoutBasis';
import { textRuns } from './runs';
import { softEnds } from './softEnds';
import { trueTextColours } from './trueTextColours';

beforeAll(startMuPDFInNode);

/**
 * F2 is Courier, 6 points a letter at size 10. F3 is bold. In F4, the letters a to c read as Hebrew, d as a
 * joiner, e as a vowel sign, f and g as a Hindi letter and its vowel sign, h as a Chinese letter,
 * i and j as a Thai word, k to m as wide brackets and a full stop, and n as the ring that makes ำ of j. F6 has the large signs of
 * formulas, which hang from the point where they are drawn.
 */
const FONTS: ContentSketch = {
  fonts:
    '/F2<</Subtype/Type1/BaseFont/Courier>>/F3<</Subtype/Type1/BaseFont/Courier-Bold>>/F4<</Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>/F5<</Subtype/Type1/BaseFont/Courier/Encoding<</Differences[160/uni00A0]>>>>/F6<</Subtype/Type1/BaseFont/Courier/FontDescriptor<</Ascent 40/Descent -600>>>>',
  objects: [
    stream(
      '1 beginbfrange <61> <63> <05d0> endbfrange 11 beginbfchar <64> <200c> <65> <05b8> <66> <091c> <67> <0942> <68> <5e74> <69> <0e21> <6a> <0e32> <6b> <ff08> <6c> <ff09> <6d> <3002> <6e> <0e4d> endbfchar',
    ),
  ],
};
/** `down` is measured from the top of the page. */
const at = (x: number, down: number, text: string, font = '/F2 10') => `BT ${font} Tf ${x} ${800 - down} Td [(${text})] TJ ET\n`;
const inMiddle = (down: number, text: string) => at(300 - 3 * text.length, down, text);
const paragraphsOf = (content: string) => detectParagraphs(readContent(content, FONTS).model);
const upwards = (letters: number) => `BT /F2 2 Tf 0 1 -1 0 300 100 Tm (${'x'.repeat(letters)}) Tj ET`;

test.each([
  { why: 'an empty page is read as shown', content: '', entries: '/Rotate 270', turn: 3 },
  { why: 'half as many letters again do not turn the page', content: at(9, 9, 'abcd') + upwards(6), entries: '', turn: 0 },
  { why: 'more do', content: at(9, 9, 'abcd') + upwards(7), entries: '', turn: 1 },
])('$why', ({ content, entries, turn }) => {
  expect(layoutBasis(readContent(content, { ...FONTS, entries }).model).turn).toBe(turn);
});

// prettier-ignore
test.each([
  ['lines at a usual step join', at(50, 100, 'one two') + at(50, 112, 'three'), ['one two three']],
  ['a blank within a ligature parts no word', 'BT /F2 10 Tf 50 700 Td (scha) Tj /Span<</ActualText(ff)>>BDC (m) Tj EMC 50 Tz [800 ( ) -200 (t)] TJ ET', ['schafft']],
  ['nor does one over which the rest of the word is drawn', at(50, 100, 'simple ') + at(86, 100, 's'), ['simples']],
  ['also where a formula left a tiny leading behind', `5 TL ${at(50, 100, 'one two')}${at(50, 112, 'three')}`, ['one two three']],
  ['a label that fills its column ends where the next one has a value beside it', at(50, 100, 'Partition') + at(150, 100, 'none') + at(50, 112, 'in water \\(log\\):') + at(50, 124, 'Self-ignition') + at(150, 124, 'no') + at(50, 136, 'temperature:'), ['Partition in water (log):', 'none', 'Self-ignition temperature:', 'no']],
  ['a long step parts them', at(50, 100, 'one two') + at(50, 120, 'three'), ['one two', 'three']],
  ['so does one that is much longer than another below it, though the first word there is long', at(50, 100, 'Ribera Sur') + at(50, 115, 'Chapnelle-Avignonesi') + at(50, 124, 'Toscana'), ['Ribera Sur', 'Chapnelle-Avignonesi Toscana']],
  ['so does another size', at(50, 100, 'one two') + at(50, 112, 'three', '/F2 12'), ['one two', 'three']],
  ['a heading at another step is cut off', at(50, 100, 'Head', '/F3 10') + at(50, 116, 'one') + at(50, 128, 'two'), ['Head', 'one two']],
  ['a bold line at the same step stays', at(50, 104, 'Head', '/F3 10') + at(50, 116, 'one') + at(50, 128, 'two'), ['Head one two']],
  ['but a heading stands apart from running text, at whatever step', at(50, 100, 'Head', '/F3 10') + at(50, 112, 'A line of running text') + at(50, 124, 'and more.') + at(50, 136, 'Next', '/F3 10'), ['Head', 'A line of running text and more.', 'Next']],
  ['so does a paragraph that begins a little further in', at(50, 100, 'A line of running text') + at(50, 112, 'and more.') + at(58, 124, 'Then the next one goes') + at(50, 136, 'on here.'), ['A line of running text and more.', 'Then the next one goes on here.']],
  ['so it does below a full line, when the text goes on below it otherwise', at(50, 100, 'A line of running text') + at(50, 112, 'and what fills it up.') + at(50, 124, 'Next one', '/F3 10') + at(50, 136, 'Another line goes on here'), ['A line of running text and what fills it up.', 'Next one', 'Another line goes on here']],
  ['also in a column of few words a line, where only the next line shows that it is text', at(50, 100, 'Head', '/F3 10') + at(50, 112, 'Extraordinary considerations') + at(50, 124, 'everywhere prevail. Nobody') + at(50, 136, 'wanted them.') + at(62, 148, 'Notwithstanding everything') + at(50, 160, 'else, they stay.'), ['Head', 'Extraordinary considerations everywhere prevail. Nobody wanted them.', 'Notwithstanding everything else, they stay.']],
  ['so it does where lines have no room for more than three words', at(50, 100, 'One that says a') + at(50, 112, 'little here.') + at(60, 124, 'Then comes more') + at(50, 136, 'and some more.'), ['One that says a little here.', 'Then comes more and some more.']],
  ['sections without room between them begin with their numbers', ['\\247 1 One is due.', '\\247 2 The other goes on', 'in here as \\247 1 says.', '\\247 3 That is all.'].map((line, row) => at(50, 100 + 12 * row, line)).join(''), ['\u00a7 1 One is due.', '\u00a7 2 The other goes on in here as \u00a7 1 says.', '\u00a7 3 That is all.']],
  ['so do footnotes, but no sentence that runs on with a date', ['1 See above.', '2 This was said on', '3 May and is true.', '3 See below.'].map((line, row) => at(50, 100 + 12 * row, line)).join(''), ['1 See above.', '2 This was said on 3 May and is true.', '3 See below.']],
  ['and a first line below a full one, when the text goes back below it', at(50, 100, 'A line of running text') + at(50, 112, 'and what fills it up.') + at(62, 124, 'Then the next one goes') + at(50, 136, 'on here.'), ['A line of running text and what fills it up.', 'Then the next one goes on here.']],
  ['and short paragraphs at twice the usual step', [0, 1].map(part => at(74, 100 + 66 * part, 'This is a first line of') + at(50, 122 + 66 * part, 'something that goes on and is') + at(50, 144 + 66 * part, 'over.')).join(''), Array(2).fill('This is a first line of something that goes on and is over.')],
  ['and a footnote, with its raised number before it', at(50, 100, 'A line of running text that') + at(50, 109, '1', '/F2 6') + at(53.6, 112.5, 'Some One, in all his books.'), ['A line of running text that', '1', 'Some One, in all his books.']],
  ['a longer step than those above it parts lines, however small', at(50, 100, 'aa') + at(50, 108, 'bb') + at(50, 123, 'cc'), ['aa bb', 'cc']],
  ['columns', at(50, 100, 'a1') + at(90, 100, 'b1') + at(50, 112, 'a2') + at(90, 112, 'b2'), ['a1 a2', 'b1 b2']],
  ['an indented line stays in its column', [0, 1, 2, 3].map(row => at(50, 100 + 12 * row, 'aaaaaaaaaaa') + at(row === 3 ? 133 : 125, 100 + 12 * row, 'bbbbbbbbbbb')).join(''), ['aaaaaaaaaaa '.repeat(4).trim(), 'bbbbbbbbbbb '.repeat(4).trim()]],
  ['also beside a longer line', [0, 1, 2].map(row => at(50, 100 + 12 * row, row === 1 ? 'aaaaaaaaaaaaaa' : 'aaaaaaa') + at(row === 1 ? 150 : 140, 100 + 12 * row, 'bbbbbbbbbbb')).join(''), ['aaaaaaa aaaaaaaaaaaaaa aaaaaaa', 'bbbbbbbbbbb '.repeat(3).trim()]],
  ['so does a line that happens to stand level with the other column', at(50, 100, 'aaaaaaaaaaa') + [-1, 0, 1].map(row => at(130, 100 + 12 * row, 'bbbbbbbbbbb')).join(''), ['bbbbbbbbbbb '.repeat(3).trim(), 'aaaaaaaaaaa']],
  ['ragged columns part at a narrow gutter', [0, 1, 2].map(row => at(50 + 3 * row, 100 + 12 * row, 'aaaaaaaaaaa') + at(135, 100 + 12 * row, 'bbbbbbbbbbb')).join(''), ['aaaaaaaaaaa '.repeat(3).trim(), 'bbbbbbbbbbb '.repeat(3).trim()]],
  ['justified ones at a narrower one', [0, 1, 2].map(row => at(50, 100 + 12 * row, 'aaaaaaaaaaa') + at(126, 100 + 12 * row, 'bbbbbbbbbbb')).join(''), ['aaaaaaaaaaa '.repeat(3).trim(), 'bbbbbbbbbbb '.repeat(3).trim()]],
  ['columns part where the page draws something else between them, though only their last lines are level', at(50, 100, 'aaaaaaaaaa') + at(50, 112, 'aaaaaaaaaa') + at(125, 20, 'title') + at(125, 112, 'bbbbbbbbbb'), ['title', 'aaaaaaaaaa aaaaaaaaaa', 'bbbbbbbbbb']],
  ['columns of figures part where they end', ['10', '9', '8'].map((hours, row) => at(50, 100 + 24 * row, 'Work') + at(130 - 6 * hours.length, 100 + 24 * row, hours) + at(138, 100 + 24 * row, `1${row}.50`)).join(''), ['Work', '10', '10.50', 'Work', '9', '11.50', 'Work', '8', '12.50']],
  ['a Hindi vowel sign belongs to the letter drawn before it, also where it stands over the next', at(50, 100, 'f', '/F4 10') + at(58, 100, 'g', '/F4 10') + at(56, 100, ', a'), ['\u091c\u0942, a']],
  ['the two parts in which Word draws a Thai vowel are one letter', at(50, 100, 'inj', '/F4 10'), ['\u0e21\u0e33']],
  ['room beside a Chinese letter is no blank', at(50, 100, '26') + at(64, 100, 'h', '/F4 10') + at(72, 100, '9'), ['26\u5e749']],
  ['a column is told from a long cell close before it', at(50, 100, 'a1') + at(90, 100, 'b1') + at(50, 112, 'longer') + at(90.5, 112, 'b2'), ['a1 longer', 'b1 b2']],
  ['also where a blank ends the cell', at(50, 100, 'ab') + at(90, 100, 'cd') + at(51.8, 112, 'abcde ') + at(90, 112, 'ef'), ['ab abcde ', 'cd ef']],
  ['close cells stay one line', at(50, 100, 'a1') + at(66, 100, 'b1'), ['a1 b1']],
  ['unless a rule stands between them', at(50, 100, 'a1') + at(66, 100, 'b1') + '64 690 m 64 712 l S', ['a1', 'b1']],
  ['also a filled one, which needn\u2019t stand in the middle', at(50, 100, 'a1') + at(76, 100, 'b1') + '64 690 0.5 22 re f', ['a1', 'b1']],
  ['nor the frame of a word of code amid its sentence', at(50, 100, 'call ') + at(84, 100, 'open') + at(111.5, 100, ' and go') + '81 696 30 13 re S', ['call open and go']],
  ['also at the end of its line', at(50, 100, 'call ') + at(84, 100, 'open') + '81 696 30 13 re S', ['call open']],
  ['also where no blanks are drawn beside it', at(50, 100, 'call') + at(84, 100, 'open') + at(116, 100, 'and go') + '81 696 30 13 re S', ['call open and go']],
  ['but those of cells, which share a side', at(50, 100, 'a1') + at(67, 100, 'b1') + '48 690 17 20 re S 65 690 17 20 re S', ['a1', 'b1']],
  ['but not one that cuts a word', at(50, 100, 'wo') + at(62.1, 100, 'rd') + '62 690 m 62 712 l S', ['word']],
  ['a number that stands across a column\u2019s start is whole', at(50, 100, 'a1') + at(90, 100, 'b1') + at(54, 112, '123456') + at(90.3, 112, '789'), ['a1 123456789', 'b1']],
  ['a sum and its limits stand in their line', at(50, 100, 'so ') + at(68, 90, 'S', '/F6 10') + at(68, 85, 'n', '/F2 7') + at(66, 112, 'k=1', '/F2 7') + at(80, 100, 'ak'), ['so k=1Snak']],
  ['an exponent may stand beside a large sign', at(50, 100, 'so ') + at(68, 90, 'S', '/F6 10') + at(74.5, 91.5, '2', '/F2 7'), ['so S2']],
  ['also a negative one, behind a tall bracket', at(50, 112, 'so ') + at(68, 98, '\\)', '/F6 10') + at(74, 100.3, '-', '/F3 7') + at(78.2, 100.3, '3', '/F2 7') + at(86, 112, 'is'), ['so )-3 is']],
  ['and a product', at(50, 100, 'so a') + at(74, 96, 'n', '/F2 7') + at(78.2, 96, '\\264', '/F3 7') + at(82.4, 96, 'm', '/F2 7'), ['so an\u00b7m']],
  ['and have one of its own', at(50, 100, 'of R') + at(74, 96, 'n', '/F2 7') + at(78.2, 93, '2', '/F2 5'), ['of Rn2']],
  ['and follow another one', at(50, 100, 'word') + at(74, 98, '22', '/F2 7') + at(82.4, 95, 'i', '/F2 7'), ['word22i']],
  ['in a formula of several rows, a mark stays with the letter beside it', at(56, 94.5, 'x') + at(56, 100, 'b') + at(62, 98, '2', '/F2 7'), ['x b2']],
  ['a lowered mark is no limit of the sum in the next line', at(50, 100, 'a') + at(56, 102, '0', '/F2 7') + at(50, 114, 'so') + at(62, 104, 'S', '/F6 10') + at(68, 114, 'k'), ['a0 soSk']],
  ['nor is a fraction there', at(50, 100, 'so =') + at(81, 95.7, '1', '/F2 7') + at(79, 103.5, 'TT', '/F2 7') + at(50, 114, 'for ') + at(79, 104, 'S', '/F6 10') + at(85, 114, 'k'), ['so = TT1 for Sk']],
  ['an exponent may have a stroke', at(50, 100, 'so e') + at(74, 96, 't/2', '/F2 7') + at(92, 100, 'is'), ['so et/2 is']],
  ['lines that dots lead to a number stand alone', [0, 1, 2].map(row => at(50, 100 + 12 * row, `Some ${'. '.repeat(9)}${row}`)).join(''), [0, 1, 2].map(row => `Some ${'. '.repeat(9)}${row}`)],
  ['a centred title goes on in its short last line', at(76, 100, 'All We Know of Birds') + at(70, 112, 'And of Every Other One') + at(121, 124, 'Today') + at(151, 120, '*', '/F2 7'), ['All We Know of Birds And of Every Other One Today*']],
  ['a name in a line of its own stays amid its sentence', at(50, 100, 'We hereby appoint in this matter') + at(110, 109, 'JANE DOE') + at(50, 118, 'as our attorney for good.'), ['We hereby appoint in this matter', 'JANE DOE', 'as our attorney for good.']],
  ['nor does a text go on past a longer line that begins further out', at(62, 100, 'We hereby appoint in this matter') + at(30, 112, 'JANE DOE and nobody else in the whole wide world') + at(62, 124, 'as our attorney for good.'), ['We hereby appoint in this matter', 'JANE DOE and nobody else in the whole wide world as our attorney for good.']],
  ['names of one length are no column before the dots behind them', [1, 2, 3, 4].map(row => at(50, 82 + 18 * row, `The release ${row}`) + at(137, 82 + 18 * row, '. . . . . . . .') + at(240, 82 + 18 * row, '7')).join(''), [1, 2, 3, 4].map(row => `The release ${row} . . . . . . . . 7`)],
  ['a chapter does not go on in its first section', at(50, 100, '1. Users') + at(236, 100, '7') + at(68, 112, '1.1. Their rights . . . . . . . 7'), ['1. Users', '7', '1.1. Their rights . . . . . . . 7']],
  ['nor are page numbers one, below that of a chapter without dots', at(50, 100, 'Users') + at(236, 100, '7') + at(50, 130, 'Their rights') + at(137, 130, '. . . . . . . .') + at(236, 130, '7'), ['Users', '7', 'Their rights . . . . . . . . 7']],
  ['letters of another font, drawn after those beside them', at(50, 100, 'M) -600 (ller) -600 (S) -600 (hne') + at(56, 100, 'u) -3600 (o', '/F3 10'), ['Muller Sohne']],
  ['and those that one run draws at both ends of a line, around the words of others', at(50, 100, 'in ) -10800 (here') + at(68, 100, 'old ', '/F3 10') + at(92, 100, 'towns ') + at(128, 100, 'and ', '/F3 10'), ['in old towns and here']],
  ['a line that begins with a name reads as those around it', at(50, 100, 'cbacba', '/F4 10') + at(50, 112, 'ba', '/F4 10') + at(68, 112, 'xyz'), ['אבגאבג xyz אב']],
  ['a joiner behind the letter at whose edge it begins', at(50, 100, 'ba', '/F4 10') + at(50.2, 100, 'd', '/F4 10'), ['אב\u200c']],
  ['a vowel sign between two letters', at(50, 100, 'b', '/F4 10') + at(55.9, 100, 'e', '/F4 10') + at(56, 100, 'a', '/F4 10'), ['א\u05b8ב']],
  ['blanks and full stops of another font, all drawn in one run', at(62, 100, ' ) -1800 ( ) -1800 (.', '/F3 10') + at(50, 100, 'ab) -600 (cde) -600 (fgh'), ['ab cde fgh.']],
  ['an accent that is drawn by itself is read with its letter', at(50, 100, 'Z') + at(56, 100.4, '^') + at(56, 100, 'ahler'), ['Z\u00e2hler']],
  ['a raised and a lowered letter of a logo stay in their word', at(50, 100, 'L') + at(52, 98.1, 'A', '/F2 7') + at(55, 100, 'T') + at(59, 102.2, 'E', '/F2 10') + at(64, 100, 'X is'), ['LATEX is']],
  ['a year that ends a bracket is no number of an item', at(65, 100, 'He lived in the old town \\(1719-') + at(50, 112, '1794\\) and travelled to many places'), ['He lived in the old town (1719- 1794) and travelled to many places']],
  ['a date goes on below an indented first line', at(65, 100, 'This agreement was signed on 27') + at(50, 112, 'February 2026 in Leeds, and is'), ['This agreement was signed on 27 February 2026 in Leeds, and is']],
  ['a sentence goes on below its indented first line in another font', at(65, 100, 'Here some words are of weight:') + at(50, 112, 'this must be done before the rest', '/F3 10'), ['Here some words are of weight: this must be done before the rest']],
  ['and further in than its first line, as in a list of references', at(50, 100, 'Some One. 2010. A long list of the') + at(65, 112, 'things that were never written.'), ['Some One. 2010. A long list of the things that were never written.']],
  ['also by more than a first line is set in, where it is a sentence', at(50, 100, 'Examples: some of the many words') + at(108, 112, 'and what else there is'), ['Examples: some of the many words and what else there is']],
  ['and below a first line that begins with a figure or a small letter', at(65, 100, 'i=4. On this one it calls the') + at(50, 112, 'other part of it once more.'), ['i=4. On this one it calls the other part of it once more.']],
  ['also where the next line begins with a name below the middle of the first', at(68, 100, 'He submits all of this under Rule of') + at(50, 112, 'Appellate Procedure 28 to the court of it') + at(50, 124, 'today.'), ['He submits all of this under Rule of Appellate Procedure 28 to the court of it today.']],
  ['and where the names in a list of sources go on further in', at(50, 100, 'Black and Some One. The Use of United') + at(65, 112, 'Court Precedent for all of us') + at(50, 124, 'White and Any One. The Names of Most') + at(65, 136, 'Plants in the Gardens of us'), ['Black and Some One. The Use of United Court Precedent for all of us', 'White and Any One. The Names of Most Plants in the Gardens of us']],
  ['but what may be chosen below a question does not', at(50, 100, 'How would you like to have all of it') + at(65, 112, 'Direct deposit') + at(65, 124, 'Bank account'), ['How would you like to have all of it', 'Direct deposit Bank account']],
  ['a term of a glossary stands apart from what explains the one before', ['Letters that are sent by wire.', 'irc', 'Many people who write at one time.'].map((line, row) => at(row === 1 ? 50 : 74, 100 + 12 * row, line)).join(''), ['Letters that are sent by wire.', 'irc', 'Many people who write at one time.']],
  ['also where no full stop ends that', ['A sum that is due at once', 'Deed', 'A paper that shows who owns the house'].map((line, row) => at(row === 1 ? 50 : 74, 100 + 12 * row, line)).join(''), ['A sum that is due at once', 'Deed', 'A paper that shows who owns the house']],
  ['but not the end of a sentence that was broken early', ['Form 6198 to figure the', 'allowable loss from it.', 'Then also see the other form for more'].map((line, row) => at(row === 1 ? 50 : 74, 100 + 12 * row, line)).join(''), ['Form 6198 to figure the allowable loss from it.', 'Then also see the other form for more']],
  ['but nothing new does below such a line', at(86, 100, 's/ Matthew Little, for them') + at(50, 112, 'Counsel for Somebody Else and'), ['s/ Matthew Little, for them', 'Counsel for Somebody Else and']],
  ['nor below one that looks otherwise', at(86, 100, 'What is said in here and there', '/F3 10') + at(50, 112, 'Another line of text goes on here'), ['What is said in here and there', 'Another line of text goes on here']],
  ['a last word may end before its first line begins', at(86, 100, 'He said that all of it was') + at(50, 112, 'there.'), ['He said that all of it was there.']],
  ['also below an item', at(86, 100, '\\(a\\) He said that all of it was') + at(50, 112, 'there.'), ['(a) He said that all of it was there.']],
  ['also where a sentence ends with its full first line', at(62, 100, '1. The rent is due in May.') + at(50, 112, 'The tenant pays for all of it.'), ['1. The rent is due in May. The tenant pays for all of it.']],
  ['goods of an invoice are its rows, though they begin small and are alike in length', ['cleaning of all the rooms', 'two keys for the back door'].map((goods, row) => at(50, 100 + 20 * row, goods) + at(250, 100 + 20 * row, `${row + 2}9.50`)).join(''), ['cleaning of all the rooms', '29.50', 'two keys for the back door', '39.50']],
  ['an item goes on a little further in, whatever it goes on with', at(50, 100, '1. It is said by the') + at(68, 112, 'Company here'), ['1. It is said by the Company here']],
  ['and below an indented first line that a correction has left short', at(74, 100, 'Here are some words of it') + at(50, 112, 'that go on below and reach much further to the right'), ['Here are some words of it that go on below and reach much further to the right']],
  ['a note in the margin is none of the text beside it', at(50, 100, 'A text that goes on') + at(50, 112, 'for some more lines') + at(20, 124, 'note', '/F2 8') + at(50, 124, 'beside what a margin') + at(50, 136, 'has to say about it.'), ['A text that goes on for some more lines beside what a margin has to say about it.', 'note']],
  ['nor are notes beside most of its lines', at(50, 100, 'A text that goes on') + ['one', 'two', 'six'].map((note, row) => at(28.6, 112 + 12 * row, note, '/F2 8') + at(50, 112 + 12 * row, 'beside some notes')).join(''), ['A text that goes on beside some notes beside some notes beside some notes', 'one two six']],
  ['nor is one close behind its lines', ['A text that goes on', 'for some more lines', 'beside what the one', 'has to say about it'].map((line, row) => at(50, 100 + 12 * row, line)).join('') + at(173, 112, 'note', '/F2 8'), ['A text that goes on for some more lines beside what the one has to say about it', 'note']],
  ['nor the number of an item', at(50, 88, 'above it') + ['ii', 'iii', 'iv', 'vi'].map((number, row) => at(44 - 6 * number.length, 100 + 12 * row, `${number}.`) + at(57, 100 + 12 * row, 'an item')).join(''), ['above it', 'ii. an item', 'iii. an item', 'iv. an item', 'vi. an item']],
  ['but the number of a page belongs to the dots that lead to it', [0, 1, 2, 3].map(row => at(50, 100 + 12 * row, `Some${' .'.repeat(9)}`) + at(192, 100 + 12 * row, `${row}`)).join(''), [0, 1, 2, 3].map(row => `Some${' .'.repeat(9)} ${row}`)],
  ['so does its letter, behind lines that have one, too', [0, 1, 2, 3].map(row => at(20, 100 + 12 * row, 'x') + at(50, 100 + 12 * row, `Some${' .'.repeat(9)}`) + at(192, 100 + 12 * row, 'F')).join(''), ['x x x x', Array(4).fill(`Some${' .'.repeat(9)} F`).join(' ')]],
  ['an item of the second column keeps its number', [0, 1, 2].map(row => at(50, 100 + 12 * row, 'some lines') + (row === 1 ? at(164, 112, '\\(b\\)') : '') + at(194, 100 + 12 * row, 'and others')).join(''), ['some lines some lines some lines', 'and others', '(b) and others and others']],
  ['a word below the indented start of a column\u2019s paragraph stays in its line', at(50, 100, 'left') + at(122, 100, 'Indented text') + at(50, 112, 'more') + at(110, 112, 'a') + at(120.5, 112, 'word and more'), ['left more', 'Indented text a word and more']],
  ['a raised and a lowered mark share their place', at(50, 100, 'a') + at(56, 96, '2', '/F2 7') + at(56, 102, 'i', '/F2 7') + at(61, 100, 'b'), ['ai2b']],
  ['a bullet stands alone and begins an item', at(62, 88, 'above') + at(50, 100, '*') + at(62, 100, 'item'), ['above', '*', 'item']],
  ['so does any sign of a symbol font', `/Span<</ActualText<FEFFF06E>>>BDC ${at(50, 100, 'n')} EMC ${at(62, 100, 'item')}`, ['\uf06e', 'item']],
  ['a stretched line is one, however far its words stand apart', [50, 206].map(x => at(x, 100, 'What fills a whole line') + at(x, 112, 'Things') + at(x + 90, 112, 'standing') + at(x, 124, 'extraordinarily far off.')).join(''), Array(2).fill('What fills a whole line Things standing extraordinarily far off.')],
  ['but not the row of a table, below which there is room', at(50, 100, 'What fills a whole line') + at(50, 112, 'Things') + at(140, 112, 'standing') + at(50, 124, 'Other') + at(140, 124, 'things'), ['What fills a whole line Things Other', 'standing things']],
  ['text that lies on other text is no one line with it', at(50, 100, 'A sentence that has grown into') + at(80, 100, 'Best regards,'), ['A sentence that has grown into', 'Best regards,']],
  ['also two lines apart in a font with tall lines, however few there are', at(50, 100, 'This goes on and on and on,') + at(50, 128, 'and then some more, but is') + at(50, 156, 'over soon.'), ['This goes on and on and on, and then some more, but is over soon.']],
  ['also where only one of them begins with a small letter, as in German', ['Alle Leute haben hier im Land', 'Rechte auf den gleichen Schutz', 'durch das Gesetz zu erheben.'].map((line, row) => at(50, 100 + 21 * row, line)).join(''), ['Alle Leute haben hier im Land Rechte auf den gleichen Schutz durch das Gesetz zu erheben.']],
  ['from right to left, a lone bracket is named as the others are, by its shape', at(50, 100, '\\(abc\\)', '/F4 10') + at(50, 140, 'b \\(a', '/F4 10'), ['(\u05d2\u05d1\u05d0)', '\u05d0) \u05d1']],
  ['from right to left, between a year and a name', at(50, 100, 'abc abc abc', '/F4 10') + at(50, 130, 'Bern') + at(80, 130, 'abc', '/F4 10') + at(104, 130, '2023'), ['\u05d2\u05d1\u05d0 \u05d2\u05d1\u05d0 \u05d2\u05d1\u05d0', '2023 \u05d2\u05d1\u05d0 Bern']],
  ['from right to left, a first line is set in from the right', at(50, 100, 'abc abc abc abc abc abc', '/F4 10') + at(50, 112, 'abc abc abc abc abc abc abc', '/F4 10'), [Array(13).fill('\u05d2\u05d1\u05d0').join(' ')]],
  ['and a short last line, with room below it, ends the paragraph', at(50, 100, 'abc abc abc abc abc abc', '/F4 10') + at(164, 112, 'abc', '/F4 10') + at(50, 129, 'abc abc abc abc abc abc', '/F4 10') + at(50, 141, 'abc abc abc abc abc abc', '/F4 10'), [Array(7).fill('\u05d2\u05d1\u05d0').join(' '), Array(12).fill('\u05d2\u05d1\u05d0').join(' ')]],
  ['where lines have one middle, the room above tells that a sentence goes on', [[3, 100], [15, 130], [7, 142]].map(([words, down]) => at(303 - 12 * words!, down!, 'abc '.repeat(words!).trim(), '/F4 10')).join(''), [3, 22].map(words => Array(words).fill('\u05d2\u05d1\u05d0').join(' '))],
  ['the items of a list begin at the right, whatever their length', at(50, 100, 'abc abc abc abc abc abc .2', '/F4 10') + at(50, 112, 'abc abc abc abc abc abc .3', '/F4 10') + at(146, 124, 'abc abc .4', '/F4 10'), [5, 5, 1].map((words, item) => `${item + 2}. ${Array(words + 1).fill('\u05d2\u05d1\u05d0').join(' ')}`)],
  ['what stands beside a line, half a line lower, is another cell', at(100, 100, 'This says that all is well') + at(70, 106, 'AA') + at(100, 112, 'and stays so'), ['This says that all is well and stays so', 'AA']],
  ['also in Thai, which has no blanks between words', at(50, 100, 'ij'.repeat(15), '/F4 10') + at(50, 112, 'ij'.repeat(5), '/F4 10') + at(50, 129, 'ij'.repeat(15), '/F4 10') + at(50, 141, 'ij'.repeat(15), '/F4 10'), [[15, 5], [15, 15]].map(lines => lines.map(words => '\u0e21\u0e32'.repeat(words)).join(' '))],
  ['also in Hebrew, which has no small letters', [100, 122, 144].map(down => at(50, down, 'abc abc abc abc abc abc', '/F4 10')).join(''), [Array(18).fill('גבא').join(' ')]],
  ['a rule below a cell ends it, though the text below the table is wider', at(50, 100, 'a cell') + '50 697 60 0.5 re f ' + at(50, 114, 'What goes on below the table here'), ['a cell', 'What goes on below the table here']],
  ['lines that stand twice as far apart as usual are one paragraph, with its indented first', at(65, 100, 'Everything that is said up here,') + ['goes on in the line below it there', 'and in the one that comes after', 'it as well.'].map((line, row) => at(50, 122 + 22 * row, line)).join(''), ['Everything that is said up here, goes on in the line below it there and in the one that comes after it as well.']],
  ['text that is struck twice reads once', at(50, 100, 'UNITED STATES') + at(50.4, 100, 'UNITED STATES'), ['UNITED STATES']],
  ['so does text whose first letter is struck by itself', at(50, 100, 'U') + at(50.2, 100, 'UNITED') + at(56.4, 100, 'NITED'), ['UNITED']],
  ['… also a little lower', at(50, 100, 'Filete de pollo') + at(50.8, 98.7, 'Filete de pollo'), ['Filete de pollo']],
  ['a minus sign does not', at(50, 100, '-') + at(62, 100, '5.00'), ['- 5.00']],
  ['small lines beside a title are read one after the other, also letter by letter', at(50, 100, 'Title', '/F2 20') + [...'cd'].map((letter, i) => at(200 + 5 * i, 100, letter, '/F2 8')).join('') + [...'ab'].map((letter, i) => at(201 + 5 * i, 89, letter, '/F2 8')).join(''), ['ab cd', 'Title']],
  ['an item goes on below its text, however far that stands from its number', at(50, 100, '\\(b\\)') + at(80, 100, 'the second') + at(80, 112, 'case'), ['(b) the second case']],
  ['a lowered mark does too where the other column stands higher', at(50, 100, 'the words of a column') + at(300, 102.6, 'CO') + at(312.3, 105, '2', '/F2 6') + at(318, 102.6, 'is'), ['the words of a column', 'CO2 is']],
  ['or leads it', at(50, 100, 'the') + at(76, 96, '1', '/F2 6') + at(79.6, 100, 'H line'), ['the 1H line']],
  ['small capitals stay in their word beside a column that stands higher', at(50, 100, 'the words of a column') + at(300, 102.6, 'by R') + at(324.1, 102.6, 'UNNER', '/F2 8') + at(348.2, 102.6, ' and'), ['the words of a column', 'by RUNNER and']],
  ['also among Japanese letters, which are set smaller', at(50, 100, 'L') + at(52, 98.1, 'A', '/F2 7') + at(55, 100, 'T') + at(59, 102.2, 'E', '/F2 10') + at(64, 100, 'X') + at(70, 100, 'hhhhhhhh', '/F4 9.6'), ['LATEX年年年年年年年年']],
  ['a raised mark follows its word', at(50, 100, 'word') + at(74, 97, '1', '/F2 6'), ['word1']],
  ['gaps read as spaces, kerning does not', at(50, 100, 'Trace)-250(ba)-40(sed )-300(JIT'), ['Trace based JIT']],
  ['a glyph that is named a no-break space reads as a space', at(50, 100, 'a\\240b', '/F5 10'), ['a b']],
  ['spaced-out letters stay a word', `2 Tc ${at(50, 100, 'TITLE')}`, ['TITLE']],
  ['but figures so far apart are those of three columns', `55 Tc ${at(50, 100, '707')}`, ['7 0 7']],
  ['a spacing that is taken back inside words makes gaps', `3 Tc ${at(50, 100, 'o)300(n)300(et)300(w)300(o')}`, ['one two']],
  ['a span gives its text once', `/Span<</ActualText(whole)>>BDC ${at(50, 100, 'x')}${at(56, 100, 'y')} EMC`, ['whole']],
  ['right to left, with two numbers', at(50, 100, '34 12 ') + at(86, 100, 'c)-400(ba', '/F4 10'), ['אב ג 12 34']],
  ['right to left within a line', at(50, 100, 'To ') + at(68, 100, 'c ba', '/F4 10') + at(92, 100, ' \\(') + at(104, 100, 'ba', '/F4 10') + at(116, 100, '\\) now'), ['To אב ג (אב) now']],
  ['right to left, with a name at its start', at(50, 100, 'aba cbc ac', '/F4 10') + at(116, 100, 'Jo'), ['Jo גא גבג אבא']],
  ['a first line in small capitals stays with the next', at(50, 100, 'LAW', '/F2 7') + at(66, 100, 'says a word') + at(50, 112, 'and more'), ['LAW says a word and more']],
  ['lines that are held at their ends join', ['and then it was as dark as', 'it ever gets out here in any', 'of the nights'].map((line, row) => at(400 - 6 * line.length, 100 + 12 * row, line)).join(''), ['and then it was as dark as it ever gets out here in any of the nights']],
  ['also where a sentence begins among them', ['and then it was as dark as it gets.', 'Then the others came in', 'and went with us all the way'].map((line, row) => at(400 - 6 * line.length, 100 + 12 * row, line)).join(''), ['and then it was as dark as it gets. Then the others came in and went with us all the way']],
  ['an indented first line stays with its narrow column', at(65, 100, 'He had no more') + at(50, 112, 'Time for either') + at(50, 124, 'of the two.'), ['He had no more Time for either of the two.']],
  ['also where a hyphen divides its only word', at(65, 100, 'Hard-') + at(50, 112, 'ware'), ['Hard- ware']],
  ['short lines of an address do not', ['Old Road', 'Little Town AB'].map((line, row) => at(400 - 6 * line.length, 100 + 12 * row, line)).join(''), ['Old Road', 'Little Town AB']],
  ['labels that are held there do not', ['Net sum', 'Tax on all of it', 'All'].map((line, row) => at(400 - 6 * line.length, 100 + 18 * row, line)).join(''), ['Net sum', 'Tax on all of it', 'All']],
  ['letters that stand one below the other, in columns from the right', [...'一二三四五六'].map((letter, i) => `/Span<</ActualText<FEFF${letter.charCodeAt(0).toString(16)}>>>BDC ${at(i < 3 ? 80 : 68, 100 + 10 * (i % 3), 'x')} EMC`).join(''), ['一二三四五六']],
  ['letters that climb one by one', at(90, 100, 'level words') + [...'up'].map((letter, i) => `BT /F2 10 Tf 0 1 -1 0 60 ${600 + 6 * i} Tm (${letter}) Tj ET `).join(''), ['level words', 'up']],
  ['a sign of a drawing that stands on end, beside a label', at(50, 100, 'C6') + 'BT /F2 10 Tf 0 1 -1 0 76 700 Tm (+) Tj ET', ['C6', '+']],
  ['an own box is one paragraph', `/PellixTextBox_1 BMC ${at(50, 100, 'far')}${at(300, 400, 'apart')} EMC`, ['far apart']],
])('%s', (_, content, texts) => {
  expect(paragraphsOf(content).map(({ text }) => text)).toEqual(texts);
});

test.each([
  ['a blank line divides', at(50, 128, ' ') + at(50, 142, 'four'), ['one two three', ' ', 'four']],
  [
    'so does a line of underscores, as below a header',
    at(50, 128, '_'.repeat(14)) + at(50, 142, 'four'),
    ['one two three', '_'.repeat(14), 'four'],
  ],
  ['so does a stroked rule', '45 696 m 200 696 l S', ['one two', 'three']],
  ['and a filled one', '45 696 155 0.5 re f', ['one two', 'three']],
  [
    'and the figures beside each row of a table',
    at(200, 100, '12.50') + at(206, 114, '7.00'),
    ['one two', '12.50', 'three', '7.00'],
  ],
  [
    'but not those of a table that stands beside running text',
    [0, 1, 2]
      .map(row => at(300, 300 + 14 * row, 'full lines of running text') + at(500, 300 + 14 * row, `${row * 7}.5`))
      .join(''),
    ['one two three', Array(3).fill('full lines of running text').join(' '), '0.5', '7.5', '14.5'],
  ],
  [
    'nor a year that ends a sentence',
    at(50, 128, '2020.') + at(50, 200, 'as in the year') + at(50, 214, '2020'),
    ['one two three 2020.', 'as in the year 2020'],
  ],
  ['nor a number that a hyphen leads to', at(50, 200, 'MRH/S-') + at(50, 214, '16'), ['one two three', 'MRH/S- 16']],
  ['nor the numbers of the lines', at(20, 100, '7') + at(20, 114, '8'), ['7 8', 'one two three']],
  [
    'nor a year below its day in a narrow cell',
    at(50, 200, 'what is due and') + at(200, 200, '3 May') + at(50, 214, 'when it is') + at(200, 214, '2025'),
    ['one two three', 'what is due and when it is', '3 May 2025'],
  ],
  [
    'also where the month has a line of its own',
    [
      ['what is due and', '27'],
      ['when it is,', 'February'],
      ['with costs', '2025'],
    ]
      .map(([left, right], row) => at(50, 200 + 14 * row, left!) + at(200, 200 + 14 * row, right!))
      .join(''),
    ['one two three', 'what is due and when it is, with costs', '27 February 2025'],
  ],
  ['and a bullet that is drawn as a shape', '40 687 4 4 re f', ['one two', 'three']],
  ['but not a chart\u2019s bar before it', '34 680 10 12 re f', ['one two three']],
  ['an underline does not', '50 696 42 0.5 re f', ['one two three']],
  [
    'and the number of a list',
    at(56, 200, '9. one') + at(50, 214, '10. two') + at(50, 300, 'as it says in') + at(50, 314, '7. of it'),
    ['one two three', '9. one', '10. two', 'as it says in 7. of it'],
  ],
  ['nor the edge of a background', '45 696 155 14 re f', ['one two three']],
  ['nor a rule in another column', '200 696 m 400 696 l S', ['one two three']],
  [
    'but a line of a table that is drawn in one go, however far it reaches over the words',
    '48 680 60 30 re 48 696 m 108 696 l 95 680 m 95 710 l S',
    ['one two', 'three'],
  ],
])('for the editor, %s', (_, between, texts) => {
  const { model } = readContent(at(50, 100, 'one two') + at(50, 114, 'three') + between, FONTS);
  expect(detectParagraphs(model).map(({ text }) => text)).toEqual(texts);
});

/** In thousandths of a point at size 10, as TeX sets a row of its tables. */
const cells = (row: number, ...texts: string[]) =>
  at(
    50,
    100 + 14 * row,
    texts.map((text, column) => `${text})${column < texts.length - 1 ? 600 * text.length - 6000 : 0}(`).join(''),
  );
const typed = (name: string, price: string) => `${name}${' '.repeat(30 - name.length)}${price}`;

// prettier-ignore
test.each([
  ['rows whose cells typed blanks lead to', [typed('ICED COFFEE', 'S/10'), typed('CAKE', 'S/8')], true],
  ['those of a timetable', ['12:04 12:34 13:04', '12:19 12:49 13:19'], true],
  ['labels of what stands beside them', ['Online chat:', 'Telephone:'], true],
  ['but no sentence with a blank to fill in', ['signed on the             day of', 'this year in the           , to'], false],
  ['nor a list of pages', ['on pages 12, 34, 56, and also on', 'the pages 78, 90, 11, and that is'], false],
])('for the editor, entries of a list are paragraphs of their own: %s', (_, lines, areParted) => {
  const { model } = readContent(lines.map((line, row) => at(50, 100 + 12 * row, line)).join(''), FONTS);
  expect(detectParagraphs(model)).toHaveLength(areParted ? lines.length : 1);
});

test('for the editor, words below each other in three rows show a table without lines, and two alike values a list', () => {
  const pupils = cells(0, '10', 'Kurz', 'Max') + cells(1, '15', 'Betz', 'Lisa') + cells(2, '22', 'Muth', 'Ali');
  const dishes = ['tea with milk', 'cake of plums'].map(
    (dish, row) => at(50, 300 + 14 * row, dish) + at(200, 300 + 14 * row, `${row ? 16 : 25}0g | 590`),
  );
  const { model } = readContent(pupils + dishes.join(''), FONTS);
  expect(detectParagraphs(model).map(({ text }) => text)).toEqual([
    '10 Kurz Max',
    '15 Betz Lisa',
    '22 Muth Ali',
    'tea with milk',
    '250g | 590',
    'cake of plums',
    '160g | 590',
  ]);
});

test('for the editor, room between paragraphs parts them, unless a line runs on below it', () => {
  const lines = [
    'Dear Sir,',
    'We have read all of it',
    'and agree with you.',
    'Please call us on the',
    'Monday after that.',
    'Yours',
  ];
  const steps = [0, 19, 32, 51, 70, 89];
  const { model } = readContent(lines.map((line, index) => at(50, 100 + steps[index]!, line, '/F2 11')).join(''), FONTS);
  expect(detectParagraphs(model).map(({ text }) => text)).toEqual([
    'Dear Sir,',
    'We have read all of it and agree with you.',
    'Please call us on the Monday after that.',
    'Yours',
  ]);
});

// As court papers and contracts set them: the first line is indented, the next begins at the margin.
// prettier-ignore
test.each([
  ['with an inch between number and text', at(86, 100, '4.') + at(146, 100, 'The tenant was served with it on') + at(50, 112, 'the third day of March and') + at(50, 124, 'has paid.'), ['4. The tenant was served with it on the third day of March and has paid.']],
  ['also where the next line begins with a name or a figure ends the first', at(86, 100, '\\(a\\) It was brought to the care of') + at(50, 112, 'Judge Smith, who read it.') + at(86, 124, '\\(b\\) He wrote it down on March 3') + at(50, 136, 'and sent it on.'), ['(a) It was brought to the care of Judge Smith, who read it.', '(b) He wrote it down on March 3 and sent it on.']],
  ['with a clause\u2019s number', at(86, 100, '12.1') + at(146, 100, 'The tenant keeps all of this in') + at(50, 112, 'good order.'), ['12.1 The tenant keeps all of this in good order.']],
  ['with a clause\u2019s number that ends nearer to a place where others begin', at(86, 100, '4.') + at(120, 100, 'It ends on the last day of May.') + at(86, 112, '3.1') + at(120, 112, 'The tenant keeps all of this in') + at(50, 124, 'good order.') + at(86, 136, '3.2') + at(120, 136, 'The tenant pays on the first of') + at(50, 148, 'each month.'), ['4. It ends on the last day of May.', '3.1 The tenant keeps all of this in good order.', '3.2 The tenant pays on the first of each month.']],
  ['though its second line stands a little further below than those around', ['it is said by all who were there', 'it is said by all who were there', 'and by others.'].map((line, row) => at(50, 100 + 22 * row, line)).join('') + at(86, 166, '5. The tenant was served with it on') + at(50, 190.5, 'the third day of March.'), ['it is said by all who were there it is said by all who were there and by others.', '5. The tenant was served with it on the third day of March.']],
  ['but not the rows of a budget, which have such numbers', at(50, 100, '12.1') + at(110, 100, 'Heating and light') + at(50, 112, '12.2') + at(110, 112, 'Telephone'), ['12.1', 'Heating and light', '12.2', 'Telephone']],
  ['nor a number behind a formula, and the next column', at(50, 88, 'As it says in all of the books,') + at(70, 100, 'a = b') + at(218, 100, '\\(16\\)') + at(270, 100, 'this column goes on'), ['As it says in all of the books,', 'a = b', '(16)', 'this column goes on']],
  ['nor the heading above a text', at(86, 100, '1. Facts') + at(50, 112, 'The tenant was served with it on') + at(50, 124, 'the third day.'), ['1. Facts', 'The tenant was served with it on the third day.']],
  ['nor a letter above its column', at(66, 100, '\\(b\\)') + at(50, 112, 'Available'), ['(b)', 'Available']],
  ['nor a line of a form that dots lead to a number', at(80, 100, '1. Married and filing ........ 3') + at(50, 112, 'If you marked it here, stop'), ['1. Married and filing ........ 3', 'If you marked it here, stop']],
  ['nor the label beside an item\u2019s cell', at(50, 100, 'First') + at(110, 100, '1. It is a number on the left of') + at(50, 112, 'value') + at(110, 112, 'the text.'), ['First value', '1. It is a number on the left of the text.']],
  ['also where its names go on further in than the number', at(50, 100, '4. Geerts WH, Heit JA, Clagett GP,') + at(68, 112, 'Wheeler HB: On all of it'), ['4. Geerts WH, Heit JA, Clagett GP, Wheeler HB: On all of it']],
  ['also where its first line is hardly more than a date', at(79, 100, '2. On March 14, 2024, at 7:45,') + at(50, 112, 'defendant Vanderbeck drove a') + at(50, 124, 'truck east on Miller Road.'), ['2. On March 14, 2024, at 7:45, defendant Vanderbeck drove a truck east on Miller Road.']],
  ['but not the room to write on behind a number', at(50, 100, '1.1. __________________') + at(69, 112, 'Street address, if any'), ['1.1. __________________', 'Street address, if any']],
  ['where the year of a judgment begins the next line', at(86, 100, 'He appealed to Jones, 543 U.S. 220') + at(50, 112, '\\(2005\\), and we affirmed it.'), ['He appealed to Jones, 543 U.S. 220 (2005), and we affirmed it.']],
])('a numbered paragraph is one, %s', (_, content, texts) => {
  expect(paragraphsOf(content).map(({ text }) => text)).toEqual(texts);
});

test.each([
  { what: 'a number between the lines, as on pleading paper, parts no sentences', sign: '8', drop: 18, parts: 1 },
  { what: 'a number level with them, as in a form, does', sign: '8', drop: 24, parts: 2 },
  { what: 'so does a blank there', sign: ' ', drop: 24, parts: 2 },
])('in the margin, $what', ({ sign, drop, parts }) => {
  const sentences = ['They met on the third day of March.', 'She left the house on the day after that and never came back.'];
  const lines = [sentences[0]!, 'She left the house on the day after that', 'and never came back.'];
  const content = lines.map((line, row) => at(90, 100 + 12 * row, line)).join('') + at(50, 100 + drop, sign);
  const found = paragraphsOf(content).flatMap(({ text }) => (/\p{L}/u.test(text) ? [text] : []));
  expect(found).toEqual(parts === 1 ? [sentences.join(' ')] : sentences);
});

test('numbers that count the lines are no part of the short ones, however close they stand', () => {
  const lines = [
    'Facts',
    'The tenant was served with it on',
    'the third day of March and',
    'has paid all of the rent that',
    'was due.',
    'May 3',
  ];
  // Browsers draw each digit by itself.
  const numbers = lines.map((_, row) => at(44, 100 + 24 * row, '1') + at(50, 100 + 24 * row, String(2 + row)));
  const content = lines.map((line, row) => numbers[row]! + at(70, 100 + 24 * row, line)).join('');
  const found = paragraphsOf(content).flatMap(paragraph => paragraph.lines.map(({ text }) => text));
  expect(found.filter(text => /\p{L}/u.test(text))).toEqual(lines);
});

test('blanks of an empty frame that stand in a line are no part of it, however far before it', () => {
  const frame = [112, 124].map((down, row) => at(44 - 20 * row, down, ' ')).join('');
  const [paragraph] = paragraphsOf(
    frame + at(86, 100, '1. On that day he gave a speech of') + at(50, 112, 'an hour.') + at(50, 124, 'They were all there.'),
  );
  expect(paragraph!.lines.map(({ layoutBBox }) => layoutBBox[0])).toEqual([86, 50, 50]);
});

test('text that stands twice as far apart as the quotations in it stays whole', () => {
  const text = (down: number) =>
    ['It is said by all who were there', ...Array(3).fill('it is said by all who were there'), 'follows:']
      .map((line, row) => at(row ? 50 : 86, down + 25 * row, line))
      .join('');
  const quotation = [...Array(9).keys()].map(row => at(74, 235 + 12 * row, 'as it was told by the others')).join('');
  expect(paragraphsOf(text(100) + quotation + text(360)).map(({ lines }) => lines.length)).toEqual([5, 9, 5]);
});

test.each([
  ['whose vowel signs are as many as their letters', 'fgfg fgfg fgfg fgfg fgfg'],
  ['that have no blanks between words', 'hhhhhhhhhhhhhhhhhhhhhhhh'],
])('lines one and a half apart are one paragraph, also in scripts %s', (_script, line) => {
  const text = [100, 122, 144, 166].map(down => at(50, down, line, '/F4 10'));
  expect(paragraphsOf(text.join('')).map(({ lines }) => lines.length)).toEqual([4]);
});

test('paragraphs whose last lines are full are parted by their distance, and clauses by their numbers', () => {
  const sentences = [100, 113, 132, 145].map(y => at(50, y, 'All of it is said here.', '/F2 11'));
  expect(paragraphsOf(sentences.join('')).map(({ lines }) => lines.length)).toEqual([2, 2]);
  const clauses = [100, 130].map(
    (y, index) => at(50, y, `1.${index + 1}`) + at(80, y, 'The seller') + at(80, y + 13, 'And buyer'),
  );
  expect(paragraphsOf(clauses.join('')).map(({ text }) => text)).toEqual([
    '1.1 The seller And buyer',
    '1.2 The seller And buyer',
  ]);
});

/** Lines that end at one place, but for the third, where `more` is put in. */
const stretched = (down: number, more = ' ') =>
  [
    'It is said by all who were there too',
    'and by all others who had been there',
    `for it had${more}been seen by all of those`,
    'at last.',
  ]
    .map((line, row) => at(50, down + 12 * row, line))
    .join('');
const RAGGED = [
  'What is said here',
  'is ragged, as one can see',
  'by all of its lines that',
  'end somewhere else, or else',
  'nowhere.',
];

// prettier-ignore
test.each([
  ['equal edges', at(50, 100, 'aaaa') + at(50, 112, 'bbbb'), { alignment: 'justified', leading: 12 }],
  ['equal centres', at(50, 100, 'aaaa') + at(56, 112, 'bb'), { alignment: 'centre' }],
  ['one line in the middle of the page', `3 TL ${at(288, 100, 'aaaa')}`, { alignment: 'centre', leading: 12 }],
  ['one that a blank behind it moves out of the middle', at(289.4, 100, 'aaaa'), { alignment: 'centre' }],
  ['a title that begins by chance where a line far below does', inMiddle(100, 'The title of it all') + at(50, 300, 'Other text') + at(243, 700, 'A number'), { alignment: 'centre' }],
  ['the longest of several centred lines, which begins by chance where a label does', ['The longest line is as long as fifty letters long.', 'This is to say that', 'all of them are centred here', 'just so', 'on the same page'].map((line, row) => inMiddle(100 + 20 * row, line)).join('') + at(150, 300, 'A label'), { alignment: 'centre' }],
  ['a Hebrew title with blanks behind it', at(255, 100, '   abc abcba', '/F4 10') + at(50, 300, 'Other text'), { alignment: 'centre' }],
  ['figures in a column', at(50, 100, '1000') + at(68, 122, '5'), { alignment: 'right' }],
  ['a figure below one of its length, in a column of others', at(50, 100, '1000') + at(50, 122, '2000') + at(68, 144, '5'), { alignment: 'right' }],
  ['a name in a column that is held at its end', at(300, 100, 'Long Garden') + at(318, 116, 'Its Road') + at(300, 700, 'Other text'), { alignment: 'right' }],
  ['a dish that is held at its right, with its weight and price behind it', at(104, 100, 'Green salad ') + at(98, 112, 'with cheese,') + at(180, 112, '160 g | 580', '/F2 7'), { alignment: 'right' }],
  ['the date of a letter, at the end of its page', at(440, 100, 'Bern, 3 May') + at(50, 200, 'The lines of the text below it are ragged and end before that,') + at(50, 212, 'as they do in most letters.'), { alignment: 'right' }],
  ['a line that ends where all text does, as another one does further down', at(250, 100, 'A line that goes to the end of it') + at(50, 300, 'Other text') + at(430, 500, 'End'), { alignment: 'right' }],
  ['lines that end at one place, but for the hyphens that hang out of them', ['It is said by all who were there, and', 'by everyone else )-180(who has been put in-', 'side of it and )-180(who could not then be-', 'lieve it.'].map((line, row) => at(50, 100 + 12 * row, line)).join(''), { alignment: 'justified' }],
  ['one line too full, as those of the text further down show', stretched(100, ' )-200(') + stretched(300), { alignment: 'justified' }],
  ['also where others near them are ragged', stretched(100, ' )-200(') + stretched(160) + RAGGED.map((line, row) => at(50, 400 + 12 * row, line)).join(''), { alignment: 'justified' }],
  ['a centred label, of which two lines end at one place', at(132, 100, 'EU general and Member States') + at(84, 112, 'Employment, social affairs and equal') + at(170, 124, 'opportunities'), { alignment: 'left' }],
  ['a cell with two blanks behind it, in a column that is centred', at(97, 100, 'Coil  ') + at(70, 122, 'Safety Shield ') + at(76, 144, 'Stop Collar ') + at(79, 166, 'Base Board '), { alignment: 'centre' }],
  ['a cell below its centred head', at(306, 122, '6400') + at(300, 100, 'Places') + at(315, 144, '-') + at(306, 166, '1200'), { alignment: 'centre' }],
  ['a numbered item', at(50, 100, '1.') + at(68, 100, 'First') + at(68, 112, 'on'), { numberStop: 18, hangingIndent: 18 }],
  ['one whose two lines have the same middle by chance', at(50, 100, '1.') + at(68, 100, 'bbbbbbbb') + at(68, 112, 'bbbbb'), { alignment: 'left' }],
  ['one whose text stands further from its number', at(50, 100, '1.') + at(80, 100, 'First') + at(80, 112, 'on'), { numberStop: 30, hangingIndent: 30 }],
  ['a cut-out', `7 Tr ${at(50, 100, 'a')}`, { readOnly: true, reason: expect.stringContaining('cut out') }],
  ['at an angle', 'BT /F2 10 Tf .87 .5 -.5 .87 99 99 Tm (abc) Tj ET', { readOnly: true, turned: true }],
])('%s', (_, content, facts) => {
  expect(rounded(paragraphsOf(content)[0])).toMatchObject(facts);
});

// prettier-ignore
test.each([
  ['below a hyphen or a slash, however early that comes', ['You may come here alone or with your agent/', 'counsel, and say all that there is to be said about it,', 'or write.'], [true, true]],
  ['also with a capital, in ragged text', ['It was said to all of them by the good old Anglo-', 'American who came.', 'Then all of them went home to see what had become', 'of it.'], [true, false, true]],
  ['with a capital where lines were stretched', ['Paetsch and others describe everything throughout', 'Requirements of it.', 'Another describes everything that happens with an', 'Agile development of everything described before,', 'left.'], [true, false, true, true], at(360, 100, 'Price') + at(360, 112, 'euros') + at(360, 136, 'more')],
  ['also around a degree or a section sign', ['Keep it below a temperature of 25 °C, as § 4', 'says, and away from the sun & the rain, until the', 'day when it is used.'], [true, true]],
  ['not where each is a sentence', ['Bring all of your papers to the desk at noon.', 'Come in here before nine if you want to see.', 'Ring the bell that hangs at the door outside.'], [false, false]],
  ['not below a label', ['Local sales rep:', 'Lucy Irwin'], [false], at(160, 100, 'Prices are') + at(160, 112, 'in euros')],
  ['not where a receipt has room, as its rows of one sign show', ['Portable SSD 2TB', 'black', 'member discount'], [false, false], at(160, 100, 'Price') + at(160, 112, 'euros') + at(50, 160, '='.repeat(24))],
  ['not where a typed break ends a line of a block, which was stretched all the same', ['Anna )-15500(Maria )-15500(Berg', 'Judge )-14000(emeritus )-14000(there', 'Long Street'], [false, false]],
  ['not in a column of classes beside their pupils', ['Kindergarten', 'Fourth Grade', 'Second Grade'], [false, false], at(160, 100, 'Ann') + at(160, 112, 'Bob') + at(160, 124, 'Eve') + '130 600 100 150 re S'],
  ['but where the page draws a cell that they fill', ['Gross Domestic', 'Product Figures', 'By Region'], [true, true], at(160, 100, 'Ann') + at(160, 112, 'Bob') + at(160, 124, 'Eve') + '45 600 92 150 re 137 600 60 150 re S'],
  ['but not where that has room for more, as with a label in three languages', ['Date or Place of Birth', 'Date et Lieu Naissance', 'Data Luogo di Nascita'], [false, false], at(250, 100, 'Ann') + at(250, 112, 'Bob') + at(250, 124, 'Eve') + '45 600 197 150 re 242 600 60 150 re S'],
  ['nor in a column of entries that is just as wide as these', ['Courier-Bold', 'Helvetica', 'Times-Roman'], [false, false], at(160, 100, 'Ann') + at(160, 112, 'Bob') + at(160, 124, 'Eve') + '45 600 82 150 re 127 600 60 150 re S'],
  ['nor where the cell holds more than these two', ['Gross Weight', 'Net Weight'], [false], at(160, 100, 'Ann') + at(160, 112, 'Bob') + at(50, 160, 'Paid') + '45 600 82 150 re 127 600 60 150 re S'],
  ['nor where the size of a room stands below its name', ['GUEST ROOM', `18'-9"X11'-0"`], [false], at(130, 100, 'Up') + at(130, 136, 'Down')],
  ['nor below a street', ['17, Aviation Road', 'Paperfield'], [false], at(170, 100, 'Price') + at(170, 136, 'euros')],
  ['nor in one of two rows', ['How it was paid', 'Reference'], [false], at(150, 100, 'Transfer') + at(150, 112, 'April')],
  ['but where a cell takes two lines beside another', ['Delivery and', 'Installation'], [true], at(150, 100, 'Transfer') + at(150, 112, 'April')],
  ['or three', ['Delivery and', 'Installation', 'Instructions'], [true, true], at(150, 100, 'Transfer') + at(150, 112, 'April') + at(150, 124, 'Bank')],
  ['not where each begins with the number of a part', ['L298HN (Horizontal)', 'L298P (Flat)'], [false], at(190, 100, 'Price') + at(190, 136, 'euros')],
  ['but where a sentence has such a number at the start of both its lines by chance', ['NK-92 is fed at once, and so we always add the', 'IL-2 to it when it is warm.'], [true]],
  ['not in the head of a court paper, where each line has its label', ['Case No.: 17-10310', 'Hon.: Vera A. Roberts', 'Mag.: Steph D. Davies'], [false, false], at(200, 100, 'v.') + at(200, 112, 'v.') + at(200, 124, 'v.')],
  ['nor where an address follows the name', ['Appellant: Olive J. Thornbury, 4 Mill Lane, Orrin', 'Respondent: Lakeside Lettings'], [false], ''],
  ['nor where each line ends with a telephone number', ['Our shop in the old town 21, tel. 0261-4899458', 'Our other one by the lake 1500, tel. 0263-4427312'], [false]],
  ['nor before the next clause, though the one above ends with "and"', ['4.2 We have to give notices to one of you and', '4.3 Only one of you need sign.'], [false]],
  ['nor where each is a name, or a date', ['March 16, 2022', 'Lindsay E. Smith', 'Horwitz Law'], [false, false], at(170, 100, 'v.') + at(170, 112, 'v.') + at(170, 124, 'v.')],
  ['but below a date that a sentence leads to', ['He was heard in this court on', 'March 16, 2022'], [true], at(240, 100, 'v.') + at(240, 112, 'v.') + at(50, 136, 'He was heard by all of us too')],
  ['not below a short line, though others end where it does', ['it', 'is more of what is said'], [false], at(202, 100, 'Price') + at(202, 112, 'euros') + at(50, 136, 'is') + at(50, 148, 'all there is of it now')],
])('words run on from one line into the next %s', (_, lines, soft, around = '') => {
  const { model } = readContent(lines.map((line, row) => at(50, 100 + 12 * row, line)).join('') + around, FONTS);
  const all = detectParagraphs(model);
  expect(softEnds(model, all[0]!, all)).toEqual(soft);
});

// prettier-ignore
test.each([
  ['of two fonts', at(50, 100, 'Denise') + at(50, 112, 'Advanced', '/F3 10') + at(50, 124, 'Projects', '/F3 10') + at(115, 100, 'Price') + at(115, 112, 'Price') + at(115, 124, 'Price'), [false, true]],
  ['of two figures', at(50, 100, 'Week number 45') + at(50, 112, '6-10.11.') + at(150, 100, 'Price') + at(150, 112, 'Price'), [false]],
  ['of Chinese, with much room beside them', at(50, 100, 'hhhhhhhhhhhh', '/F4 10') + at(50, 112, 'hhhhhhhhh', '/F4 10'), [false]],
])('two lines stay apart that are %s', (_, content, soft) => {
  const { model } = readContent(content, FONTS);
  const all = detectParagraphs(model);
  expect(softEnds(model, all[0]!, all)).toEqual(soft);
});

test('articles of a Japanese statute go on a letter further in, and end before the next heading in brackets', () => {
  const article = (top: number, end: string) =>
    at(62, top, 'khhhl', '/F4 10') + at(50, top + 20, 'h'.repeat(40), '/F4 10') + at(62, top + 40, end, '/F4 10');
  const texts = paragraphsOf([100, 160, 220].map(top => article(top, `${'h'.repeat(top / 20)}m`)).join('')).map(({ text }) =>
    text.replace(' ', ''),
  );
  expect(texts).toEqual([100, 160, 220].flatMap(top => ['\uff08年年年\uff09', `${'年'.repeat(40 + top / 20)}。`]));
});

test('a Chinese list whose entries begin with figures keeps its lines', () => {
  const entries = ['3/28hhhhhhhh', '4/1hhhh', '4/2hhhh', '4/3hhhh'].map((line, row) => at(50, 100 + 12 * row, line, '/F4 10'));
  const { model } = readContent(entries.join(''), FONTS);
  const all = detectParagraphs(model);
  expect(softEnds(model, all[0]!, all)).toEqual([false, false, false]);
});

// prettier-ignore
test.each([
  ['the lines of a title end where it reads best', ['UNITED STATES DISTRICT COURT', 'CENTRAL DISTRICT OF CALIFORNIA'], [false]],
  ['those of a centred text, where they are full', ['It is said by all who were there too and', 'by all of the Others who had been there now', 'at last.'], [true, true]],
])('centred, %s', (_, lines, soft) => {
  const centred = lines.map((line, row) => at(297.5 - 3 * line.length, 100 + 12 * row, line)).join('');
  const { model } = readContent(centred + at(50, 300, `It is the column's ${'width '.repeat(10)}`), FONTS);
  const all = detectParagraphs(model);
  expect(softEnds(model, all[0]!, all)).toEqual(soft);
});

test('text in a spot colour takes the colour that is painted, and not that of the light outline under it', () => {
  const red = '[/Separation/Red/DeviceRGB<</FunctionType 2/Domain[0 1]/N 1/C0[1 1 1]/C1[1 0 0]>>]';
  const word = at(50, 100, 'red', '/F1 10');
  const pdf = documentOf(`/Spot cs 1 scn 1 G 1 Tr ${word} 0 Tr ${word}`, { resources: `/ColorSpace<</Spot${red}>>` });
  const model = interpretPage(pdf, 0);
  trueTextColours(pdf, 0, model);
  expect(textRuns(model).at(-1)!.fill).toEqual([1, 0, 0]);
});

test('text of mixed inks takes the colour that is painted, and black stays black', () => {
  const pdf = documentOf(`.7 1 0 0 k ${at(50, 100, 'violet', '/F1 10')} 0 0 0 1 k ${at(50, 80, 'black', '/F1 10')}`);
  const model = interpretPage(pdf, 0);
  trueTextColours(pdf, 0, model);
  const [violet, black] = textRuns(model).map(({ fill }) => fill);
  expect(black).toEqual([0, 0, 0]);
  expect(violet![1]).toBeGreaterThan(0.1);
});
