import { expect, test } from 'vitest';
import type { FormWidget } from '../../../shared/operations/forms';
import { nextStop } from './tabOrder';

const sketches: Partial<FormWidget>[] = [
  { type: 'text' },
  { type: 'radio', name: 'size' },
  { type: 'text', readOnly: true },
  { type: 'checkbox', name: 'size' },
  { type: 'radio', name: 'size', checked: true },
  { type: 'text', hidden: true },
  { type: 'button' },
  { type: 'signature' },
  { type: 'listbox', pageId: 2 },
];
const widgets = sketches.map((sketch, id) => ({ id, pageId: 1, tabIndex: id, ...sketch }) as FormWidget);

test.each([
  { why: 'a radio field is entered at its checked button', from: 0, backwards: false, to: 4 },
  { why: 'it stands in the place of its first button', from: 4, backwards: false, to: 3 },
  { why: 'and is left from any of its buttons', from: 1, backwards: true, to: 0 },
  { why: 'hidden fields, buttons and signatures are passed', from: 3, backwards: false, to: 8 },
  { why: 'after the last comes the first', from: 8, backwards: false, to: 0 },
  { why: 'before the first comes the last', from: 0, backwards: true, to: 8 },
  { why: 'from a read-only field on to the first', from: 2, backwards: false, to: 0 },
  { why: 'from a read-only field back to the last', from: 2, backwards: true, to: 8 },
])('$why', ({ from, backwards, to }) => {
  expect(nextStop(widgets.toReversed(), widgets[from]!, backwards)?.id).toBe(to);
});
