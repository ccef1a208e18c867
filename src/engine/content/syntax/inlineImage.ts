// Reads an inline image, whose data can't be cut into tokens: BI, its dictionary, ID, the data, EI.
import type { PageBudget } from '../PageBudget';
import { CARRIAGE_RETURN, isRegular, isWhitespace, LINE_FEED } from './byteClasses';
import { encodedEnd, type EncodedEnd, type InlineDict } from './encodedEnd';
import { Lexer } from './Lexer';
import { asOperand, hasType, name } from './operands';
import { fullInlineName, knownOps } from './vocabulary';

export interface InlineImage {
  dict: InlineDict;
  data: Uint8Array;
  /** A truncated image takes the rest of its stream as data, so that none of it is misread as operators. */
  boundary: 'exact' | 'heuristic' | 'truncated';
  editable: boolean;
  /** Why the boundary is not exact. */
  reason?: string;
}

const NO_BOUNDARY = 'Inline image boundary unavailable';
const SUFFIX_TOKENS = 32;

/** Reads from behind the BI to behind the EI, or to the end of the content. */
export function inline(lexer: Lexer): InlineImage {
  const { bytes } = lexer;
  const dict = readDict(lexer);
  skipSeparator(lexer);
  const start = lexer.pos;

  const found = (end: number, ei: number, boundary: 'exact' | 'heuristic'): InlineImage => {
    lexer.pos = ei + 'EI'.length;
    return { dict, data: bytes.slice(start, end), boundary, editable: boundary === 'exact' };
  };
  const truncated = (warning: string, reason: string): InlineImage => {
    warnAt(lexer, warning, start);
    lexer.pos = bytes.length;
    return { dict, data: bytes.slice(start), boundary: 'truncated', editable: false, reason };
  };

  const encoded = encodedEnd(bytes, start, dict, lexer.budget) ?? endInOwnColours(bytes, start, dict);
  if (!encoded) return truncated(NO_BOUNDARY, NO_BOUNDARY);
  if (encoded.trusted) {
    const ei = inlineEI(bytes, encoded.end);
    if (ei >= 0) return found(encoded.end, ei, 'exact');
  }
  // Some programs write more data than the picture has.
  const reason = encoded.trusted ? 'Inline image has no EI after exact data' : encoded.reason;
  const ei = guessEI(bytes, encoded.trusted ? encoded.end : start, lexer.budget);
  if (ei < 0) return truncated('Truncated inline image', reason);
  warnAt(lexer, reason, start);
  return { ...found(ei - 1, ei, 'heuristic'), reason };
}

/** Unlike the lexer's own warnings, these are never dropped. */
function warnAt(lexer: Lexer, message: string, offset: number): void {
  lexer.budget?.spend('warnings');
  lexer.warnings.push(`${message} at byte ${offset}`);
}

function readDict(lexer: Lexer): InlineDict {
  const dict: InlineDict = new Map();
  while (!lexer.atEnd) {
    const key = lexer.token();
    if (key === undefined) continue;
    if (hasType(key, 'keyword') && key.value === 'ID') break;
    if (!name(key)) {
      warnAt(lexer, 'Invalid inline image key', lexer.pos);
      continue;
    }
    const value = lexer.token();
    if (value === undefined) break;
    dict.set(fullInlineName(name(key)), asOperand(value));
  }
  return dict;
}

function skipSeparator(lexer: Lexer): void {
  const { bytes, pos } = lexer;
  if (!isWhitespace(bytes[pos])) warnAt(lexer, 'Missing whitespace after inline ID', pos);
  else lexer.pos += bytes[pos] === CARRIAGE_RETURN && bytes[pos + 1] === LINE_FEED ? 2 : 1;
}

const readsEI = (bytes: Uint8Array, at: number) => bytes[at] === 0x45 && bytes[at + 1] === 0x49;

/** With a colour space that only the page's resources tell: where an EI follows, for one of the usual numbers of components. */
function endInOwnColours(bytes: Uint8Array, start: number, dict: InlineDict): EncodedEnd | undefined {
  if (!name(dict.get('ColorSpace'))) return undefined;
  const ends = ['G', 'RGB', 'CMYK'].map(value => {
    return encodedEnd(bytes, start, new Map(dict).set('ColorSpace', { type: 'name', value }));
  });
  return ends.find(found => found?.trusted && inlineEI(bytes, found.end) >= 0);
}

/** The offset of the EI that follows data ending at `dataEnd`, or -1. Some programs write no blank before it. */
function inlineEI(bytes: Uint8Array, dataEnd: number): number {
  let at = dataEnd;
  while (isWhitespace(bytes[at])) at++;
  return readsEI(bytes, at) && !isRegular(bytes[at + 2]) ? at : -1;
}

/** The first EI that stands alone and is followed by what looks like content, or -1. */
export function guessEI(bytes: Uint8Array, start: number, budget?: PageBudget): number {
  for (let at = start + 1; at + 2 < bytes.length; at++) {
    const standsAlone = readsEI(bytes, at) && isWhitespace(bytes[at - 1]) && isWhitespace(bytes[at + 2]);
    if (standsAlone && plausibleSuffix(bytes, at + 2, budget)) return at;
  }
  return -1;
}

/** Whether the bytes from `offset` read like the content after an image, rather than like more of its data. */
function plausibleSuffix(bytes: Uint8Array, offset: number, budget?: PageBudget): boolean {
  const lexer = new Lexer(bytes);
  lexer.pos = offset;
  let operators = 0;
  let operands = 0;
  for (let count = 0; count < SUFFIX_TOKENS; count++) {
    const tokenStart = lexer.pos;
    const token = lexer.token();
    // One token, or the comment before it, may span all later candidates, each of which reads it again.
    budget?.spend('lookAheadBytes', lexer.pos - tokenStart);
    if (token === undefined) return operators > 0 || lexer.atEnd;
    if (!hasType(token, 'keyword')) operands++;
    else if (!knownOps.has(token.value)) return false;
    else if (++operators === 2) return true;
    else operands = 0;
  }
  return operators > 0 && operands === 0;
}
