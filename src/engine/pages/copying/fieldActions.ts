// The actions that speak of form fields by their names: scripts, and the lists of what a button clears or sends.
import type { PDFDocument, PDFObject } from 'mupdf';
import { elements, entries, firstVisits, n, nameOf, textOf } from '../../base/pdfObjects';
import { fieldNodes, fieldsOf, fullName, text, widgetsOf } from '../../forms/fieldTree';

const FIELD_LISTS = ['ResetForm', 'SubmitForm'];
/** The bit of `Flags` with which the list tells what is left out. */
const EXCLUDES = 1;

const QUOTED = /"(?:[^"\\]|\\[^])*"|'(?:[^'\\]|\\[^])*'/g;
const NAMING_CALL = /\b(AFSimple_Calculate|getField|resetForm)\s*\(/g;
const RESETS_ALL = /\bresetForm\s*\(\s*(?:null\s*)?\)/;
/** The first text of a calculation tells what is done with the fields. */
const OPERATION = new RegExp(`^\\s*(?:${QUOTED.source})\\s*,`);
/** Readers take a missing field for 0. Under this condition, the total rather stays as it is until the field is there. */
const CONDITION = new RegExp(`this\\.getField\\((${QUOTED.source})\\) && (?=this\\.getField\\(|AFSimple_Calculate\\b)`, 'g');
/** What all names begin with that a script puts together. */
const BEGINNING = new RegExp(`^\\s*(${QUOTED.source})\\s*\\+`);
/** What is left of a list of names without the names. */
const BARE_LIST = /^\s*(?:new\s+Array\b)?[\s,()[\]]*$/;

export interface Renaming {
  /** By the full name of a field or a group before the copy, that of its copy. */
  names: ReadonlyMap<string, string>;
  /** The same for scripts, which may also name fields that weren't copied. */
  scriptNames: ReadonlyMap<string, string>;
  /** Those of their new names that were left behind. */
  leftBehind: ReadonlySet<string>;
  /** Whether the document has such a field now. */
  hasField(name: string): boolean;
  /** The names of the fields that "all fields" means. */
  all: string[];
  /** Whether lists keep the names of fields that weren't copied. */
  keepsOthers: boolean;
}

export const namesFields = (action: PDFObject) => ['JavaScript', ...FIELD_LISTS].includes(nameOf(action.get('S')));

export function retargetAction(action: PDFObject, renaming: Renaming): void {
  const { names, all, keepsOthers } = renaming;
  const pdf = action._doc;
  if (!FIELD_LISTS.includes(nameOf(action.get('S')))) {
    const script = text(action.get('JS'));
    const retargeted = renameInScript(script, renaming);
    if (retargeted !== script) action.put('JS', pdf.newString(retargeted));
    return;
  }
  const listed = elements(action.get('Fields')).flatMap(field => {
    const name = textOf(field) || fullName(field);
    return names.get(name) ?? (keepsOthers ? name : []);
  });
  // "All fields" would mean those of the other form, too.
  const meant = meansAllBut(action)
    ? all.filter(name => !listed.some(left => name === left || name.startsWith(`${left}.`)))
    : listed;
  action.put(
    'Fields',
    meant.map(name => pdf.newString(name)),
  );
  const flags = n(action.get('Flags'));
  if (flags & EXCLUDES) action.put('Flags', flags - EXCLUDES);
}

/** It clears or sends every field, or every one but those that it lists. */
function meansAllBut(action: PDFObject): boolean {
  if (!FIELD_LISTS.includes(nameOf(action.get('S')))) return RESETS_ALL.test(text(action.get('JS')));
  return !action.get('Fields').isArray() || (n(action.get('Flags')) & EXCLUDES) !== 0;
}

/** Buttons that clear or send "all fields" go on meaning those that the document has now. */
export function pinFieldLists(pdf: PDFDocument): void {
  const nodes = [...widgetsOf(pdf).map(({ dictionary }) => dictionary), ...fieldNodes(pdf)];
  const actions = nodes.flatMap(node => [node.get('A'), ...entries(node.get('AA')).map(([, action]) => action)]);
  const isNew = firstVisits();
  const openLists: PDFObject[] = [];
  for (const action of actions) {
    if (!action.isDictionary() || !isNew(action)) continue;
    if (namesFields(action) && meansAllBut(action)) openLists.push(action);
    const next = action.get('Next');
    actions.push(...(next.isArray() ? elements(next) : [next]));
  }
  if (openLists.length === 0) return;
  const all = fieldsOf(pdf).flatMap(field => field.name || []);
  for (const action of openLists)
    retargetAction(action, {
      names: new Map(),
      scriptNames: new Map(),
      leftBehind: new Set(),
      hasField: () => true,
      all,
      keepsOthers: true,
    });
}

export function renameInScript(script: string, renaming: Renaming): string {
  const { leftBehind, hasField } = renaming;
  let result = '';
  let done = 0;
  for (const { 0: opening, 1: call, index } of script.matchAll(NAMING_CALL)) {
    if (index < done) continue;
    const start = index + opening.length;
    const end = closingBracket(script, start);
    if (end === undefined) break;
    const [operation = ''] = (call === 'AFSimple_Calculate' && OPERATION.exec(script.slice(start, end))) || [];
    const list = script.slice(start + operation.length, end);
    const isAll = RESETS_ALL.test(`${opening}${list})`);
    const renamed = isAll ? JSON.stringify(renaming.all) : renameInList(list, renaming.scriptNames);
    const lacking = operation ? namesIn(renamed).filter(name => leftBehind.has(name) && !hasField(name)) : [];
    const condition = lacking.map(name => `this.getField(${JSON.stringify(name)}) && `).join('');
    result += script.slice(done, index) + condition + script.slice(index, start) + operation + renamed;
    done = end;
  }
  return (result + script.slice(done)).replace(CONDITION, (condition, name: string) =>
    hasField(contentOf(name)) ? '' : condition,
  );
}

/** The position of the bracket that closes what was opened before `start`. */
function closingBracket(script: string, start: number): number | undefined {
  const pieces = new RegExp(`${QUOTED.source}|[^()"']+|[()]`, 'gy');
  pieces.lastIndex = start;
  for (let depth = 1, piece = pieces.exec(script); piece; piece = pieces.exec(script)) {
    if (piece[0] === '(') depth++;
    if (piece[0] === ')' && --depth === 0) return piece.index;
  }
  return undefined;
}

function renameInList(list: string, names: Renaming['scriptNames']): string {
  if (BARE_LIST.test(list.replace(QUOTED, ''))) return list.replace(QUOTED, literal => renameInLiteral(literal, names));
  // Forms have hundreds of such calls and fields, so only those are listed that can be meant.
  const [, beginning = '""'] = BEGINNING.exec(list) ?? [];
  const [start = ''] = contentOf(beginning).split('.');
  const renamed = [...names].filter(([before, now]) => before !== now && !before.includes('.') && before.startsWith(start));
  return renamed.length ? `(${renamingScript(Object.fromEntries(renamed))})(${list})` : list;
}

/** For names that a script puts together: a function that answers the copy's. `topNames` are those of fields and outermost groups. */
function renamingScript(topNames: Record<string, string>): string {
  const ofOne =
    'function (name) { return String(name).replace(/^[^.]+/, function (top) { return now.hasOwnProperty(top) ? now[top] : top; }); }';
  return `function (names) { var now = ${JSON.stringify(topNames)}; var copied = ${ofOne}; return names instanceof Array ? names.map(copied) : copied(names); }`;
}

const contentOf = (literal: string) => literal.slice(1, -1).replace(/\\([^])/g, '$1');

const namesIn = (list: string) =>
  [...list.matchAll(QUOTED)].flatMap(([literal]) => contentOf(literal).split(',')).map(name => name.trim());

/** One text may list several names. */
function renameInLiteral(literal: string, names: Renaming['scriptNames']): string {
  const mark = literal[0]!;
  const given = contentOf(literal);
  const now = names.get(given) ?? given.replace(/[^,]+/g, part => part.replace(part.trim(), name => names.get(name) ?? name));
  return now === given ? literal : mark + now.replace(/[\\"']/g, '\\$&') + mark;
}
