// People stand in a document under more than one name: who redacts "Olive J. Thornbury" must hear of "Mrs Thornbury".
import type { NameElsewhere } from '../../shared/operations/redact';
import { annotationsOf, subtypeOf } from '../base/pdfObjects';
import { SHOWN_TEXT } from '../sight/shownText';
import type { EngineContext } from '../document/context';
import { ALL_LETTERS, lettersOf } from './allLetters';
import { namesAnyOf } from './namesAnyOf';

const MOST_WORDS = 4;
const FEWEST_LETTERS = 3;
const BEHIND_A_NAME =
  /^(Jr|Sr|II|III|IV|Esq|MD|M\.D|PhD|Ph\.D|GmbH|mbH|AG|KG|SE|Ltd|Limited|Inc|LLC|LLP|PLC|Corp|Corporation|SA|S\.A|SAS|SARL|BV|B\.V|NV|N\.V|SpA|S\.p\.A|Srl|S\.r\.l|AB|AS|Oy|e\.V)\.?,?$/i;
/** "Ida Reed (#203072)". */
const BESIDE_A_NAME = /[()[\]{}]/u;
/** "Olive (Liv) Thornbury". */
const WITHIN_A_NAME = /\(.*?\)/g;
const DOUBLE_NAME = /^\p{Lu}\p{L}+(?:-\p{Lu}\p{L}+)+$/u;
/** Of a double name, shorter parts are in too many other words. */
const SHORTEST_PART = 5;
/** Of mail and on the web: small letters say nothing there. */
const ADDRESSES = /\S*[@/.][^\s@/.]\S*/g;

/** The last words of what may be people's names; the first, where a comma follows it. */
export function lastNamesIn(phrases: string[]): string[] {
  const parts = phrases.flatMap(phrase => [phrase.replace(WITHIN_A_NAME, ' '), ...phrase.split(BESIDE_A_NAME)]);
  const names = parts.flatMap(part => lastNameIn(part) ?? []);
  // A paper's heading may have the same name in capitals alone.
  const plainLast = names.toSorted((a, b) => Number(isShouted(b)) - Number(isShouted(a)));
  return [...new Map(plainLast.map(name => [name.toLowerCase(), name])).values()];
}

const isShouted = (name: string) => name === name.toUpperCase();

/** Titles and file names glue initials to it, as in "MBeavers", and have half of a double name. */
export function showsLastName(name: string): (text: string) => boolean {
  const parts = DOUBLE_NAME.test(name) ? name.split('-').filter(({ length }) => length >= SHORTEST_PART) : [];
  const isIn = namesAnyOf([name, ...parts]);
  return text => isIn(text) || isIn(withoutInitials(text));
}

export const withoutInitials = (text: string) => text.replace(/(?<!\p{L})\p{Lu}{1,2}(?=\p{Lu}\p{Ll})/gu, '$& ');

function lastNameIn(phrase: string): string | undefined {
  const words = phrase.trim().split(/\s+/);
  while (BEHIND_A_NAME.test(words.at(-1) ?? '')) words.pop();
  const isAlone = words.length < 2 && !DOUBLE_NAME.test(words[0] ?? '');
  if (isAlone || words.length > MOST_WORDS || !words.every(word => /^\P{L}*\p{Lu}/u.test(word))) return undefined;
  const word = words[0]!.endsWith(',') ? words[0]! : words.at(-1)!;
  const name = word.replace(/^\P{L}+|(['’]s)?\P{L}*$/gu, '');
  return name.length >= FEWEST_LETTERS ? name : undefined;
}

/** Adds the pages that show them. A word that the pages also have in small letters is no name, and left out. */
export function withPages(context: EngineContext, docId: string, found: NameElsewhere[]): NameElsewhere[] {
  const { pdf } = context.get(docId);
  let names = found.map(each => ({ each, isOn: namesAnyOf([each.name]), letters: lettersOf(each.name) }));
  for (let index = 0, count = pdf.countPages(); index < count && names.length; index++) {
    if (context.skipBlocked(docId, index)) continue;
    // Applying has read these already, and the text as it is shown takes three times as long to read.
    const onPage = context.reading(docId, index, ALL_LETTERS).words.replaceAll(' ', '');
    const hasOverlays = annotationsOf(pdf.findPage(index)).some(annotation => subtypeOf(annotation) !== 'Link');
    if (!hasOverlays && !names.some(({ letters }) => onPage.includes(letters))) continue;
    const text = context
      .reading(docId, index, SHOWN_TEXT)
      .lines.map(line => line.text)
      .join('\n');
    const words = new Set(text.replace(ADDRESSES, ' ').split(/[^\p{L}\p{M}'’-]+/u));
    names = names.filter(({ each }) => !words.has(each.name.toLowerCase()));
    for (const { each, isOn } of names) if (isOn(text)) each.pages.push(index);
  }
  return names.flatMap(({ each }) => (each.pages.length || Object.keys(each.places).length ? each : []));
}
