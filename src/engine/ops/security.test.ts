import { expect, test } from 'vitest';
import { numberedPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import type { EncryptionDecision } from '../../shared/documents';
import { PERMISSION_KEYS } from '../../shared/permissions';

const engine = await startTestEngine();

async function statusOf(docId: string) {
  const { permissions, ...status } = await engine.call('security.status', { docId });
  return { ...status, denied: PERMISSION_KEYS.filter(key => !permissions[key]) };
}

const restricted = (permissions: number): EncryptionDecision => ({
  mode: 'set',
  userPassword: 'user',
  ownerPassword: 'owner',
  permissions,
});

test('the status follows the protection that a save has given the document', async () => {
  const { docId } = await engine.open(numberedPages(1));
  const plain = {
    encrypted: false,
    method: null,
    openedWith: null,
    opensWithoutPassword: false,
    canChangeProtection: true,
    denied: [],
  };
  expect(await statusOf(docId)).toEqual(plain);
  await engine.call('core.markSaved', { docId, revision: 0, encryption: restricted(-4) });
  expect(await statusOf(docId)).toEqual({ ...plain, encrypted: true, method: 'aes-256' });
});

test.each([
  { password: 'user', cleared: 4 | 16, denied: ['print', 'copy'], canChangeProtection: false },
  { password: 'user', cleared: 8 | 256 | 1024, denied: ['edit', 'form', 'assemble'], canChangeProtection: false },
  { password: 'owner', cleared: 32 | 2048, denied: ['annotate', 'printHighQuality'], canChangeProtection: true },
])('opened as $password, without $denied', async ({ password, cleared, denied, canChangeProtection }) => {
  const plain = await engine.open(numberedPages(1));
  const { bytes } = await engine.call('core.save', { docId: plain.docId, encryption: restricted(-4 & ~cleared) });
  const { docId } = await engine.open(bytes, { password });
  expect(await statusOf(docId)).toEqual({
    encrypted: true,
    method: 'aes-256',
    openedWith: password,
    opensWithoutPassword: false,
    canChangeProtection,
    denied,
  });
});
