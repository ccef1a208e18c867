import { expect, test } from 'vitest';
import { lastNamesIn, showsLastName } from './lastNames';

test.each([
  ['Olive J. Thornbury', 'Thornbury'],
  ['Thornbury, Olive', 'Thornbury'],
  ["Sinéad O'Brien-Ávila’s", "O'Brien-Ávila"],
  ['COURTNEY WEINER, Esq.', 'WEINER'],
  ['Mrs Reed', 'Reed'],
  ['Ida Reed (#203072)', 'Reed'],
  ['Olive (Liv) Thornbury', 'Thornbury'],
  ['Hao-Keppel', 'Hao-Keppel'],
  ['Thornbury GmbH', undefined],
  ['the Thornbury case', undefined],
  ['Suite 210', undefined],
  ['Thornbury', undefined],
  ['Every Word Of This Has Capitals', undefined],
])('%s: %s', (phrase, name) => expect(lastNamesIn([phrase])).toEqual(name ? [name] : []));

test('a name that a heading has in capitals is told once', () => {
  expect(lastNamesIn(['OLIVE THORNBURY', 'Olive Thornbury', 'IDA REED'])).toEqual(['Thornbury', 'REED']);
});

test.each([
  ['MBeavers [APPL] 2017.07.26', true],
  ['In re BEAVERS', true],
  ['Beaversville', false],
  ['Mary Beaver', false],
])('%s shows Beavers: %s', (text, shows) => expect(showsLastName('Beavers')(text)).toBe(shows));

test('half of a double name is seen in a title', () => {
  expect(['26.01.2023 Keppel-Complaint', 'Hao Chi Minh'].map(showsLastName('Hao-Keppel'))).toEqual([true, false]);
});
