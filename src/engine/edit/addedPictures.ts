// Changes which pictures lie on top among those that were added to a page. Each stands in a q … Q of its own, as added text does,
// and can so change places with the others, and with the page's former content as a whole.
import type { StackingDirection } from '../../shared/operations/objects';
import { area, IDENTITY, intersect, transformRect, type Rect } from '../base/geometry';
import { get, nameOf } from '../base/pdfObjects';
import { STAMP_ROLE_KEY, TEXT_BOX_PREFIX } from '../content/changing/ownMarks';
import type { ContentPart } from '../content/contentStreams';
import type { PageModel } from '../content/model';
import { getPageDetails, type ContentSource, type ObjectDetail } from '../content/pageDetails';
import { operationText } from './contentText';
import { drawnBy, savedStates } from './savedStates';
import type { EditSession } from './session/EditSession';

/** Operations before and behind which the page is in its first state. */
interface Layer {
  first: number;
  last: number;
  /** What is drawn, of something that was added. The page's former content is one layer without. */
  added?: ObjectDetail[];
}

/** Of the page, what a sheet in the colour of its paper covers. */
const WHOLE = 0.98;

export function addedPictures(model: PageModel): Set<ObjectDetail> {
  return new Set(layersOf(model).flatMap(({ added = [] }) => added.filter(({ object }) => object.kind === 'image')));
}

/** The targets are added pictures. */
export function restackAdded(session: EditSession, direction: StackingDirection): void {
  const [source] = getPageDetails(session.model).sources;
  const layers = layersOf(session.model);
  const isPicked = ({ added }: Layer) => added !== undefined && session.targets.includes(added[0]!);
  const picked = layers.filter(isPicked);
  const place = {
    front: layers.length,
    forward: layers.findLastIndex(isPicked) + 2,
    backward: Math.max(0, layers.findIndex(isPicked) - 1),
    back: 0,
  }[direction];
  const below = layers.slice(0, place).filter(layer => !isPicked(layer));
  const above = layers.slice(place).filter(layer => !isPicked(layer));
  if (!source || [...below, ...picked, ...above].every((layer, index) => layer === layers[index])) return;

  const content = `\n${picked.map(({ first, last }) => operationText(source, first, last)).join('\n')}\n`;
  for (const { first, last } of picked)
    for (let index = first; index <= last; index++) session.replaceOperation(source, index, index === first ? '\n' : '');
  const [upper] = above;
  const anchor = upper ? upper.first : below.at(-1)!.last;
  const own = operationText(source, anchor);
  session.replaceOperation(source, anchor, upper ? content + own : own + content);

  const moved = picked.flatMap(({ added }) => added!);
  const drawnThere = drawnBy(session.model, source).filter(({ object: { ops } }) => ops.first === anchor && ops.last === anchor);
  const anchorDetail = { source, object: { ops: { first: anchor, last: anchor } } };
  session.relocations.set(anchorDetail, upper ? [...moved, ...drawnThere] : [...drawnThere, ...moved]);
}

/** From the back to the front. */
function layersOf(model: PageModel): Layer[] {
  const [source] = getPageDetails(model).sources;
  const drawn = source ? drawnBy(model, source) : [];
  if (!source || !drawn.some(isAdded)) return [];
  const isFirstState = firstStates(source);
  let end = -1;
  const blocks = savedStates(source, drawn).flatMap(({ open, close, firstDrawn, endDrawn }): Required<Layer>[] => {
    const added = drawn.slice(firstDrawn, endDrawn);
    if (open < end || !isFirstState[open] || !isOneAddition(added)) return [];
    end = close;
    return [{ first: open, last: close, added }];
  });

  const inBlocks = new Set(blocks.flatMap(({ added }) => added));
  const isOwn = ({ object }: ObjectDetail) => isOwnStream(source.parts![object.ops.stream]!);
  const former = drawn.filter(detail => !inBlocks.has(detail) && isOwn(detail));
  const sheets = former.findIndex(detail => !isSheet(model, detail));
  const [sheet, lowest, highest] = [former[sheets - 1], former[sheets], former.at(-1)];
  if (!lowest || !highest) return blocks;
  const behind = blocks.filter(({ last }) => last < lowest.object.ops.first);
  const inFront = blocks.filter(({ first }) => first > highest.object.ops.last);
  const [start, finish] = ownOperations(source);
  // What goes behind the page's content must not go behind its paper, where nobody would see it again.
  const onPaper = sheet ? isFirstState.indexOf(true, sheet.object.ops.last + 1) : -1;
  const lowestPlace = onPaper >= 0 && onPaper <= lowest.object.ops.first ? onPaper : start;
  const topmost = behind.at(-1);
  const content = { first: topmost ? topmost.last + 1 : lowestPlace, last: (inFront[0]?.first ?? finish + 1) - 1 };
  return isFirstState[content.first] && isFirstState[content.last + 1] ? [...behind, content, ...inFront] : [];
}

const boxTagOf = ({ object }: ObjectDetail) => object.markedContent.find(tag => tag.startsWith(TEXT_BOX_PREFIX));

function isAdded(detail: ObjectDetail): boolean {
  const { object } = detail;
  return object.kind === 'image' ? /^PellixImage\d+$/.test(object.resName) : boxTagOf(detail) !== undefined;
}

/** A picture, or the letters of one text box. */
function isOneAddition(details: ObjectDetail[]): boolean {
  const [first] = details;
  if (!first || !isAdded(first)) return false;
  return first.object.kind === 'image' ? details.length === 1 : details.every(detail => boxTagOf(detail) === boxTagOf(first));
}

/** A filled shape that covers the page. */
function isSheet(model: PageModel, { object }: ObjectDetail): boolean {
  if (object.kind !== 'path' || !object.paint.fill) return false;
  // A file may state it by any two opposite corners.
  const cropBox = transformRect(model.cropBox, IDENTITY);
  const shown: Rect = object.clipBBox ?? object.bbox;
  return area(intersect(shown, cropBox)) >= WHOLE * area(cropBox);
}

/** For each operation, and for the end, whether the page is there in the state in which it starts, but for colours and lines. */
function firstStates({ parsed: { operations } }: ContentSource): boolean[] {
  const saved: boolean[] = [];
  let isChanged = false;
  let inText = false;
  let marks = 0;
  const answers = [true];
  for (const { operator } of operations) {
    if (operator === 'q') saved.push(isChanged);
    else if (operator === 'Q') isChanged = saved.pop() ?? isChanged;
    else if (['cm', 'gs', 'W', 'W*'].includes(operator)) isChanged = true;
    else if (operator === 'BT' || operator === 'ET') inText = operator === 'BT';
    else if (operator === 'BMC' || operator === 'BDC') marks++;
    else if (operator === 'EMC') marks = Math.max(0, marks - 1);
    answers.push(!isChanged && !inText && marks === 0);
  }
  return answers;
}

/** Headers, watermarks and backgrounds of ours are taken off with their streams, so nothing else may stand in those. */
const isOwnStream = ({ ref }: ContentPart) => nameOf(get(ref, STAMP_ROLE_KEY)) === '';

/** The first of the page's own above our background, and the last. */
function ownOperations({ parsed: { operations }, parts = [] }: ContentSource): [first: number, last: number] {
  const own = parts.filter(isOwnStream);
  const background = parts.findLastIndex(({ ref }) => nameOf(get(ref, STAMP_ROLE_KEY)) === 'Behind');
  const from = (own.find(({ index }) => index > background) ?? own[0])?.start ?? 0;
  const to = own.at(-1)?.end ?? Infinity;
  return [operations.findIndex(({ start }) => start >= from), operations.findLastIndex(({ end }) => end <= to)];
}
