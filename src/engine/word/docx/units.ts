// Points, colours and texts as a Word file states them.
import { clamp } from '../../../shared/clamp';
import type { Border, Colour } from '../../../shared/word/pageLayout';

export const twips = (points: number) => Math.round(points * 20);
export const halfPoints = (points: number) => Math.max(2, Math.round(points * 2));
export const emu = (points: number) => Math.round(points * 12700);
const eighths = (points: number) => clamp(Math.round(points * 8), 2, 96);

export function hex(colour: Colour): string {
  const digits = colour.map(channel =>
    Math.round(clamp(channel, 0, 1) * 255)
      .toString(16)
      .padStart(2, '0'),
  );
  return digits.join('').toUpperCase();
}

export function borderOf(border?: Border) {
  if (!border) return { style: 'none', size: 0, color: 'auto' } as const;
  return { style: 'single', size: eighths(border.width), color: hex(border.color) } as const;
}

/** Without the characters that XML forbids: one of them makes the whole file unreadable. */
export function xmlSafe(text: string): string {
  return text.replace(/[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff\p{Surrogate}]/gu, '');
}
