import { expect, test } from 'vitest';
import { spokenName } from './spokenName';

const field = (id: number, type: 'text' | 'checkbox' | 'radio', name: string, label: string, exportValue?: string) => ({
  id,
  pageId: 1,
  type,
  name,
  label,
  exportValue,
});
const FIELDS = [
  field(0, 'checkbox', 'Check1', 'Filing under'),
  field(1, 'checkbox', 'Check2', 'Filing under'),
  field(2, 'radio', 'size', 'size', 'small'),
  field(3, 'radio', 'size', 'size', 'large'),
  field(4, 'text', 'Text1', 'Last name'),
  field(5, 'text', 'Text2', 'Last name'),
  field(6, 'checkbox', 'Check3', 'I am married.'),
  field(7, 'text', 'Text3', 'Text3'),
  field(8, 'checkbox', 'insurance', 'insurance', 'Medicare'),
  field(9, 'checkbox', 'insurance', 'insurance', 'Medicaid'),
  field(10, 'text', 'baby_dob_9', 'baby_dob'),
  field(11, 'text', 'AGI', '00'),
];

test.each([
  { why: 'boxes that share the label of their question', id: 0, words: 'Chapter 7', said: 'Filing under: Chapter 7' },
  { why: 'the same without words beside them', id: 1, words: undefined, said: 'Filing under' },
  { why: 'buttons of one field', id: 3, words: undefined, said: 'size: large' },
  { why: 'boxes of one field on a page without words', id: 9, words: undefined, said: 'insurance: Medicaid' },
  { why: 'a blank keeps its label, as the words beside it may be those of another', id: 4, words: 'Debtor', said: 'Last name' },
  { why: 'a label that nothing shares', id: 6, words: 'married', said: 'I am married.' },
  { why: 'a label that is a name for programs', id: 10, words: 'Date of birth', said: 'Date of birth' },
  { why: 'a label without a word', id: 11, words: 'Income', said: 'Income' },
  { why: 'a name that tells nothing', id: 7, words: 'Born', said: 'Born' },
])('$why', ({ id, words, said }) => {
  expect(spokenName(FIELDS[id]!, words, FIELDS)['aria-label']).toBe(said);
});
