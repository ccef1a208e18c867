// Keys that are pressed before what they are meant for is there: from a press on a page on, they wait for what it opens.
import { shortcutForEvent } from '../../host/shortcuts';
import { takesOwnKeys } from './pageInput';

const MODIFIERS = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta', 'CapsLock', 'NumLock'];
/** Any other with Ctrl or Alt, such as those which save and close, is for the window: that waits for the edit by itself. */
const EDITING_KEYS = /^ctrl\+(shift\+)?([abcikvxyz]|enter|backspace|delete|home|end|arrow\w+)$/;

let newest: KeysAhead | undefined;
let offered: KeysAhead | undefined;

export class KeysAhead {
  /** Copies that can be sent on: a key press, or what Ctrl+V brought. */
  private readonly events: Event[] = [];
  private readonly listening = new AbortController();
  private readonly ending = Promise.withResolvers<void>();
  /** Whether its press was the second of a double click. */
  isDoubleClick = false;
  private isClaimed = false;
  private isComplete = false;

  /** Each press ends the waiting of the one before it, whose keys stay its own. `editor` is a field whose keys wait too. */
  constructor(private readonly editor?: Element) {
    newest?.listening.abort();
    newest = this;
    const options = { capture: true, signal: this.listening.signal };
    window.addEventListener('keydown', event => this.takeKey(event), options);
    window.addEventListener('keypress', event => this.takeLetter(event), options);
    window.addEventListener('paste', event => this.takePaste(event), options);
    window.addEventListener('dblclick', () => (this.isDoubleClick = true), options);
    for (const type of ['compositionstart', 'compositionend', 'input'] as const)
      window.addEventListener(type, event => this.takeComposition(event as InputEvent | CompositionEvent), options);
  }

  /** Whoever opens something for a press gets its keys, and has to end the waiting. */
  static claim(): KeysAhead {
    const keys = offered ?? new KeysAhead();
    offered = undefined;
    keys.isClaimed = true;
    return keys;
  }

  /** Comes right before the press activates an item. Another press, with keys of its own, may be the newest by then. */
  offer(): void {
    offered = this;
  }

  /** Whether something typed since the last press has not reached its editor. */
  static waiting(): KeysAhead | undefined {
    return newest && newest.events.length > 0 ? newest : undefined;
  }

  /** What comes from now on is meant for something else, which isn't there yet: nothing gets it. */
  complete(): void {
    this.isComplete = true;
  }

  /** Settles at once while there is none. */
  whenTaken(): Promise<void> {
    return this.events.length > 0 ? this.ending.promise : Promise.resolve();
  }

  /** Answers what has come, in its order. */
  end(): Event[] {
    this.listening.abort();
    if (newest === this) newest = undefined;
    if (offered === this) offered = undefined;
    this.ending.resolve();
    return this.events.splice(0);
  }

  /** Unless they were claimed, the keys go where they would have gone. */
  async passOn(): Promise<void> {
    if (this.isClaimed) return;
    // By then the page's layer knows what the press has selected.
    if (this.events.length > 0) await new Promise(requestAnimationFrame);
    for (const event of this.end()) (document.activeElement ?? window).dispatchEvent(event);
  }

  /** Behind a press that came to nothing, unless they were claimed: they were meant for what it would have opened. */
  drop(): void {
    if (!this.isClaimed) this.end();
  }

  private takeKey(event: KeyboardEvent): void {
    if (!this.isTyped(event) || MODIFIERS.includes(event.key) || event.key === 'Process') return;
    const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey && !/^F\d+$/.test(event.key);
    if (!isPlain && !EDITING_KEYS.test(shortcutForEvent(event))) return;
    event.stopImmediatePropagation();
    // Which letter it is shows only then: a dead key may have come before it.
    if (isPlain && (event.key.length === 1 || event.key === 'Dead')) return;
    // That would keep the clipboard's content from coming.
    if (event.key.toLowerCase() !== 'v') event.preventDefault();
    this.keep(event);
  }

  private takeLetter(event: KeyboardEvent): void {
    if (!this.isTyped(event) || event.ctrlKey || event.metaKey) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    // Enter is kept when it goes down; here comes the one that has opened the editor.
    if (event.key !== 'Enter') this.keep(event);
  }

  private keep(event: KeyboardEvent): void {
    if (!this.isComplete) this.events.push(new KeyboardEvent('keydown', event));
  }

  /** In an editor, an input method or a dead key can't be kept from writing. What comes of it is pasted afterwards. */
  private takeComposition(event: InputEvent | CompositionEvent): void {
    if (!this.isMeant(event.target)) return;
    event.stopImmediatePropagation();
    if (event.type !== 'compositionend' || !event.data || this.isComplete) return;
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', event.data);
    this.events.push(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }

  private takePaste(event: ClipboardEvent): void {
    const texts = event.clipboardData?.types.filter(type => type.startsWith('text/')) ?? [];
    if (!this.isMeant(event.target) || texts.length === 0) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    if (this.isComplete) return;
    const clipboardData = new DataTransfer();
    for (const type of texts) clipboardData.setData(type, event.clipboardData!.getData(type));
    this.events.push(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }

  /** The first press of a double click may have opened the editor already: what is typed into it then must not overtake. */
  private isTyped({ target, isTrusted }: Event): boolean {
    return this.isMeant(target) || (isTrusted && target instanceof Element && target.closest('[data-open-editor]') !== null);
  }

  private isMeant(target: EventTarget | null): boolean {
    if (!(target instanceof Element)) return false;
    if (this.editor?.contains(target)) return true;
    return !takesOwnKeys(target) && (target === document.body || target.closest('.viewer') !== null);
  }
}
