// How numbers are written into new content and arrays: with three decimals at most.
import type { Matrix } from '../../base/geometry';
import { serializeNumber } from './operands';

export function roundNumber(value: number): number {
  // Adding 0 turns a negative zero into a plain one.
  return Math.round(value * 1000) / 1000 + 0;
}

export function fmt(value: number): string {
  return serializeNumber(roundNumber(value));
}

export function numbersString(values: readonly number[]): string {
  return values.map(fmt).join(' ');
}

/** Ready to stand before `cm`. */
export function matrixString(matrix: Matrix): string {
  return numbersString(matrix);
}
