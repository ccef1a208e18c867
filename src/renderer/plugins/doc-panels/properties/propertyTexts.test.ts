import { expect, test } from 'vitest';
import { pToPermissions } from '../../../../shared/permissions';
import { pageSizeText, securityText } from './propertyTexts';

test.each([
  [595, 842, '210 × 297 mm (A4)'],
  [792, 612, '279 × 216 mm (Letter, landscape)'],
  [600, 800, '212 × 282 mm'],
])('%d × %d points are %s', (width, height, text) => {
  expect(pageSizeText(width, height)).toBe(text);
});

test.each([
  { encrypted: false, method: null, p: undefined, text: 'No password' },
  { encrypted: true, method: null, p: undefined, text: 'Password protected, RC4 40-bit (old). No restrictions.' },
  {
    encrypted: true,
    method: 'aes-256',
    p: ~20,
    text: 'Password protected, AES 256-bit. Not allowed: print, copy text and images.',
  },
] as const)('$text', ({ encrypted, method, p, text }) => {
  expect(securityText({ encrypted, method, permissions: pToPermissions(p) })).toBe(text);
});
