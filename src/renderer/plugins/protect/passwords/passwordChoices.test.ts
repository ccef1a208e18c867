import { expect, test } from 'vitest';
import { decisionOf, FIRST_CHOICES, problemOf } from './passwordChoices';

/** "a|b" is typed differently the second time. */
function choices(open?: string, owner?: string) {
  const typed = (entry?: string) => {
    const [text = '', repeated = text] = (entry ?? 'left over').split('|');
    return { wanted: entry !== undefined, text, repeated };
  };
  return { ...FIRST_CHOICES, open: typed(open), owner: typed(owner) };
}

test.each([
  [undefined, undefined, 'Choose a password'],
  ['', 'b', 'Enter a password for opening'],
  ['a|A', undefined, 'The open passwords do not match.'],
  ['a\tb', undefined, 'control characters'],
  ['ü'.repeat(64), undefined, 'shorter than 128 bytes'],
  ['a', '', 'Enter a permissions password.'],
  ['a', 'b|B', 'The permissions passwords do not match.'],
  ['a', 'a', 'Use a different permissions password'],
])('%j and %j are refused: %s', (open, owner, problem) => {
  expect(problemOf(choices(open, owner))).toContain(problem);
});

const LONGEST = `${'ü'.repeat(63)} `;

test.each([
  [LONGEST, undefined, { userPassword: LONGEST, ownerPassword: LONGEST, permissions: -4 }],
  [undefined, 'left over', { userPassword: '', ownerPassword: 'left over', permissions: -1340 }],
  ['a', 'b', { userPassword: 'a', ownerPassword: 'b', permissions: -1340 }],
])('%j and %j give %j', (open, owner, decision) => {
  expect(problemOf(choices(open, owner))).toBeNull();
  expect(decisionOf(choices(open, owner))).toEqual({ mode: 'set', ...decision });
});
