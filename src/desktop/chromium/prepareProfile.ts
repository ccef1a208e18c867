// Readies the browser's profile for a start: no browser left in it, and preferences that keep the browser out of sight.
import { copyFileSync, existsSync, mkdirSync, readFileSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

type Settings = Record<string, unknown>;

/** Well below the 200 at which the browser gives up. */
const DEEPEST_NESTING = 100;
const HALF_A_CHARACTER = /\p{Surrogate}/u;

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
  'spellcheck.forced_dictionaries': [],
  'spellcheck.use_spelling_service': false, // it would send what is typed to a server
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
    return readFileSync(`/proc/${lockOf(profile)!.processId}/cmdline`, 'utf8').includes(profile);
  } catch {
    return false;
  }
}

/** Whose browser has the profile, or had it when it was killed. */
export function lockOf(profile: string): { computer: string; processId: string } | undefined {
  try {
    const [, computer, processId] = /^(.*)-(\d+)$/.exec(readlinkSync(join(profile, 'SingletonLock')))!;
    return { computer: computer!, processId: processId! };
  } catch {
    return undefined;
  }
}

/** Those that make no sense to the browser are set aside as "Preferences.bad". */
function readSettings(file: string): Settings {
  if (!existsSync(file)) return {};
  try {
    // The decoder drops a byte-order mark, which the browser accepts and JSON.parse doesn't.
    const settings: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(readFileSync(file)));
    if (isSettings(settings) && browserCanRead(settings)) return settings;
  } catch {
    // It is no JSON.
  }
  copyFileSync(file, `${file}.bad`);
  return {};
}

/** It is stricter than `JSON.parse`. After a file that it refuses it runs on its defaults, and asks for a dictionary online. */
function browserCanRead(value: unknown, depth = 0): boolean {
  if (typeof value === 'string') return !HALF_A_CHARACTER.test(value);
  if (typeof value !== 'object' || value === null) return true;
  const keysAndValues = Object.entries(value).flat();
  return depth < DEEPEST_NESTING && keysAndValues.every(inner => browserCanRead(inner, depth + 1));
}

const isSettings = (value: unknown): value is Settings => typeof value === 'object' && value !== null && !Array.isArray(value);

function setAt(settings: Settings, [key, ...rest]: string[], value: unknown): Settings {
  const inner = settings[key!];
  settings[key!] = rest.length ? setAt(isSettings(inner) ? inner : {}, rest, value) : value;
  return settings;
}
