import { expect, test } from 'vitest';
import { copiedText, type CopiedLine } from './copiedText';

/** Each letter is 6 wide, and each blank too. */
function at(text: string, start: number, baseline: number): CopiedLine {
  const words = Array.from(text.matchAll(/\S+/g), ({ 0: word, index }) => {
    return { text: word, start: start + 6 * index, end: start + 6 * (index + word.length) };
  });
  const place = { direction: [1, 0] as [number, number], baseline, start, end: start + 6 * text.length, size: 10, words };
  return { text: text.replace(/ +/g, ' '), place };
}

test.each([
  {
    why: 'rows of a table',
    lines: [at('Rent', 0, 20), at('900', 100, 20), at('Heating', 0, 34), at('80', 100, 34)],
    text: 'Rent\t900\nHeating\t80',
  },
  { why: 'cells from the right', lines: [at('ab', 100, 20), at('12', 0, 20)], text: 'ab\t12' },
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
      at('Paid to the landlord on the first of each month.', 0, 110),
      ...[at('Name', 0, 130), at('Place', 200, 130)],
    ],
    text: '\tMay\tJune\nRent\t900\t910\nHeating\t\t80\n(oil)\nTotal of all that is paid\t\t990\nWater\t20\t21\nPaid to the landlord on the first of each month.\nName\tPlace',
  },
  {
    why: 'cells of several lines',
    lines: [
      ...[at('Group', 0, 20), at('Place', 100, 20), at('Cases', 200, 20)],
      ...[at('Patients', 0, 34), at('treated', 0, 46), at('12', 220, 34)],
      ...[at('Others', 0, 60), at('New', 100, 60), at('York', 100, 72), at('13', 220, 60)],
      ...[at('Staff', 0, 86), at('Old', 100, 86), at('Town', 100, 98), at('–', 160, 86), at('14', 220, 86)],
    ],
    text: 'Group\tPlace\t\tCases\nPatients\t\t\t12\ntreated\nOthers\tNew\t\t13\n\tYork\nStaff\tOld\t–\t14\n\tTown',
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
])('$why', ({ lines, text }) => expect(copiedText(lines)).toBe(text));
