// The pieces of which edits make content. Content is handled as text with one character per byte.
import { latinText } from '../base/latinText';
import type { ContentSource, ObjectDetail } from '../content/pageDetails';
import { serializeNumber } from '../content/syntax/operands';

const DECIMALS = 10;

export function number(value: number): string {
  if (!Number.isFinite(value)) throw new Error('Expected a finite number');
  return serializeNumber(Number(value.toFixed(DECIMALS)));
}

export function nums(values: readonly number[]): string {
  return values.map(number).join(' ');
}

/** From the start of one operation to the end of another, as the file has it. */
export function operationText({ parsed }: ContentSource, first: number, last = first): string {
  return latinText(parsed.bytes, parsed.operations[first]!.start, parsed.operations[last]!.end);
}

export function original({ source, object }: ObjectDetail): string {
  return operationText(source, object.ops.first, object.ops.last);
}
