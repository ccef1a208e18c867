// What belongs to letters without being text goes along when they move: underlines, strokes through words, the grounds and frames
// of single words, and links.
import type { PDFDocument } from 'mupdf';
import { arrayAt, copyEntries } from '../../base/dictionaries';
import { concat, point, transformRect, type Matrix, type Point, type Rect } from '../../base/geometry';
import { annotationsOf, get, rectOf, subtypeOf } from '../../base/pdfObjects';
import { flattenObjects, type PageModel } from '../../content/model';
import { getPageDetails } from '../../content/pageDetails';
import { seenBox } from '../../content/seenBox';
import { removeLink } from '../../edit/carriedLinks';
import type { PageParagraph } from '../../paragraphs/runs';
import type { Flow } from './flowLines';
import type { SetLetter } from './LineSpacing';
import type { OldLetter, OldLine } from './oldLetters';
import type { ReadingSpace } from './readingSpace';

export interface MovedAlong {
  /** By the id of a path, how it is drawn from now on: once for each line in which its letters now stand. */
  rules: ReadonlyMap<string, readonly Matrix[]>;
  /** By its place among the page's annotations, where a link now lies, in user space. */
  links: ReadonlyMap<number, readonly Rect[]>;
}

/** What lies at some letters of a line. Lengths are points in reading space. */
interface Companion {
  box: Rect;
  line: OldLine;
  letters: OldLetter[];
  /** How much further than its letters it reaches. */
  before: number;
  behind: number;
}

interface Companions {
  rules: ReadonlyMap<string, Companion>;
  links: ReadonlyMap<number, Companion>;
}

// In text sizes.
/** How high a rule is at most, and how far above and below the baseline it may lie: a root has one over its fraction. */
const THICKEST = 0.15;
const [HIGHEST, LOWEST] = [1.3, 0.3];
const HIGHEST_LINK = 2;
/** A rule so far above the baseline strikes through no letter. */
const ABOVE_LETTERS = 0.5;
/** A line to write on lies so far above and below the baseline of the words beside it, and they begin so near. */
const [ABOVE_WORDS, BELOW_WORDS, BESIDE_WORDS] = [0.1, 0.35, 1.5];
/** How much further than its letters it may reach. A blank behind them may be underlined as well. */
const [AT_START, AT_END] = [0.2, 0.5];
/** A highlighter's ground, or that of a word of code, which browsers frame with some room. */
const [LOWEST_GROUND, HIGHEST_GROUND, GROUND_ROOM] = [0.8, 1.8, 0.6];
/** In points: what is higher belongs to more than some words of a line. */
const THICKEST_EVER = 40;
const UNMOVED = 0.01;
/** In points: the cells of a column are one above the other, and as wide. */
const SAME_SIDE = 1;

/** Answers those of a paragraph with these lines. */
export function findCompanions(pdf: PDFDocument, model: PageModel) {
  const paths = flattenObjects(model.objects).flatMap(object => {
    const isFree = object.kind === 'path' && object.editability.move && !getPageDetails(model).objects.get(object.id)!.hasClip;
    const box = isFree && seenBox(model, object);
    return box && Math.min(box[2] - box[0], box[3] - box[1]) <= THICKEST_EVER ? { id: object.id, box } : [];
  });
  const linkRects = annotationsOf(pdf.findPage(model.pageIndex)).map(annotation =>
    subtypeOf(annotation) === 'Link' ? rectOf(get(annotation, 'Rect')) : undefined,
  );
  let letters: Point[] | undefined;
  const findLetters = () =>
    (letters ??= flattenObjects(model.objects).flatMap(run =>
      run.kind === 'text' ? run.glyphs.filter(({ unicode }) => unicode.trim()).map(({ origin }) => origin) : [],
    ));
  return ({ invisible, dominantStyle: { size } }: PageParagraph, space: ReadingSpace, lines: readonly OldLine[]) =>
    // What lies at unseen text belongs to the drawing that shows its letters. It may even be one of their strokes.
    companionsIn(paths, linkRects, space, size, invisible ? [] : lines, findLetters);
}

function companionsIn(
  paths: readonly { id: string; box: Rect }[],
  linkRects: readonly (Rect | undefined)[],
  { fromUser }: ReadingSpace,
  size: number,
  lines: readonly OldLine[],
  findLetters: () => readonly Point[],
): Companions {
  const companion = (box: Rect, top: number, bottom: number, [atStart, atEnd] = [AT_START, AT_END]): Companion | undefined => {
    const [left, , right] = box;
    for (const line of lines.filter(({ baseline }) => baseline >= top && baseline <= bottom)) {
      const letters = line.letters.filter(({ x, width }) => x + width / 2 > left && x + width / 2 < right);
      if (letters.length === 0) continue;
      const before = Math.min(...letters.map(({ x }) => x)) - left;
      const behind = right - Math.max(...letters.map(({ x, width }) => x + width));
      const isTheirs =
        before >= -AT_START * size && before <= atStart * size && behind >= -AT_START * size && behind <= atEnd * size;
      if (isTheirs) return { box, line, letters, before, behind };
    }
    return undefined;
  };

  const isNear = (a: number, b: number) => Math.abs(a - b) <= SAME_SIDE;
  const boxes = paths.map(path => transformRect(path.box, fromUser));
  const isCell = ([left, top, right, bottom]: Rect) =>
    boxes.some(other => isNear(other[0], left) && isNear(other[2], right) && (isNear(other[1], bottom) || isNear(other[3], top)));
  /** That of a whole cell or heading stays as it is, however close it fits. */
  const ground = (box: Rect): Companion | undefined => {
    const found = companion(box, box[1] + 0.5 * size, box[3], [GROUND_ROOM, GROUND_ROOM]);
    const isAmongOthers = found && lines.reduce((sum, line) => sum + line.letters.length, 0) > found.letters.length;
    return isAmongOthers && !isCell(box) ? found : undefined;
  };

  const level = boxes.filter(([, top, , bottom]) => bottom - top <= THICKEST * size).sort((a, b) => a[0] - b[0]);
  /** Tables draw their borders cell by cell, and a piece may be just as long as some letters below it. */
  const isOfBorder = (box: Rect, line: OldLine) => {
    const beside = level.filter(other => isNear(other[1], box[1]) && isNear(other[3], box[3]));
    let [left, , right] = box;
    for (const other of beside) if (other[0] <= right + SAME_SIDE) right = Math.max(right, other[2]);
    for (const other of beside.toReversed()) if (other[2] >= left - SAME_SIDE) left = Math.min(left, other[0]);
    return left < line.left - size || right > line.right + size;
  };

  /** Such as "Name: ____" in the line above. */
  const isToWriteOn = ([left, top, right, bottom]: Rect, line: OldLine) => {
    const middle = (top + bottom) / 2;
    if (middle > line.baseline - ABOVE_LETTERS * size) return false;
    const beside = findLetters()
      .map(origin => point(origin, fromUser))
      .filter(([, y]) => y > middle - BELOW_WORDS * size && y < middle + ABOVE_WORDS * size);
    const isWithin = (room: number) => beside.some(([x]) => x > left - room && x < right + room);
    return isWithin(BESIDE_WORDS * size) && !isWithin(-ABOVE_LETTERS * size);
  };

  const rules = new Map<string, Companion>();
  for (const { id, box: inUser } of paths) {
    const box = transformRect(inUser, fromUser);
    const [height, middle] = [(box[3] - box[1]) / size, (box[1] + box[3]) / 2];
    const isGround = height >= LOWEST_GROUND && height <= HIGHEST_GROUND;
    const found = height <= THICKEST ? companion(box, middle - LOWEST * size, middle + HIGHEST * size) : isGround && ground(box);
    if (found && (isGround || !(isOfBorder(box, found.line) || isToWriteOn(box, found.line)))) rules.set(id, found);
  }
  const links = new Map<number, Companion>();
  linkRects.forEach((rect, index) => {
    const box = rect && transformRect(rect, fromUser);
    const found = box && box[3] - box[1] <= HIGHEST_LINK * size && companion(box, box[1] + LOWEST * size, box[3] + LOWEST * size);
    if (found) links.set(index, found);
  });
  return { rules, links };
}

/** `likenessOf` answers which of the old letters one that is drawn from now on takes after. */
export function movedAlong(
  { rules, links }: Companions,
  { fromUser, toUser }: ReadingSpace,
  flow: Flow,
  likenessOf: (letter: SetLetter) => OldLetter,
): MovedAlong {
  const moved = <Key, Place>(companions: ReadonlyMap<Key, Companion>, placeOf: (from: Rect, to: Rect) => Place) => {
    const places = new Map<Key, Place[]>();
    for (const [key, { box, line, letters, before, behind }] of companions) {
      const boxes = stretchesOf(flow, new Set(letters), likenessOf).map(({ from, to, baseline }): Rect => {
        const drop = baseline - line.baseline;
        return [from - before, box[1] + drop, to + behind, box[3] + drop];
      });
      const stays = boxes.length === 1 && boxes[0]!.every((edge, index) => Math.abs(edge - box[index]!) < UNMOVED);
      if (!stays)
        places.set(
          key,
          boxes.map(to => placeOf(box, to)),
        );
    }
    return places;
  };
  return {
    rules: moved(rules, (from, to) => concat(concat(fromUser, fromTo(from, to)), toUser)),
    links: moved(links, (_, to) => transformRect(to, toUser)),
  };
}

/** A link that now lies in two lines becomes two. */
export function placeLinks(pdf: PDFDocument, pageIndex: number, links: MovedAlong['links']): void {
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
    else removeLink(page, link);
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
