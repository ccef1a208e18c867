// Joins an editable element to its session. The browser does the typing; after each input the session's content takes the
// new text and the element is drawn from that again, so that nothing is shown that would not be applied.
import type { TextStyle } from '../../../../shared/text/paragraphs';
import { shortcutForEvent } from '../../../host/shortcuts';
import { copyText, pastedText } from './clipboardText';
import { drawLines, select, selectedRange, shownText, type Look } from './editorNodes';
import { marksAt, plainText, replaced, retyped, sliced, type Marks, type StyledText, type TextRange } from './styledText';

/** All other keys stay in the editor. Saving applies it first. */
const SAVING_KEYS = ['ctrl+s', 'ctrl+shift+s'];

/** What it needs of the session. */
interface EditedText {
  content: StyledText;
  style: TextStyle;
  savedRange?: TextRange;
  editing: boolean;
  commit(): Promise<boolean>;
}

interface SurfaceOwner {
  lookOf(marks: Marks): Look;
  /** After each drawing. */
  fitLines(): void;
  onEdit(): void;
  /** After an undo or a redo, which may bring back another style of the whole. */
  onRestore(): void;
  onToggle(flag: 'bold' | 'italic'): void;
  onCancel(): void;
}

interface Snapshot {
  content: StyledText;
  style: TextStyle;
  range?: TextRange;
}

export class TextSurface {
  private readonly listening = new AbortController();
  private isComposing = false;
  /** The selection before the input or the composition that is under way. */
  private rangeBefore?: TextRange;
  /** The browser's own history does not survive our drawing. */
  private readonly past: Snapshot[] = [];
  private readonly future: Snapshot[] = [];
  /** The kind of the last input and where it ended: one that goes on from there joins its undo step. */
  private lastInput?: { type: string; caret: number };

  constructor(
    readonly element: HTMLElement,
    private readonly session: EditedText,
    private readonly owner: SurfaceOwner,
  ) {
    const options = { signal: this.listening.signal };
    element.addEventListener('keydown', event => this.onKeyDown(event), options);
    element.addEventListener('beforeinput', event => this.onBeforeInput(event), options);
    element.addEventListener('input', event => this.isComposing || this.takeText((event as InputEvent).inputType), options);
    element.addEventListener('compositionstart', () => this.beginComposition(), options);
    element.addEventListener('compositionend', () => this.takeComposition(), options);
    element.addEventListener('copy', event => this.onCopy(event), options);
    element.addEventListener('cut', event => this.onCopy(event), options);
    element.addEventListener('paste', event => this.onPaste(event), options);
    document.addEventListener('selectionchange', () => this.saveRange(), options);
  }

  dispose(): void {
    this.listening.abort();
  }

  selection(): TextRange | undefined {
    return selectedRange(this.element);
  }

  /** Selects `range` afterwards. A composition would break if its nodes were touched. */
  draw(range = this.selection()): void {
    if (this.isComposing) return;
    const changed = drawLines(this.element, this.session.content, marks => this.owner.lookOf(marks));
    const isElsewhere = JSON.stringify(range) !== JSON.stringify(this.selection());
    if (range && (changed || isElsewhere) && document.activeElement === this.element) select(this.element, range);
    this.owner.fitLines();
  }

  /** Takes what an input method has typed so far. */
  endComposition(): void {
    if (!this.isComposing) return;
    this.element.blur();
    this.takeComposition();
  }

  rememberForUndo(): void {
    this.past.push(this.snapshot(this.selection()));
    this.future.length = 0;
    this.lastInput = undefined;
  }

  shownLines(): 'one-line' | 'wrapped' | undefined {
    const lineHeight = parseFloat(getComputedStyle(this.element).lineHeight);
    const [line, ...others] = this.element.children;
    if (!line || others.length > 0 || !(lineHeight > 0)) return undefined;
    return line.clientHeight <= 1.5 * lineHeight ? 'one-line' : 'wrapped';
  }

  private onKeyDown(event: KeyboardEvent): void {
    if (!SAVING_KEYS.includes(shortcutForEvent(event))) event.stopPropagation();
    if (event.isComposing || this.isComposing) return;
    const actions: Record<string, () => unknown> = {
      escape: () => this.owner.onCancel(),
      'ctrl+enter': () => this.session.commit(),
      'ctrl+k': () => this.session.commit(),
      'ctrl+b': () => this.owner.onToggle('bold'),
      'ctrl+i': () => this.owner.onToggle('italic'),
      'ctrl+z': () => this.travel(this.past, this.future),
      'ctrl+y': () => this.travel(this.future, this.past),
      'ctrl+shift+z': () => this.travel(this.future, this.past),
    };
    const action = actions[shortcutForEvent(event)];
    if (!action) return;
    event.preventDefault();
    if (this.session.editing) action();
  }

  private onBeforeInput(event: InputEvent): void {
    const type = event.inputType;
    if (!this.isComposing) this.rangeBefore = this.selection();
    const isOurs = /^(format|history)|Paragraph|LineBreak|Drop|Drag/.test(type);
    if (isOurs || !this.session.editing) event.preventDefault();
    if (!this.session.editing) return;
    if (type === 'historyUndo') this.travel(this.past, this.future);
    if (type === 'historyRedo') this.travel(this.future, this.past);
    if (type === 'insertParagraph' || type === 'insertLineBreak') this.insert(marks => plainText('\n', marks));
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
    const { content } = this.session;
    const text = shownText(this.element);
    const range = this.selection();
    const caret = range?.to ?? 0;
    const before = this.rangeBefore;
    if (text === content.text) return this.draw();
    const goesOn = this.lastInput?.type === type && before?.from === this.lastInput.caret && before.to === before.from;
    if (!goesOn) this.past.push(this.snapshot(before));
    this.future.length = 0;
    this.lastInput = text[caret - 1] === ' ' ? undefined : { type, caret };
    this.change(retyped(content, text, before?.from ?? text.length, caret), range);
  }

  /** In place of the selection. */
  private insert(textIn: (marks: Marks) => StyledText): void {
    const { content, editing } = this.session;
    const range = this.selection();
    if (!range || !editing) return;
    const inserted = textIn(marksAt(content, range));
    const caret = range.from + inserted.text.length;
    this.rememberForUndo();
    this.change(replaced(content, range, inserted), { from: caret, to: caret });
  }

  private travel(from: Snapshot[], to: Snapshot[]): void {
    const snapshot = from.pop();
    if (!snapshot) return;
    to.push(this.snapshot(this.selection()));
    this.lastInput = undefined;
    this.session.style = snapshot.style;
    this.change(snapshot.content, snapshot.range);
    this.owner.onRestore();
  }

  private change(content: StyledText, range: TextRange | undefined): void {
    Object.assign(this.session, { content, dirty: true, savedRange: undefined });
    this.draw(range);
    this.owner.onEdit();
  }

  private snapshot(range: TextRange | undefined): Snapshot {
    return { content: this.session.content, style: this.session.style, range };
  }

  private saveRange(): void {
    const range = this.selection();
    if (range && range.from < range.to && !this.isComposing) this.session.savedRange = range;
  }
}
