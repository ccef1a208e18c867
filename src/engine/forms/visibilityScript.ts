// The lines of a script that show a field only while there is something in it.

/** Hidden while its own value is nothing, or while all of the named fields are empty. */
export type Visibility = 'its value' | string[];

/** A longer script is none of those, and could be made to take minutes. */
const LONGEST = 5000;
const COMMENTS = /\/\*[^]*?\*\/|^\s*\/\/.*$/gm;
const HIDING = /^[ \t]*(event\.target|\w+|(?:this\.)?getField\((["'])[^"'\n]*\2\))\.hidden\s*=([^;\n]*);?[ \t]*$/m;
const NOTHING = String.raw`\s*==\s*(?:0|""|'')`;
const OWN_VALUE = new RegExp(`^event\\.value${NOTHING}$`);
const OTHER_VALUE = new RegExp(`^(?:this\\.)?getField\\(\\s*(["'])([^"']+)\\1\\s*\\)\\.value${NOTHING}$`);
/** What follows it depends on something else, too. */
const CONDITION = /(?:\b(?:if|for|while)\s*\([^;]*\)|\belse)\s*$/;

/** Nothing for all other scripts, also where the line stands in a block: when that runs, only the script could tell. */
export function parseVisibility(script: string, ownName: string): Visibility | undefined {
  if (script.length > LONGEST) return undefined;
  const bare = script.replace(COMMENTS, '').replace(/\r\n?/g, '\n');
  const line = HIDING.exec(bare);
  if (!line) return undefined;
  const [, subject = '', , condition = ''] = line;
  const before = bare.slice(0, line.index);
  if (before.split('{').length !== before.split('}').length || CONDITION.test(before)) return undefined;
  if (!isOwn(subject, before, ownName)) return undefined;

  const terms = condition.split('&&').map(term => term.replace(/^[\s(]+|[\s)]+$/g, ''));
  if (terms.length === 1 && OWN_VALUE.test(terms[0]!)) return 'its value';
  const names = terms.map(term => OTHER_VALUE.exec(term)?.[2]);
  return names.every(name => name !== undefined) ? names : undefined;
}

function isOwn(subject: string, before: string, ownName: string): boolean {
  const meant = /^\w+$/.test(subject) ? new RegExp(`\\b${subject}\\s*=\\s*([^;\\n]*)`).exec(before)?.[1]?.trim() : subject;
  return meant === 'event.target' || /getField\(\s*["'](.*)["']\s*\)$/.exec(meant ?? '')?.[1] === ownName;
}
