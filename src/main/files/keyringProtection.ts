// Whether what the keyring encrypts is really protected.
import type { Keyring } from '../../desktop/types';

/** "weak": it encrypts, but under a key that no keyring of the system guards. "locked": so too, until the next start. */
export async function keyringProtection(keyring: Keyring, platform: string): Promise<'none' | 'weak' | 'locked' | 'full'> {
  if (!(await keyring.available())) return 'none';
  const backend = platform === 'linux' ? await keyring.backend() : undefined;
  if (backend === 'locked') return 'locked';
  return backend === 'basic_text' || backend === 'unknown' ? 'weak' : 'full';
}
