// The look of a stamp's text, as its fields hold it and as the engine takes it; and the reading of what a file has stored.
import { STAMP_FAMILIES, type StampColor, type StampFamily } from '../../../../shared/operations/pageStamps';
import { hexToRgb, rgbToHex } from '../../../kit/colors';

export interface TextStyle {
  font: StampFamily;
  /** In points, as typed. */
  size: string;
  color: string;
  bold: boolean;
}

export interface TextStyleSpec {
  font: StampFamily;
  size: number;
  color: StampColor;
  bold: boolean;
}

export const LEAST_TEXT_SIZE = 4;

/** An empty text is 0. */
export function isBetween(typed: string, least: number, most: number): boolean {
  return Number(typed) >= least && Number(typed) <= most;
}

export function textStyleSpec({ font, size, color, bold }: TextStyle): TextStyleSpec {
  return { font, size: Number(size), color: hexToRgb(color), bold };
}

export function storedTextStyle(stored: Partial<TextStyleSpec>, initial: TextStyle): TextStyle {
  return {
    font: STAMP_FAMILIES.find(family => family === stored.font) ?? initial.font,
    size: String(storedOr(stored.size, Number(initial.size))),
    color: storedColor(stored.color, initial.color),
    bold: storedOr(stored.bold, false),
  };
}

/** Stored settings come from the file, and so may hold anything. */
export function storedOr<Value>(stored: Value | undefined, initial: Value): Value {
  return typeof stored === typeof initial ? stored! : initial;
}

export function storedColor(stored: StampColor | undefined, initial: string): string {
  return Array.isArray(stored) && stored.length === 3 && stored.every(Number.isFinite) ? rgbToHex(stored) : initial;
}

export function storedPercent(share: number | undefined, initial: number): number {
  return Math.round(storedOr(share, initial / 100) * 100);
}
