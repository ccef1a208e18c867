import { expect, test } from 'vitest';
import { lastNamesIn } from './lastNames';

test.each([
  ['Olive J. Thornbury', 'Thornbury'],
  ['Thornbury, Olive', 'Thornbury'],
  ["Sinéad O'Brien-Ávila’s", "O'Brien-Ávila"],
  ['COURTNEY WEINER, Esq.', 'WEINER'],
  ['Mrs Reed', 'Reed'],
  ['the Thornbury case', undefined],
  ['Suite 210', undefined],
  ['Thornbury', undefined],
  ['Every Word Of This Has Capitals', undefined],
])('%s: %s', (phrase, name) => expect(lastNamesIn([phrase])).toEqual(name ? [name] : []));
