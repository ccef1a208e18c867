/*
 * Table tests for the way from typed texts to the engine's rule. Each row lays its changes over
 * the starting choices for a page count, and expects either the text of the problem or the
 * finished rule.
 */
import { expect, test } from 'vitest';
import { inputProblem, splitRule, startingChoices, type SplitChoices } from './splitChoices';

// prettier-ignore
test.each<[pageCount: number, Partial<SplitChoices>, object | string]>([
  [7,  {},                                    { mode: 'every', every: 4 }],
  [40, { pattern: ' {n} ' },                  { mode: 'every', every: 10, pattern: '{n}' }],
  [1,  {},                                    'This document has only one page, so there is nothing to split.'],
  [40, { every: '2.5' },                      'Enter a whole number of pages.'],
  [40, { mode: 'size', megabytes: '0.01' },   { mode: 'size', maxBytes: 10_486 }],
  [40, { mode: 'size', megabytes: '' },       'Enter a size in MB.'],
  [40, { mode: 'before', before: '5 12,30' }, { mode: 'before', before: [5, 12, 30] }],
  [40, { mode: 'before', before: '5, 8 - 10' }, { mode: 'before', before: [5, 8, 9, 10] }],
  [5,  { mode: 'before', before: 'odd' },     { mode: 'before', before: [1, 3, 5] }],
  [40, { mode: 'before', before: ' ' },       'Enter page numbers like 5, 12, 30.'],
  [40, { mode: 'before', before: '41' },      'Enter page numbers like 5, 12, 30.'],
])('%i pages, %o', (pageCount, typed, outcome) => {
  const choices = { ...startingChoices(pageCount), ...typed };
  // As in the dialog, the rule is made only when there is no problem. `toEqual` passes over keys
  // that are undefined, so rows with a blank pattern need not list `pattern`.
  expect(inputProblem(choices, pageCount) ?? splitRule(choices, pageCount)).toEqual(outcome);
});
