// Ends the life of a PDF library object. Finalizers run only between tasks, far too late for a loop over pages.

/** What `work` makes of the object, which is destroyed afterwards, also when `work` fails. `work` must not wait. */
export function destroyAfter<Owned extends { destroy(): void }, Result>(owned: Owned, work: (owned: Owned) => Result): Result {
  try {
    return work(owned);
  } finally {
    owned.destroy();
  }
}

/** The object itself, once `work` has succeeded with it. A failure destroys it. `work` must not wait. */
export function destroyOnFailure<Owned extends { destroy(): void }>(owned: Owned, work: (owned: Owned) => void): Owned {
  try {
    work(owned);
    return owned;
  } catch (error) {
    owned.destroy();
    throw error;
  }
}
