// Changes that a reopen lost and their owner has made again at once, so that the user needn't hear of them.

const madeAgain: string[] = [];

/** `name` is the kind of change as the engine client names it, such as "a form entry". */
export function madeAgainAfterReopen(name: string): void {
  madeAgain.push(name);
}

/** `names` less the changes made again since the last call. */
export function stillNotApplied(names: string[]): string[] {
  const left = [...names];
  for (const name of madeAgain.splice(0)) {
    const index = left.indexOf(name);
    if (index >= 0) left.splice(index, 1);
  }
  return left;
}
