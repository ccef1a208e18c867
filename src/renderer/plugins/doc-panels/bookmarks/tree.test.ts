import { expect, test } from 'vitest';
import type { OutlineNode } from '../../../../shared/operations/outline';
import { dropPosition, indentNode, insertNode, moveNode, removeNode, renameNode, shiftNode, type Tree } from './tree';

const node = (id: string, ...children: Tree): OutlineNode => ({ id, title: id, pageIndex: null, open: false, children });
const sample = () => [node('a', node('b'), node('c', node('d'))), node('e')];

/** Children stand in round brackets when their parent is closed, in square ones when it is open. */
function sketch(tree: Tree): string {
  const below = ({ open, children }: OutlineNode) => (open ? `[${sketch(children)}]` : `(${sketch(children)})`);
  return tree.map(each => each.title + (each.children.length ? below(each) : '')).join(' ');
}

test.each<[string, (tree: Tree) => Tree | undefined, string | undefined]>([
  ['moves before', tree => moveNode(tree, 'e', 'c', 'before'), 'a(b e c(d))'],
  ['moves after a later sibling', tree => moveNode(tree, 'a', 'e', 'after'), 'e a(b c(d))'],
  ['moves inside, and opens the target', tree => moveNode(tree, 'e', 'c', 'inside'), 'a(b c[d e])'],
  ['does not move onto itself', tree => moveNode(tree, 'a', 'a', 'after'), undefined],
  ['does not move into its own branch', tree => moveNode(tree, 'a', 'd', 'inside'), undefined],
  ['does not move to what is gone', tree => moveNode(tree, 'a', 'x', 'before'), undefined],
  ['moves up', tree => shiftNode(tree, 'c', -1), 'a(c(d) b) e'],
  ['does not move the first up', tree => shiftNode(tree, 'b', -1), undefined],
  ['does not move the last down', tree => shiftNode(tree, 'c', 1), undefined],
  ['moves in', tree => indentNode(tree, 'e', 'in'), 'a[b c(d) e]'],
  ['does not move the first in', tree => indentNode(tree, 'b', 'in'), undefined],
  ['moves out', tree => indentNode(tree, 'b', 'out'), 'a(c(d)) b e'],
  ['does not move out of the top level', tree => indentNode(tree, 'e', 'out'), undefined],
  ['removes a branch', tree => removeNode(tree, 'c'), 'a(b) e'],
  ['renames', tree => renameNode(tree, 'd', 'x'), 'a(b c(x)) e'],
  ['inserts after a node', tree => insertNode(tree, node('x'), 'b'), 'a(b x c(d)) e'],
  ['inserts at the end when that node is gone', tree => insertNode(tree, node('x'), 'y'), 'a(b c(d)) e x'],
])('%s', (_what, edit, expected) => {
  const given = sample();
  const edited = edit(given);
  expect(edited && sketch(edited)).toBe(expected);
  expect(given).toEqual(sample());
});

test('the middle four tenths of a row mean "inside"', () => {
  const positions = [129, 130, 170, 171].map(clientY => dropPosition({ clientY }, { top: 100, height: 100 }));
  expect(positions).toEqual(['before', 'inside', 'inside', 'after']);
});
