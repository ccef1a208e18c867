/*
 * Runs a small made-up list of fonts through the choice of faces and compares both the faces and
 * their order: requested families come first, then those for the text's scripts, and the Latin
 * ones last.
 */
import { expect, test } from 'vitest';
import { familyKey } from './fontNames';
import { chooseFaces } from './chooseFaces';

/**
 * The order counts, as a script gets two families at most: MS Mincho, the third Japanese one,
 * drops out. Noto Looped Thai drops out though it stands first, because such families are sorted
 * behind the others.
 */
const names = [
  'Carlito:Regular',
  'Carlito:Bold',
  'Old:Thin',
  'Old:Book',
  'Noto Sans Arabic:Regular',
  'Meiryo:Regular',
  'Yu Gothic:Regular',
  'MS Mincho:Regular',
  'Noto Looped Thai:Regular',
  'Noto Sans Thai:Regular',
  'Noto Serif Thai:Regular',
  'DejaVu Sans:Book',
];
const entries = names.map(handle => ({ handle, family: handle.split(':')[0]!, style: handle.split(':')[1]! }));
const listed = new Map(entries.map(({ family }) => [familyKey(family), entries.filter(entry => entry.family === family)]));

test.each([
  { text: 'a', family: 'Old', bold: true, faces: ['Old:Book', 'Carlito:Bold'] },
  { text: 'aب', family: 'Unknown', bold: false, faces: ['Noto Sans Arabic:Regular', 'Carlito:Regular'] },
  { text: 'か', family: 'Carlito', bold: false, faces: ['Carlito:Regular', 'Meiryo:Regular', 'Yu Gothic:Regular'] },
  { text: 'ที่', family: 'Carlito', bold: false, faces: ['Carlito:Regular', 'Noto Sans Thai:Regular', 'Noto Serif Thai:Regular'] },
  { text: 'ა⚠', family: 'Carlito', bold: false, faces: ['Carlito:Regular', 'DejaVu Sans:Book'] },
])('"$text" in $family', ({ text, family, bold, faces }) => {
  expect(chooseFaces(listed, text, [{ family, bold, italic: false }]).map(face => face.handle)).toEqual(faces);
});
