import { expect, test } from 'vitest';
import { textLineAt as at } from '../../../../test/support/fixtures/textLineAt';
import type { RuledTable, TextLine } from '../../../shared/operations/core';
import { copiedText } from './copiedText';
import { rowPlace } from '../../../shared/text/tableCells';
import { wholeLines } from './textLines';

const copied = (lines: TextLine[]) => copiedText(lines.map(rowPlace), wholeLines(lines.map(({ text }) => text)));

/** Each letter is as wide as those of `at`. */
const endingAt = (text: string, right: number, baseline: number) =>
  at(text, right - at(text, 0, 0).chars.at(-1)!.quad[2], baseline);

const BILL = [
  'A court of the United',
  'States shall, upon any request',
  'for records, make them all',
  'available to the public.',
  'It may charge a fee.',
];
const CHORES = [
  'clean all of the windows in the house',
  'take out what is old',
  'bring the large ladder back to the shed behind the yard',
  'look after both of the dogs',
  'water all that grows in there',
];
/** Its number stands so much lower than the words behind it. */
function stepped(text: string, baseline: number, step: number): TextLine {
  const line = at(text, 0, baseline);
  const chars = line.chars.map((char, place): TextLine['chars'][0] =>
    place > 1 ? char : { ...char, origin: [char.origin[0], baseline + step] },
  );
  return { ...line, chars };
}
/** Read as one line, with one blank between them. */
function joined(...parts: TextLine[]): TextLine {
  const [first, ...others] = parts;
  const blank = { ...first!.chars[0]!, c: ' ' };
  const chars = others.flatMap(({ chars }) => [blank, ...chars]);
  return { ...first!, text: parts.map(({ text }) => text).join(' '), chars: [...first!.chars, ...chars] };
}
function raised(before: string, power: string, after: string): TextLine {
  const line = at(before + power + after, 0, 20);
  const isRaised = (place: number) => place >= before.length && place < before.length + power.length;
  return { ...line, chars: line.chars.map((char, place) => (isRaised(place) ? { ...char, isRaised: true } : char)) };
}
const ofSize = (line: TextLine, size: number): TextLine => ({ ...line, chars: line.chars.map(char => ({ ...char, size })) });
const large = (line: TextLine) => ofSize(line, 18);
const numbered = (lines: string[]) =>
  lines.flatMap((line, row) => [at(line, 40, 20 + 24 * row), at(String(row + 7), row < 3 ? 6 : 0, 20 + 24 * row)]);

test.each([
  {
    why: 'rows of a table',
    lines: [at('Rent', 0, 20), at('900', 100, 20), at('Heating', 0, 34), at('80', 100, 34)],
    text: 'Rent\t900\nHeating\t80',
  },
  {
    why: 'the lines of a bill, but not their numbers',
    lines: numbered(BILL),
    text: BILL.join('\n'),
  },
  {
    why: 'the numbers of a list, though its entries begin in small letters',
    lines: numbered(['in the house', 'in the yard', 'in the garden', 'on the roof', 'elsewhere']),
    text: '7\tin the house\n8\tin the yard\n9\tin the garden\n10\ton the roof\n11\telsewhere',
  },
  {
    why: 'also where they are sentences of their own',
    lines: numbered(CHORES),
    text: CHORES.map((line, row) => `${row + 7}\t${line}`).join('\n'),
  },
  {
    why: 'debits with their minus behind them',
    lines: ['To the bank', 'From a till', 'To the shop', 'On the day'].flatMap((entry, row) => [
      at(entry, 0, 20 + 14 * row),
      row === 3 ? at('63.191,67', 200, 62, 4) : at(row === 1 ? '61.441,67' : '63.191,67_-', 100, 20 + 14 * row, 4),
    ]),
    text: 'To the bank\t63.191,67 -\nFrom a till\t61.441,67\nTo the shop\t63.191,67 -\nOn the day\t\t63.191,67',
  },
  { why: 'a power, which in plain figures is another number', lines: [raised('3 × 10', '−5', ' m/s')], text: '3 × 10⁻⁵ m/s' },
  { why: 'a root, whose power ends with its last figure', lines: [raised('2 · 10', '1/2', ' m')], text: '2 · 10¹⁄² m' },
  { why: 'cells from the right', lines: [at('אב', 100, 20), at('12', 0, 20)], text: 'אב\t12' },
  { why: 'lines of two columns', lines: [at('one', 0, 20), at('two', 0, 34), at('three', 100, 20)], text: 'one\ntwo\nthree' },
  { why: 'letters printed over others', lines: [at('draft', 0, 20), at('copy', 10, 20)], text: 'draft\ncopy' },
  {
    why: 'empty cells of a table',
    lines: [
      ...[at('May', 100, 20), at('June', 200, 20)],
      ...[at('Rent', 0, 34), at('900', 105, 34), at('910', 205, 34)],
      ...[at('Heating', 0, 48), at('80', 210, 48)],
      at('(oil)', 0, 60),
      ...[at('Total of all that is paid', 0, 74), at('990', 205, 74)],
      ...[at('Water', 0, 88), at('20', 110, 88), at('21', 210, 88)],
      ...[at('Paid to the landlord on the first of each month,', 0, 100), at('and before noon if it is a Saturday.', 0, 112)],
      ...[at('Name', 0, 130), at('Place', 200, 130)],
    ],
    text: '\tMay\tJune\nRent\t900\t910\nHeating (oil)\t\t80\nTotal of all that is paid\t\t990\nWater\t20\t21\nPaid to the landlord on the first of each month,\nand before noon if it is a Saturday.\nName\tPlace',
  },
  {
    why: 'cells of several lines',
    lines: [
      ...[at('Group', 0, 20), at('Place', 100, 20), at('Cases', 200, 20)],
      ...[at('Patients', 0, 34), at('treated', 0, 46), at('12', 220, 34)],
      ...[at('Others', 0, 60), at('New', 100, 60), at('York', 100, 72), at('13', 220, 60)],
      ...[at('Staff', 0, 86), at('Old', 100, 86), at('Town', 100, 98), at('–', 160, 86), at('14', 220, 86)],
    ],
    text: 'Group\tPlace\t\tCases\nPatients treated\t\t\t12\nOthers\tNew York\t\t13\nStaff\tOld Town\t–\t14',
  },
  {
    why: 'the rest of a divided word, though the table has no column of figures',
    lines: [
      ...[at('Blood group', 0, 20), at('Before', 150, 20)],
      ...[at('Pain: light or ha-', 0, 32), at('Afterwards', 150, 32), at('ving passed', 0, 44)],
      ...[at('Visits', 0, 56), at('Daily', 150, 56)],
    ],
    text: 'Blood group\tBefore\nPain: light or having passed\tAfterwards\nVisits\tDaily',
  },
  {
    why: 'goods in groups, each drawn with its details before its figures',
    lines: [
      ...[at('Item', 0, 0), at('Number', 100, 0), at('Price', 200, 0)],
      at('Garden', 0, 20),
      ...[at('Oak bench', 0, 40), at('Colour: green', 0, 52), at('2 pieces', 100, 40), at('80.00', 200, 40)],
      ...[at('Lamp', 0, 72), at('1 piece', 100, 72), at('9.00', 200, 72)],
      at('House', 0, 92),
      ...[at('Chair', 0, 112), at('3 pieces', 100, 112), at('75.00', 200, 112)],
    ],
    text: 'Item\tNumber\tPrice\nGarden\nOak bench Colour: green\t2 pieces\t80.00\nLamp\t1 piece\t9.00\nHouse\nChair\t3 pieces\t75.00',
  },
  {
    why: 'what only the rows below have in common, amid rows that stand equally far apart',
    lines: ['9 V', '6 V', '5 V', '3 V', 'With little noise', '9 V', '6 V'].flatMap((name, row) => {
      const figures = [at('Power', 0, 12 * row), at(`${row}.5`, 200, 12 * row), at('W', 260, 12 * row)];
      return [...(row === 4 ? [] : figures), at(name, 80, 12 * row)];
    }),
    text: 'Power\t9 V\t0.5\tW\nPower\t6 V\t1.5\tW\nPower\t5 V\t2.5\tW\nPower\t3 V\t3.5\tW\n\tWith little noise\nPower\t9 V\t5.5\tW\nPower\t6 V\t6.5\tW',
  },
  {
    why: 'a table that is drawn from its foot up, and its head last',
    lines: [
      at('May 2026', 60, 74),
      at('for the office', 60, 62),
      ...[at('2', 0, 50), at('Lamp', 60, 50), at('9.00', 200, 50)],
      at('for the garden', 60, 38),
      ...[at('1', 0, 26), at('Oak bench', 60, 26), at('80.00', 200, 26)],
      ...[at('No.', 0, 0), at('Item', 60, 0), at('Price', 200, 0)],
      ...[at('and use', 60, 10), at('in euros', 200, 10)],
    ],
    text: 'No.\tItem and use\tPrice in euros\n1\tOak bench for the garden\t80.00\n2\tLamp for the office May 2026\t9.00',
  },
  {
    why: 'a task of two lines between its number and its tick',
    lines: [
      ...[at('1', 0, 20), at('Close all', 50, 20), at('☒', 200, 20)],
      ...[at('2', 0, 50), at('Water the', 50, 44), at('garden', 50, 56), at('☒', 200, 50)],
      ...[at('3', 0, 80), at('Go home', 50, 80), at('☒', 200, 80)],
    ],
    text: '1\tClose all\t☒\n2\tWater the garden\t☒\n3\tGo home\t☒',
  },
  {
    why: 'rows that stand level with the middle of their longest entry, as in a browser',
    lines: [
      ...[at('Item', 0, 0), at('Number', 120, 0), at('Price', 200, 0)],
      ...[at('Oak bench for the', 0, 20), at('garden', 0, 32), at('2', 120, 26), at('80.00', 200, 26)],
      ...[at('Lamp', 0, 52), at('1', 120, 52), at('9.00', 200, 52)],
      ...[
        at('Chair of ash with', 0, 72),
        at('arms and a high', 0, 84),
        at('back', 0, 96),
        at('3', 120, 84),
        at('75.00', 200, 84),
      ],
    ],
    text: 'Item\tNumber\tPrice\nOak bench for the garden\t2\t80.00\nLamp\t1\t9.00\nChair of ash with arms and a high back\t3\t75.00',
  },
  ...[0, 1].map(isAtFoot => ({
    why: `entries that a spreadsheet draws after all rows, level with them ${isAtFoot ? 'at their end' : 'at their beginning'}`,
    lines: [
      ...[at('No.', 0, 0), at('Item', 60, 0), at('Price', 200, 0)],
      ...[at('1', 0, isAtFoot ? 62 : 14), at('80.00', 200, isAtFoot ? 62 : 14)],
      ...[at('2', 0, 75), at('Lamp', 60, 75), at('9.00', 200, 75)],
      ...[at('3', 0, isAtFoot ? 100 : 88), at('75.00', 200, isAtFoot ? 100 : 88)],
      ...['Oak bench', 'for the', 'garden', 'and the', 'house'].map((text, line) => at(text, 60, 14 + 12 * line)),
      ...[at('Chair', 60, 88), at('S/N 47-BX', 60, 100)],
      at('Thank you for your order.', 0, 140),
    ],
    text: 'No.\tItem\tPrice\n1\tOak bench for the garden and the house\t80.00\n2\tLamp\t9.00\n3\tChair S/N 47-BX\t75.00\nThank you for your order.',
  })),
  {
    why: 'the same without any amount, level with their middle',
    lines: [
      ...[at('Name', 0, 0), at('Address', 80, 0), at('Day', 200, 0)],
      ...[at('Anna', 0, 26), at('Monday', 200, 26)],
      ...[at('Ben', 0, 50), at('York', 80, 50), at('Friday', 200, 50)],
      ...[at('12 Long Lane, ', 80, 14), at('Upper Hamlet, ', 80, 26), at('Oxford', 80, 38)],
    ],
    text: 'Name\tAddress\tDay\nAnna\t12 Long Lane, Upper Hamlet, Oxford\tMonday\nBen\tYork\tFriday',
  },
  {
    why: 'a detail of figures and two letters, and a short head with a hyphen of its own',
    lines: [
      ...[at('Имя', 0, 0), at('Кол-', 120, 0), at('во', 120, 12), at('Цена', 200, 0)],
      ...[at('Стол', 0, 32), at('Nr 47-BX', 0, 44), at('2', 120, 32), at('80.00', 200, 32)],
      ...[at('Стул', 0, 64), at('1', 120, 64), at('9.00', 200, 64)],
    ],
    text: 'Имя\tКол-во\tЦена\nСтол Nr 47-BX\t2\t80.00\nСтул\t1\t9.00',
  },
  {
    why: 'heads no farther apart than words, each above the end of its column',
    lines: [
      ...[at('Item', 0, 20), at('Tax Total price', 90, 20)],
      ...[at('Oak bench', 0, 34), at('21%', 90, 34), at('80.00', 150, 34)],
      ...[at('Lamp', 0, 48), at('21%', 90, 48), at('9.00', 156, 48)],
    ],
    text: 'Item\tTax\tTotal price\nOak bench\t21%\t80.00\nLamp\t21%\t9.00',
  },
  {
    why: 'labels that are drawn after all values',
    lines: [
      ...[at('1 May 2026', 100, 20), at('30 days', 100, 34), at('$80.00', 100, 48)],
      ...[at('Date:', 0, 20), at('Terms:', 0, 34), at('Total', 0, 48)],
    ],
    text: 'Date:\t1 May 2026\nTerms:\t30 days\nTotal\t$80.00',
  },
  {
    why: 'names that are drawn after all figures, one without any',
    lines: [
      ...['1413 1443', '1418 1448', '1425 1455', '1432 1502', '1458 1528'].map((text, row) => at(text, 150, 20 + 14 * row)),
      at('1503 1533', 150, 104),
      ...['Elm Road', 'Church', 'Park', 'Upper Gate', 'Station', 'Yard', 'Mill'].map((text, row) => at(text, 0, 20 + 14 * row)),
    ],
    text: 'Elm Road\t1413 1443\nChurch\t1418 1448\nPark\t1425 1455\nUpper Gate\t1432 1502\nStation\t1458 1528\nYard\nMill\t1503 1533',
  },
  {
    why: 'times that stand a wide blank apart, also beside a name with a blank too many',
    lines: ['Elm Road to Mill', 'Old Church at  Ely', 'Park Road to Mill', 'Upper Gate at Ely'].flatMap((text, row) => [
      at(text, 0, 20 + 14 * row, 3),
      at(
        `10${row}3 11${row}3 12${row}3 13${row}3 14${row}3 15${row}3 16${row}3 17${row}3 18${row}3 19${row}3`,
        80,
        20 + 14 * row,
      ),
    ]),
    text: ['Elm Road to Mill', 'Old Church at Ely', 'Park Road to Mill', 'Upper Gate at Ely']
      .map((name, row) => [name, ...Array.from({ length: 10 }, (_, hour) => `1${hour}${row}3`)].join('\t'))
      .join('\n'),
  },
  {
    why: 'a price that typed blanks set apart, but no blank to fill in',
    lines: [at('Roast chicken        S/20', 0, 20), at('I,        the tenant', 0, 34)],
    text: 'Roast chicken\tS/20\nI,        the tenant',
  },
  {
    why: 'a table that is drawn column by column',
    lines: [
      ...['Wood', 'Nails', 'Paint', 'Glue', 'Work', 'Post'].map((text, row) => at(text, 0, 20 + 14 * row)),
      ...['80.00', '2.50', '19.00', '3.10', '120.00', '4.90'].map((text, row) => at(text, 100, 20 + 14 * row)),
    ],
    text: 'Wood\t80.00\nNails\t2.50\nPaint\t19.00\nGlue\t3.10\nWork\t120.00\nPost\t4.90',
  },
  {
    why: 'a list of results whose guests are drawn last, and that of the clubs',
    lines: [
      ...['Lutz', 'Jung', 'Kopp'].map((text, row) => at(text, 0, 20 + 14 * row)),
      ...['378', '359', '351'].map((text, row) => at(text, 80, 20 + 14 * row)),
      ...['362', '354', '350'].map((text, row) => at(text, 120, 20 + 14 * row)),
      ...['Seher', 'Reuker', 'Ortmann'].map((text, row) => at(text, 160, 20 + 14 * row)),
      ...['Elm', 'Ely', 'Mill'].map((text, row) => at(text, 0, 220 + 14 * row)),
      ...[':', ':', ':'].map((text, row) => at(text, 60, 220 + 14 * row)),
      ...['Mill', 'Elm', 'Ely'].map((text, row) => at(text, 80, 220 + 14 * row)),
    ],
    text: 'Lutz\t378\t362\tSeher\nJung\t359\t354\tReuker\nKopp\t351\t350\tOrtmann\nElm\t:\tMill\nEly\t:\tElm\nMill\t:\tEly',
  },
  {
    why: 'numbers and sums that stand beside the middle of their entry, read as one line with its first words',
    lines: [
      ...[at('Amount', 200, 0)],
      ...[stepped('1. Schools', 20, 6), at('and teachers', 18, 32), at('8,350.17', 200, 26)],
      ...[stepped('2. Courts', 46, 6), at('of', 90, 46), at('law and clerks', 18, 58), at('1,255.45', 200, 52)],
      ...[at('Total', 18, 72), at('9,605.62', 200, 72)],
    ],
    text: '\t\tAmount\n1.\tSchools and teachers\t8,350.17\n2.\tCourts of law and clerks\t1,255.45\n\tTotal\t9,605.62',
  },
  {
    why: 'a price that a designed menu draws elsewhere than its dish',
    lines: [
      ...[at('Tea', 0, 20), at('$2', 200, 20), at('$4.50', 200, 60)],
      ...[at('black or green', 0, 32), at('Lemon cake', 0, 61), at('baked today', 0, 74)],
    ],
    text: 'Tea\t$2\nblack or green\nLemon cake\t$4.50\nbaked today',
  },
  {
    why: 'a list of prices that are drawn after all names, with less room between them',
    lines: [
      ...['gel set', 'long set', 'one nail', 'lash lift'].map((text, row) => at(text, 0, 20 + 19 * row)),
      ...['45.00', '60.00', '5.00', '50.00'].map((text, row) => at(text, 200, 25 + 18 * row)),
    ],
    text: 'gel set\t45.00\nlong set\t60.00\none nail\t5.00\nlash lift\t50.00',
  },
  {
    why: 'a row of currency signs, which is soon told from a figure',
    lines: [at(`1 ${'$'.repeat(60)} each`, 0, 20), at('Tea', 0, 34)],
    text: `1 ${'$'.repeat(60)} each\nTea`,
  },
  {
    why: 'such a price whose currency is written in letters',
    lines: [
      ...[at('Ceai', 0, 20), at('2 lei', 200, 20), at('12 lei', 200, 60)],
      ...[at('negru sau verde', 0, 32), at('Tort de lămâie', 0, 61), at('copt azi', 0, 74)],
    ],
    text: 'Ceai\t2 lei\nnegru sau verde\nTort de lămâie\t12 lei\ncopt azi',
  },
  {
    why: 'a stop’s timetable: all hours are drawn first, then the minutes of weekdays, of Sundays, and the figures of a chart',
    lines: [
      ...['7', '8', '9', '10'].map((hour, row) => at(hour, 0, 34 + 14 * row)),
      ...['Mondays to Fridays', '08 23 38 53', '08 23 38', '05 35', '05'].map((text, row) => at(text, 40, 20 + 14 * row, 5)),
      ...['Sundays', '21', '21 51', '21', '09'].map((text, row) => at(text, 140, 20 + 14 * row, 5)),
      ...['100', '75', '50', '25'].map((text, row) => at(text, 240, 20 + 21 * row)),
    ],
    text: '\tMondays to Fridays\tSundays\n7\t08 23 38 53\t21\n8\t08 23 38\t21 51\n9\t05 35\t21\n10\t05\t09\n100\n75\n50\n25',
  },
  {
    why: 'the only amount beside a label, level with its middle or a little higher',
    lines: [
      ...[at('Courts of law and', 0, 20), at('their clerks', 0, 34), at('8,350.17', 200, 27)],
      ...[at('Roads', 0, 52), at('1,255.45', 200, 52), at('Schools', 0, 70), at('770.88', 200, 66)],
    ],
    text: 'Courts of law and their clerks\t8,350.17\nRoads\t1,255.45\nSchools\t770.88',
  },
  {
    why: 'words that are each set by themselves',
    lines: [
      ...[at('Item', 0, 20), at('Unit_price', 100, 20)],
      ...[at('Oak_bench_#1', 0, 34), at('$80', 100, 34)],
      ...[at('Oak_chair_#2', 0, 48), at('$75', 100, 48)],
      at('Printed by us', 0, 80),
    ],
    text: 'Item\tUnit price\nOak bench #1\t$80\nOak chair #2\t$75\nPrinted by us',
  },
  {
    why: 'figures that are read as one line',
    lines: [at('1990   71 000  60 000', 0, 20), at('1991   71 371', 0, 34), at('11', 150, 34)],
    text: '1990\t71 000\t60 000\n1991\t71 371\t11',
  },
  {
    why: 'columns that stand close',
    lines: [
      at('Region 2021 2022 2023', 0, 20),
      at('North   120       130', 0, 34), // nothing for 2022
      ...[at('South', 0, 48), at('8', 60, 48), at('9', 90, 48), at('10', 114, 48)],
      at('West    140  150  160', 0, 62),
      ...[at('East', 0, 76), at('11', 54, 76), at('12', 84, 76), at('13', 114, 76)],
      at('All of these are counted in thousands.', 0, 90),
    ],
    text: 'Region\t2021\t2022\t2023\nNorth\t120\t\t130\nSouth\t8\t9\t10\nWest\t140\t150\t160\nEast\t11\t12\t13\nAll of these are counted in thousands.',
  },
  {
    why: 'cells no farther apart than words',
    lines: [
      at('The rooms that we let in each of our three houses', 0, 0),
      at('Net sales_Gross margin_Staff', 0, 20), // a browser's table: only the blanks within a cell are drawn
      ...[at('100', 36, 34), at('40', 120, 34), at('7', 162, 34)],
      ...[at('2,000', 24, 48), at('812', 114, 48), at('45', 156, 48)],
    ],
    text: 'The rooms that we let in each of our three houses\nNet sales\tGross margin\tStaff\n100\t40\t7\n2,000\t812\t45',
  },
  {
    why: 'columns that no row has both',
    lines: [
      at('Date    Text          Debit  Credit  Balance', 0, 20),
      at('01.03.  Opening                        1,200', 0, 34),
      at('02.03.  Rent March      900              300', 0, 48),
      at('05.03.  Salary                2,450    2,750', 0, 62),
    ],
    text: 'Date\tText\tDebit\tCredit\tBalance\n01.03.\tOpening\t\t\t1,200\n02.03.\tRent March\t900\t\t300\n05.03.\tSalary\t\t2,450\t2,750',
  },
  {
    why: 'signs at the edges of their cells',
    lines: [
      ...[at('Sales', 0, 20), at('$', 60, 20), at('1,204', 90, 20), at('$', 140, 20), at('998', 182, 20)],
      ...[at('Cost', 0, 34), at('(702', 96, 34), at(')', 120, 34), at('(601', 176, 34), at(')', 200, 34)],
    ],
    text: 'Sales\t$ 1,204\t$ 998\nCost\t(702)\t(601)',
  },
  {
    why: 'a price or an answer far behind what it is for, with one blank between them, or behind a question or a colon',
    lines: [
      ...[joined(at('Lemon cake', 0, 20), at('4.50', 200, 20)), at('It is baked here each day, and served with cream,', 0, 32)],
      at('which comes from the farm beside our house.', 0, 44),
      ...[joined(at('Apple pie', 0, 80), at('5.20', 200, 80)), at('We bake it on Sundays only, from apples of our own.', 0, 92)],
      ...[
        joined(at('Any pain?', 0, 180), at('Yes', 150, 180), at('No', 200, 180)),
        joined(at('In your back:', 0, 194), at('Yes', 150, 194), at('No', 200, 194)),
      ],
    ],
    text: 'Lemon cake\t4.50\nIt is baked here each day, and served with cream,\nwhich comes from the farm beside our house.\nApple pie\t5.20\nWe bake it on Sundays only, from apples of our own.\nAny pain?\tYes\tNo\nIn your back:\tYes\tNo',
  },
  {
    why: 'a price of its own, though blanks are drawn between it and its dish',
    lines: [
      ...[at('Oysters', 0, 20), at('  ', 60, 20), at('  ', 90, 20), at('3.70', 200, 20)],
      ...[at('Red prawns from the coast', 0, 60), at('  ', 170, 60), { ...at('', 0, 60), chars: [] }, at('12.00', 200, 60)],
    ],
    text: 'Oysters\t3.70\nRed prawns from the coast\t12.00',
  },
  {
    why: 'text that is stretched to its column, though the cells beside it end between its words',
    lines: [
      ...[at('Vegetables-and-bacon', 0, 20, 8.8), at('4.50', 184, 20)],
      joined(
        ...'Given breads cream chive often herbs large fresh beers'
          .split(' ')
          .map((text, part) => at(text, 26 * part, 32, 21 / text.length)),
      ),
      ...[at('Fish', 0, 46), at('5.20', 184, 46), at('We serve all of these to you on each day of the year.', 0, 120, 3)],
    ],
    text: 'Vegetables-and-bacon\t4.50\nGiven breads cream chive often herbs large fresh beers\nFish\t5.20\nWe serve all of these to you on each day of the year.',
  },
  {
    why: 'two tables that have just one column in common, without empty ones amid them',
    lines: [
      ...[at('Bench', 0, 20), at('80.00', 200, 20), at('Lamp', 0, 34), at('9.00', 206, 34)],
      ...[at('Tax', 100, 120), at('4.00', 206, 120), at('Post', 100, 134), at('5.00', 206, 134)],
    ],
    text: 'Bench\t80.00\nLamp\t9.00\nTax\t4.00\nPost\t5.00',
  },
  {
    why: 'heads of two lines, each drawn before the next',
    lines: [
      ...[
        at('Not', 100, 0),
        at('at all', 100, 12),
        at('A little', 160, 0),
        at('bit', 160, 12),
        at('Very', 220, 0),
        at('much', 220, 12),
      ],
      ...[at('I feel ill', 0, 30), at('0', 110, 30), at('1', 170, 30), at('2', 230, 30)],
      ...[at('I have pain', 0, 44), at('0', 110, 44), at('1', 170, 44), at('2', 230, 44)],
    ],
    text: '\tNot\tA little\tVery\n\tat all\tbit\tmuch\nI feel ill\t0\t1\t2\nI have pain\t0\t1\t2',
  },
  {
    why: 'the dots that lead to a figure, close or far apart',
    lines: [
      ...[at('Tea .......... 2.50', 0, 20), at('Juice ........ 3.10', 0, 34)],
      ...[at('Add lines 1 and 2', 0, 60), at('.', 114, 60), at('.', 126, 60), at('.', 138, 60), at('3', 150, 60)],
      ...[at('Amount from line 9', 0, 74), at('.', 126, 74), at('.', 138, 74), at('4', 150, 74)],
    ],
    text: 'Tea ..........\t2.50\nJuice ........\t3.10\nAdd lines 1 and 2 . . .\t3\nAmount from line 9 . .\t4',
  },
  {
    why: 'amounts under each other, though text parts them: the table with fewer columns has empty ones',
    lines: [
      ...[at('Item', 0, 20), at('Number', 100, 20), at('Price', 200, 20)],
      ...[at('Bench', 0, 34), at('2', 100, 34), at('80.00', 200, 34)],
      ...[at('Lamp', 0, 48), at('1', 100, 48), at('9.00', 200, 48)],
      ...[
        at('We thank you for this order, which we send to your', 0, 80),
        at('house within a week, and ask you to pay as follows.', 0, 92),
      ],
      ...[at('To pay now', 0, 120), at('40.00', 200, 120), at('Later', 0, 134), at('49.00', 200, 134)],
      ...[at('Sent to', 30, 220), at('Miller', 130, 220), at('Bill to', 30, 234), at('Orr', 130, 234)],
    ],
    text: 'Item\tNumber\tPrice\nBench\t2\t80.00\nLamp\t1\t9.00\nWe thank you for this order, which we send to your\nhouse within a week, and ask you to pay as follows.\nTo pay now\t\t40.00\nLater\t\t49.00\nSent to\tMiller\nBill to\tOrr',
  },
  {
    why: 'the rows of a form that is drawn in any order',
    lines: [
      ...[at('Arm:', 0, 60), at('Leg:', 0, 40), at('pain', 60, 60), at('pain', 60, 40), at('swelling', 120, 40)],
      ...[at('itching', 120, 60), at('Name', 0, 20), at('Clinic', 0, 0), at('Visit', 0, -20)],
    ],
    text: 'Visit\nClinic\nName\nLeg:\tpain\tswelling\nArm:\tpain\titching',
  },
  {
    why: 'labels that are drawn after all values, where a row above has both',
    lines: [
      ...[at('Input', 0, 20), at('230 V AC', 100, 20), at('Rotary dial', 100, 34), at('4 digits', 100, 48), at('80 %', 100, 62)],
      ...[at('82 %', 200, 62), at('by air', 100, 76)],
      ...['Control', 'Display', 'Efficiency', 'Cooling'].map((text, row) => at(text, 0, 34 + 14 * row)),
    ],
    text: 'Input\t230 V AC\nControl\tRotary dial\nDisplay\t4 digits\nEfficiency\t80 %\t82 %\nCooling\tby air',
  },
  {
    why: 'entries with two lines and with three, level with a quantity at their middle',
    lines: [
      ...['Parameter', 'Condition', 'Typ.', 'Unit', 'Notes'].map((text, column) => at(text, 100 * column, 20)),
      ...[at('Current', 0, 52), at('in a cell', 100, 40), at('of 10 mm', 100, 52), at('at 25 C', 100, 64), at('1', 200, 52)],
      ...[at('mA', 300, 52), at('driven from', 400, 46), at('off to on', 400, 58)],
      ...[at('Voltage', 0, 92), at('in a cell', 100, 80), at('of 10 mm', 100, 92), at('at 25 C', 100, 104), at('12', 200, 92)],
      ...[at('V', 300, 92), at('driven from', 400, 86), at('off to on', 400, 98)],
    ],
    text:
      'Parameter\tCondition\tTyp.\tUnit\tNotes\nCurrent\tin a cell of 10 mm at 25 C\t1\tmA\tdriven from off to on\n' +
      'Voltage\tin a cell of 10 mm at 25 C\t12\tV\tdriven from off to on',
  },
  {
    why: 'a data sheet’s values with their further lines, also where their label has several, but not two columns of addresses',
    lines: [
      ...[at('Name', 0, 20), at(': Acetone, for use in schools', 100, 20)],
      ...[at('Registered', 0, 34), at(': No number is needed, since this', 100, 34), at('substance is on no list', 112, 46)],
      at('(May 2026)', 112, 58),
      ...[at('Boiling point', 0, 72), at('Range', 0, 84), at(': 56 to 57 °C at 1 bar', 100, 72)],
      ...[at('Maker', 0, 98), at(': Orr Ltd.', 100, 98), at('7 Mill Lane', 112, 110), at('Bern', 112, 122)],
      ...['Sold by', 'Ann Hill', '9 Low Road', 'Biel'].map((text, row) => at(text, 0, 200 + 12 * row)),
      ...['Sold to', 'Bob Lee and his sons', '2 High Road', 'Basel', 'Switzerland'].map((text, row) =>
        at(text, 150, 200 + 12 * row),
      ),
    ],
    text: [
      ...['Name\t: Acetone, for use in schools'],
      ...['Registered\t: No number is needed, since this substance is on no list', '\t(May 2026)'],
      ...['Boiling point Range\t: 56 to 57 °C at 1 bar', 'Maker\t: Orr Ltd.', '\t7 Mill Lane', '\tBern'],
      ...['Sold by', 'Ann Hill', '9 Low Road', 'Biel', 'Sold to', 'Bob Lee and his sons', '2 High Road', 'Basel', 'Switzerland'],
    ].join('\n'),
  },
  {
    why: 'values that end below each other, with their further lines',
    lines: [
      ...[
        at('Name', 0, 20),
        endingAt('Power for schools', 260, 20),
        at('Delivery', 0, 34),
        endingAt('To the house of the client,', 260, 34),
      ],
      ...[endingAt('on a Monday', 260, 46), at('Payment', 0, 60), endingAt('Half of it with the order,', 260, 60)],
      ...[endingAt('the rest within a month', 260, 72), at('Maker', 0, 86), endingAt('Orr and his sons', 260, 86)],
    ],
    text: [
      ...['Name\tPower for schools', 'Delivery\tTo the house of the client, on a Monday'],
      ...['Payment\tHalf of it with the order, the rest within a month', 'Maker\tOrr and his sons'],
    ].join('\n'),
  },
  {
    why: 'no footnote with the last value of a data sheet',
    lines: [
      ...[at('Name', 0, 20), at('Power for schools', 100, 20), at('Maker', 0, 34), at('Orr and his sons', 100, 34)],
      ...[at('Use', 0, 48), at('Lamps and small engines', 100, 48), at('of all kinds', 100, 60)],
      ofSize(at('See page 9 for more of them', 100, 72), 6),
    ],
    text: 'Name\tPower for schools\nMaker\tOrr and his sons\nUse\tLamps and small engines of all kinds\nSee page 9 for more of them',
  },
  {
    why: 'the rows of a data sheet whose labels are drawn before their values, though only some have several',
    lines: [
      ...[at('Name', 0, 20), at('Power for schools', 100, 20), at('Maker', 0, 34), at('Orr and his sons', 100, 34)],
      ...[at('Load', 0, 48), at('Volts', 0, 62), at('Amps', 0, 76), at('0.83 A at most', 100, 48)],
      ...[at('1 to 20 V', 100, 62), at('1 to 36 V', 220, 62), at('0.2 to 5 A', 100, 76), at('0.2 to 3 A', 220, 76)],
    ],
    text: 'Name\tPower for schools\nMaker\tOrr and his sons\nLoad\t0.83 A at most\nVolts\t1 to 20 V\t1 to 36 V\nAmps\t0.2 to 5 A\t0.2 to 3 A',
  },
  {
    why: 'dots that tell by their column what is meant',
    lines: [
      ...[1, 2, 1, 2].flatMap((column, row) => {
        const y = 34 + 14 * row;
        return [at(`AB${row}`, 0, y), at('•', 100 * column, y), at(`${row}7`, 300, y)];
      }),
    ],
    text: 'AB0\t•\t\t07\nAB1\t\t•\t17\nAB2\t•\t\t27\nAB3\t\t•\t37',
  },
  {
    why: 'a list',
    lines: [at('1._Measure the rooms', 0, 20), at('2._Send the drawings', 0, 34), at('back in time', 18, 48)],
    text: '1. Measure the rooms\n2. Send the drawings\nback in time',
  },
])('$why', ({ lines, text }) => expect(copied(lines)).toBe(text));

test('a part of a table keeps the columns of the whole', () => {
  const lines = [
    ...[at('North', 0, 20), at('12', 60, 20), at('13', 100, 20)],
    ...[at('South', 0, 34), at('15', 100, 34)],
    ...[at('West', 0, 48), at('16', 60, 48), at('17', 100, 48)],
  ];
  const places = lines.map(rowPlace);
  const part = (from: number, to: number) => copiedText(places, wholeLines(lines.map(({ text }) => text)).slice(from, to));
  expect(part(3, 5)).toBe('South\t\t15');
  expect(part(1, 5)).toBe('\t12\t13\nSouth\t\t15');
  expect(copiedText(places, [{ line: 0, start: 1, end: 3 }])).toBe('or');
  // But none that stand before all of it.
  const figures = [1, 2, 4, 6, 7].map(line => ({ line, start: 0, end: 2 }));
  expect(copiedText(places, figures)).toBe('12\t13\n\t15\n16\t17');
});

/** Columns, and rows that end at these heights. */
function ruledAt(columns: number, [top, ...ends]: number[], width = 100): RuledTable {
  const cells = ends.flatMap((bottom, row) =>
    Array.from({ length: columns }, (_, col): RuledTable['cells'][0] => {
      const bbox: RuledTable['cells'][0]['bbox'] = [width * col - 2, [top!, ...ends][row]!, width * (col + 1) - 2, bottom];
      return { row, col, rowSpan: 1, colSpan: 1, bbox };
    }),
  );
  return { cells };
}

test.each([
  {
    why: 'an entry of several lines is one, whichever is drawn first, and the text around stays',
    ruled: ruledAt(3, [10, 36, 62, 76]),
    lines: [
      at('What we bought:', 0, 0),
      ...[at('12', 200, 20), at('Item', 0, 20), at('and size', 0, 32), at('Made of', 100, 26)],
      ...[at('Garden', 0, 46), at('bench', 0, 58), at('hard-', 100, 46), at('wood', 100, 58), at('80', 200, 52)],
      ...[at('Lamp', 0, 72), at('9', 200, 72)],
      ...[at('Paid in full,', 0, 90), at('with thanks.', 0, 102)],
    ],
    text: 'What we bought:\nItem and size\tMade of\t12\nGarden bench\thardwood\t80\nLamp\t\t9\nPaid in full,\nwith thanks.',
  },
  {
    why: 'a heading in a row of its own is none of the next one, also in a form whose columns are not all ruled',
    ruled: ruledAt(3, [10, 23, 35, 47, 59]),
    lines: [
      at('Payments due:', 0, 20),
      ...[at('Deposit', 0, 32), at('$100.00', 100, 32), at('on signing', 200, 32)],
      ...[at('Rest', 0, 44), at('$500.00', 100, 44), at('at the end', 200, 44)],
      ...[at('Sum', 0, 56), at('.... all', 100, 56), at('600.00', 200, 56)],
    ],
    text: 'Payments due:\nDeposit\t$100.00\ton signing\nRest\t$500.00\tat the end\nSum\t.... all\t600.00',
  },
  {
    why: 'where lines part only some cells, amounts stand in their rows and columns, also those that look like hours',
    ruled: {
      cells: ruledAt(3, [10, 24, 38, 66]).cells.flatMap((cell): RuledTable['cells'] => {
        const [x0, top, , bottom] = cell.bbox;
        if (cell.row < 2 || cell.col === 2) return [cell];
        return cell.col ? [] : [{ ...cell, colSpan: 2, bbox: [x0, top, 198, bottom] }];
      }),
    },
    lines: [
      ...[at('Item', 0, 20), at('Hall', 100, 20), at('Sum', 200, 20)],
      ...[at('Rent', 0, 34), at('80.00', 100, 34), at('80.00', 200, 34)],
      ...[at('Wages', 0, 48), at('0.00', 100, 48), at('0.00', 200, 48)],
      ...[at('Water', 0, 60), at('3,400.00', 100, 60), at('3,400.00', 200, 60)],
    ],
    text: 'Item\tHall\tSum\nRent\t80.00\t80.00\nWages\t0.00\t0.00\nWater\t3,400.00\t3,400.00',
  },
  {
    why: 'what runs on over the next cell stays whole, whether that is empty or not',
    ruled: ruledAt(3, [10, 24, 38, 52]),
    lines: [
      ...[at('Item', 0, 20), at('Price', 200, 20)],
      ...[at('Bench of oak with a back for three', 0, 34, 3.6), at('80', 200, 34)],
      ...[at('Lamp', 0, 48), at('for the hall and for each room', 100, 48, 3.6), at('9', 200, 48)],
    ],
    text: 'Item\t\tPrice\nBench of oak with a back for three\t\t80\nLamp\tfor the hall and for each room\t9',
  },
  {
    why: 'labels stand beside what they name, though all are drawn first, and room instead of a line parts two blocks of them',
    ruled: ruledAt(1, [10, 24, 38, 90, 104, 130], 300),
    lines: [
      ...['Name', 'E-Mail', 'Address'].map((label, row) => at(label, 0, 20 + 14 * row)),
      ...['Name', 'E-Mail', 'Address'].map((label, row) => at(label, 0, 86 + 14 * row)),
      ...['Ann Hill', 'ann@example.org', '7 Mill Lane', 'Bern'].map((text, row) => at(text, 150, 20 + 14 * row)),
      ...['Bob Lee', 'bob@example.org', '9 Low Road', 'Biel'].map((text, row) => at(text, 150, 86 + 14 * row)),
    ],
    text: [
      ...['Name\tAnn Hill', 'E-Mail\tann@example.org', 'Address\t7 Mill Lane Bern'],
      ...['Name\tBob Lee', 'E-Mail\tbob@example.org', 'Address\t9 Low Road Biel'],
    ].join('\n'),
  },
  {
    why: 'a column that holds two is parted',
    ruled: ruledAt(2, [10, 24, 38, 52]),
    lines: [
      ...[at('Item', 0, 20), at('Price', 100, 20), at('Off', 150, 20)],
      ...[at('Lamp', 0, 34), at('9.00', 100, 34), at('10%', 150, 34)],
      ...[at('Bench', 0, 48), at('80.00', 100, 48)],
    ],
    text: 'Item\tPrice\tOff\nLamp\t9.00\t10%\nBench\t80.00',
  },
  {
    why: 'where only the columns are ruled, the text tells the rows',
    ruled: ruledAt(2, [10, 24, 70]),
    lines: ['Item', 'Lamp', 'Bench', 'Table'].flatMap((item, row) => [
      at(item, 0, 20 + 14 * row),
      at(['Price', '9', '80', '75'][row]!, 100, 20 + 14 * row),
    ]),
    text: 'Item\tPrice\nLamp\t9\nBench\t80\nTable\t75',
  },
  {
    why: 'nor does a ground behind every second row join two of them',
    ruled: ruledAt(1, [10, 38, 66, 94, 122], 300),
    lines: ['15', '17.5', '20', '22.5', '25', '27.5', '30', '32.5'].flatMap((volume, row) => [
      at('50', 0, 20 + 14 * row),
      at(volume, 100, 20 + 14 * row),
      at(String(50 + Number(volume)), 200, 20 + 14 * row),
    ]),
    text: '50\t15\t65\n50\t17.5\t67.5\n50\t20\t70\n50\t22.5\t72.5\n50\t25\t75\n50\t27.5\t77.5\n50\t30\t80\n50\t32.5\t82.5',
  },
  {
    why: 'a title block’s labels come before their values, and what is left of a number before it, though they are drawn behind',
    ruled: ruledAt(2, [10, 40, 70]),
    lines: [
      ...[at('Base plate', 20, 34), at('name:', 0, 18), at('153-B2P', 140, 34), at('B', 130, 34), at('part nr.:', 100, 18)],
      ...[at('12 m', 20, 64), at('2', 46, 60), at('area:', 0, 48), at('9 kg', 120, 64), at('weight:', 100, 48)],
    ],
    text: 'name: Base plate\tpart nr.: B 153-B2P\narea: 12 m 2\tweight: 9 kg',
  },
  {
    why: 'in a plan of tasks, entries that run on side by side stay in one row',
    ruled: ruledAt(3, [10, 24, 80, 108]),
    lines: [
      { start: 0, texts: ['Tour', 'North', '', '', '', 'South'] },
      { start: 100, texts: ['From and to', 'The yard at the', 'old mill, then to', 'the third house', '', 'The third house'] },
      {
        start: 200,
        texts: [
          'What to do',
          'Leave by the gate',
          'at the back, lock',
          'it, then ring the',
          'office.',
          'Wait for the van',
          'from the north.',
        ],
      },
    ].flatMap(({ start, texts }) => texts.flatMap((text, row) => (text ? at(text, start, 20 + 14 * row, 4.8) : []))),
    text:
      'Tour\tFrom and to\tWhat to do\n' +
      'North\tThe yard at the old mill, then to the third house\tLeave by the gate at the back, lock it, then ring the office.\n' +
      'South\tThe third house\tWait for the van from the north.',
  },
  {
    why: 'a long description beside its name is one entry',
    ruled: ruledAt(2, [10, 24, 122, 150]),
    lines: [
      ...[at('Size', 0, 20), at('20 by 30 cm', 100, 20), at('Radio', 0, 34)],
      ...[
        'It sends to each',
        'device that is in',
        'the same room, and',
        'sends 20 letters',
        'in each second to',
        'those in the next,',
      ].map((text, row) => at(text, 100, 34 + 12 * row, 5)),
      ...[
        at('or 5 outside.', 100, 106, 5),
        at('Weight', 0, 132),
        at('8 kg with all of', 100, 132, 5),
        at('its parts', 100, 144, 5),
      ],
    ],
    text:
      'Size\t20 by 30 cm\n' +
      'Radio\tIt sends to each device that is in the same room, and sends 20 letters in each second to those in the next, or 5 outside.\n' +
      'Weight\t8 kg with all of its parts',
  },
  {
    why: 'running text beside the boxes of a form keeps its lines',
    ruled: ruledAt(2, [10, 36, 62, 88]),
    lines: [
      'We send you this,',
      'since you asked',
      'for it when you',
      'had been with us',
      'at our house and',
      'met us all there.',
    ]
      .map((text, row) => at(text, 0, 20 + 13 * row, 5))
      .concat(['Name', 'Street', 'City'].map((text, row) => at(text, 100, 26 + 26 * row))),
    text: 'We send you this,\nsince you asked\nfor it when you\nhad been with us\nat our house and\nmet us all there.\nName\nStreet\nCity',
  },
  {
    why: 'each of a full grid is one, however many lines it holds',
    ruled: ruledAt(4, [10, 24, 122, 206]),
    lines: [
      ...['Course', 'Hours', 'Teacher', 'Price'].map((text, column) => at(text, 100 * column, 20)),
      ...['English', 'for all', 'who like', 'it, and', 'also for', 'children', 'of seven'].map((text, row) =>
        at(text, 0, 34 + 13 * row),
      ),
      ...[
        at('60', 100, 73),
        at('Ann', 200, 66),
        at('or Bob', 200, 79),
        at('99 EUR', 300, 60),
        at('(online)', 300, 73),
        at('120 EUR', 300, 86),
      ],
      ...['Polish', 'or Czech', 'for those', 'who stay'].map((text, row) => at(text, 0, 140 + 13 * row)),
      ...[at('45', 100, 160), at('Eva', 200, 160), at('80 EUR', 300, 160)],
    ],
    text:
      'Course\tHours\tTeacher\tPrice\n' +
      'English for all who like it, and also for children of seven\t60\tAnn or Bob\t99 EUR (online) 120 EUR\n' +
      'Polish or Czech for those who stay\t45\tEva\t80 EUR',
  },
  {
    why: 'also where most of its cells are empty, and one holds many lines',
    ruled: ruledAt(3, [10, 24, 122, 150]),
    lines: [
      ...['Part', 'Often', 'Seldom'].map((text, column) => at(text, 100 * column, 20)),
      at('Skin', 0, 34),
      ...['Itching', 'which may', 'last for', 'days, and', 'redness', 'of hands', 'and feet'].map((text, row) =>
        at(text, 200, 34 + 13 * row),
      ),
      ...[at('Eyes', 0, 134), at('Tears', 100, 134)],
    ],
    text: 'Part\tOften\tSeldom\nSkin\t\tItching which may last for days, and redness of hands and feet\nEyes\tTears',
  },
  {
    why: 'an entry may run on over the next cell, and out of the table',
    ruled: ruledAt(3, [10, 24, 38, 52]),
    lines: [
      ...['Where', 'What', 'How bad'].map((text, column) => at(text, 100 * column, 20)),
      ...[at('North', 0, 34), at('The plaster is good, but the paint is coming off here and there', 100, 34, 3.5)],
      at('LOW', 200, 35),
      ...[at('South', 0, 48), at('All is well', 100, 48), at('NONE', 200, 48)],
    ],
    text:
      'Where\tWhat\tHow bad\nNorth\tThe plaster is good, but the paint is coming off here and there\tLOW\n' +
      'South\tAll is well\tNONE',
  },
  {
    why: 'entries no farther apart than words stand each in its own, where a line runs between them in most rows',
    ruled: ruledAt(4, [10, 24, 38, 52], 12),
    lines: ['won had two won', 'had won had won', 'two won won had'].map((text, row) => at(text, 0, 20 + 14 * row, 3)),
    text: 'won\thad\ttwo\twon\nhad\twon\thad\twon\ntwo\twon\twon\thad',
  },
  {
    why: 'an entry is one where lines part only its rows, also above the first and below the last',
    ruled: ruledAt(1, [0, 34, 64, 94], 400),
    lines: [
      at('What we do and see on our way', 0, 8),
      ...['Day', 'Plan', 'Hour', 'Price'].map((text, column) => at(text, 100 * column, 30)),
      ...[at('1', 0, 51), at('Arrival', 100, 45), at('and lunch', 100, 57), at('12:00', 200, 51), at('9 EUR', 300, 51)],
      ...[at('2', 0, 81), at('Walk to', 100, 75), at('the lake', 100, 87), at('10:00', 200, 81), at('free', 300, 81)],
      ...[at('3', 0, 111), at('Way', 100, 105), at('home', 100, 117), at('16:00', 200, 111), at('40 EUR', 300, 111)],
    ],
    text:
      'What we do and see on our way\nDay\tPlan\tHour\tPrice\n1\tArrival and lunch\t12:00\t9 EUR\n' +
      '2\tWalk to the lake\t10:00\tfree\n3\tWay home\t16:00\t40 EUR',
  },
  {
    why: 'and a heading parts two such tables of one width',
    ruled: ruledAt(1, [0, 20, 50, 80, 130, 160, 190, 220], 400),
    lines: [
      ...['Time', 'State', 'Place'].map((text, column) => at(text, 120 * column, 14)),
      ...[at('8:00', 0, 39), at('On its', 120, 33), at('way', 120, 45), at('Bonn', 240, 39)],
      ...[at('9:00', 0, 69), at('Brought', 120, 63), at('by van', 120, 75), at('Kiel', 240, 69)],
      ...[at('9:30', 0, 93), at('Signed', 120, 93), at('Kiel', 240, 93), at('Your goods', 0, 120)],
      ...['Item', 'Colour', 'Price'].map((text, column) => at(text, 120 * column, 148)),
      ...[at('Lamp', 0, 179), at('pale', 120, 173), at('green', 120, 185), at('9.00', 240, 179)],
      ...[at('Bench', 0, 209), at('dark', 120, 203), at('oak', 120, 215), at('80.00', 240, 209)],
      ...[at('Post', 0, 235), at('none', 120, 235), at('4.00', 240, 235)],
    ],
    text:
      'Time\tState\tPlace\n8:00\tOn its way\tBonn\n9:00\tBrought by van\tKiel\n9:30\tSigned\tKiel\nYour goods\n' +
      'Item\tColour\tPrice\nLamp\tpale green\t9.00\nBench\tdark oak\t80.00\nPost\tnone\t4.00',
  },
  {
    why: 'quantities side by side in one cell are of as many columns, also where one has nothing but its head',
    ruled: ruledAt(3, [10, 24, 48, 72], 140),
    lines: [
      ...[at('Parameter', 0, 20), at('Min', 140, 20), at('Typ', 180, 20), at('Max', 220, 20), at('Unit', 280, 20)],
      ...[at('Time until', 0, 33), at('it is on', 0, 45), at('40', 180, 39), at('100', 220, 39), at('ns', 280, 39)],
      ...[at('Time until', 0, 57), at('it is off', 0, 69), at('30', 180, 63), at('90', 220, 63), at('ns', 280, 63)],
    ],
    text: 'Parameter\tMin\tTyp\tMax\tUnit\nTime until it is on\t\t40\t100\tns\nTime until it is off\t\t30\t90\tns',
  },
  {
    why: 'also one in large letters, close above the heads',
    ruled: ruledAt(1, [0, 20, 50, 80, 104, 160, 190, 220], 400),
    lines: [
      ...['Time', 'State', 'Place'].map((text, column) => at(text, 120 * column, 14)),
      ...[at('8:00', 0, 39), at('On its', 120, 33), at('way', 120, 45), at('Bonn', 240, 39)],
      ...[at('9:00', 0, 69), at('Brought', 120, 63), at('by van', 120, 75), at('Kiel', 240, 69)],
      ...[at('9:30', 0, 93), at('Signed', 120, 93), at('Kiel', 240, 93), large(at('Your goods', 0, 118))],
      ...['Item', 'Colour', 'When'].map((text, column) => at(text, 80 * column, 148)),
      ...[at('Lamp', 0, 179), at('pale', 80, 173), at('green', 80, 185), at('in May', 160, 179)],
      ...[at('Bench', 0, 209), at('dark', 80, 203), at('oak', 80, 215), at('in June', 160, 209)],
      ...[at('Post', 0, 235), at('none', 80, 235), at('soon', 160, 235)],
    ],
    text:
      'Time\tState\tPlace\n8:00\tOn its way\tBonn\n9:00\tBrought by van\tKiel\n9:30\tSigned\tKiel\nYour goods\n' +
      'Item\tColour\tWhen\nLamp\tpale green\tin May\nBench\tdark oak\tin June\nPost\tnone\tsoon',
  },
  {
    why: 'figures keep the names of their rows, which stand outside',
    ruled: ruledAt(2, [10, 24, 38, 52]),
    lines: [
      ...[at('Hours', 0, 20), at('Price', 100, 20)],
      ...[at('Teacher', -100, 34), at('11', 0, 34), at('440', 100, 34)],
      ...[at('Helper', -100, 48), at('3', 0, 48), at('90', 100, 48)],
    ],
    text: '\tHours\tPrice\nTeacher\t11\t440\nHelper\t3\t90',
  },
])('in drawn cells, $why', ({ lines, ruled, text }) => {
  const whole = wholeLines(lines.map(line => line.text));
  expect(copiedText(lines.map(rowPlace), whole, [ruled])).toBe(text);
});

test('a menu whose days are boxes of their own has a row for each kind of dish', () => {
  const boxed = (text: string[], row: number, col: number) => {
    const bbox: RuledTable['cells'][0]['bbox'] = [110 * col, 60 * row, 110 * col + 100, 60 * row + 54];
    const lines = text.map((own, line) => at(own, 110 * col + 4, 60 * row + 14 + 12 * line));
    return { lines, ruled: { cells: [{ row: 0, col: 0, rowSpan: 1, colSpan: 1, bbox }] } };
  };
  const boxes = [
    ...[boxed(['Soup'], 1, 0), boxed(['Leek soup', 'with bread'], 1, 2), boxed(['Tomato soup'], 1, 1), boxed(['Broth'], 1, 3)],
    ...[boxed(['Mon'], 0, 1), boxed(['Main', 'dish'], 2, 0), boxed(['Tue'], 0, 2), boxed(['Dishes'], 0, 0), boxed(['Wed'], 0, 3)],
    ...[boxed(['Fish with', 'rice', '3.60'], 2, 1), boxed(['Baked', 'noodles', '3.30'], 2, 2), boxed(['Pizza', '4.00'], 2, 3)],
  ];
  const lines = boxes.flatMap(box => box.lines);
  const ruled = boxes.map(box => box.ruled);
  expect(copiedText(lines.map(rowPlace), wholeLines(lines.map(({ text }) => text)), ruled)).toBe(
    'Dishes\tMon\tTue\tWed\nSoup\tTomato soup\tLeek soup with bread\tBroth\n' +
      'Main dish\tFish with rice 3.60\tBaked noodles 3.30\tPizza 4.00',
  );
});

test('a timetable that is drawn column by column has its lessons in their rows, each with its teacher and room', () => {
  const lesson = (column: number, ...lines: [text: string, y: number][]) => lines.map(([text, y]) => at(text, 100 * column, y));
  const lines = [
    ...lesson(0, ['7:30', 46], ['8:20', 88], ['9:10', 130], ['10:00', 160], ['10:20', 174]),
    ...lesson(1, ['Class 1', 20], ['Mrs Lee', 34], ['Music', 46], ['Hall', 58], ['Mr Orr', 76], ['Art', 88], ['Room 2', 100]),
    ...lesson(1, ['Mr Fox', 118], ['Sport', 130], ['Yard', 142], ['Break', 160], ['Choir', 174]),
    // It lasts two lessons: its teacher stands level with the first, its room with the second.
    ...lesson(2, ['Class 2', 20], ['Mrs Day', 34], ['Physics', 67], ['Room 7', 100]),
    ...lesson(2, ['Mrs Lee', 118], ['Music', 130], ['Hall', 142], ['Break', 160], ['Choir', 174]),
    ...lesson(3, ['Class 3', 20], ['Mr Fox', 34], ['Sport', 46], ['Yard', 58], ['Mrs Lee', 76], ['Music', 88], ['Hall', 100]),
    ...lesson(3, ['Mr Orr', 118], ['Art', 130], ['Room 2', 142], ['Break', 160], ['Choir', 174]),
  ];
  const cells = ruledAt(4, [10, 24, 66, 108, 150, 164, 178]).cells.flatMap((cell): RuledTable['cells'] => {
    if (cell.col !== 2 || (cell.row !== 1 && cell.row !== 2)) return [cell];
    return cell.row === 1 ? [{ ...cell, rowSpan: 2, bbox: [198, 24, 298, 108] }] : [];
  });
  expect(copiedText(lines.map(rowPlace), wholeLines(lines.map(({ text }) => text)), [{ cells }])).toBe(
    [
      '\tClass 1\tClass 2\tClass 3',
      '7:30\tMrs Lee Music Hall\tMrs Day Physics Room 7\tMr Fox Sport Yard',
      '8:20\tMr Orr Art Room 2\t\tMrs Lee Music Hall',
      '9:10\tMr Fox Sport Yard\tMrs Lee Music Hall\tMr Orr Art Room 2',
      '10:00\tBreak\tBreak\tBreak',
      '10:20\tChoir\tChoir\tChoir',
    ].join('\n'),
  );
});

test('a timetable keeps its days where a lesson for half the class has but half a cell', () => {
  const lesson = (column: number, day: number, ...texts: string[]) =>
    texts.map((text, line) => at(text, 100 * column, 34 + 42 * day + 12 * line));
  const lines = [
    ...['8:00', '9:00', '10:00'].map((text, column) => at(text, 100 * (column + 1), 20)),
    ...['Mon', 'Tue', 'Wed'].map((text, day) => at(text, 0, 46 + 42 * day)),
    ...[at('French', 100, 58), ...lesson(3, 1, 'Sport', 'Yard', 'Mr Fox'), ...lesson(2, 0, 'Music', 'Hall', 'Mrs Lee')],
    ...[...lesson(1, 1, 'Art', 'Room 2', 'Mr Orr'), ...lesson(3, 0, 'Art', 'Room 2', 'Mr Orr')],
    ...[...lesson(2, 2, 'Sport', 'Yard', 'Mr Fox'), ...lesson(1, 2, 'Music', 'Hall', 'Mrs Lee')],
  ];
  const cells = ruledAt(4, [10, 24, 66, 108, 150]).cells.flatMap((cell): RuledTable['cells'] => {
    const [x0, , x1] = cell.bbox;
    if (cell.row !== 1) return [{ ...cell, row: cell.row > 1 ? cell.row + 1 : 0 }];
    if (cell.col !== 1) return [{ ...cell, rowSpan: 2 }];
    return [
      { ...cell, bbox: [x0, 24, x1, 45] },
      { ...cell, row: 2, bbox: [x0, 45, x1, 66] },
    ];
  });
  expect(copiedText(lines.map(rowPlace), wholeLines(lines.map(({ text }) => text)), [{ cells }])).toBe(
    [
      '\t8:00\t9:00\t10:00',
      'Mon\t\tMusic Hall Mrs Lee\tArt Room 2 Mr Orr',
      '\tFrench',
      'Tue\tArt Room 2 Mr Orr\t\tSport Yard Mr Fox',
      'Wed\tMusic Hall Mrs Lee\tSport Yard Mr Fox',
    ].join('\n'),
  );
});

test('a timetable has a row for each hour, though lines are drawn only between its columns and around its breaks', () => {
  const hours = ['7:00_-_7:10', '7:10_-_7:30', '7:30_-_8:30', '8:30_-_9:30', '9:30_-_9:40'];
  const lines = [
    ...[at('Time', 0, 20), at('Class A', 100, 20), at('Class B', 200, 20)],
    ...hours.map((hour, row) => at(hour, 0, 34 + 14 * row, 8.9)),
    ...[at('Assembly', 100, 34), at('Break', 100, 90)],
    ...['Music', 'Art', 'Sport'].map((lesson, row) => at(lesson, 100, 48 + 14 * row)),
    ...['Art', 'French', 'Music'].map((lesson, row) => at(lesson, 200, 48 + 14 * row)),
  ];
  const cells = ruledAt(3, [10, 24, 38, 80, 94]).cells.flatMap((cell): RuledTable['cells'] => {
    const [x0, top, , bottom] = cell.bbox;
    if (cell.row && !cell.col) return cell.row === 1 ? [{ ...cell, rowSpan: 3, bbox: [x0, top, 98, 94] }] : [];
    if (cell.row !== 1 && cell.row !== 3) return [cell];
    return cell.col === 1 ? [{ ...cell, colSpan: 2, bbox: [x0, top, 298, bottom] }] : [];
  });
  expect(copiedText(lines.map(rowPlace), wholeLines(lines.map(({ text }) => text)), [{ cells }])).toBe(
    [
      'Time\tClass A\tClass B',
      '7:00 - 7:10\tAssembly',
      '7:10 - 7:30\tMusic\tArt',
      '7:30 - 8:30\tArt\tFrench',
      '8:30 - 9:30\tSport\tMusic',
      '9:30 - 9:40\tBreak',
    ].join('\n'),
  );
});

test('a timetable has its hours above their columns, though no lines part them, and long lessons are entries, also alone in a row', () => {
  const lines = [
    ...['Day', '8:00', '9:00', '10:00', '11:00'].map((text, column) => at(text, 100 * column, 20)),
    ...['Monday', 'Tuesday', 'Friday'].map((day, row) => at(day, 0, [34, 94, 154][row]!)),
    ...['Data bases, also', 'for beginners of', 'the second year,', 'in room 12'].map((text, line) =>
      at(text, 100, 34 + 12 * line),
    ),
    ...['Formal languages', 'and compilers, as', 'announced in May'].map((text, line) => at(text, 300, 94 + 12 * line, 5.5)),
    ...['Formal languages', 'and compilers, as', 'announced in May'].map((text, line) => at(text, 200, 154 + 12 * line, 5.5)),
    ...['Data bases, also', 'for those who have', 'missed it before'].map((text, line) => at(text, 300, 214 + 12 * line)),
  ];
  const cell = (row: number, col: number, colSpan: number): RuledTable['cells'][0] => {
    const [top, bottom] = [[10, 24, 84, 144, 204][row]!, [24, 84, 144, 204, 264][row]!];
    return { row, col, rowSpan: 1, colSpan, bbox: [100 * col - 2, top, 100 * (col + colSpan) - 2, bottom] };
  };
  const days = [1, 2, 3, 4].flatMap(row => [0, 1, 2].map(col => cell(row, col, 1)));
  days.push(...[1, 2, 3].flatMap(row => [cell(row, 3, 1), cell(row, 4, 1)]), cell(4, 3, 2));
  expect(
    copiedText(lines.map(rowPlace), wholeLines(lines.map(({ text }) => text)), [
      { cells: [cell(0, 0, 1), cell(0, 1, 4), ...days] },
    ]),
  ).toBe(
    [
      'Day\t8:00\t9:00\t10:00\t11:00',
      'Monday\tData bases, also for beginners of the second year, in room 12',
      'Tuesday\t\t\tFormal languages and compilers, as announced in May',
      'Friday\t\tFormal languages and compilers, as announced in May',
      '\t\t\tData bases, also for those who have missed it before',
    ].join('\n'),
  );
});

/** A quarter turn to the right: (x, y) comes to (-y, x). */
function turnedRight(line: TextLine): TextLine {
  const chars = line.chars.map(({ quad, origin, ...char }): TextLine['chars'][0] => {
    const corners = [0, 2, 4, 6].flatMap(corner => [-quad[corner + 1]!, quad[corner]!]);
    return { ...char, origin: [-origin[1], origin[0]], quad: corners as typeof quad };
  });
  return { ...line, chars, direction: [0, 1] };
}

test('days that run down beside the lessons stand before the first of theirs', () => {
  const lines = [
    ...['Tue', 'Mon'].map((day, row) => turnedRight(at(day, 42 - 28 * row, -50))),
    ...['8:00', '9:00', '8:00', '9:00'].map((hour, row) => at(hour, 100, 20 + 14 * row)),
    ...['Music', 'Art', 'Sport', 'French'].map((lesson, row) => at(lesson, 200, 20 + 14 * row)),
  ];
  const cells = ruledAt(3, [10, 24, 38, 52, 66]).cells.flatMap((cell): RuledTable['cells'] => {
    const [x0, top, x1] = cell.bbox;
    if (cell.col) return [cell];
    return cell.row % 2 ? [] : [{ ...cell, rowSpan: 2, bbox: [x0, top, x1, top + 28] }];
  });
  expect(copiedText(lines.map(rowPlace), wholeLines(lines.map(({ text }) => text)), [{ cells }])).toBe(
    'Mon\t8:00\tMusic\n\t9:00\tArt\nTue\t8:00\tSport\n\t9:00\tFrench',
  );
});

test('a table that lies on its side has the cells that it would have upright', () => {
  const ruled = ruledAt(2, [10, 36, 50]);
  const upright = [at('Garden', 0, 20), at('bench', 0, 32), at('80', 100, 26), at('Lamp', 0, 46), at('9', 100, 46)];
  const whole = wholeLines(upright.map(line => line.text));
  const lines = upright.map(turnedRight);
  const cells = ruled.cells.map(({ row, col, bbox: [x0, y0, x1, y1] }): RuledTable['cells'][0] => {
    return { row: col, col: 1 - row, rowSpan: 1, colSpan: 1, bbox: [-y1, x0, -y0, x1] };
  });
  const text = 'Garden bench\t80\nLamp\t9';
  expect(copiedText(upright.map(rowPlace), whole, [ruled])).toBe(text);
  expect(copiedText(lines.map(rowPlace), whole, [{ cells }])).toBe(text);
});
