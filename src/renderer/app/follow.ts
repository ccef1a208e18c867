// Lets code outside the components act on a part of the application store.
import { shallow } from 'zustand/shallow';
import type { Dispose } from '../host/types';
import { useApp } from '../state/store';
import type { AppState } from '../state/types';

/** Calls `act` now, and whenever the picked value changes. Lists and records are compared member by member. */
export function follow<T>(pick: (state: AppState) => T, act: (value: T, before?: T) => void): Dispose {
  let known = pick(useApp.getState());
  const stop = useApp.subscribe(() => {
    // Not the state that comes with the call: an earlier subscriber may have changed it since.
    const before = known;
    known = pick(useApp.getState());
    if (!shallow(before, known)) act(known, before);
  });
  act(known);
  return stop;
}
