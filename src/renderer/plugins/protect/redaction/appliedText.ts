// What is said after redactions were applied: what went, and what is left to look at.
import type {
  AttachedWords,
  NamedElsewhere,
  NamedPlace,
  NamedPlaces,
  NameElsewhere,
  RedactionReport,
  RemovedAnnotations,
} from '../../../../shared/operations/redact';
import { inWords, pagesText } from '../../../../shared/inWords';
import { pageCountText, plural } from '../../../../shared/plural';

const FIELDS_NAMED = 3;
const NAMES_TOLD = 5;
const [FILES_TOLD, TEXTS_QUOTED] = [3, 3];
/** Of a longer passage its start is enough. */
const LONGEST_NAME = 40;
/** Holds until the next save. */
export const NOT_SAVED_YET = 'Save to make it permanent.';

/** Whether the user has something to look at before the file may be shared. */
export function needsCare({ residuals, unseenCopies, unsure, unmarked, named: { names, unsearched } }: RedactionReport): boolean {
  return (
    [residuals, unseenCopies, unsure, unmarked, names].some(list => list.length > 0) || Object.values(unsearched).some(Boolean)
  );
}

/** `attached` are the attached files that still hold some of it, as far as they could be searched. */
export function appliedText(report: RedactionReport, attached: AttachedWords[] = []): string {
  const { marks, redactedPages, removed, unmarked, named, residuals, unseenCopies, unsure } = report;
  const unseen = unseenCopies.length ? ` Out of sight, ${pagesText(unseenCopies)} may still hold some of it.` : '';
  const doubt = unsure.length ? ` ${unsureText(unsure)}` : '';
  const lost = unmarked.length ? ` Words that no mark covered went too: ${quoted(unmarked, 'other text')}.` : '';
  const rest = doubt + unseen + removedText(removed) + lost + namedText(named, attached);
  const redacted = `Redacted ${plural(marks, 'area')}`;
  if (residuals.length) {
    const pages = pagesText(residuals.map(({ pageIndex }) => pageIndex));
    return `${redacted}, but some text under the marks could not be confirmed removed on ${pages}. Check before sharing.${rest}`;
  }
  return `${redacted} on ${pageCountText(redactedPages)}.${rest} ${NOT_SAVED_YET}`;
}

/** Where unseen text tells other places than the words that people see. */
export function unsureText(pages: number[]): string {
  return `On ${pagesText(pages)}, the text lies beside the words that you see: look whether all of them are covered.`;
}

/** Before it is done. */
export function unmarkedText(unmarked: string[]): string {
  return `Fields are removed as a whole, and with them words that no mark covers: ${quoted(unmarked, 'other text')}.`;
}

function removedText({ fields, links, comments }: RemovedAnnotations): string {
  const named = fields.length <= FIELDS_NAMED && fields.every(Boolean);
  const kinds = [
    ...(named ? fields.map(name => `the field “${name}”`) : [plural(fields.length, 'field')]),
    ...(links ? [plural(links, 'link')] : []),
    ...(comments ? [plural(comments, 'comment')] : []),
  ];
  return kinds.length ? ` Removed ${inWords(kinds)}.` : '';
}

const NAMED_PLACES: Record<NamedPlace, (count: number) => string> = {
  properties: () => 'the document properties (Sanitize clears them)',
  bookmarks: count => plural(count, 'bookmark'),
  comments: count => plural(count, 'comment'),
  fields: count => `the names, values or choices of ${plural(count, 'field')}`,
  links: count => `the ${count === 1 ? 'address' : 'addresses'} of ${plural(count, 'link')}`,
  layers: count => `the ${count === 1 ? 'name' : 'names'} of ${plural(count, 'layer')}`,
  pageLabels: () => 'the page labels',
  files: () => 'the names of attached files',
  actions: () => 'scripts and actions (Sanitize removes them)',
  tags: () => 'the tags for screen readers',
  hidden: () => 'parts of the file that no page shows',
};

const UNSEARCHED: Record<keyof NamedElsewhere['unsearched'], string> = {
  files: 'attached file',
  pages: 'hidden page',
  layers: 'hidden layer',
  comments: 'hidden comment',
};

function namedText({ names, unsearched }: NamedElsewhere, attached: AttachedWords[]): string {
  const left = { ...unsearched, files: unsearched.files - attached.length };
  const others = Object.entries(UNSEARCHED).flatMap(([kind, noun]) => {
    const count = left[kind as keyof typeof left];
    return count > 0 ? [plural(count, noun)] : [];
  });
  const isNamed = names.length + attached.length > 0;
  return (
    namesText(names) +
    attachedText(attached) +
    (others.length ? ` ${inWords(others)} may hold ${isNamed ? 'them too' : 'some of it'} (see Sanitize).` : '')
  );
}

/** Nobody sees what such a file holds, and who gets the document gets it too. */
function attachedText(attached: AttachedWords[]): string {
  const told = attached.slice(0, FILES_TOLD).map(({ file, names }) => {
    return ` The attached file “${startOf(file)}” still holds ${quoted(names, 'other name')} (Sanitize removes it).`;
  });
  const others = attached.length - told.length;
  return told.join('') + (others ? ` So ${others === 1 ? 'does' : 'do'} ${plural(others, 'other file')}.` : '');
}

function quoted(texts: string[], noun: string): string {
  const others = texts.length - TEXTS_QUOTED;
  const some = texts.slice(0, TEXTS_QUOTED).map(text => `“${startOf(text)}”`);
  return inWords(others > 0 ? [...some, plural(others, noun)] : some);
}

function whereText(pages: number[], places: NamedPlaces): string {
  const inPlaces = placesText(places);
  return [...(pages.length ? [`on ${pagesText(pages)}`] : []), ...(inPlaces ? [`in ${inPlaces}`] : [])].join(', and ');
}

function placesText(places: NamedPlaces): string {
  const named = Object.entries(NAMED_PLACES).flatMap(([place, wording]) => {
    const count = places[place as NamedPlace];
    return count ? [wording(count)] : [];
  });
  return inWords(named);
}

const startOf = (name: string) => (name.length > LONGEST_NAME ? `${name.slice(0, LONGEST_NAME).trimEnd()}…` : name);

function namesText(names: NameElsewhere[]): string {
  const told = names.slice(0, NAMES_TOLD).map(({ name, pages, places }) => {
    return ` “${startOf(name)}” still stands ${whereText(pages, places)}.`;
  });
  const others = names.length - told.length;
  return told.join('') + (others ? ` So ${others === 1 ? 'does' : 'do'} ${plural(others, 'other name')}.` : '');
}
