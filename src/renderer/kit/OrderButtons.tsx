// The buttons at the end of a row that the person puts in order.
import { ArrowDown, ArrowUp, X, type LucideIcon } from 'lucide-react';
import { useState, type MouseEvent } from 'react';
import { IconButton } from './Button';

interface OrderButtonsProps<Item> {
  items: Item[];
  /** The row's place among them. */
  index: number;
  onChange(items: Item[]): void;
}

/** The focus stays among them: a second Enter would otherwise finish the dialog. */
export function OrderButtons<Item extends { name: string }>({ items, index, onChange }: OrderButtonsProps<Item>) {
  const { name } = items[index]!;
  /** Where its own buttons have put it. */
  const [toldPlace, setToldPlace] = useState('');

  function arrow(direction: 'up' | 'down', place: number, Arrow: LucideIcon) {
    const isPossible = items[place] !== undefined;
    function move(): void {
      if (!isPossible) return;
      setToldPlace(`${place + 1} of ${items.length}`);
      onChange(withItemMoved(items, index, place));
    }
    return (
      <IconButton label={`Move ${name} ${direction}`} aria-disabled={!isPossible} onClick={move}>
        <Arrow />
      </IconButton>
    );
  }
  function remove({ currentTarget }: MouseEvent): void {
    const row = currentTarget.closest('li');
    const next = row?.nextElementSibling ?? row?.previousElementSibling;
    next?.querySelector<HTMLElement>('.order-buttons > button:last-of-type')?.focus();
    onChange(items.toSpliced(index, 1));
  }

  return (
    <div className="order-buttons">
      <span className="spoken" aria-live="polite">
        {toldPlace}
      </span>
      {arrow('up', index - 1, ArrowUp)}
      {arrow('down', index + 1, ArrowDown)}
      <IconButton label={`Remove ${name}`} onClick={remove}>
        <X />
      </IconButton>
    </div>
  );
}

export function withItemMoved<Item>(items: Item[], from: number, to: number): Item[] {
  return items.toSpliced(from, 1).toSpliced(to, 0, items[from]!);
}
