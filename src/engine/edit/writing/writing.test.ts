/*
 * Checks `insertText`, `placeLetters` and the state that `getTextReflowState` hands on, using
 * small pages written as content strings. An edit changes the document and gives back a new model,
 * from which the tests read glyph origins, ids and text; two of them go further and compare
 * rendered pixels or what a second reader extracts. The library has to be started before any page
 * is built. As edits give runs new ids, a later step must take them from the latest model.
 */
import type { PDFDocument } from 'mupdf';
import { readFileSync } from 'node:fs';
import { beforeAll, describe, expect, test } from 'vitest';
import { documentOf, form, rounded, type ContentSketch } from '../../../../test/support/fixtures/contentFixture';
import { textsInSecondReader } from '../../../../test/support/secondReader';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { startMuPDFInNode } from '../../../mupdf/node';
import { save } from '../../../mupdf/saving/save';
import { IDENTITY, translate } from '../../base/geometry';
import { entries } from '../../base/pdfObjects';
import { interpretPage } from '../../content/interpretPage';
import { flattenObjects, type PageModel } from '../../content/model';
import { cachedFont } from '../../fonts/resolveFont';
import { deleteObjects } from '../deleteObjects';
import { transformObjects } from '../transformObjects';
import { getTextReflowState } from './getTextReflowState';
import { insertText, rtlText, type InsertTextSpec } from './insertText';
import { placeLetters, type PlacedLetter } from './placeLetters';

// Returns what the start returns, so that vitest waits for it if it is a promise.
beforeAll(() => startMuPDFInNode());

const PLAIN: InsertTextSpec = { text: 'abc', font: {}, size: 10, color: [1, 0, 0], origin: [50, 60] };
/**
 * Keeps the text "abc" of PLAIN, without which glyphs that have no `reads` would be refused. With
 * advances of 5, the letters stand at 50, 55 and 60. The font's path is relative, so the tests
 * must run from the folder that holds `resources`.
 */
const BOX: InsertTextSpec = {
  ...PLAIN,
  font: { program: readFileSync('resources/fonts/Carlito-Regular.ttf') },
  glyphs: [4, 17, 18].map(gid => ({ gid, dx: 0, dy: 0, advance: 5 })),
  markTag: 'PellixTextBox_0',
};
/**
 * Needed to edit the runs of BOX: having both glyphs and text, they are written inside an
 * ActualText span.
 */
const OWN_TEXT = { allowShapedText: true, allowUnreadText: true };

const runsOf = (model: PageModel) => flattenObjects(model.objects).filter(object => object.kind === 'text');
const idsOf = (model: PageModel) => runsOf(model).map(({ id }) => id);
/**
 * In the order of the content, not of the page, which is what the right-to-left test relies on.
 */
const originsOf = (model: PageModel) =>
  rounded(runsOf(model).flatMap(run => run.glyphs.map(({ origin }) => origin))) as number[][];

function pageOf(content: string, sketch?: ContentSketch) {
  const doc = documentOf(content, sketch);
  return { doc, model: interpretPage(doc, 0) };
}

describe('letters that are placed anew', () => {
  /** All of the first run. */
  function placedAgain(doc: PDFDocument, model: PageModel, across: number): PageModel {
    const run = runsOf(model)[0]!;
    const font = cachedFont(doc, model.fonts.get(run.fontKey)!)!;
    // Rise and horizontal scaling aren't passed, as `placeLetters` takes them from the run itself.
    const letters = run.glyphs.map(({ code, origin: [x, y] }): PlacedLetter => ({
      origin: [x + across, y],
      code: font.codeBytes(code),
      width: font.width(code),
      size: run.size,
      charSpacing: run.charSpacing,
      stretch: 1,
    }));
    return placeLetters(doc, model, new Map([[run.id, letters]])).model;
  }

  test('move nothing behind them', () => {
    // The "!" has no position of its own and starts where the TJ array ends, so it would show any
    // error in the rewritten advance. Character spacing, word spacing, scaling and kerning all
    // have a part in that.
    const { doc, model } = pageOf('BT /F1 12 Tf 1 Tc 2 Tw 90 Tz 50 700 Td [40 (a c) -80 (ot h) 55 (ere)] TJ (!) Tj ET');
    const before = originsOf(model);
    // All but the last glyph, the "!", go 3 to the right.
    const moved = before.map(([x, y], index) => [x! + (index < before.length - 1 ? 3 : 0), y]);
    expect(originsOf(placedAgain(doc, model, 3))).toEqual(rounded(moved));
  });

  test('may stand before others in a font of broken widths whose letters only the PDF library can read', () => {
    const font = `/F2<</Type/Font/Subtype/TrueType/BaseFont/Odd/FirstChar 46/LastChar 49/Widths[277.8 0 0 500]/FontDescriptor<</Flags 4>>>>`;
    // The dots are 277.8 wide. Rounded to 278, sixty of them at size 12 would be off by 0.2 / 1000
    // * 12 * 60 = 0.144 points, far over the tolerance of 0.01, and "11" would seem to have moved.
    const { doc, model } = pageOf(`BT /F2 12 Tf 50 700 Td (${'.'.repeat(60)}) Tj (11) Tj ET`, { fonts: font });
    expect(() => placedAgain(doc, model, 3)).not.toThrow();
  });

  test('look the same at their old places, also in a colour that only a form knows', () => {
    const spot = '[/Separation/Red/DeviceRGB<</FunctionType 2/Domain[0 1]/N 1/C0[1 1 1]/C1[1 0 0]>>]';
    // The letters get no colour of their own, so the run's fill command is written again, and it
    // means something only with the form's resources.
    const content = '/Spot cs .7 scn BT /F1 31.3 Tf 3 Ts .4 Tc 1 .02 -.02 1 20.7 40.3 Tm [(Spot) 33 (ted)] TJ ET';
    const { doc, model } = pageOf('.9 0 0 .9 7 7 cm /X Do', {
      resources: '/XObject<</X 10 0 R>>',
      objects: [form(content, `/BBox[0 0 300 300]/Resources<</ColorSpace<</Spot${spot}>>/Font<</F1 4 0 R>>>>`)],
    });
    // `Buffer.from` copies the bytes, so the first picture stays as it was when the page is drawn
    // again.
    const pixels = () =>
      destroyAfter(doc.loadPage(0), page => Buffer.from(page.toPixmap(IDENTITY, mupdf.ColorSpace.DeviceRGB).getPixels()));
    const before = pixels();
    placedAgain(doc, model, 0);
    // Two blank pages would be equal as well: something must have been drawn.
    expect(before.some(value => value < 200)).toBe(true);
    expect(pixels().equals(before)).toBe(true);
  });
});

describe('inserting', () => {
  // Each leaves the page in another state: scaled, with unbalanced q and Q, or inside a tiny clip
  // and an open BT. The new runs must stand at their origins all the same.
  test.each(['', '2 0 0 2 0 0 cm', 'Q Q 2 0 0 2 0 0 cm q', 'q q 0 0 1 1 re W n BT'])(
    'starts afresh after "%s"',
    async content => {
      const doc = documentOf(content);
      const { model, id } = insertText(doc, 0, [PLAIN, { ...PLAIN, origin: [50, 40] }]);
      // `id` is that of the first run. Each run adds a font name, yet both names lead to the same
      // font.
      expect(runsOf(model)).toMatchObject([
        { id, text: 'abc', fontResName: 'PellixFont1', textMatrix: [1, 0, 0, 1, 50, 60], userSize: 10, clipped: false },
        { fontResName: 'PellixFont2', fontKey: runsOf(model)[0]!.fontKey },
      ]);
      expect(await textsInSecondReader(save(doc))).toEqual(['abc\nabc']);
    },
  );

  test('writes right-to-left glyphs from the last to the first', () => {
    expect(originsOf(insertText(documentOf(''), 0, { ...BOX, direction: 'rtl' }).model)).toEqual([
      [60, 60],
      [55, 60],
      [50, 60],
    ]);
    // Digits and spaces are passed over until the first letter decides; with no letter at all, the
    // answer is false.
    expect(['12 א', 'a א', '12'].map(rtlText)).toEqual([true, false, false]);
  });

  // In the second case "f" paints, and a clip may hold only path and clipping operators. The last
  // one names just the letter that is missing, not the "a" beside it.
  test.each<[Partial<InsertTextSpec>, string]>([
    [{ size: 0 }, 'Text size must be positive'],
    [{ clip: '0 0 1 1 re f' }, 'Invalid vector clipping state'],
    [{ text: '\u{10ffff}' }, 'New font is missing a requested glyph'],
    [{ font: { existingKey: '4' }, text: 'Жa' }, 'Missing glyphs: Ж'],
  ])('refuses %j', (change, message) => {
    expect(() => insertText(documentOf('BT /F1 9 Tf (a) Tj ET'), 0, { ...PLAIN, ...change })).toThrow(message);
  });
});

test('an own box moves only whole, again and again, and leaves nothing when it is deleted', () => {
  const doc = documentOf('');
  // Glyphs on several lines need several operations.
  const uneven = BOX.glyphs!.map((glyph, dy) => ({ ...glyph, dy }));
  let { model } = insertText(doc, 0, { ...BOX, glyphs: uneven });
  const move = (ids: string[]) => transformObjects(doc, 0, ids, translate(0, 10), OWN_TEXT).model;
  // Without the first of the three runs, the span would be torn apart.
  expect(() => move(idsOf(model).slice(1))).toThrow('Edit the complete logical text span');
  // The inner move gives the runs new ids, which the outer one needs. Two moves by 10 take y from
  // 60, 61 and 62 to 80, 81 and 82.
  model = move(idsOf(move(idsOf(model))));
  expect(originsOf(model)).toEqual([
    [50, 80],
    [55, 81],
    [60, 82],
  ]);
  expect(deleteObjects(doc, 0, idsOf(model), OWN_TEXT).model.objects).toEqual([]);
  // The name that was added for the box's font must be gone from the resources too.
  expect(entries(doc.findPage(0).get('Resources', 'Font')).map(([name]) => name)).toEqual(['F1']);
});

describe('reflowing', () => {
  const TEXT = 'BT /F1 9 Tf (a) Tj ET';
  const sketch = {
    resources: '/ExtGState<</A<</ca .5>>/B<</BM/Multiply>>>>/XObject<</X 10 0 R>>/Properties<</L 11 0 R>>',
    objects: [form(TEXT, '/BBox[0 0 9 9]/Group<</S/Transparency>>'), '<</Type/OCG/Name(L)>>'],
  };

  test('repeats the clip, the mode and the layer', () => {
    const { doc, model } = pageOf(`/OC /L BDC 0 0 m 99 0 99 99 v 0 99 l W n 3 Tr ${TEXT} EMC`, sketch);
    const state = getTextReflowState(model, idsOf(model));
    // The state has the names that `InsertTextSpec` uses for clip, mode and layers, so it can be
    // spread over a run.
    const { model: after, id } = insertText(doc, 0, { ...PLAIN, ...state });
    // The array makes `JSON.stringify` write these two keys only. Layers are PDF objects, so they
    // are compared by object number below.
    expect(JSON.stringify(getTextReflowState(after, [id]), ['clip', 'renderMode'])).toBe(
      JSON.stringify(state, ['clip', 'renderMode']),
    );
    expect(getTextReflowState(after, [id]).layers.map(layer => layer.asIndirect())).toEqual([11]);
  });

  // The first four have something that a new run couldn't repeat. In the last two, each text could
  // be repeated alone, but the two differ in clip or layer, and one state can't serve both.
  test.each([
    [`1 Tr ${TEXT}`, 'Stroked and clipping'],
    [`/A gs ${TEXT}`, 'Transparent or masked'],
    [`/B gs ${TEXT}`, 'blending mode'],
    ['/X Do', 'transparency group'],
    [`${TEXT} 0 0 9 9 re W n ${TEXT}`, 'different clipping'],
    [`${TEXT} /OC /L BDC ${TEXT} EMC`, 'different clipping'],
  ])('%s is refused', (content, message) => {
    const { model } = pageOf(content, sketch);
    expect(() => getTextReflowState(model, idsOf(model))).toThrow(message);
  });
});
