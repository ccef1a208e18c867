// Writes the letters of runs anew where the runs stand in the content, so that they keep their colour, clip, layer and tags.
import type { PDFDocument, PDFObject } from 'mupdf';
import {
  bounds,
  concat,
  distance,
  expand,
  invert,
  point,
  translate,
  type Matrix,
  type Point,
  type Rect,
} from '../../base/geometry';
import { flattenObjects, type Glyph, type PageModel, type RGB, type TextRun } from '../../content/model';
import type { GraphicsState } from '../../content/graphicsState';
import type { ContentSource, ObjectDetail } from '../../content/pageDetails';
import { serializeName, serializeValue } from '../../content/syntax/operands';
import { number, nums } from '../contentText';
import { dropStatedText } from '../dropDescriptions';
import { dropProperties, dropUnusedNames } from '../dropProperties';
import { ContentEditError, GlyphPositionError } from '../errors';
import { spansAround } from '../markedContent';
import { deletion, isolated, offsetInLine, textWrapper } from '../rewriteForms';
import { EditSession, type ContentEditResult } from '../session/EditSession';
import { transformation } from '../transformObjects';
import { actualText } from './insertText';

export interface PlacedLetter {
  /** In user space. */
  origin: Point;
  code: Uint8Array;
  /** In thousandths of the text size. */
  width: number;
  /** Both in text space. */
  size: number;
  charSpacing: number;
  /** Instead of the run's own. */
  color?: RGB;
  font?: PDFObject;
  /** For a font that can't take over the run's size and direction: its size in points, and its axes in user space. */
  upright?: { size: number; axes: Matrix };
  /** Below 1, it is drawn narrower. */
  stretch: number;
  /** The text that is written beside it, where its code doesn't tell it. */
  reads?: string;
}

/** By the id of a run, all that it draws from now on. */
export type RunLetters = ReadonlyMap<string, readonly PlacedLetter[]>;
/** By the id of a path, each place in which it is drawn from now on, as a matrix of user space. */
export type PathPlaces = ReadonlyMap<string, readonly Matrix[]>;

/** In thousandths of the text size: a reader can't show less. */
const LEAST_SHIFT = 0.001;
const DECIMALS = 4;
/** In points. */
const TOLERANCE = 0.01;

interface Placing {
  /** Of the runs' clips, those that go. */
  liftedClips?: ReadonlySet<string>;
  /** The ids of the runs that no longer have a text stored beside them, but read as their letters do. */
  retold?: ReadonlySet<string>;
  /** That of new marked content around each run. */
  markTag?: string;
  paths?: PathPlaces;
}

/** Fails, inside the change, when any other text of the page would move. */
export function placeLetters(
  doc: PDFDocument,
  model: PageModel,
  letters: RunLetters,
  { liftedClips: lifted = new Set(), retold = new Set(), markTag, paths = new Map() }: Placing = {},
): ContentEditResult {
  const session = new EditSession(doc, model.pageIndex, [...letters.keys(), ...paths.keys()], undefined, model);
  for (const detail of session.targets) {
    const { source, object, before } = detail;
    const places = paths.get(object.id);
    if (places) {
      const drawn = places.map(matrix => isolated(detail, transformation(before.ctm, matrix)));
      session.replace(detail, drawn.join('') || deletion(detail));
      continue;
    }
    const placed = letters.get(object.id)!;
    if (placed.length > 0 && before.clips.some(clip => lifted.has(clip)))
      liftClips(session, source, object.ops.first, before.clips, lifted, roomOf(placed, before));
    const shown = placed.length > 0 ? showLetters(session, detail, placed) : '';
    const marked = markTag ? `${serializeName(markTag)} BMC\n${shown}EMC\n` : shown;
    session.replace(detail, shown ? textWrapper(detail, marked) : deletion(detail));
  }
  const spans = spansAround(
    model,
    session.targets.filter(({ object }) => retold.has(object.id)),
  );
  for (const span of spans) dropProperties(session, span, ['ActualText']);
  if (spans.length > 0) dropUnusedNames(session, spans);
  dropStatedText(doc, doc.findPage(model.pageIndex), session.targets);
  const result = session.finish();
  if (!othersStand(model, result, letters)) throw new GlyphPositionError();
  return result;
}

/** A path stays, and sets no clip any more; a form's own box grows. `room` is where the letters stand, in user space. */
function liftClips(
  session: EditSession,
  source: ContentSource,
  before: number,
  clips: readonly string[],
  lifted: ReadonlySet<string>,
  room: Rect,
): void {
  const levels: number[][] = [[]];
  source.parsed.operations.slice(0, before).forEach(({ operator }, index) => {
    if (operator === 'q') levels.push([]);
    if (operator === 'Q' && levels.length > 1) levels.pop();
    if (operator === 'W' || operator === 'W*') levels.at(-1)!.push(index);
  });
  const setBy = levels.flat();
  // Those of the forms around it come first, and the last of them is this form's box.
  const inherited = clips.length - setBy.length;
  setBy.forEach((operation, index) => {
    if (lifted.has(clips[inherited + index]!)) session.replaceOperation(source, operation, '');
  });
  const { parent } = source;
  if (!parent || inherited < 1) return;
  if (lifted.has(clips[inherited - 1]!)) session.widenForm(source, room);
  liftClips(session, parent.source, parent.op, clips.slice(0, inherited - 1), lifted, room);
}

/** In user space, with what the letters reach above and below their line. */
function roomOf(letters: readonly PlacedLetter[], { ctm }: GraphicsState): Rect {
  const size = Math.max(...letters.map(letter => letter.upright?.size ?? Math.abs(letter.size) * Math.hypot(ctm[2], ctm[3])));
  return expand(bounds(letters.map(letter => letter.origin)), 1.5 * size);
}

function showLetters(
  session: EditSession,
  { source, object: run, before }: ObjectDetail,
  letters: readonly PlacedLetter[],
): string {
  if (run.kind !== 'text' || !before.font) throw new ContentEditError('Expected a text run');
  const toLocal = invert(before.ctm);
  const fontNames = new Map<number, string>();
  const nameOf = (font: PDFObject) => {
    const id = font.asIndirect();
    const name = fontNames.get(id) ?? session.resource(source).add('PellixFont', font);
    fontNames.set(id, name);
    return name;
  };
  if (before.fontResName.startsWith('@') && letters.some(({ font, size }) => !font && size !== before.size))
    throw new ContentEditError('The size of this text is set by its graphics state');
  /** What must be in force for the letter. */
  const settingsFor = ({ font, upright, size, charSpacing, color, stretch }: PlacedLetter): string[] => [
    selectFont(font ? nameOf(font) : before.fontResName, upright?.size ?? size),
    `${number(charSpacing)} Tc`,
    `${number((upright ? 100 : run.hScale) * stretch)} Tz`,
    color ? `${nums(color)} rg` : before.fillCommand,
  ];

  let content = '0 Tw\n';
  let shown: (string | number | Uint8Array)[] = [];
  const show = () => {
    if (shown.length > 0)
      content += `[${shown.map(part => (part instanceof Uint8Array ? hexString(part) : part)).join(' ')}] TJ\n`;
    shown = [];
  };
  let inForce = [selectFont(before.fontResName, before.size), '', `${number(before.hScale)} Tz`, before.fillCommand];
  let cursor: Matrix | undefined;
  for (const letter of letters) {
    const { origin, upright, stretch, width, charSpacing, code, reads } = letter;
    const settings = settingsFor(letter);
    const changed = settings.filter((setting, index) => setting !== inForce[index]);
    if (changed.length > 0) {
      show();
      content += `${changed.join(' ')}\n`;
      cursor = undefined;
      inForce = settings;
    }
    const size = upright?.size ?? letter.size;
    const hScale = (upright ? 100 : run.hScale) * stretch;
    const [a, b, c, d] = upright ? concat(upright.axes, toLocal) : run.textMatrix;
    const [x, y] = point(origin, toLocal);
    const target: Matrix = [a, b, c, d, x - c * run.rise, y - d * run.rise];
    const gap = cursor && offsetInLine({ ...before, size, hScale, tm: target, lm: cursor });
    if (!cursor || !gap || gap.scale === 0 || Math.abs(gap.across) > 1e-6) {
      show();
      content += `${nums(target)} Tm\n`;
      cursor = target;
    } else {
      const shift = Number(((-gap.along / gap.scale) * 1000).toFixed(DECIMALS));
      if (Math.abs(shift) >= LEAST_SHIFT) {
        shown.push(shift);
        cursor = concat(translate((-shift / 1000) * gap.scale, 0), cursor);
      }
    }
    if (reads !== undefined) {
      const shift = typeof shown.at(-1) === 'number' ? [shown.pop()!] : [];
      show();
      content += actualText(reads);
      shown = shift;
    }
    const previous = shown.at(-1);
    if (previous instanceof Uint8Array) shown[shown.length - 1] = Uint8Array.of(...previous, ...code);
    else shown.push(code);
    if (reads !== undefined) {
      show();
      content += 'EMC\n';
    }
    cursor = concat(translate((((width / 1000) * size + charSpacing) * hScale) / 100, 0), cursor);
  }
  show();
  return content;
}

/** A name that begins with "@" is that of a graphics state which sets the font. */
function selectFont(name: string, size: number): string {
  return name.startsWith('@') ? `${serializeName(name.slice(1))} gs` : `${serializeName(name)} ${number(size)} Tf`;
}

function hexString(bytes: Uint8Array): string {
  return serializeValue({ type: 'string', bytes });
}

function othersStand(before: PageModel, { model, newIds }: ContentEditResult, letters: RunLetters): boolean {
  const after = new Map(flattenObjects(model.objects).map(object => [object.id, object]));
  return flattenObjects(before.objects).every(old => {
    if (old.kind !== 'text' || letters.has(old.id)) return true;
    const now = after.get(newIds.get(old.id)?.[0] ?? '');
    if (now?.kind !== 'text') return old.glyphs.length === 0;
    const stands = (glyph: Glyph, index: number) => distance(startOf(glyph, old), startOf(now.glyphs[index]!, now)) <= TOLERANCE;
    return now.glyphs.length === old.glyphs.length && old.glyphs.every(stands);
  });
}

/** By the content alone: the PDF library rounds the widths of letters, and some origins are what it has read. */
function startOf({ textMatrix }: Glyph, { ctm, rise }: TextRun): Point {
  return point([0, rise], concat(textMatrix, ctm));
}
