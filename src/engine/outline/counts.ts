// The /Count numbers of an outline: how many bookmarks show below an item.

export interface Branch {
  open: boolean;
  children: Branch[];
  /** For an item whose children were not read: how many of them show, as the file states it. */
  statedCount?: number;
}

function visibleDescendants({ children, statedCount = 0 }: Branch): number {
  return statedCount + rootCount(children);
}

/** Negative for a closed item; none for one without children. */
export function itemCount(branch: Branch): number | undefined {
  if (branch.children.length === 0) return undefined;
  return branch.open ? visibleDescendants(branch) : -visibleDescendants(branch);
}

export function rootCount(tree: Branch[]): number {
  return tree.reduce((count, branch) => count + 1 + (branch.open ? visibleDescendants(branch) : 0), 0);
}
