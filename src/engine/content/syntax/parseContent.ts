// A content stream as operations with their byte ranges, and back. What no editor replaced comes out byte for byte.
import { joinBytes } from '../../../shared/joinBytes';
import type { PageBudget } from '../PageBudget';
import { inline, type InlineImage } from './inlineImage';
import { Lexer } from './Lexer';
import { hasType, type Operand } from './operands';

export interface ContentOperation {
  /** Any keyword, known or not. */
  operator: string;
  operands: Operand[];
  /** From the first operand to behind the operator; for BI, to behind its EI. */
  start: number;
  end: number;
  inlineImage?: InlineImage;
  /** What an editor wants written in place of the whole range. It brings its own whitespace; empty bytes delete. */
  replacement?: Uint8Array;
}

export interface ParsedContent {
  bytes: Uint8Array;
  operations: ContentOperation[];
  /** The end of the last operation. */
  tailStart: number;
  /** Content that has any is not edited. */
  warnings: string[];
}

const NO_OPERANDS: Operand[] = [];

/** Never fails for what the content holds: faults become warnings. Only a `budget` that runs out ends it. */
export function parseContent(bytes: Uint8Array, budget?: PageBudget): ParsedContent {
  const lexer = new Lexer(bytes, budget);
  const operations: ContentOperation[] = [];
  const pending = new PendingOperands();
  let start = 0;
  for (lexer.skip(); !lexer.atEnd; lexer.skip()) {
    if (pending.length === 0) start = lexer.pos;
    const token = lexer.token();
    if (token === undefined) continue;
    if (!hasType(token, 'keyword')) {
      pending.push(token);
      continue;
    }
    budget?.spend('operations');
    const operation: ContentOperation = { operator: token.value, operands: pending.take(), start, end: lexer.pos };
    if (operation.operator === 'BI') {
      operation.inlineImage = inline(lexer);
      operation.end = lexer.pos;
    }
    operations.push(operation);
  }
  if (pending.length > 0) lexer.warnings.push(`Trailing operands at byte ${start}`);
  return { bytes, operations, tailStart: operations.at(-1)?.end ?? 0, warnings: lexer.warnings };
}

/** Most operators take numbers alone. A list that never held anything else keeps them in a third of the room. */
class PendingOperands {
  private readonly numbers: number[] = [];
  private readonly mixed: Operand[] = [];

  get length(): number {
    return this.numbers.length + this.mixed.length;
  }

  push(operand: Operand): void {
    if (typeof operand === 'number' && this.mixed.length === 0) this.numbers.push(operand);
    else this.mixed.push(...this.numbers.splice(0), operand);
  }

  take(): Operand[] {
    if (this.length === 0) return NO_OPERANDS;
    return (this.mixed.length > 0 ? this.mixed : this.numbers).splice(0);
  }
}

export function serializeContent({ bytes, operations }: ParsedContent): Uint8Array<ArrayBuffer> {
  const pieces: Uint8Array[] = [];
  let previousEnd = 0;
  let written = 0;
  for (const { start, end, replacement } of operations) {
    if (start < previousEnd || end < start || end > bytes.length) throw new Error('Overlapping content operation ranges');
    previousEnd = end;
    if (!replacement) continue;
    pieces.push(bytes.subarray(written, start), replacement);
    written = end;
  }
  return joinBytes([...pieces, bytes.subarray(written)]);
}
