// Joins an editable element to its session. The browser does the typing; after each input the session's content takes the
// new text and the element is drawn from that again, so that nothing is shown that would not be applied.
import type { NewTextBox } from '../../../../shared/operations/text';
import type { Alignment, TextStyle } from '../../../../shared/text/paragraphs';
import { wordAround } from '../../../../shared/text/wordAround';
import { shortcutForEvent } from '../../../host/shortcuts';
import { copyText, pastedText } from './clipboardText';
import { drawRows, focusPosition, isUnseen, moveFocus, select, selectedRange, shownText, type Look } from './editorNodes';
import { retypedLines, rowsOf, type Row, type ShownLine, type TypedEdit } from './shownLines';
import {
  besideUnseenHyphen,
  changeBetween,
  marksAt,
  plainText,
  replaced,
  sliced,
  type Marks,
  type StyledText,
  type TextRange,
} from './styledText';

/** All others stay in the editor. Saving applies it first, and so does a document that comes to the front; a zoom leaves it open. */
const WINDOW_KEYS = ['ctrl+s', 'ctrl+shift+s', 'ctrl+o', 'ctrl+f', 'ctrl+=', 'ctrl+-'];
const UNDO_KEYS = ['ctrl+z'];
const REDO_KEYS = ['ctrl+y', 'ctrl+shift+z'];
/** Where a key takes the caret, and how far. With Ctrl it goes further. */
const CARET_KEYS: Record<string, [direction: string, unit: string, furtherUnit: string]> = {
  ArrowLeft: ['left', 'character', 'word'],
  ArrowRight: ['right', 'character', 'word'],
  ArrowUp: ['backward', 'line', 'paragraph'],
  ArrowDown: ['forward', 'line', 'paragraph'],
  Home: ['backward', 'lineboundary', 'documentboundary'],
  End: ['forward', 'lineboundary', 'documentboundary'],
};

/** Keys that go by one letter, and whether it is the next one. */
const LETTER_KEYS: Record<string, boolean> = { ArrowLeft: false, Backspace: false, ArrowRight: true, Delete: true };

/** What the browser does for them with Ctrl. */
const COMMAND_KEYS: Record<string, string> = { a: 'selectAll', c: 'copy', x: 'cut' };

/** What Ctrl+Z brings back. */
interface Undoable {
  content: StyledText;
  lines: ShownLine[];
  baseline?: number;
  style: TextStyle;
  alignment: Alignment;
  leading: number;
  width?: number;
  box?: NewTextBox;
}

/** What it needs of the session. */
interface EditedText extends Undoable {
  history: EditHistory;
  edits: TypedEdit[];
  savedRange?: TextRange;
  typing?: { at: number; marks: Marks };
  editing: boolean;
  commit(): Promise<boolean>;
}

interface SurfaceOwner {
  lookOf(marks: Marks): Look;
  /** After each drawing. */
  fitLines(rows: Row[]): void;
  onEdit(): void;
  /** After an undo or a redo, which may bring back another style of the whole. */
  onRestore(): void;
  onToggle(flag: 'bold' | 'italic'): void;
}

interface Snapshot {
  state: Undoable;
  range?: TextRange;
}

/** The browser's own does not survive our drawing. */
export interface EditHistory {
  past: Snapshot[];
  future: Snapshot[];
}

export class TextSurface {
  private readonly listening = new AbortController();
  private isComposing = false;
  private rows: Row[] = [];
  /** The element's text as we have drawn it. */
  private shown = '';
  /** The selection before the input or the composition that is under way. */
  private rangeBefore?: TextRange;
  /** The selection when the focus was last elsewhere. */
  private lastRange?: TextRange;
  /** The kind of the last input and where it ended: one that goes on from there joins its undo step. */
  private lastInput?: { type: string; caret: number; endsWord?: boolean };
  /** Text that is dragged from here stays where it is. */
  private isOwnDrag = false;

  constructor(
    readonly element: HTMLElement,
    private readonly session: EditedText,
    private readonly owner: SurfaceOwner,
  ) {
    const options = { signal: this.listening.signal };
    element.addEventListener('keydown', event => this.onKeyDown(event), options);
    element.addEventListener('mousedown', event => this.onPress(event), options);
    element.addEventListener('dblclick', () => this.onDoubleClick(), options);
    element.addEventListener('beforeinput', event => this.onBeforeInput(event), options);
    element.addEventListener('input', event => this.isComposing || this.takeText((event as InputEvent).inputType), options);
    // Another field takes the caret away with the focus, and the browser brings it back to the start.
    element.addEventListener('blur', () => (this.lastRange = this.selection()), options);
    element.addEventListener('focus', () => this.lastRange && !this.selection()?.to && select(element, this.lastRange), options);
    element.addEventListener('compositionstart', () => this.beginComposition(), options);
    element.addEventListener('compositionend', () => this.takeComposition(), options);
    element.addEventListener('copy', event => this.onCopy(event), options);
    element.addEventListener('cut', event => this.onCopy(event), options);
    element.addEventListener('paste', event => this.onPaste(event), options);
    element.addEventListener('dragstart', () => (this.isOwnDrag = true), options);
    element.addEventListener('dragend', () => (this.isOwnDrag = false), options);
    document.addEventListener('selectionchange', () => this.saveRange(), options);
  }

  dispose(): void {
    this.listening.abort();
  }

  selection(): TextRange | undefined {
    return selectedRange(this.element);
  }

  /** The caret is where it was. */
  focus(): void {
    this.lastRange = this.selection() ?? this.lastRange;
    this.element.focus({ preventScroll: true });
  }

  /** Behind a blank, where one is to be: the document doesn't keep that which ends a text. */
  placeCaret(position: number, isAfterBlank: boolean): void {
    const { content, lines } = this.session;
    const range = { from: position, to: position };
    if (isAfterBlank && !/\s/.test(content.text[position] ?? '')) {
      this.session.content = replaced(content, range, plainText(' ', marksAt(content, range)));
      this.session.lines = retypedLines(lines, { ...range, length: 1 });
      this.draw();
    }
    const caret = position + Number(isAfterBlank);
    select(this.element, { from: caret, to: caret });
  }

  /** Selects `range` afterwards. A composition would break if its nodes were touched. */
  draw(range = this.selection()): void {
    if (this.isComposing) return;
    const { content, lines } = this.session;
    this.rows = rowsOf(content.text, lines);
    const changed = drawRows(this.element, content, this.rows, marks => this.owner.lookOf(marks));
    this.shown = shownText(this.element);
    const isElsewhere = JSON.stringify(range) !== JSON.stringify(this.selection());
    if (range && (changed || isElsewhere) && document.activeElement === this.element) select(this.element, range);
    this.owner.fitLines(this.rows);
  }

  /** Takes what an input method has typed so far. */
  endComposition(): void {
    if (!this.isComposing) return;
    this.element.blur();
    this.takeComposition();
  }

  /** Comes before a change. Those of one `kind`, such as the digits of a size, are one step while nothing else is done. */
  rememberForUndo(kind?: string): void {
    if (kind === undefined || this.lastInput?.type !== kind) this.session.history.past.push(this.snapshot(this.selection()));
    this.session.history.future.length = 0;
    this.lastInput = kind === undefined ? undefined : { type: kind, caret: -1 };
  }

  /** The editor's own undo and redo. False for any other key. */
  travelByKey(event: KeyboardEvent): boolean {
    const shortcut = shortcutForEvent(event);
    if (!UNDO_KEYS.includes(shortcut) && !REDO_KEYS.includes(shortcut)) return false;
    event.preventDefault();
    event.stopPropagation();
    if (this.session.editing) this.travel(UNDO_KEYS.includes(shortcut));
    return true;
  }

  /** At the caret, as a double click does. */
  selectWord(): void {
    const caret = (this.selection() ?? this.lastRange)?.from;
    if (caret === undefined) return;
    const { text } = this.session.content;
    const [word] = [caret, caret - 1].map(at => wordAround(text, at)).filter(found => found?.isWordLike);
    if (word) select(this.element, { from: word.start, to: word.end });
  }

  /** At the caret, as a third click does. */
  selectParagraph(): void {
    const caret = (this.selection() ?? this.lastRange)?.from;
    if (caret === undefined) return;
    const { text } = this.session.content;
    const end = text.indexOf('\n', caret);
    select(this.element, { from: text.slice(0, caret).lastIndexOf('\n') + 1, to: end < 0 ? text.length : end });
  }

  /** The browser has selected what it takes for a word. */
  private onDoubleClick(): void {
    const range = this.selection();
    if (!range || range.from === range.to) return;
    const word = wordAround(this.session.content.text, range.from);
    if (word?.isWordLike && range.to <= word.end) this.selectWord();
  }

  /** Does what the keys would have done, had the editor been there when they were pressed. */
  type(events: Event[]): void {
    this.focus();
    for (const event of events) {
      // Our own listeners hear it like any other, but the browser does nothing of itself for such an event.
      const isHandled = !this.element.dispatchEvent(event);
      if (event instanceof KeyboardEvent && !isHandled && this.session.editing) this.doAsBrowser(event);
    }
  }

  private doAsBrowser(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    const isCommand = ctrlKey || metaKey;
    const [direction, unit, furtherUnit] = CARET_KEYS[key] ?? [];
    this.rangeBefore = this.selection();
    if (direction) getSelection()?.modify(shiftKey ? 'extend' : 'move', direction, isCommand ? furtherUnit : unit);
    else if (key === 'Enter') this.insert(marks => plainText('\n', marks));
    else if (key === 'Backspace') document.execCommand('delete');
    else if (key === 'Delete') document.execCommand('forwardDelete');
    else if (isCommand && COMMAND_KEYS[key.toLowerCase()]) document.execCommand(COMMAND_KEYS[key.toLowerCase()]!);
    else if (key.length === 1 && !isCommand && !altKey) document.execCommand('insertText', false, key);
  }

  /** To the browser, each line is a paragraph. */
  private onPress(event: MouseEvent): void {
    if (event.detail !== 3 || !this.selection()) return;
    event.preventDefault();
    this.selectParagraph();
  }

  private onKeyDown(event: KeyboardEvent): void {
    if (!WINDOW_KEYS.includes(shortcutForEvent(event))) event.stopPropagation();
    if (event.isComposing || this.isComposing || this.travelByKey(event)) return;
    const actions: Record<string, () => unknown> = {
      escape: () => this.session.commit(),
      'ctrl+enter': () => this.session.commit(),
      'ctrl+k': () => this.session.commit(),
      'ctrl+f': () => this.session.commit(),
      'ctrl+b': () => this.owner.onToggle('bold'),
      'ctrl+i': () => this.owner.onToggle('italic'),
    };
    const action = actions[shortcutForEvent(event)];
    if (!action) return this.stepOverUnseen(event);
    event.preventDefault();
    if (this.session.editing) action();
  }

  /** The caret also stops at what has no width, and the key would seem to do nothing. */
  private stepOverUnseen({ key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent): void {
    const isForward = LETTER_KEYS[key];
    const selection = getSelection();
    if (isForward === undefined || ctrlKey || altKey || metaKey || !selection) return;
    const isArrow = key.startsWith('Arrow');
    const isExtending = isArrow && shiftKey;
    if (!selection.isCollapsed && !isExtending) return;
    const isNext = isForward !== (isArrow && this.element.dir === 'rtl');
    const from = focusPosition(this.element);
    let to = from;
    while (isUnseen(this.shown[isNext ? to : to - 1])) to += isNext ? 1 : -1;
    if (to !== from) moveFocus(this.element, to, isExtending);
  }

  private onBeforeInput(event: InputEvent): void {
    const type = event.inputType;
    if (!this.isComposing) this.rangeBefore = this.selection();
    const isOurs = /^(format|history)|Paragraph|LineBreak|Drop|Drag/.test(type);
    if (isOurs || !this.session.editing) event.preventDefault();
    if (!this.session.editing) return;
    if (type.startsWith('history')) this.travel(type === 'historyUndo');
    if (type.startsWith('delete') && this.deleteAtSeam(!type.includes('Forward'))) event.preventDefault();
    if (type === 'insertParagraph' || type === 'insertLineBreak') this.insert(marks => plainText('\n', marks));
    // The caret is by now where the text was let go.
    if (type === 'insertFromDrop' && !this.isOwnDrag) this.insert(marks => pastedText(event.dataTransfer!, marks));
  }

  /** The browser would only join the two rows, which the next drawing parts again. False where there is no seam. */
  private deleteAtSeam(isBack: boolean): boolean {
    const range = this.selection();
    const { text } = this.session.content;
    if (!range || range.from < range.to) return false;
    const at = range.from;
    const isAtSeam = isBack ? this.rows.slice(1).some(row => row.from === at) : this.rows.slice(0, -1).some(row => row.to === at);
    if (!isAtSeam) return false;
    const letter = isBack ? [...text.slice(0, at)].at(-1)! : String.fromCodePoint(text.codePointAt(at)!);
    this.rememberForUndo();
    this.replace(isBack ? { from: at - letter.length, to: at } : { from: at, to: at + letter.length }, plainText(''));
    return true;
  }

  private onCopy(event: ClipboardEvent): void {
    const range = this.selection();
    if (!range || range.from === range.to || !event.clipboardData) return;
    event.preventDefault();
    event.stopPropagation();
    copyText(event.clipboardData, sliced(this.session.content, range.from, range.to), this.session.style);
    if (event.type === 'cut') this.insert(() => plainText(''));
  }

  private onPaste(event: ClipboardEvent): void {
    event.preventDefault();
    const transfer = event.clipboardData;
    if (transfer?.types.some(type => type.startsWith('text/'))) this.insert(marks => pastedText(transfer, marks));
  }

  private beginComposition(): void {
    this.isComposing = true;
    this.rangeBefore = this.selection();
  }

  private takeComposition(): void {
    if (!this.isComposing) return;
    this.isComposing = false;
    this.takeText('composition');
  }

  private takeText(type: string): void {
    const { typing, content } = this.session;
    const text = shownText(this.element);
    const range = this.selection();
    const caret = range?.to ?? 0;
    const before = this.rangeBefore;
    if (text === this.shown) return this.draw();
    const goesOn = this.lastInput?.type === type && before?.from === this.lastInput.caret && before.to === before.from;
    const beginsWord = goesOn && this.lastInput?.endsWord;
    if (!goesOn || beginsWord) this.session.history.past.push(this.snapshot(before));
    this.session.history.future.length = 0;
    const endsWord = text[caret - 1] === ' ';
    this.lastInput = endsWord && !goesOn ? undefined : { type, caret, endsWord };
    const change = changeBetween(this.shown, text, before?.from ?? text.length, caret);
    // Whoever types several words goes on in the look of the first, whatever follows.
    const look = typing?.marks ?? (beginsWord ? content.marks[change.from - 1] : undefined);
    this.replace(change, plainText(change.typed, look ?? marksAt(content, change, change.typed)), range);
  }

  /** In place of the selection. */
  private insert(textIn: (marks: Marks) => StyledText): void {
    const { content, editing, typing } = this.session;
    const range = this.selection();
    if (!range || !editing) return;
    this.rememberForUndo();
    this.replace(range, textIn(typing?.marks ?? marksAt(content, range)));
  }

  private replace(wanted: TextRange, inserted: StyledText, selected?: TextRange): void {
    const { content, lines, edits } = this.session;
    const range = besideUnseenHyphen(this.shown, wanted, inserted.text);
    const edit = { ...range, length: inserted.text.length };
    const caret = edit.from + edit.length;
    edits.push(edit);
    this.session.lines = retypedLines(lines, edit);
    this.change(replaced(content, range, inserted), (range.from === wanted.from && selected) || { from: caret, to: caret });
  }

  private travel(isBack: boolean): void {
    const { past, future } = this.session.history;
    const [from, to] = isBack ? [past, future] : [future, past];
    const snapshot = from.pop();
    if (!snapshot) return;
    to.push(this.snapshot(this.selection()));
    this.lastInput = undefined;
    Object.assign(this.session, snapshot.state, { edits: [] });
    this.change(snapshot.state.content, snapshot.range);
    this.owner.onRestore();
  }

  private change(content: StyledText, range: TextRange | undefined): void {
    Object.assign(this.session, { content, dirty: true, savedRange: undefined, typing: undefined });
    this.draw(range);
    this.owner.onEdit();
  }

  private snapshot(range: TextRange | undefined): Snapshot {
    const { content, lines, baseline, style, alignment, leading, width, box } = this.session;
    return { state: { content, lines, baseline, style, alignment, leading, width, box }, range };
  }

  private saveRange(): void {
    const range = this.selection();
    if (!range || this.isComposing) return;
    const { session } = this;
    session.savedRange = range.from < range.to ? range : undefined;
    if (session.savedRange || range.from !== session.typing?.at) session.typing = undefined;
  }
}
