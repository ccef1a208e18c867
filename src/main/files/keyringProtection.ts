// Whether what the keyring encrypts is really protected.
import type { Keyring } from '../../desktop/types';

/** "weak": it encrypts, but under a key that no keyring of the system guards. */
export async function keyringProtection(keyring: Keyring, platform: string): Promise<'none' | 'weak' | 'full'> {
  if (!(await keyring.available())) return 'none';
  const isWeak = platform === 'linux' && ['basic_text', 'unknown'].includes(await keyring.backend());
  return isWeak ? 'weak' : 'full';
}
