// What a clerk would write into a field, going by what it is called.
import type { FormWidget } from '../../../src/shared/operations/forms';
import { fitLetters } from '../../../src/renderer/services/forms/layer/fitLetters';

const NAME = 'María Álvarez-Weiß';
const AMOUNT = '(1,250)';
const LIKELY: [RegExp, string][] = [
  [/ssn|social.?sec|itin/i, '123-45-6789'],
  [/routing|account/i, '021000021'],
  [/e-?mail/i, 'm.alvarez@example.org'],
  [/phone|telno|tel\b|fax/i, '(555) 123-4567'],
  [/zip|post(al)? ?code/i, '10001-1234'],
  [/date|dob|birth/i, '12/31/2025'],
  [/state\b/i, 'NY'],
  [/city|town/i, 'Saint Louis'],
  [/addr|street/i, '1250 Jefferson Ave, Apt 4'],
  [/name|petitioner|respondent|plaintiff|defendant|debtor|attorney/i, NAME],
  [/amount|total|tax|income|line ?\d/i, AMOUNT],
];
const USUAL_SIZE = 8;
/** In font sizes, and rather wide. */
const LETTER_WIDTH = 0.65;
const NARROW = 90;

/** As much of it as the field has room for, and as typing leaves of it. */
export function likelyValue({ name, label, rect, turn, maxLen, fontSize, comb }: FormWidget): string {
  const width = turn % 180 ? rect[3] - rect[1] : rect[2] - rect[0];
  const [, wanted] = LIKELY.find(([words]) => words.test(`${name.split('.').at(-1)} ${label}`)) ?? [
    ,
    width < NARROW ? AMOUNT : NAME,
  ];
  const typed = fitLetters({ text: wanted!, caret: wanted!.length }, maxLen).text;
  if (comb && maxLen) return typed;
  return typed.slice(0, Math.max(1, Math.floor((width - 4) / (LETTER_WIDTH * (fontSize || USUAL_SIZE))))).trim();
}
