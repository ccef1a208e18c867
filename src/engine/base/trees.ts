// Name trees and number trees: keys with their values, spread over nodes.
import type { PDFObject } from 'mupdf';
import { elements, firstVisits } from './pdfObjects';

export type TreePair = [key: PDFObject, value: PDFObject];

/** In the order of the tree. `list` is where its nodes hold their pairs. */
export function treePairs(root: PDFObject, list: 'Names' | 'Nums'): TreePair[] {
  return treeNodes(root).flatMap(node => pairsOf(node.get(list)));
}

/** Writes only the nodes that lose a pair. Their /Limits stay, which still enclose what is left. */
export function filterNameTree(root: PDFObject, keeps: (pair: TreePair) => boolean): void {
  for (const node of treeNodes(root)) {
    const pairs = pairsOf(node.get('Names'));
    const kept = pairs.filter(keeps);
    if (kept.length < pairs.length) node.put('Names', kept.flat());
  }
}

/** Without recursion, since a tree may be of any depth. */
function treeNodes(root: PDFObject): PDFObject[] {
  const nodes: PDFObject[] = [];
  const isFirstVisit = firstVisits();
  const waiting = [root];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (!isFirstVisit(node)) continue;
    nodes.push(node);
    const kids = node.get('Kids');
    if (isFirstVisit(kids)) for (const kid of elements(kids).reverse()) waiting.push(kid);
  }
  return nodes;
}

function pairsOf(array: PDFObject): TreePair[] {
  const all = elements(array);
  return Array.from({ length: all.length >> 1 }, (_, pair) => [all[2 * pair]!, all[2 * pair + 1]!]);
}
