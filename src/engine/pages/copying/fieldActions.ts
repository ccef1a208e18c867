// The actions that speak of form fields by their names: scripts, and the lists of what a button clears or sends.
import type { PDFDocument, PDFObject } from 'mupdf';
import { elements, entries, firstVisits, n, nameOf, textOf } from '../../base/pdfObjects';
import { fieldNodes, fieldsOf, fullName, text, widgetsOf } from '../../forms/fieldTree';

/** The name of a field after the copy; nothing for one that was not copied. */
type Renaming = (name: string) => string | undefined;

const FIELD_LISTS = ['ResetForm', 'SubmitForm'];
/** The bit of `Flags` with which the list tells what is left out. */
const EXCLUDES = 1;

const QUOTED = /"(?:[^"\\]|\\[^])*"|'(?:[^'\\]|\\[^])*'/g;
const ARGUMENTS = `(?:${QUOTED.source}|[^()"']|\\((?:${QUOTED.source}|[^()"'])*\\))*`;
const NAMING_CALL = new RegExp(`\\b(AFSimple_Calculate|getField|resetForm)(\\s*\\()(${ARGUMENTS})(?=\\))`, 'g');

export const namesFields = (action: PDFObject) => ['JavaScript', ...FIELD_LISTS].includes(nameOf(action.get('S')));

/** `all` are the names of the fields that "all fields" means. */
export function retargetAction(action: PDFObject, renamed: Renaming, all: string[]): void {
  const pdf = action._doc;
  if (!FIELD_LISTS.includes(nameOf(action.get('S')))) {
    const script = text(action.get('JS'));
    const retargeted = renameInScript(script, renamed);
    if (retargeted !== script) action.put('JS', pdf.newString(retargeted));
    return;
  }
  const list = action.get('Fields');
  const listed = elements(list).flatMap(field => renamed(textOf(field) || fullName(field)) ?? []);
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
    if (FIELD_LISTS.includes(nameOf(action.get('S'))) && meansAllBut(action)) openLists.push(action);
    const next = action.get('Next');
    actions.push(...(next.isArray() ? elements(next) : [next]));
  }
  if (openLists.length === 0) return;
  const names = fieldsOf(pdf).flatMap(field => field.name || []);
  for (const action of openLists) retargetAction(action, name => name, names);
}

export function renameInScript(script: string, renamed: Renaming): string {
  return script.replace(NAMING_CALL, (_call, name: string, opening: string, args: string) => {
    // The first text of a calculation tells what is done with the fields.
    let isName = name !== 'AFSimple_Calculate';
    const renamedArgs = args.replace(QUOTED, literal => {
      const given = isName ? renameInLiteral(literal, renamed) : literal;
      isName = true;
      return given;
    });
    return name + opening + renamedArgs;
  });
}

/** One text may list several names. */
function renameInLiteral(literal: string, renamed: Renaming): string {
  const mark = literal[0]!;
  const names = literal.slice(1, -1).replace(/\\([^])/g, '$1');
  const now = renamed(names) ?? names.replace(/[^,]+/g, part => part.replace(part.trim(), name => renamed(name) ?? name));
  return now === names ? literal : mark + now.replace(/[\\"']/g, '\\$&') + mark;
}
