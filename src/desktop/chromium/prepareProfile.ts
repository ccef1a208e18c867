// Readies the browser's profile for a start: no browser left in it, and preferences that keep the browser out of sight.
import { mkdirSync, readFileSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

type Settings = Record<string, unknown>;

const BLOCK = 2;
const PREFERENCES: Settings = {
  'autofill.credit_card_enabled': false,
  'autofill.profile_enabled': false,
  'browser.custom_chrome_frame': false, // the browser's own title bar has a menu with "Reload"
  credentials_enable_service: false,
  // The browser would start the mail program unasked. This makes a request of such an address, which is refused like any other.
  'custom_handlers.enabled': true,
  'custom_handlers.registered_protocol_handlers': [{ default: true, protocol: 'mailto', url: 'https://mail.invalid/?%s' }],
  'net.network_prediction_options': BLOCK,
  'partition.default_zoom_level': {},
  'partition.per_host_zoom_levels': {},
  'printing.enabled': false,
  'profile.exit_type': 'Normal',
  'safebrowsing.enabled': false,
  'search.suggest_enabled': false,
  'signin.allowed_on_next_startup': false,
  'translate.enabled': false,
  'webrtc.ip_handling_policy': 'disable_non_proxied_udp',
};

/** Answers whether the preferences could be written. */
export async function prepareProfile(profile: string, further: Settings): Promise<boolean> {
  await outwaitFormerBrowser(profile);
  try {
    setPreferences(join(profile, 'Default/Preferences'), { ...PREFERENCES, ...further });
    return true;
  } catch (error) {
    // The documents matter more. The switches keep the browser offline also without its preferences.
    console.error(String(error));
    return false;
  }
}

function setPreferences(file: string, values: Settings): void {
  const preferences = readSettings(file);
  for (const [name, value] of Object.entries(values)) setAt(preferences, name.split('.'), value);
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(`${file}.new`, JSON.stringify(preferences), { mode: 0o600 });
  renameSync(`${file}.new`, file);
}

/** The browser of a killed run takes a moment to go. Until then a new one would hand its window over to it. */
async function outwaitFormerBrowser(profile: string): Promise<void> {
  for (let tries = 0; tries < 100 && isInUse(profile); tries++) await sleep(50);
  // We are the only instance, so a lock that is still there is left over: from another host name, say.
  for (const name of ['SingletonLock', 'SingletonSocket']) rmSync(join(profile, name), { force: true });
}

function isInUse(profile: string): boolean {
  try {
    const processId = readlinkSync(join(profile, 'SingletonLock')).split('-').at(-1);
    return readFileSync(`/proc/${processId}/cmdline`, 'utf8').includes(profile);
  } catch {
    return false;
  }
}

function readSettings(file: string): Settings {
  try {
    // The decoder drops a byte-order mark, which the browser accepts and JSON.parse doesn't.
    return asSettings(JSON.parse(new TextDecoder().decode(readFileSync(file))));
  } catch {
    return {};
  }
}

function asSettings(value: unknown): Settings {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Settings) : {};
}

function setAt(settings: Settings, [key, ...rest]: string[], value: unknown): Settings {
  settings[key!] = rest.length ? setAt(asSettings(settings[key!]), rest, value) : value;
  return settings;
}
