// Lets a provider wait for the end of the press that has activated its item: a panel that opened or an editor that
// appeared before that would move the page under a drag.

export type PressOutcome = 'click' | 'drag' | 'cancelled';

let outcome: Promise<PressOutcome> = Promise.resolve('click');

export function whenPressEnds(): Promise<PressOutcome> {
  return outcome;
}

/** Answers the function that ends the press. */
export function announcePress(): (how: PressOutcome) => void {
  const { promise, resolve } = Promise.withResolvers<PressOutcome>();
  outcome = promise;
  return resolve;
}
