import { expect, test } from 'vitest';
import { renameInScript } from './fieldActions';

const NAMES = new Map(['a', 'b.c', "it's", 'SUM'].map(name => [name, `${name}_2`]));

test.each([
  ['AFSimple_Calculate("SUM", new Array ("a", "b.c", "x"));', 'AFSimple_Calculate("SUM", new Array ("a_2", "b.c_2", "x"));'],
  ["AFSimple_Calculate('SUM', 'a, SUM')", "AFSimple_Calculate('SUM', 'a_2, SUM_2')"],
  [String.raw`this.getField('it\'s').value = "a";`, String.raw`this.getField('it\'s_2').value = "a";`],
  ['resetForm(["a"]); app.alert("a (b)")', 'resetForm(["a_2"]); app.alert("a (b)")'],
  ['getField("a', 'getField("a'],
])('in the script %s', (script, renamed) => {
  expect(renameInScript(script, name => NAMES.get(name))).toBe(renamed);
});
