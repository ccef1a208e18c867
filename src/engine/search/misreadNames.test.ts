import { expect, test } from 'vitest';
import { findMisread } from './misreadNames';

test.each([
  { text: 'Claramitaro and Ciararnitaro', name: 'Ciaramitaro', found: ['Claramitaro', 'Ciararnitaro'] },
  { text: 'Srnith, Sm1th and 5mith', name: 'smith', found: ['Srnith', 'Sm1th', '5mith'] },
  { text: 'MARIA 0RTIZ', name: 'Ortiz', found: ['0RTIZ'] },
  { text: 'lsahel\nGarcía', name: 'Isabel Garcia', found: ['lsahel\nGarcía'] },
  { text: 'Confldenllal', name: 'Confidential', found: ['Confldenllal'] },
  { text: 'Mr Becker', name: 'Becker', found: ['Becker'] },
  { text: 'Srrnith, Beckersrnith, Srnithson', name: 'Smith', found: [] },
  { text: 'in the dark, Dan', name: 'Clark', found: [] },
  { text: 'Ian Bell, Kali', name: 'Kati', found: [] },
  { text: 'Anna Andersen', name: 'Anderson', found: [] },
  { text: 'account 1O5O1234', name: '10501234', found: [] },
])('$name in "$text"', ({ text, name, found }) => {
  const letters = [...text].map(c => ({ c }));
  const textOf = ({ first, last }: { first: number; last: number }) => [...text].slice(first, last + 1).join('');
  expect(findMisread(letters, name)).toEqual([]);
  const recognised = letters.map(letter => ({ ...letter, isInvisible: true as const }));
  expect(findMisread(recognised, name).map(textOf)).toEqual(found);
});
