// Where a smoke test ran, and whether the stores work there.
import { release } from 'node:os';
import type { Application } from '../../desktop/types';
import type { Stores } from '../files/stores';

const SAMPLE = Buffer.from('%PDF-1.7\n% Pellix PDF storage check\n');

/** True, false when other bytes came back, or the message of a failure. */
type Outcome = boolean | string;

export async function smokeEnvironment(app: Application, stores: Stores): Promise<object> {
  return {
    version: app.version,
    packaged: app.packaged,
    platform: app.platform,
    arch: process.arch,
    translated: false, // only macOS and Windows translate another processor's code
    osRelease: release(),
    desktopRuntime: app.runtimeVersion,
    chromium: await app.engineVersion(),
    windowsStore: app.fromStore,
    userData: app.userData,
    storage: await checkStorage(stores),
  };
}

async function checkStorage({ settings, recovery }: Stores): Promise<Record<string, Outcome>> {
  async function rewriteSettings(): Promise<boolean> {
    await settings.setSettings(await settings.settings());
    return true;
  }

  async function keepSnapshot(id: string, encrypted: boolean): Promise<boolean> {
    try {
      await recovery.writeRecovery({ id, name: 'storage-check.pdf', bytes: SAMPLE, revision: 1, encrypted });
      return SAMPLE.equals(await recovery.readRecovery(id));
    } finally {
      await recovery.deleteRecovery(id);
    }
  }

  const message = (error: Error) => error.message;
  return {
    settings: await rewriteSettings().catch(message),
    recovery: await keepSnapshot('storage-check', false).catch(message),
    encryptedRecovery: await keepSnapshot('storage-check-encrypted', true).catch(message),
  };
}
