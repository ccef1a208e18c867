// Looks for redacted words where no mark reaches them. What nobody could find and change there goes with them; of the rest the user
// is told.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import type { NamedElsewhere, NamedPlace, NamedPlaces, NameElsewhere } from '../../shared/operations/redact';
import { isComment, isInvisible } from '../annots/annotations';
import { deleteEntries } from '../base/dictionaries';
import { latinText } from '../base/latinText';
import {
  annotationsOf,
  catalogOf,
  elements,
  get,
  identityOf,
  isPresent,
  nameOf,
  pageRefs,
  streamBytes,
  subtypeOf,
  textOf,
} from '../base/pdfObjects';
import { STAMP_JSON_KEY, TEXT_BOX_PREFIX } from '../content/changing/ownMarks';
import { contentRefs } from '../content/contentStreams';
import { hiddenGroups } from '../content/hiddenGroups';
import { hasType, serializeValue } from '../content/syntax/operands';
import { parseContent, serializeContent } from '../content/syntax/parseContent';
import { decodePDFText } from '../fonts/pdfText';
import { appearanceStreams } from '../resources/scanResources';
import { findTexts } from './findTexts';
import { lastNamesIn, showsLastName } from './lastNames';
import { namesAnyOf } from './namesAnyOf';
import { replaceOperation } from './page/ContentRewrite';
import { withLeftovers, type Leftovers } from './page/Leftovers';
import { templatePages } from '../base/strayPages';
import { isActive } from './sanitize/findActions';
import { headersWithTraces, removeHeaderTraces } from './sanitize/headerTraces';
import { photosNaming, removePhotoData } from './sanitize/photoData';
import { sanitizeDocument } from './sanitize/sanitizeDocument';

/** First values, hints, and what is only read aloud. */
const UNSEEN: Partial<Record<NamedPlace, string[]>> = {
  fields: ['DV', 'TU'],
  links: ['Contents'],
  tags: ['Alt', 'E', 'T', 'Desc', 'Summary'],
};
const SPOKEN = ['Alt', 'E'];
/** They repeat what pages show or other entries say, or name fonts and colours. */
const NO_NEWS = ['ActualText', STAMP_JSON_KEY, 'Limits', 'FontFamily', 'Registry', 'Ordering'];

/**
 * Call it inside a change, when the marks are applied. Only whole words go; those with an ending, and last names, are told.
 * `changed` are the indexes of the pages that the change names: the content of others must stay as it was read. Without it, all stays.
 */
export function clearElsewhere(pdf: PDFDocument, covered: string[], changed?: ReadonlySet<number>): LeftElsewhere {
  const catalog = catalogOf(pdf);
  const [names, hints] = [namesAnyOf(covered), namesAnyOf(covered, { endings: true })];
  for (const article of changed ? elements(get(catalog, 'Threads')) : [])
    deleteEntries(get(article, 'I'), (_, value) => names(textOf(value)));

  const phrases = [...new Map(covered.map(name => [name.toLowerCase(), name])).values()].map(name => {
    return { name, isIn: namesAnyOf([name], { endings: true }), left: new Tally() };
  });
  const lastNames = lastNamesIn(covered).map(name => ({ name, isIn: showsLastName(name), left: new Tally() }));
  const isWanted = (text: string) => hints(text) || lastNames.some(({ isIn }) => isIn(text));
  const tell = (text: string, place: NamedPlace, holder: unknown) => {
    for (const { isIn, left } of hints(text) ? phrases : lastNames) if (isIn(text)) left.add(place, holder);
  };
  withLeftovers(pdf, leftovers => {
    for (const { holder, key, text: written } of findTexts(pdf, found => isWanted(unescaped(found)))) {
      if (NO_NEWS.includes(key) || key.startsWith(TEXT_BOX_PREFIX)) continue;
      const [place, text] = [placeOf(pdf, holder, key), unescaped(written)];
      const goes = changed && names(text);
      if (goes && UNSEEN[place]?.includes(key)) deleteEntries(holder, other => other === key);
      else if (goes && place === 'fields' && ['V', 'RV'].includes(key) && isHidden(holder)) deleteValue(holder, leftovers);
      else tell(text, place, identityOf(holder));
    }
  });
  for (const photo of changed ? photosNaming(pdf, isWanted) : []) removePhotoData(photo);
  for (const header of changed ? headersWithTraces(pdf) : []) removeHeaderTraces(pdf, header);
  const pages = pageRefs(pdf);
  const others = pages.filter((_, index) => !changed?.has(index)).flatMap(contentRefs);
  const fixed = new Set(others.map(stream => stream.asIndirect()));
  for (const description of pages.flatMap(page => keptDescriptions(page, names, fixed))) tell(description, 'tags', description);
  const counted = (found: typeof phrases) => found.map(({ name, left }) => ({ name, pages: [], places: left.counts() }));
  return {
    phrases: counted(phrases),
    lastNames: counted(lastNames),
    unsearched: {
      files: sanitizeDocument(pdf, { embeddedFiles: true }, true).embeddedFiles,
      pages: templatePages(pdf).length,
      layers: hiddenGroups(pdf).size,
      comments: pages.flatMap(annotationsOf).filter(annotation => isInvisible(annotation) && mayShowWords(subtypeOf(annotation)))
        .length,
    },
  };
}

/** Notes and replies hold their words as text, which is searched. */
const mayShowWords = (subtype: string) => isComment(subtype) && subtype !== 'Text';

export interface LeftElsewhere extends Pick<NamedElsewhere, 'unsearched'> {
  phrases: NameElsewhere[];
  lastNames: NameElsewhere[];
}

/** Of each place, what names something there. */
class Tally {
  private readonly holders = new Map<NamedPlace, Set<unknown>>();

  add(place: NamedPlace, holder: unknown): void {
    this.holders.set(place, (this.holders.get(place) ?? new Set()).add(holder));
  }

  counts(): NamedPlaces {
    return Object.fromEntries([...this.holders].map(([place, { size }]) => [place, size]));
  }
}

/** What a page's content says of its pictures to those who can't see them. Outside the `fixed` streams, what `goes` is gone then. */
function keptDescriptions(page: PDFObject, goes: (text: string) => boolean, fixed: ReadonlySet<number>): string[] {
  return contentRefs(page).flatMap(stream => {
    const bytes = attempt(() => streamBytes(stream)) ?? new Uint8Array();
    if (!/\/(Alt|E)\b/.test(latinText(bytes))) return [];
    const parsed = parseContent(bytes);
    const kept: string[] = [];
    let isChanged = false;
    for (const operation of parsed.operations) {
      const properties = operation.operator === 'BDC' && operation.operands[1];
      if (!properties || !hasType(properties, 'dict')) continue;
      for (const key of SPOKEN) {
        const value = properties.entries.get(key);
        const text = hasType(value, 'string') ? decodePDFText(value.bytes) : '';
        if (fixed.has(stream.asIndirect()) || !goes(text)) {
          kept.push(text);
          continue;
        }
        properties.entries.delete(key);
        replaceOperation(operation, `${operation.operands.map(serializeValue).join(' ')} BDC`);
        isChanged = true;
      }
    }
    if (isChanged) stream.writeStream(serializeContent(parsed));
    return kept;
  });
}

/** Addresses write a blank as "%20". */
function unescaped(text: string): string {
  return attempt(() => decodeURIComponent(text)) ?? text;
}

function placeOf(pdf: PDFDocument, holder: PDFObject, key: string): NamedPlace {
  const [subtype, structure] = [subtypeOf(holder), nameOf(get(holder, 'S'))];
  if (key === 'Metadata' || identityOf(holder) === identityOf(get(pdf.getTrailer(), 'Info'))) return 'properties';
  if (isActive(holder)) return 'actions';
  if (subtype === 'Link' || structure === 'URI') return 'links';
  if (subtype === 'Widget' || isPresent(get(holder, 'FT')) || isPresent(get(holder, 'Kids'))) return 'fields';
  if (isPresent(get(holder, 'Rect')) && isComment(subtype)) return 'comments';
  if (key === 'Title' && isPresent(get(holder, 'Parent'))) return 'bookmarks';
  if (nameOf(get(holder, 'Type')) === 'OCG') return 'layers';
  if (key === 'P') return 'pageLabels';
  if (isPresent(get(holder, 'EF'))) return 'files';
  if (key === 'Names') return placeOfNames(pdf, holder);
  return structure || isPresent(get(holder, 'O')) ? 'tags' : 'hidden';
}

/** What a name tree lists tells whose names they are. */
function placeOfNames(pdf: PDFDocument, node: PDFObject): NamedPlace {
  const named = elements(get(node, 'Names')).find(value => value.isDictionary());
  return named ? placeOf(pdf, named, '') : 'hidden';
}

/** On no page, or only where it doesn't show. Scripts often copy values there. */
function isHidden(field: PDFObject): boolean {
  const widgets = withKids(field).filter(node => subtypeOf(node) === 'Widget');
  return widgets.every(isInvisible);
}

/** Tags may lead to its looks, too, and fields that show may share them. */
function deleteValue(field: PDFObject, leftovers: Leftovers): void {
  for (const look of withKids(field).flatMap(appearanceStreams)) leftovers.noteReplaced(look.asIndirect());
  for (const node of withKids(field)) deleteEntries(node, key => ['V', 'RV', 'AP'].includes(key));
}

const withKids = (field: PDFObject) => [field, ...elements(get(field, 'Kids'))];
