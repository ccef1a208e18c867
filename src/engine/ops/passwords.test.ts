// Another reader must agree with us on both passwords and on the permissions.
import { expect, test } from 'vitest';
import { numberedPages } from '../../../test/support/fixtures/pdfFile';
import { withSecondReader } from '../../../test/support/secondReader';
import { startTestEngine } from '../../../test/support/testEngine';

/** Printing, also at high quality, and screen readers. */
const [PERMISSIONS, ALLOWED_BITS] = [-1340, [4, 512, 2048]];

test.each([
  { why: 'the signs of an option list', userPassword: 'a,b=c', ownerPassword: ' x,y=z ' },
  { why: 'letters beyond ASCII', userPassword: 'pässwörd', ownerPassword: '密码' },
  { why: '127 bytes', userPassword: 'u'.repeat(127), ownerPassword: `${'é'.repeat(63)}o` },
])('passwords with $why', async ({ userPassword, ownerPassword }) => {
  const engine = await startTestEngine();
  const { docId } = await engine.open(numberedPages(1));
  const encryption = { mode: 'set', userPassword, ownerPassword, permissions: PERMISSIONS } as const;
  const { bytes } = await engine.call('core.save', { docId, encryption });
  const allowedWith = (password: string) => withSecondReader(bytes, async pdf => [...(await pdf.getPermissions())!], password);
  expect([await allowedWith(userPassword), await allowedWith(ownerPassword)]).toEqual([ALLOWED_BITS, ALLOWED_BITS]);
  await expect(allowedWith(userPassword.slice(0, -1))).rejects.toThrow(/password/i);
});
