// The controller of the runtime's spell checker: which languages it has, whether it is on, and which words it accepts.
import { join } from 'node:path';
import type { AppWindow, SpellChecker } from '../../desktop/types';
import { Queue } from '../../shared/Queues';
import type { SpellingPatch, SpellingState, TextMenuAction } from '../../shared/requests';
import { chooseProfile } from './chooseProfile';
import { defaultLanguages } from './defaultLanguages';
import { Dictionaries, SHIPPED, type ShippedDictionary } from './Dictionaries';
import { fewAtOnce } from './fewAtOnce';
import { OwnWords } from './OwnWords';
import { readSettings, writeSettings, type SpellingChoices } from './spellingChoices';

export interface SpellingOptions {
  bundleDir: string;
  runtimeVersion: string;
  profileDir: string;
  settingsFile: string;
  platform: string;
  systemLanguages(): string[];
  moveProfile(folder: string): boolean;
  onFetchAttempt(language: string): void;
}

export class Spelling {
  private dictionaries: Dictionaries;
  private readonly settings: SpellingChoices = { enabled: true, languages: null, ignored: [] };
  /** macOS checks by itself, in the languages chosen in its own settings. */
  private readonly system: boolean;
  /** The languages whose dictionaries are in place. The checker is given no other. */
  private active: string[] = [];
  private session: SpellChecker | undefined;
  private words: OwnWords | undefined;
  /** Without a safe profile the checker stays off for the whole run. */
  private safe = true;
  private readonly turn = new Queue();
  /** The placing that is queued and has not begun. Further changes join it. */
  private waiting: Promise<void> | undefined;
  private readonly writes = new Queue();

  constructor(private readonly options: SpellingOptions) {
    this.system = options.platform === 'darwin';
    this.dictionaries = this.dictionariesIn(options.profileDir);
  }

  /** The first step, in the first instance only, before the browser runs. Never fails. */
  async prepare(): Promise<void> {
    const { settingsFile, profileDir, moveProfile } = this.options;
    const [settings, profile] = await Promise.all([
      readSettings(settingsFile),
      chooseProfile(profileDir, moveProfile).catch(() => null),
    ]);
    Object.assign(this.settings, settings);
    this.safe = profile !== null;
    if (profile) this.dictionaries = this.dictionariesIn(profile);
    await this.turn.run(() => this.place());
  }

  /** The second step. The words that the last run ignored are wrong again. */
  attach(session: SpellChecker): void {
    const words = new OwnWords(session, this.settings, () => this.store());
    this.session = session;
    this.words = words;
    session.on('download-begins', language => {
      this.options.onFetchAttempt(language);
      setImmediate(() => {
        this.active = this.active.filter(code => code !== language);
        this.apply();
      });
    });
    this.apply();
    if (!this.settings.ignored.length) return;
    words.stopIgnoring();
    void this.store();
  }

  async state(): Promise<SpellingState> {
    const wanted = this.wanted();
    const offered = await this.offered();
    return {
      source: this.system ? 'system' : 'bundled',
      enabled: this.settings.enabled,
      languages: offered.map(({ code, name }) => ({ code, name, selected: wanted.includes(code) })),
      words: this.words?.addedWords() ?? [],
      awaitsRestart: this.session?.awaitsRestart() ?? false,
    };
  }

  /** Answers the state once the change has taken effect. */
  async update({ enabled, languages, removeWord }: SpellingPatch): Promise<SpellingState> {
    const { settings } = this;
    if (removeWord !== undefined) this.words?.forget(removeWord);
    if (enabled === undefined && !languages) return this.state();

    if (enabled === false && settings.enabled) this.words?.stopIgnoring();
    settings.enabled = enabled ?? settings.enabled;
    if (languages) settings.languages = SHIPPED.map(({ code }) => code).filter(code => languages.includes(code));
    this.waiting ??= this.turn.run(async () => {
      this.waiting = undefined;
      await this.place();
      this.apply();
    });
    await Promise.all([this.store(), this.waiting]);
    return this.state();
  }

  async act(action: TextMenuAction, target: Pick<AppWindow, 'edit' | 'replaceMisspelling'>): Promise<void> {
    switch (action.kind) {
      case 'replace':
        return target.replaceMisspelling(action.word);
      case 'add':
        return this.words?.addWord(action.word);
      case 'ignore':
        return this.words?.ignoreWord(action.word);
      default:
        return target.edit(action.kind);
    }
  }

  /** Resolves when the choices are on the disk. */
  beforeQuit(): Promise<void> {
    this.words?.beforeQuit();
    return this.writes.run(() => {});
  }

  private dictionariesIn(profile: string): Dictionaries {
    return new Dictionaries(this.options.bundleDir, join(profile, 'Dictionaries'), this.options.runtimeVersion);
  }

  private wanted(): string[] {
    const present = this.dictionaries.present().map(({ code }) => code);
    return this.settings.languages?.filter(code => present.includes(code)) ?? defaultLanguages(this.systemLanguages(), present);
  }

  private systemLanguages(): string[] {
    try {
      return this.options.systemLanguages();
    } catch {
      return [];
    }
  }

  /** While spelling is off, no dictionary is read. */
  private async offered(): Promise<ShippedDictionary[]> {
    if (this.system) return [];
    return this.settings.enabled ? this.dictionaries.available() : this.dictionaries.present();
  }

  private async place(): Promise<void> {
    const wanted = !this.system && this.safe && this.settings.enabled ? this.wanted() : [];
    const placed = await fewAtOnce(wanted, code => this.dictionaries.install(code));
    this.active = wanted.filter((_, index) => placed[index]);
  }

  private apply(): void {
    const isOn = this.settings.enabled && this.safe;
    try {
      this.tellChecker(isOn ? this.active : [], isOn && (this.system || this.active.length > 0));
    } catch {
      this.active = [];
      this.tellChecker([], false);
    }
  }

  private tellChecker(languages: string[], enabled: boolean): void {
    if (!this.system) this.session?.setLanguages(languages);
    this.session?.setEnabled(enabled);
  }

  private store(): Promise<void> {
    return this.writes.run(() => writeSettings(this.options.settingsFile, this.settings));
  }
}
