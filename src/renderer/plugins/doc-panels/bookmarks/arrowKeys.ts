// What the arrow keys, Home and End do in a tree.
import type { Place } from './tree';

/** The id of the row to select, or of the row to expand or collapse. Empty where the key leads no further. */
export type ArrowEffect = { select?: string; toggle?: string };

/** None for any other key. */
export function arrowEffect(key: string, rows: Place[], at: number, expanded: ReadonlySet<string>): ArrowEffect | undefined {
  const { node, parent } = rows[at]!;
  const [firstChild] = node.children;
  const isExpanded = firstChild && expanded.has(node.id);
  switch (key) {
    case 'ArrowUp':
      return { select: (rows[at - 1]?.node ?? node).id };
    case 'ArrowDown':
      return { select: (rows[at + 1]?.node ?? node).id };
    case 'Home':
      return { select: rows[0]!.node.id };
    case 'End':
      return { select: rows.at(-1)!.node.id };
    case 'ArrowRight':
      return isExpanded ? { select: firstChild.id } : { toggle: firstChild && node.id };
    case 'ArrowLeft':
      return isExpanded ? { toggle: node.id } : { select: parent?.id };
    default:
      return undefined;
  }
}
