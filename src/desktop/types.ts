// The desktop runtime as the main process sees it. Nothing above this interface knows that Chromium is behind it.
import type { PrintOutcome } from '../shared/requests';

/** Removes a listener. */
export type Dispose = () => void;
export interface Stoppable {
  preventDefault(): void;
}

export interface Desktop {
  app: Application;
  profile: BrowserProfile;
  scheme: Scheme;
  network: NetworkGuard;
  requests: Requests;
  windows: Windows;
  dialogs: Dialogs;
  menu: Menu;
  system: System;
  keyring: Keyring;
  spellChecker: SpellChecker;
  printer: Printer;
}

export interface ApplicationEvents {
  /** The command line of a later start. */
  'second-instance'(argv: string[]): void;
  /** macOS hands over a file. */
  'open-file'(path: string): void;
  /** macOS: a click on the Dock icon. */
  activate(): void;
  'before-quit'(): void;
  /** The window and the browser are gone. The program ends when the listeners' promises have settled. */
  'will-quit'(): void | Promise<void>;
  /** Not after a crash: whoever made the window decides what follows one. */
  'window-all-closed'(): void;
}

export interface Application {
  version: string;
  runtimeVersion: string;
  platform: string;
  packaged: boolean;
  fromStore: boolean;
  userData: string;
  /** Empty before `ready`. */
  engineVersion(): Promise<string>;
  preferredLanguages(): string[];
  /** `mayTakeFrom` is asked when another computer seems to run the program on the same data folder. */
  requestSingleInstance(argv: string[], mayTakeFrom: (computer: string) => Promise<boolean>): Promise<Instance>;
  /** Starts the browser, which brings its first window with it. Switches and the profile's files must be in place before. */
  ready(firstWindow: WindowOptions): Promise<void>;
  on<E extends keyof ApplicationEvents>(event: E, listener: ApplicationEvents[E]): Dispose;
  /** Closes the window first, and gives up when its closing is stopped. */
  quit(): void;
  /** Quits without asking the window. */
  exit(code: number): void;
  /** The exit code, once the program has quit. */
  ended: Promise<number>;
}

export interface BrowserProfile {
  /** Holds "Dictionaries" and "Default". */
  folder(): string;
  /** Works only before `ready`. */
  move(folder: string): boolean;
}

export interface Served {
  status: number;
  headers?: Record<string, string>;
  body: Uint8Array;
}
export interface Scheme {
  /** Answers every app:// address. */
  serve(handler: (url: string) => Promise<Served>): void;
}

export interface NetworkGuard {
  appendSwitch(name: string, value?: string): void;
  /** Sees every request of the page; one that `allow` refuses is cancelled. Also told what the page's policy stopped. */
  intercept(allow: (url: string) => boolean): void;
  refusePermissions(): void;
}

/** Who sent a request. */
export interface Sender {
  pageId: number;
  url?: string;
  isTopFrame: boolean;
}

/** An answer that the page receives as an ArrayBuffer, read by the browser straight from the disk. */
export class FileAnswer {
  /** `watch` settles as the reading does, or fails when that will never end. */
  constructor(
    readonly path: string,
    readonly watch: (reading: Promise<void>) => Promise<void>,
  ) {}
}

/** Stands in a payload where the page handed over a `File`. Only the runtime makes one, so a page cannot name a path. */
export class DroppedFile {
  /** Empty for a file that does not live on disk. */
  constructor(readonly path: string) {}
}

export interface Requests {
  /**
   * Structured data and ArrayBuffers, at any depth, travel both ways; a failure's message arrives in the page.
   * Handlers are called in the order in which the page sent its requests.
   */
  handle(channel: string, run: (payload: unknown, sender: Sender) => unknown): void;
}

/** For the systems where a program draws its own title bar. Over Chromium the window manager's frame always stays. */
export interface WindowChrome {
  titleBar: 'hidden';
  frame?: boolean;
  buttonsAt?: { x: number; y: number };
  overlay?: { color: string; symbolColor: string; height: number };
}
export interface WindowOptions {
  title: string;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  background: string;
  show: boolean;
  chrome: WindowChrome;
}
export interface WindowEvents {
  loaded(): void;
  close(event: Stoppable): void;
  /** Also after the page or the browser crashed. */
  closed(how: { crashed: boolean }): void;
  fullscreen(value: boolean): void;
  /** The page has not answered for many seconds. Comes again and again while that lasts. */
  unresponsive(): void;
  responsive(): void;
}
export type EditCommand = 'cut' | 'copy' | 'paste' | 'selectAll';
export interface MenuParameters {
  isEditable: boolean;
  /** Empty when the word is right, or the field is not checked. */
  misspelledWord: string;
  /** The best first. */
  suggestions: string[];
  can: Record<EditCommand, boolean>;
}

/** Its page can neither leave its document nor open another window, and is never zoomed. */
export interface AppWindow {
  pageId: number;
  /** `bridgeScript` runs before the page's own scripts. Resolves when the page has loaded. */
  load(url: string, bridgeScript: string): Promise<void>;
  send(channel: string, ...payload: unknown[]): void;
  /** Restores, shows and focuses. */
  show(): Promise<void>;
  minimize(): Promise<void>;
  setMaximized(value: boolean): Promise<void>;
  isMaximized(): Promise<boolean>;
  setFullScreen(value: boolean): Promise<void>;
  /** Sends "close" first, which may stop it. */
  close(): void;
  destroy(): void;
  edit(command: EditCommand): Promise<void>;
  /** What a context menu at the caret of the focused field needs to know. */
  menuParameters(): Promise<MenuParameters>;
  /** Does nothing unless the caret is still in the word that `menuParameters` last called misspelled. */
  replaceMisspelling(word: string): Promise<void>;
  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): Dispose;
}
export interface Windows {
  /** One window at a time. */
  create(options: WindowOptions): Promise<AppWindow>;
}

/** Extensions without their point; "*" stands for all. */
export interface FileFilter {
  name: string;
  extensions: string[];
}
export interface OpenOptions {
  title?: string;
  /** The folder to start in. */
  defaultPath?: string;
  filters?: FileFilter[];
  multiple?: boolean;
}
export interface FolderOptions {
  title?: string;
  defaultPath?: string;
  buttonLabel?: string;
}
export interface SaveOptions {
  title?: string;
  defaultPath?: string;
  filters?: FileFilter[];
}
/** When another one runs, that has been given the command line. Its window may be on a screen that this person doesn't see. */
export type Instance = 'first' | 'second' | 'second, on another screen';

export interface MessageOptions {
  type: 'info' | 'question' | 'warning' | 'error';
  message: string;
  detail?: string;
  buttons: string[];
  defaultId?: number;
  /** The answer when the box is closed. */
  cancelId?: number;
  /** Closes the box when its question no longer stands. */
  signal?: AbortSignal;
}

/** The system's own, modal to the window. Cancelling answers no path. */
export interface Dialogs {
  open(options: OpenOptions): Promise<string[]>;
  folder(options: FolderOptions): Promise<string | undefined>;
  /** Asks before it answers a file that exists. */
  save(options: SaveOptions): Promise<string | undefined>;
  /** Answers the position of the chosen button. */
  message(options: MessageOptions): Promise<number>;
}

export interface MenuItem {
  label?: string;
  role?: string;
  type?: 'separator' | 'radio';
  accelerator?: string;
  enabled?: boolean;
  visible?: boolean;
  checked?: boolean;
  click?(): void;
  submenu?: MenuItem[];
}
export interface Menu {
  /** No menu bar is shown: an item acts through its shortcut, unless the page has handled that key itself. */
  set(items: MenuItem[]): void;
}

export interface System {
  openLink(url: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
}

/** Encrypts small secrets under a key that the system's keyring holds. */
export interface Keyring {
  /** "basic_text" where no keyring of the system answers, "locked" where the user has declined to unlock it. */
  backend(): Promise<string>;
  available(): Promise<boolean>;
  encrypt(text: string): Promise<Uint8Array>;
  decrypt(bytes: Uint8Array): Promise<{ text: string; shouldReEncrypt: boolean }>;
}

export interface SpellCheckerEvents {
  /** This language has no dictionary in the profile, so the browser would fetch one. "default" is one of its own choice. */
  'download-begins'(language: string): void;
}

/** Marks wrong words in the fields that ask for it. It has no language until it is given one. */
export interface SpellChecker {
  /** Their dictionaries must lie in the profile's folder "Dictionaries". */
  setLanguages(codes: string[]): void;
  setEnabled(enabled: boolean): void;
  /** The word list: what is accepted in every language. It is kept in the profile. */
  words(): string[];
  /** False when the word was there already, or can't be taken. */
  addWord(word: string): boolean;
  removeWord(word: string): void;
  /** Whether a change that was made since `ready` has its effect only from the next start on. */
  awaitsRestart(): boolean;
  on<E extends keyof SpellCheckerEvents>(event: E, listener: SpellCheckerEvents[E]): Dispose;
}

/** What is known only once the user has chosen. */
export interface SheetLook {
  /** 1 leaves each page as large as it is. */
  scale: number;
  /** Upright pages that are fitted to the paper lie across it. */
  landscape: boolean;
}
export interface PrintOrder {
  title: string;
  /** Width and height of each page in points. */
  pages: [width: number, height: number][];
  /** Answers one PDF file of the pages at these places, in parts. */
  write(pages: number[], look: SheetLook): Uint8Array[];
  copies: number;
  /** Scales each page to the printer's paper; otherwise pages keep their size. */
  fitToPaper: boolean;
  /** Takes the question back. */
  signal: AbortSignal;
}
export interface Printer {
  /** Fails with a sentence when nothing could be printed. */
  checkSetUp(): Promise<void>;
  /** Asks for the printer and its options, then hands the pages over. Null when the user cancelled. */
  print(order: PrintOrder): Promise<PrintOutcome | null>;
}
