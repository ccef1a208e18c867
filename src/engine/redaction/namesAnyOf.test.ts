import { expect, test } from 'vitest';
import { namesAnyOf } from './namesAnyOf';

test.each([
  { covered: 'Ann Smith', text: 'Letter to ann  smith, 2024', isNamed: true },
  { covered: 'Ann', text: 'Annual report', isNamed: false },
  { covered: '王伟', text: '王伟的合同.docx', isNamed: true },
  { covered: '김민수', text: '김민수는 서명했다', isNamed: true },
  { covered: 'สมชาย', text: 'สัญญาของสมชายใจดี', isNamed: true },
  { covered: '王', text: '王国', isNamed: false },
])('$covered in $text: $isNamed', ({ covered, text, isNamed }) => {
  expect(namesAnyOf([covered])(text)).toBe(isNamed);
});
