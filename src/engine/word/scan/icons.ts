// Finds the signs that no letter stands for, such as the telephone before a number. Their fonts give them private codes, or those of
// letters: in any other font they would be empty frames, or a "Ž". They stay in their lines as small pictures.
import type { PDFDocument, PDFPage } from 'mupdf';
import type { Box, WordPicture } from '../../../shared/word/pageLayout';
import { height, holds, width } from '../../base/boxes';
import { expand, point, transformRect, union, type Matrix } from '../../base/geometry';
import { groupBy } from '../../base/groups';
import { median, smallest } from '../../base/numbers';
import type { Glyph, PageModel, TextRun } from '../../content/model';
import type { Drawing } from '../../drawn/drawing';
import { ruleBox } from '../../drawn/sortPath';
import { statedSize, visitDrawnGlyphs } from '../../letters/drawnGlyphs';
import { difference, shapeOf, shapesIn, type Shape } from '../../letters/glyphShapes';
import { UNREAD } from '../../letters/unknownSigns';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { INVISIBLE_MODE, retell, textRuns } from '../../paragraphs/runs';
import { glyphInk } from './glyphInk';
import { isBlank } from './renders';

/** Stands for such a sign in its line. No text holds it. */
export const ICON = '\uffff';

const PRIVATE = /^[\ue000-\uf8ff\u{f0000}-\u{10fffd}]$/u;
const ONLY_PRIVATE = /^[\ue000-\uf8ff\u{f0000}-\u{10fffd}\s]+$/u;
const SMALL_LETTER = /^[\uf730-\uf739\uf761-\uf77a]$/;
/** Of one glyph. */
const NAME = /^[\w-]{5,}$/;
const PICTOGRAM = /^[\u{1f000}-\u{1faff}]/u;
/** Word shows what these have in a font of its own. */
const EMOJI_FONT = /emoji|symbol|dejavu/i;
const WORD = /\p{L}{3}/u;
/** Of Latin and Greek texts. */
const COMMON = /^[!-~\u00a1-\u03ff\u2030\u2122\u2126]$/;
const FAMILIES = ['Times-Roman', 'Helvetica', 'Courier', 'Symbol', 'Times-Italic', 'Times-Bold', 'Helvetica-Bold'];
/** The same letters of two fonts for text differ by 0.1 to 0.58. */
const UNLIKE = 0.6;
/** Where nobody can tell a third of the font's signs, the others only look a little like a letter, as a plate like a "Σ". */
const UNLIKE_AMONG_UNREAD = 0.3;
/** So many letters of a font tell whether it has any. */
const TRIED = 8;
/** In text sizes: a private sign as small as that is a bullet. */
const LARGEST_BULLET = 0.55;
/** A page with more is no text with some signs. */
const MOST = 150;

const shapesOf = new Map<string, Shape[]>();

/** Letters of fonts that draw something else. They become `UNREAD`. Changes the model. */
export function forgetLettersOfIcons(pdf: PDFDocument, model: PageModel): void {
  forgetNames(textRuns(model));
  const fonts = groupBy(shownRuns(model), ({ fontKey }) => fontKey)
    .filter(own => !own.some(({ text }) => WORD.test(text)))
    .map(runs => {
      const letters = runs.flatMap(run => run.glyphs.filter(isKnown).map(glyph => ({ run, glyph })));
      const kinds = groupBy(letters, ({ glyph }) => glyph.code).slice(0, TRIED);
      return { runs, letters, tried: kinds.map(([first]) => first!), unlikeness: new Map<Glyph, number>() };
    })
    // Persian fonts draw their own figures for ours.
    .filter(({ tried }) => tried.some(({ glyph }) => /\p{L}/u.test(glyph.unicode)));
  if (!fonts.length) return;
  const owners = new Map(fonts.flatMap(own => own.tried.map(({ run, glyph }) => [glyph, { run, own }] as const)));
  visitDrawnGlyphs(pdf, model, [...owners.keys()], (glyph, font, gid) => {
    const { run, own } = owners.get(glyph)!;
    const shape = shapeOf(font, gid, statedSize(run));
    if (shape) own.unlikeness.set(glyph, smallest(knownShapes(glyph.unicode).map(known => difference(shape, known))));
  });
  for (const { runs, letters, unlikeness } of fonts) {
    const unread = new Set(runs.flatMap(({ glyphs }) => glyphs.flatMap(({ unicode, code }) => (unicode === UNREAD ? code : []))));
    const most = unread.size && 2 * unread.size >= unlikeness.size ? UNLIKE_AMONG_UNREAD : UNLIKE;
    if (!unlikeness.size || median([...unlikeness.values()]) <= most) continue;
    for (const { glyph } of letters) glyph.unicode = UNREAD;
    retellAsDrawn(runs);
  }
}

/** An icon may be told by its name, and with the words beside it read as "tel: 030 1234", where the page shows the number alone. */
function forgetNames(runs: TextRun[]): void {
  const named = runs.filter(({ glyphs }) => glyphs.some(({ unicode }) => NAME.test(unicode) || PICTOGRAM.test(unicode)));
  for (const run of named) {
    const beside = runs.filter(
      other => other !== run && other.actualTextSpan === run.actualTextSpan && run.actualTextSpan !== undefined,
    );
    const read = inkOf(run.actualText ?? '');
    if (beside.length && beside.every(({ text }) => read.includes(inkOf(text)) && inkOf(text) !== read))
      for (const other of [run, ...beside]) Object.assign(other, { actualText: undefined, actualTextSpan: undefined });
    for (const glyph of run.glyphs) if (NAME.test(glyph.unicode)) glyph.unicode = UNREAD;
  }
  retell(named);
}

const inkOf = (text: string) => text.replace(/\s/g, '');

/** The built-in fonts have it, too. */
const isKnown = ({ unicode }: Glyph) => COMMON.test(unicode) && knownShapes(unicode).length > 0;

function knownShapes(letter: string): Shape[] {
  if (!shapesOf.has(letter))
    shapesOf.set(
      letter,
      FAMILIES.flatMap(family => shapesIn(family, letter).map(({ shape }) => shape)),
    );
  return shapesOf.get(letter)!;
}

/** Answers what `draw` makes of them. Changes the model, whose forms must be dissolved, and the drawing. */
export function takeIcons(
  page: PDFPage,
  model: PageModel,
  drawing: Drawing,
  pageToLayout: Matrix,
  draw: (box: Box) => WordPicture,
): WordPicture[] {
  const runs = shownRuns(model);
  for (const run of runs) tellPrivateLetters(run);
  const found = runs.flatMap(run => run.glyphs.flatMap((glyph, at) => (isIcon(run, at, model) ? { run, glyph } : [])));
  if (!found.length || found.length > MOST) return [];
  const { userToLayout } = layoutBasis(model);
  const inkAt = glyphInk(page, pageToLayout);
  const icons = found.flatMap(({ run, glyph }) => {
    const own: Box = transformRect(glyph.bbox, userToLayout);
    const ink = inkAt(point(glyph.origin, userToLayout));
    const isBullet = ink && PRIVATE.test(glyph.unicode) && Math.max(width(ink), height(ink)) <= LARGEST_BULLET * run.userSize;
    if (isBullet) return [];
    const box: Box = ink ? union(ink, [own[0], ink[1], own[2], ink[3]]) : own;
    const icon = draw(box);
    const isSeen = !isBlank(icon);
    glyph.unicode = isSeen ? ICON : ' ';
    return isSeen ? [icon] : [];
  });
  retellAsDrawn(found.map(({ run }) => run));
  // Letters may be drawings themselves.
  const boxes = icons.map(({ bbox }) => expand(bbox, 1));
  const isOther = (box: Box) => !boxes.some(own => holds(own, box));
  drawing.shapes = drawing.shapes.filter(({ bbox }) => isOther(bbox));
  drawing.fills = drawing.fills.filter(({ rect }) => isOther(rect));
  drawing.rules = drawing.rules.filter(rule => isOther(ruleBox(rule)));
  return icons;
}

function isIcon({ glyphs, fontKey }: TextRun, at: number, { fonts }: PageModel): boolean {
  const { unicode } = glyphs[at]!;
  const { baseName = '', subtype } = fonts.get(fontKey) ?? {};
  if (PICTOGRAM.test(unicode)) return subtype !== 'Type3' && !EMOJI_FONT.test(baseName);
  return PRIVATE.test(unicode) || (unicode === UNREAD && !isInWord(glyphs, at));
}

/** Whether a letter, a figure or another sign that nobody can tell stands in the same word. */
function isInWord(glyphs: Glyph[], at: number): boolean {
  const isBlank = ({ unicode }: Glyph) => !unicode.trim();
  const end = glyphs.findIndex((glyph, other) => other > at && isBlank(glyph));
  const beside = [
    ...glyphs.slice(glyphs.slice(0, at).findLastIndex(isBlank) + 1, at),
    ...glyphs.slice(at + 1, end < 0 ? undefined : end),
  ];
  return beside.some(({ unicode }) => /[\p{L}\p{N}\ufffe]/u.test(unicode));
}

/** Older fonts have small capitals and old figures under codes of Adobe's. What else stands within a word is a letter that nobody can tell. */
function tellPrivateLetters(run: TextRun): void {
  const { glyphs } = run;
  if (!glyphs.some(({ unicode }) => PRIVATE.test(unicode))) return;
  const told = glyphs.map(({ unicode }, at) => {
    if (SMALL_LETTER.test(unicode)) return String.fromCharCode(unicode.charCodeAt(0) - 0xf700).toUpperCase();
    return PRIVATE.test(unicode) && isInWord(glyphs, at) ? UNREAD : unicode;
  });
  glyphs.forEach((glyph, at) => (glyph.unicode = told[at]!));
  retellAsDrawn([run]);
}

/** But for those that the file tells otherwise. */
const shownRuns = (model: PageModel) =>
  textRuns(model).filter(
    ({ renderMode, actualText }) => renderMode !== INVISIBLE_MODE && (actualText === undefined || ONLY_PRIVATE.test(actualText)),
  );

/** What the file tells otherwise is private, too. */
function retellAsDrawn(runs: TextRun[]): void {
  for (const run of runs) run.actualText = undefined;
  retell(runs);
}
