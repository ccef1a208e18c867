// The application's settings. They live only in their file, which the user may also edit by hand.
import { RECOVERY_INTERVAL_MAX, RECOVERY_INTERVAL_MIN } from '../../shared/limits';
import { Queue } from '../../shared/Queues';
import { settings as schema, type AppSettings } from '../../shared/requests';
import { clampRecoveryInterval, DEFAULT_SETTINGS } from '../../shared/settings';
import { isRecord, readJSON, writeJSON } from './jsonFile';

export class SettingsStore {
  /** Two changes at once would each start from the same record, and one would be lost. */
  private readonly queue = new Queue();

  constructor(private readonly path: string) {}

  settings(): Promise<AppSettings> {
    return this.queue.run(() => this.read());
  }

  /** Answers the whole new record. */
  setSettings(patch: Partial<AppSettings>): Promise<AppSettings> {
    return this.queue.run(async () => {
      const given = Object.entries(patch).filter(([, value]) => value !== undefined);
      const merged: AppSettings = { ...(await this.read()), ...Object.fromEntries(given) };
      checkSettings(merged);
      const settings = { ...merged, enableJavaScript: Boolean(merged.enableJavaScript) };
      await writeJSON(this.path, settings);
      return settings;
    });
  }

  /** Keys that this version does not know are passed along, so that a later version finds them again. */
  private async read(): Promise<AppSettings> {
    const stored = await readJSON(this.path, {});
    const settings = { ...DEFAULT_SETTINGS, ...(isRecord(stored) && stored) };
    return {
      ...settings,
      theme: schema.shape.theme.catch(DEFAULT_SETTINGS.theme).parse(settings.theme),
      defaultZoom: schema.shape.defaultZoom.catch(DEFAULT_SETTINGS.defaultZoom).parse(settings.defaultZoom),
      authorName: schema.shape.authorName.catch(DEFAULT_SETTINGS.authorName).parse(settings.authorName),
      recoveryIntervalSeconds: clampRecoveryInterval(settings.recoveryIntervalSeconds),
    };
  }
}

function checkSettings({ theme, recoveryIntervalSeconds: seconds }: AppSettings): void {
  if (!schema.shape.theme.safeParse(theme).success) throw new Error('Invalid theme.');
  if (!Number.isFinite(seconds) || seconds < RECOVERY_INTERVAL_MIN || seconds > RECOVERY_INTERVAL_MAX) {
    throw new Error('Choose a recovery interval between 15 seconds and 60 minutes.');
  }
}
