/*
 * Runs parseVisibility for a field called "Total" and compares the rule it finds. Scripts that
 * hide another field, or depend on anything further, must give undefined.
 */
import { expect, test } from 'vitest';
import { parseVisibility } from './visibilityScript';

// Conditions are split at "&&" only, so the one with "||" stays a single term that matches neither
// pattern. Comments are dropped before the lines are read.
test.each([
  ['var f = event.target;\nf.hidden = (event.value == 0);', 'its value'],
  ['event.target.hidden = event.value == "";', 'its value'],
  ['getField("Total").hidden = (getField("a").value == "" && this.getField("b").value == "");', ['a', 'b']],
  ['// a note\r\nvar f = this.getField("Total")\r\n  f.hidden = (event.value == 0)', 'its value'],
  ['getField("Other").hidden = (event.value == 0);', undefined],
  ['var f = getField("Other");\nf.hidden = (event.value == 0);', undefined],
  ['if (getField("a").value == "Off")\n  event.target.hidden = (event.value == 0);', undefined],
  ['if (x) {\n  event.target.hidden = (event.value == 0);\n}', undefined],
  ['event.target.hidden = (getField("a").value == "" || event.value == 0);', undefined],
  ['event.target.hidden = true;', undefined],
])('%s', (script, rule) => {
  expect(parseVisibility(script, 'Total')).toEqual(rule);
});
