import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { renameInScript } from './fieldActions';

const names = new Map(['a', 'b.c', "it's", 'SUM', 'item', 'item1'].map(name => [name, `${name}_2`]));
const renaming = {
  names,
  scriptNames: names,
  leftBehind: new Set(['c', 'd']),
  hasField: (name: string) => name !== 'c',
  all: ['a_2', 'item_2'],
  keepsOthers: true,
};

test.each([
  ['AFSimple_Calculate("SUM", new Array ("a", "b.c", "x"));', 'AFSimple_Calculate("SUM", new Array ("a_2", "b.c_2", "x"));'],
  ["AFSimple_Calculate('SUM', 'a, SUM')", "AFSimple_Calculate('SUM', 'a_2, SUM_2')"],
  [String.raw`this.getField('it\'s').value = "a";`, String.raw`this.getField('it\'s_2').value = "a";`],
  ['resetForm(["a"]); app.alert("a (b)")', 'resetForm(["a_2"]); app.alert("a (b)")'],
  ['AFSimple_Calculate("SUM", "a, c, d")', 'this.getField("c") && AFSimple_Calculate("SUM", "a_2, c, d")'],
  [
    'this.getField("c") && this.getField("a") && AFSimple_Calculate("SUM", "a")',
    'this.getField("c") && AFSimple_Calculate("SUM", "a_2")',
  ],
  ['getField("a', 'getField("a'],
  ["// don't\nthis.resetForm( null ); getField('a')", `// don't\nthis.resetForm(["a_2","item_2"]); getField('a_2')`],
])('in the script %s', (script, renamed) => {
  expect(renameInScript(script, renaming)).toBe(renamed);
});

test('names that a script puts together are renamed when it runs, also after a second copy', () => {
  const asked: unknown[] = [];
  const note = (names: unknown) => void asked.push(String(names));
  const run = (script: string) => runInNewContext(script, { getField: note, resetForm: note });
  const script = renameInScript('var i = 1, list = ["item", "x"]; getField("item" + (i)); resetForm(list);', renaming);
  run(script);
  run(renameInScript(script, { ...renaming, scriptNames: new Map([['item1_2', 'item1_3']]) }));
  expect(asked).toEqual(['item1_2', 'item_2,x', 'item1_3', 'item_2,x']);
});
