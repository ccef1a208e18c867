// The six texts of a header and footer, and the buttons that put a token where the caret is.
import { useRef } from 'react';
import { HEADER_SLOTS, type HeaderFooterSpec, type HeaderSlot } from '../../../../shared/operations/pageStamps';
import { Button } from '../../../kit/Button';

/**
 * As a `Record` over `HeaderSlot`, this fails to compile when a slot has no label.
 */
const SLOT_LABELS: Record<HeaderSlot, string> = {
  topLeft: 'Header left',
  topCenter: 'Header centre',
  topRight: 'Header right',
  bottomLeft: 'Footer left',
  bottomCenter: 'Footer centre',
  bottomRight: 'Footer right',
};

const TOKENS = [
  { token: '{page}', label: 'Page number' },
  { token: '{pages}', label: 'Total pages' },
  { token: '{label}', label: 'Page label' },
  { token: '{date}', label: 'Date' },
  { token: '{filename}', label: 'File name' },
  { token: '{bates}', label: 'Bates number' },
];

type Texts = HeaderFooterSpec['texts'];

export function SlotFields({ texts, onChange }: { texts: Texts; onChange(texts: Texts): void }) {
  const inputs = useRef<Partial<Record<HeaderSlot, HTMLInputElement | null>>>({});
  // Keeps the slot after focus has left it, and is null until a field is first focused. As a ref
  // it changes without a new render.
  const lastFocused = useRef<HeaderSlot>(null);

  // Puts the token in place of the selection, or at the caret: "Page " with the caret at 5 and
  // {page} becomes "Page {page}", with the caret at 11. The buttons cancel mousedown, so a click
  // does not take the focus from the field.
  function insertToken(token: string): void {
    const slot = lastFocused.current ?? 'bottomCenter';
    const input = inputs.current[slot]!;
    const text = input.value;
    // Read before `onChange`, since the new value can move the caret. Without an earlier focus
    // there is no caret to go by, and the token goes to the end of the footer's centre.
    const [start, end] = lastFocused.current ? [input.selectionStart!, input.selectionEnd!] : [text.length, text.length];
    onChange({ ...texts, [slot]: text.slice(0, start) + token + text.slice(end) });
    // Waits a frame so that the new value is in the input; set sooner, the caret would be placed
    // in the old text and then lost.
    requestAnimationFrame(() => {
      input.focus();
      input.setSelectionRange(start + token.length, start + token.length);
    });
  }

  return (
    <>
      <div className="stamp-slots">
        {HEADER_SLOTS.map(slot => (
          <label key={slot}>
            {SLOT_LABELS[slot]}
            <input
              ref={input => void (inputs.current[slot] = input)}
              type="text"
              dir="auto"
              spellCheck={false}
              value={texts[slot] ?? ''}
              onFocus={() => (lastFocused.current = slot)}
              onChange={event => onChange({ ...texts, [slot]: event.target.value })}
            />
          </label>
        ))}
      </div>
      <div role="group" aria-label="Insert" className="stamp-tokens">
        {TOKENS.map(({ token, label }) => (
          <Button key={token} onMouseDown={event => event.preventDefault()} onClick={() => insertToken(token)}>
            {label}
          </Button>
        ))}
      </div>
    </>
  );
}
