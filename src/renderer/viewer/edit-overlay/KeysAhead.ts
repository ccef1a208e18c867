// Who gets a key that is pressed before what it is meant for is there.
//
// From a press on a page on, all keys wait for what it opens. Presses take turns: the next one acts only when the one before it
// has its keys or has opened nothing, however long the engine takes. So `row` says it all: the first in it has its turn, the last
// gets what is typed now, and while it is empty the window's usual owners do: keyboard.ts, and keysForDialog.ts behind a command.
import type { OnPage } from '../../../shared/operations/core';
import { isModifier, shortcutForEvent } from '../../host/shortcuts';
import { holdTyping } from '../../state/openEditors';
import { useApp } from '../../state/store';
import { markUnsaved } from '../../state/unsavedWork';
import { OPEN_EDITORS } from '../pageElements';
import { takesOwnKeys } from './pageInput';

/** Any other with Ctrl or Alt, such as those which save and close, is for the window: that waits for the edit by itself. */
const EDITING_KEYS = /^ctrl\+(shift\+)?([abcikvxyz]|enter|backspace|delete|home|end|arrow\w+)$/;
/** They end an editor. What comes behind them is no text. */
const LAST_KEYS = ['escape', 'ctrl+enter', 'ctrl+k'];

const row: KeysAhead[] = [];
/** While `end` hands keys on, they are nobody else's. */
let isHandingOn = false;

/** Where an input method shows what it is about to write, in the window. */
type Place = Pick<PointerEvent, 'clientX' | 'clientY'>;

interface Typeable {
  type(events: Event[]): void;
}

/** Where the person is writing meanwhile, as in a panel: that keeps the focus. */
export function fieldElsewhere(): HTMLElement | undefined {
  const focused = document.activeElement;
  return takesOwnKeys(focused) && !focused?.closest('.viewer, .keys-ahead') ? (focused as HTMLElement) : undefined;
}

export class KeysAhead {
  /** Copies that can be sent on: a key press, or a text that came as a whole. */
  private readonly events: Event[] = [];
  private readonly listening = new AbortController();
  private readonly ending = Promise.withResolvers<void>();
  /** Input methods write only where text can be written. Nothing else ever gets into it. */
  private readonly field = document.createElement('textarea');
  /** What gets the focus back. */
  private readonly home: Element | null;
  private readonly endHold: () => void;
  /** The window would else say that all is saved. */
  private endMark?: () => void;
  /** Settles once all that was pressed before has what it opens. */
  readonly turn: Promise<void>;
  private composing?: PromiseWithResolvers<void>;
  private isClaimed = false;
  private isComplete = false;
  private hasLeftPage = false;
  isOver = false;
  /** Its press was the last of so many, as of a double click. */
  clicks = 1;
  /** Its press has dragged something, though it isn't known yet what. */
  isDrag = false;

  constructor(
    private readonly page: OnPage,
    place: Place = { clientX: innerWidth / 2, clientY: innerHeight / 2 },
  ) {
    const before = row.at(-1);
    const focused = document.activeElement;
    this.home = before?.field === focused ? before.home : focused;
    this.turn = before?.whenOver ?? Promise.resolve();
    before?.listening.abort();
    row.push(this);
    this.endHold = holdTyping(
      page.docId,
      // Keys that are handed on were pressed before all that still waits here.
      () => ((this.isTyped || this.isDrag) && !isHandingOn ? this.whenOver : undefined),
      () => (this.isComplete = true),
    );
    const options = { capture: true, signal: this.listening.signal };
    window.addEventListener('keydown', event => this.takeKey(event), options);
    window.addEventListener('keypress', event => this.takeLetter(event), options);
    window.addEventListener('paste', event => this.takePaste(event), options);
    window.addEventListener('click', ({ detail }) => this.isComplete || (this.clicks = detail), options);
    this.openField(place);
    before?.giveWay();
  }

  /** Of the press that has its turn. */
  static get current(): KeysAhead | undefined {
    return row[0];
  }

  /** Of the press that gets what is typed now. */
  static get fieldOfLast(): HTMLElement | undefined {
    return row.at(-1)?.field;
  }

  /** For a press elsewhere that comes too early: a Delete that is meant for a field there must not find the page in the focus later on. */
  static leavePage(): void {
    for (const press of row) press.hasLeftPage = true;
    KeysAhead.fieldOfLast?.focus({ preventScroll: true });
  }

  /** These stay drawn, also out of view: nothing opens on a page that isn't there, and the keys would be lost. */
  static get pages(): OnPage[] {
    return row.map(({ page }) => page);
  }

  /** Settles when no input method is in the middle of a word, which it would break off if the focus went elsewhere. */
  static async whenComposed(): Promise<void> {
    for (let composing; (composing = row.at(-1)?.composing);) await composing.promise;
  }

  get whenOver(): Promise<void> {
    return this.ending.promise;
  }

  get isTyped(): boolean {
    return this.events.length > 0 || this.composing !== undefined;
  }

  /** Whoever opens something for the press gets its keys, and has to end the waiting. */
  claim(): void {
    this.isClaimed = true;
    this.giveWay();
  }

  /** Into what was opened, if anything was: without it they are dropped, for they were meant as text. */
  end(opened?: Typeable): void {
    if (this.isOver) return;
    this.isOver = true;
    this.listening.abort();
    const events = this.events.splice(0);
    const isHomeward = document.activeElement === this.field && !this.hasLeftPage;
    if (isHomeward && this.home instanceof HTMLElement) this.home.focus({ preventScroll: true });
    this.field.remove();
    this.composing?.resolve();
    row.splice(row.indexOf(this), 1);
    const elsewhere = fieldElsewhere();
    isHandingOn = true;
    try {
      opened?.type(events);
    } finally {
      isHandingOn = false;
    }
    (elsewhere ?? row.at(-1)?.field)?.focus({ preventScroll: true });
    this.endHold();
    this.endMark?.();
    this.ending.resolve();
  }

  /** Unless they were claimed, the keys go where they would have gone. */
  async passOn(): Promise<void> {
    if (this.isClaimed) return;
    // By then the page's layer knows what the press has selected.
    if (this.isTyped) await new Promise(requestAnimationFrame);
    this.end({ type: events => this.pressAgain(events) });
  }

  /** What comes behind an Enter is meant for the editor that this opens. */
  private pressAgain(events: Event[]): void {
    const last = row.at(-1);
    for (const event of events) {
      const opening = row.at(-1);
      if (opening && opening !== last) opening.keep(event);
      else (this.takerNow() ?? window).dispatchEvent(event);
    }
  }

  /** Something on a page: what the person has pressed elsewhere since, such as a bookmark, would take a Delete for itself. */
  private takerNow(): Element | null | undefined {
    return [document.activeElement, this.home].find(element => element?.closest('.page-box'));
  }

  /** Behind a press that came to nothing, unless they were claimed. */
  drop(): void {
    if (!this.isClaimed) this.end();
  }

  /** Who has pressed elsewhere without typing a letter needs no editor here, and doesn't wait for it. */
  private giveWay(): void {
    if (this.isClaimed && !this.isTyped && row.at(-1) !== this) this.end();
  }

  private openField({ clientX, clientY }: Place): void {
    const { field } = this;
    Object.assign(field, { className: 'keys-ahead', tabIndex: -1, spellcheck: false, ariaLabel: 'Text' });
    field.style.cssText = `left: ${clientX}px; top: ${clientY}px`;
    field.addEventListener('compositionstart', () => (this.composing = Promise.withResolvers()));
    field.addEventListener('compositionend', () => {
      this.takeText();
      this.composing?.resolve();
      this.composing = undefined;
    });
    field.addEventListener('input', () => this.composing ?? this.takeText());
    const elsewhere = fieldElsewhere();
    document.body.append(field);
    if (!elsewhere) field.focus({ preventScroll: true });
  }

  private takeText(): void {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', this.field.value);
    if (this.field.value) this.keepText(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    this.field.value = '';
  }

  private takeKey(event: KeyboardEvent): void {
    if (!this.isMeant(event) || event.isComposing || isModifier(event) || event.key === 'Process') return;
    const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey && !/^F\d+$/.test(event.key);
    const shortcut = shortcutForEvent(event);
    if (!isPlain && !EDITING_KEYS.test(shortcut)) return;
    event.stopImmediatePropagation();
    // Which letter it is shows only then: a dead key may have come before it.
    if (isPlain && (event.key.length === 1 || event.key === 'Dead')) return;
    // That would keep the clipboard's content from coming.
    if (event.key.toLowerCase() !== 'v') event.preventDefault();
    this.keep(new KeyboardEvent('keydown', event));
    if (LAST_KEYS.includes(shortcut)) this.isComplete = true;
  }

  private takeLetter(event: KeyboardEvent): void {
    if (!this.isMeant(event) || event.ctrlKey || event.metaKey) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    // Enter is kept when it goes down; here comes the one that has opened the editor.
    if (event.key !== 'Enter') this.keepText(new KeyboardEvent('keydown', event));
  }

  private takePaste(event: ClipboardEvent): void {
    const types = event.clipboardData?.types.filter(type => type.startsWith('text/')) ?? [];
    if (!this.isMeant(event) || types.length === 0) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    const clipboardData = new DataTransfer();
    for (const type of types) clipboardData.setData(type, event.clipboardData!.getData(type));
    this.keepText(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }

  private keepText(event: Event): void {
    if (!this.isComplete) this.endMark ??= markUnsaved(this.page.docId);
    this.keep(event);
  }

  private keep(event: Event): void {
    if (!this.isComplete) this.events.push(event);
  }

  /** Not what a person writes elsewhere, as in a panel or in another mode. The editor of an earlier press may just have the focus. */
  private isMeant({ target }: Event): boolean {
    const { mode, activeId } = useApp.getState();
    const isHere = mode === 'Edit' && activeId === this.page.docId;
    if (isHandingOn || !isHere || !(target instanceof Element)) return false;
    if (target === this.field || target === document.body) return true;
    return target.closest('.viewer') !== null && (!takesOwnKeys(target) || target.closest(OPEN_EDITORS) !== null);
  }
}
