// Lets a provider wait for the end of the press that has activated its item: a panel that opened or an editor that
// appeared before that would move the page under a drag.

export type PressOutcome = 'click' | 'drag' | 'cancelled';

let outcome: Promise<PressOutcome> = Promise.resolve('click');

/** Of the press that activates an item just now. */
export function whenPressEnds(): Promise<PressOutcome> {
  return outcome;
}

/** Comes right before a provider is told to activate an item: a later press may have begun meanwhile. */
export function announcePress(ended: Promise<PressOutcome>): void {
  outcome = ended;
}
