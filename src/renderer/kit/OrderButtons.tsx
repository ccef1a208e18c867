// The buttons at the end of a row that the person puts in order.
import { ArrowDown, ArrowUp, X } from 'lucide-react';
import { IconButton } from './Button';

interface OrderButtonsProps<Item> {
  items: Item[];
  /** The row's place among them. */
  index: number;
  onChange(items: Item[]): void;
}

export function OrderButtons<Item extends { name: string }>({ items, index, onChange }: OrderButtonsProps<Item>) {
  const { name } = items[index]!;
  const moveTo = (place: number) => onChange(withItemMoved(items, index, place));
  return (
    <div className="order-buttons">
      <IconButton label={`Move ${name} up`} disabled={index === 0} onClick={() => moveTo(index - 1)}>
        <ArrowUp />
      </IconButton>
      <IconButton label={`Move ${name} down`} disabled={index === items.length - 1} onClick={() => moveTo(index + 1)}>
        <ArrowDown />
      </IconButton>
      <IconButton label={`Remove ${name}`} onClick={() => onChange(items.toSpliced(index, 1))}>
        <X />
      </IconButton>
    </div>
  );
}

export function withItemMoved<Item>(items: Item[], from: number, to: number): Item[] {
  return items.toSpliced(from, 1).toSpliced(to, 0, items[from]!);
}
