// What belongs to letters without being text goes along when they move: underlines, strokes through words, and links.
import type { PDFDocument } from 'mupdf';
import { arrayAt, copyEntries, deleteFromArray, emptyDictionary } from '../../base/dictionaries';
import { concat, transformRect, type Matrix, type Rect } from '../../base/geometry';
import { annotationsOf, get, identityOf, rectOf, subtypeOf } from '../../base/pdfObjects';
import { flattenObjects, type PageModel } from '../../content/model';
import { getPageDetails } from '../../content/pageDetails';
import { seenBox } from '../../content/seenBox';
import type { Flow, SetLetter } from './flowLines';
import type { OldLetter, OldLine } from './oldLetters';
import type { ReadingSpace } from './readingSpace';

export interface MovedAlong {
  /** By the id of a path, how it is drawn from now on: once for each line in which its letters now stand. */
  rules: ReadonlyMap<string, readonly Matrix[]>;
  /** By its place among the page's annotations, where a link now lies, in user space. */
  links: ReadonlyMap<number, readonly Rect[]>;
}

// In text sizes.
/** How high an underline is at most, and how far above and below the baseline it may lie. */
const THICKEST = 0.15;
const [HIGHEST, LOWEST] = [0.5, 0.25];
/** How much further than its letters it may reach. A blank behind them may be underlined as well. */
const [AT_START, AT_END] = [0.2, 0.5];
const HIGHEST_LINK = 2;
/** In points. */
const UNMOVED = 0.01;

/** `likenessOf` answers which of the old letters one that is drawn from now on takes after. */
export function movedAlong(
  pdf: PDFDocument,
  model: PageModel,
  { fromUser, toUser }: ReadingSpace,
  size: number,
  lines: readonly OldLine[],
  flow: Flow,
  likenessOf: (letter: SetLetter) => OldLetter,
): MovedAlong {
  /** Nothing for what stays as it is, or lies at no letters. */
  const placesOf = (box: Rect, line: OldLine | undefined): Rect[] | undefined => {
    const [left, top, right, bottom] = box;
    const letters = line?.letters.filter(({ x, width }) => x + width / 2 > left && x + width / 2 < right) ?? [];
    if (!line || letters.length === 0) return undefined;
    const before = Math.min(...letters.map(({ x }) => x)) - left;
    const behind = right - Math.max(...letters.map(({ x, width }) => x + width));
    if (Math.abs(before) > AT_START * size || behind < -AT_START * size || behind > AT_END * size) return undefined;
    const places = stretchesOf(flow, new Set(letters), likenessOf).map(({ from, to, baseline }): Rect => {
      const drop = baseline - line.baseline;
      return [from - before, top + drop, to + behind, bottom + drop];
    });
    const stays = places.length === 1 && places[0]!.every((edge, index) => Math.abs(edge - box[index]!) < UNMOVED);
    return stays ? undefined : places;
  };

  const rules = new Map<string, Matrix[]>();
  for (const object of flattenObjects(model.objects)) {
    if (object.kind !== 'path' || !object.editability.move || getPageDetails(model).objects.get(object.id)!.hasClip) continue;
    const box = transformRect(seenBox(model, object), fromUser);
    const middle = (box[1] + box[3]) / 2;
    if (box[3] - box[1] > THICKEST * size) continue;
    const line = lines.find(({ baseline }) => middle >= baseline - HIGHEST * size && middle <= baseline + LOWEST * size);
    const places = placesOf(box, line);
    if (places)
      rules.set(
        object.id,
        places.map(place => concat(concat(fromUser, fromTo(box, place)), toUser)),
      );
  }

  const links = new Map<number, Rect[]>();
  annotationsOf(pdf.findPage(model.pageIndex)).forEach((annotation, index) => {
    const rect = subtypeOf(annotation) === 'Link' && rectOf(get(annotation, 'Rect'));
    if (!rect) return;
    const box = transformRect(rect, fromUser);
    if (box[3] - box[1] > HIGHEST_LINK * size) return;
    const line = lines.find(({ baseline }) => box[1] < baseline - LOWEST * size && baseline - LOWEST * size < box[3]);
    const places = placesOf(box, line);
    if (places)
      links.set(
        index,
        places.map(place => transformRect(place, toUser)),
      );
  });
  return { rules, links };
}

/** A link that now lies in two lines becomes two. */
export function moveLinks(pdf: PDFDocument, pageIndex: number, links: MovedAlong['links']): void {
  const page = pdf.findPage(pageIndex);
  const annotations = annotationsOf(page);
  for (const [index, [first, ...others]] of links) {
    const link = annotations[index]!;
    link.delete('QuadPoints');
    for (const rect of others) {
      const copy = copyEntries(pdf, link, key => !['StructParent', 'NM'].includes(key));
      copy.put('Rect', rect);
      arrayAt(page, 'Annots').push(pdf.addObject(copy));
    }
    if (first) link.put('Rect', first);
    else {
      deleteFromArray(get(page, 'Annots'), entry => identityOf(entry) === identityOf(link));
      emptyDictionary(link);
    }
  }
}

interface Stretch {
  from: number;
  to: number;
  baseline: number;
}

/** Where the letters stand that take after old ones. */
function stretchesOf({ lines }: Flow, old: ReadonlySet<OldLetter>, likenessOf: (letter: SetLetter) => OldLetter): Stretch[] {
  const stretches: Stretch[] = [];
  for (const { letters, baseline, stretch } of lines) {
    let open: Stretch | undefined;
    for (const { letter, x } of letters) {
      if (x === undefined) continue;
      const to = x + letter.width * stretch;
      if (!old.has(likenessOf(letter))) open = undefined;
      else if (open) [open.from, open.to] = [Math.min(open.from, x), Math.max(open.to, to)];
      else stretches.push((open = { from: x, to, baseline }));
    }
  }
  return stretches;
}

function fromTo(old: Rect, now: Rect): Matrix {
  const scale = (now[2] - now[0]) / (old[2] - old[0]);
  return [scale, 0, 0, 1, now[0] - old[0] * scale, now[1] - old[1]];
}
