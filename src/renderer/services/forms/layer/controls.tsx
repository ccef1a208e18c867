// One control for each kind of form field.
import {
  useRef,
  useState,
  type ChangeEvent,
  type CompositionEvent,
  type CSSProperties,
  type KeyboardEvent,
  type RefObject,
} from 'react';
import { askedSize, fittingSize } from '../../../../shared/fieldTextSize';
import { plural } from '../../../../shared/plural';
import { pctRect } from '../../../geometry';
import { shortcutForEvent } from '../../../host/shortcuts';
import type { PageGeometry } from '../../../host/types';
import { isSecondClick } from '../../../kit/presses';
import { toast } from '../../../state/ui';
import { lineWidth } from '../../annotations/editors/textBoxes';
import { formsFollower, showToggle, useForms, type Widget } from '../formsStore';
import { fieldMarks, onFieldKey } from './fieldKeys';
import { fitLetters, type Typed } from './fitLetters';
import { spokenName } from './spokenName';
import { sendValue, useFieldValue } from './useFieldValue';

export interface ControlProps {
  widget: Widget;
  page: PageGeometry;
  /** Pixels a point. */
  scale: number;
  /** What the page says beside it. */
  words?: string;
}

const ALIGNMENTS = ['start', 'center', 'right'] as const;
const LARGEST_LIST_SIZE = 11;
const USUAL_BORDER = 1;

/** As the page will show it. But a browser begins a centred text that is too long at the left, too. */
function fontSizeOf(widget: Widget, text = shownValue(widget)): number {
  const [left, top, right, bottom] = unturnedRect(widget);
  const [width, height] = [right - left, bottom - top];
  const field = { ...widget, fontSize: askedSize(text, widget, width, height), align: 0 } as const;
  return fittingSize(text, field, { width, height, border: USUAL_BORDER, edge: 0 }, lineWidth).size;
}

/** Of a choice, what it is called. */
function shownValue({ value, options = [] }: Widget): string {
  return options.find(option => option.value === value)?.label ?? value;
}

/** The field's rectangle before it is turned about its centre: the width is that of a line of its text. */
function unturnedRect({ rect, turn }: Widget): Widget['rect'] {
  const [x0, y0, x1, y1] = rect;
  const shift = turn % 180 === 0 ? 0 : (x1 - x0 - (y1 - y0)) / 2;
  return [x0 + shift, y0 - shift, x1 - shift, y1 + shift];
}

function fieldStyle({ widget, page, scale }: ControlProps, fontSize = fontSizeOf(widget)): CSSProperties {
  return {
    ...pctRect(page, unturnedRect(widget)),
    rotate: widget.turn ? `${widget.turn}deg` : undefined,
    fontSize: fontSize * scale,
    textAlign: ALIGNMENTS[widget.align],
    padding: `0 ${Math.max(0, 2 * USUAL_BORDER * scale - 1)}px`, // beside the control's own border
  };
}

function common(props: ControlProps) {
  const { widget, words } = props;
  return {
    ...fieldMarks(widget),
    className: 'form-control',
    'data-field-name': widget.name,
    ...spokenName(widget, words, useForms.getState().widgets),
    'aria-required': widget.required || undefined,
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => onFieldKey(event, widget),
  };
}

type TextControl = HTMLInputElement | HTMLTextAreaElement;

/** What a key or a paste is about to enter, as the browser will put it: a field of one line has no line ends. */
function enteredText({ inputType, data, isComposing }: InputEvent, isMultiline: boolean): string {
  if (inputType === 'insertLineBreak' && isMultiline) return '\n';
  if (!data || isComposing || (inputType !== 'insertText' && inputType !== 'insertFromPaste')) return '';
  const text = data.replace(/\r\n?/g, '\n');
  return isMultiline ? text : text.replace(/\n+$/, '').replaceAll('\n', ' ');
}

/** Also for a combo box that can be typed in, whose options are its suggestions: there, labels stand for their values. */
export function TextField(props: ControlProps) {
  const { widget } = props;
  const { options = [] } = widget;
  const stored = shownValue(widget).replace(/\r\n?/g, '\n');
  const valueOf = (typed: string) => options.find(({ label }) => label === typed)?.value ?? typed;
  const text = useFieldValue(widget, stored, typed => ({ value: valueOf(typed) }));
  const isUndone = useRef(false);
  function fit(typed: Typed): Typed {
    const fitted = fitLetters(typed, widget.maxLen);
    if (fitted.isCut) toast(`This field takes ${plural(widget.maxLen, 'character')}, and no more.`);
    return fitted;
  }
  /** After Ctrl+Z the browser selects all that was fitted, and the next letter would take its place. */
  function goOnBehind(control: TextControl): void {
    if (isUndone.current) control.setSelectionRange(control.selectionEnd, control.selectionEnd);
    isUndone.current = false;
  }
  /** Lets the browser put in the fitted text itself: its undo would lose its way over what a script has set. */
  function fitAhead(event: InputEvent): void {
    const control = event.target as TextControl;
    goOnBehind(control);
    const entered = enteredText(event, widget.multiline);
    if (!entered) return;
    const { value, selectionStart, selectionEnd } = control;
    const before = value.slice(0, selectionStart!) + entered;
    const typed = { text: before + value.slice(selectionEnd!), caret: before.length };
    const fitted = fit(typed);
    if (fitted.text === typed.text) return;
    event.preventDefault();
    if (fitted.text !== value) {
      control.select();
      document.execCommand('insertText', false, fitted.text);
    }
    if (control.selectionStart !== fitted.caret) control.setSelectionRange(fitted.caret, fitted.caret);
  }
  /** While letters are being composed, the browser must find them as it left them. */
  function take(control: TextControl, isComposing: boolean): void {
    const typed = { text: control.value, caret: control.selectionStart ?? control.value.length };
    // An undo may bring back a longer one that the document came with.
    const fitted = isComposing || typed.text === stored ? typed : fit(typed);
    if (fitted.text !== typed.text) {
      control.value = fitted.text;
      control.setSelectionRange(fitted.caret, fitted.caret);
    }
    text.change(fitted.text);
  }
  const field = {
    ...common(props),
    // React's own event of that name isn't the browser's.
    ref(control: TextControl | null) {
      control?.addEventListener('beforeinput', fitAhead as EventListener);
      return () => control?.removeEventListener('beforeinput', fitAhead as EventListener);
    },
    style: fieldStyle(props, fontSizeOf(widget, text.value)),
    value: text.value,
    readOnly: widget.readOnly,
    dir: 'auto',
    autoComplete: 'off',
    spellCheck: widget.multiline,
    // What was typed before the focus came has left the field, though the page may not show it yet.
    'data-own-undo': text.isAhead ? undefined : false,
    'data-shows-text': text.isAhead || !!widget.lacking,
    onChange({ target, nativeEvent }: ChangeEvent<TextControl>) {
      const { isComposing, inputType } = nativeEvent as InputEvent;
      take(target, isComposing);
      isUndone.current = inputType === 'historyUndo';
      // A fast typist is there before that.
      setTimeout(() => goOnBehind(target));
    },
    onCompositionEnd: ({ currentTarget }: CompositionEvent<TextControl>) => take(currentTarget, false),
    onBlur: text.commit,
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      if (event.nativeEvent.isComposing) return;
      // The browser would go on to undo what was typed in other fields.
      const undoesMore = shortcutForEvent(event) === 'ctrl+z' && text.value === stored;
      if (event.key === 'Escape' || undoesMore) text.giveUp();
      if (event.key === 'Enter' && !widget.multiline) void text.commit();
      onFieldKey(event, widget);
    },
  };
  if (widget.multiline) return <textarea {...field} />;
  if (widget.type === 'text') return <input {...field} type={widget.password ? 'password' : 'text'} />;
  const listId = `choices-${widget.pageId}-${widget.id}`;
  return (
    <>
      <input {...field} list={listId} />
      <datalist id={listId}>
        {options.map(({ label }, index) => (
          <option key={index} value={label} />
        ))}
      </datalist>
    </>
  );
}

export function ToggleField(props: ControlProps) {
  const { widget, page } = props;
  const isRadio = widget.type === 'radio';
  const control = useRef<HTMLInputElement>(null);
  const [changesUnderWay, setChangesUnderWay] = useState(0);
  async function set(checked: boolean): Promise<void> {
    const endShowing = showToggle(widget, checked);
    setChangesUnderWay(count => count + 1);
    const isWritten = await sendValue(widget, { checked });
    endShowing();
    if (!isWritten) await formsFollower.refresh(true);
    await pageDrawn(control);
    setChangesUnderWay(count => count - 1);
  }
  return (
    <input
      {...common(props)}
      ref={control}
      data-shows-state={changesUnderWay > 0}
      type={widget.type}
      name={isRadio ? `${widget.docId}:${widget.name}` : undefined}
      style={pctRect(page, widget.rect)}
      checked={widget.checked ?? false}
      disabled={widget.readOnly}
      onChange={event => isSecondClick(event.nativeEvent as MouseEvent) || set(event.target.checked)}
      onClick={click => isRadio && widget.checked && !widget.noToggleToOff && !isSecondClick(click) && set(false)}
    />
  );
}

/** Until then the picture under the control shows the old state, and a person would click once more. */
async function pageDrawn(control: RefObject<HTMLElement | null>): Promise<void> {
  while (control.current?.closest('.page')?.ariaBusy === 'true') await new Promise(requestAnimationFrame);
}

export function DropDown(props: ControlProps) {
  const { widget } = props;
  const choice = useFieldValue(widget, widget.value, value => ({ value }));
  const isListed = widget.options?.some(({ value }) => value === choice.value);
  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    // Tab in the open list takes the marked option along.
    if (event.key === 'Tab' && event.target instanceof HTMLOptionElement) {
      choice.choose(event.target.value);
      closeList(event.currentTarget);
    }
    onFieldKey(event, widget);
  }
  return (
    <select
      {...common(props)}
      style={fieldStyle(props)}
      value={choice.value}
      disabled={widget.readOnly}
      onChange={event => choice.choose(event.target.value)}
      onKeyDown={onKeyDown}
    >
      {!isListed && <option value={choice.value}>{choice.value}</option>}
      <Options widget={widget} />
    </select>
  );
}

/** The browser has no call for it, but takes the list away with the look that it belongs to. */
function closeList(select: HTMLElement): void {
  select.style.appearance = 'none';
  select.getBoundingClientRect(); // lays it out
  select.style.removeProperty('appearance');
}

export function ListBox(props: ControlProps) {
  const { widget } = props;
  const choice = useFieldValue(widget, widget.multiSelect ? widget.values : widget.values.slice(0, 1), values => ({ values }));
  function onChange({ target }: ChangeEvent<HTMLSelectElement>): void {
    const picked = Array.from(target.selectedOptions, option => option.value);
    choice.choose(widget.multiSelect ? picked : picked.slice(-1));
  }
  return (
    <select
      {...common(props)}
      multiple
      style={fieldStyle(props, Math.min(fontSizeOf(widget), LARGEST_LIST_SIZE))}
      value={choice.value}
      disabled={widget.readOnly}
      onChange={onChange}
    >
      <Options widget={widget} />
    </select>
  );
}

function Options({ widget }: { widget: Widget }) {
  return widget.options?.map(({ label, value }, index) => (
    <option key={index} value={value}>
      {label}
    </option>
  ));
}
