// Writes a planned correction into the page.
import type { PDFDocument, PDFObject } from 'mupdf';
import { TEXT_BOX_PREFIX } from '../../../shared/text/ownBoxes';
import { randomHex } from '../../base/random';
import { placeLetters, type PlacedLetter } from '../../edit/writing/placeLetters';
import { RunFonts } from '../../edit/writing/RunFonts';
import { cachedFont } from '../../fonts/resolveFont';
import { describeBox } from '../editing/describeBox';
import { nameOf } from '../editing/writeLayout';
import type { TextEdit } from '../layout/textEdit';
import type { PageState } from '../pageState';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { storeBox } from '../../paragraphs/storedBoxes';
import type { CopiedLetter } from './drawnRuns';
import { placeLinks } from './movedAlong';
import type { OtherFont } from './newInks';
import { numberOf } from './LetterFonts';
import type { CopyPlan } from './planCopy';

/** Call it inside a change. */
export function applyCopy(
  pdf: PDFDocument,
  state: PageState,
  edit: TextEdit,
  { runs, liftedClips, retold, box, along }: CopyPlan,
) {
  const { model, index } = state;
  const { textToUser } = layoutBasis(model);
  const runFonts = new RunFonts(pdf, model);
  const fonts = new Map<OtherFont, PDFObject>();
  const objectOf = (font: OtherFont) => {
    const known = fonts.get(font);
    const object = known ?? ('program' in font ? runFonts.forProgram(font.program, nameOf(font)) : runFonts.ofPage(font));
    fonts.set(font, object);
    return object;
  };
  runFonts.nameGlyphs(
    [...runs.values()]
      .flat()
      .flatMap(({ font, code, text }) =>
        font && 'program' in font ? { font: objectOf(font), gid: numberOf(code!), reads: text } : [],
      ),
  );
  const placed = ({
    run,
    origin,
    glyph,
    code,
    font,
    stretch,
    scale,
    tracking,
    color,
    isUntold,
    text,
  }: CopiedLetter): PlacedLetter => {
    const charSpacing = run.charSpacing * scale + (100 * tracking) / (run.userScale[0] * run.hScale);
    const isNamed = font && 'program' in font && runFonts.readsAs(objectOf(font), numberOf(code!), text);
    const reads = isUntold && !isNamed ? text : undefined;
    const common = { origin, stretch, size: run.size * scale, charSpacing, color, reads };
    if (!code) {
      const own = cachedFont(pdf, model.fonts.get(run.fontKey)!)!;
      return { ...common, code: own.codeBytes(glyph!.code), width: own.width(glyph!.code) };
    }
    // A Type 3 font has a size and a direction of its own.
    const isUpright = font && model.fonts.get(run.fontKey)!.subtype === 'Type3';
    const upright = isUpright ? { size: run.userSize * scale, axes: textToUser } : undefined;
    return { ...common, code: code.bytes, width: code.width, font: font && objectOf(font), upright };
  };
  // All are looked up first: the first change makes the document forget its fonts.
  const placedRuns = new Map(Array.from(runs, ([run, letters]) => [run.id, letters.map(placed)]));
  const { rules, links } = along();
  const newTag = box && !edit.paragraph!.boxTag ? TEXT_BOX_PREFIX + randomHex(32) : undefined;
  if (box) storeBox(pdf, index, newTag ?? edit.paragraph!.boxTag!, describeBox({ ...state, pdf }, edit, box));
  placeLinks(pdf, index, links);
  return placeLetters(pdf, model, placedRuns, { liftedClips, retold, markTag: newTag, paths: rules });
}
