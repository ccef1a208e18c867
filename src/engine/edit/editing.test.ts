/*
 * Runs edits of page content against small documents written out as content-stream text, and
 * checks what the page then draws. A test builds a document, interprets its first page, hands ids
 * of found objects to an edit and compares the returned model, the rewritten streams or the saved
 * file. Edits change the document in place and return a fresh model with `newIds`, which leads
 * from each old id to a list of new ones. A second edit must take its ids from the latest result,
 * since an edit makes the earlier ones stale.
 */
import type { PDFDocument } from 'mupdf';
import { beforeAll, describe, expect, test } from 'vitest';
import { documentOf, form, IMAGE, openPdf, rounded, type ContentSketch } from '../../../test/support/fixtures/contentFixture';
import { startMuPDFInNode } from '../../mupdf/node';
import { save } from '../../mupdf/saving/save';
import type { StackingDirection } from '../../shared/operations/objects';
import { translate } from '../base/geometry';
import { entries, get, latin, matrixOf } from '../base/pdfObjects';
import { contentRefs } from '../content/contentStreams';
import { interpretPage } from '../content/interpretPage';
import { flattenObjects, type ContentObject, type PageModel } from '../content/model';
import { number } from './contentText';
import { deleteObjects } from './deleteObjects';
import { expandSimpleForm, simpleFormExpansionReason } from './expandSimpleForm';
import { recolor, setOpacity, setStrokeWidth } from './paint';
import { reorderObjects } from './reorderObjects';
import { drawsNothing } from './session/mapIds';
import { isCurrent } from './session/startingModel';
import { transformEach, transformObjects } from './transformObjects';

// Documents can only be built once MuPDF runs. Vitest waits for a promise that the hook returns,
// so the tests themselves can stay synchronous.
beforeAll(() => startMuPDFInNode());

/**
 * A moved object shows in the expected boxes by x values that are 100 higher: [0, 0, 9, 9] becomes
 * [100, 0, 109, 9].
 */
const STEP = translate(100, 0);
/**
 * The first entry of `objects` becomes object 10 of the document and the next ones 11, 12 and so
 * on. References such as `10 0 R` in the sketches rely on this order.
 */
const WITH_IMAGE = { resources: '/XObject<</Im 10 0 R>>', objects: [IMAGE] };
const withForm = (content: string, more?: string) => ({ resources: '/XObject<</X 10 0 R>>', objects: [form(content, more)] });

/**
 * Forms are listed along with what they hold, the form first. A form with two rectangles followed
 * by a picture thus gives four objects, and the picture has index 3.
 */
const drawn = (model: PageModel) => flattenObjects(model.objects).filter(object => !drawsNothing(object));
/**
 * Where a clip cuts an object, the box of what remains visible counts, otherwise its full box.
 */
const shown = (model: PageModel) => rounded(drawn(model).map(({ bbox, clipBBox }) => clipBBox ?? bbox));
/**
 * The bar marks where one stream ends and the next begins. Runs of white space become one space,
 * so the expected strings do not depend on line breaks that an edit writes.
 */
const contentOf = (doc: PDFDocument) => contentRefs(doc.findPage(0)).map(latin).join('|').replace(/\s+/g, ' ');
const namesOf = (doc: PDFDocument, group: string) => entries(doc.findPage(0).get('Resources', group)).map(([key]) => key);
const placeOf = (object: ContentObject) => rounded([object.kind === 'text' && object.text, object.bbox]);

/**
 * `model` and `ids` describe the page before any edit. They serve as the picks for the first edit
 * and as the state to compare its result with.
 */
function pageOf(content: string | string[], sketch?: ContentSketch) {
  const doc = documentOf(content, sketch);
  const model = interpretPage(doc, 0);
  return { doc, model, ids: drawn(model).map(({ id }) => id) };
}

describe('a session', () => {
  test('numbers have at most ten decimals and no exponent', () => {
    // 1e-11 vanishes in the rounding to ten decimals, while 1e-7 must be written out, because
    // JavaScript would print it with an exponent and PDF numbers have none.
    expect([2, 0.1 + 0.2, 1 / 3, 1e-11, 1e-7].map(number)).toEqual(['2', '0.3', '0.3333333333', '0', '0.0000001']);
  });

  test('keeps every other byte and stream, also where an operation runs on into the next stream', () => {
    // The operands `5 5` end the first stream and their `2 2 re` opens the second, so the picked
    // rectangle lies across both.
    const { doc, ids } = pageOf(['%a\n0 0 1 1 re f 5 5', '2 2 re f 7  7 1 1 re f', '9 9 1 1 re f']);
    // The same id is given twice, yet the object may move only once: the matrix expected below
    // shifts by 100, not by 200.
    const { model, newIds } = transformObjects(doc, 0, [ids[1]!, ids[1]!], STEP);
    expect(contentOf(doc)).toBe('%a 0 0 1 1 re f q 1 0 0 1 100 0 cm 5 5 2 2 re f Q | 7 7 1 1 re f|9 9 1 1 re f');
    // The third stream is still object 7, so it was neither merged with the others nor replaced by
    // a new one.
    expect(contentRefs(doc.findPage(0))[2]!.asIndirect()).toBe(7);
    expect(ids.map(id => newIds.get(id))).toEqual(model.objects.map(({ id }) => [id]));
    // The first rectangle was not moved, but its old id is refused all the same: ids go stale for
    // the whole page.
    expect(() => deleteObjects(doc, 0, [ids[0]!])).toThrow(`Unknown or stale object id: ${ids[0]}`);
  });

  test('passes over entries of the page that lead to no stream', () => {
    const doc = documentOf(['0 0 1 1 re f', '9 9 1 1 re f']);
    const [first, last] = contentRefs(doc.findPage(0));
    // Object 99 does not exist and null is no stream. The edit must still write to the right one,
    // although places in this array no longer match places among the real streams.
    doc.findPage(0).put('Contents', [doc.newIndirect(99), first, null, last]);
    deleteObjects(doc, 0, [interpretPage(doc, 0).objects[0]!.id]);
    expect(shown(interpretPage(doc, 0))).toEqual([[9, 9, 10, 10]]);
  });

  test('edits a copy of a form, and leaves no earlier copy behind', () => {
    // The list is form, rectangle, form, rectangle, so `ids[1]` is the rectangle in the lower of
    // the two drawings.
    const { doc, ids } = pageOf('/X Do 1 0 0 1 0 200 cm /X Do', withForm('0 0 9 9 re f'));
    const first = transformObjects(doc, 0, [ids[1]!], translate(10, 0));
    // Handing over the first result lets the second edit build on it. The two steps of 10 add up
    // to 20, the upper drawing stays at 200, and only the latest copy is still named beside the
    // untouched original.
    const second = transformObjects(doc, 0, first.newIds.get(ids[1]!)!, translate(10, 0), first);
    expect(shown(second.model)).toMatchObject([{}, [20, 0, 29, 9], {}, [0, 200, 9, 209]]);
    expect(latin(doc.newIndirect(10))).toBe('0 0 9 9 re f');
    expect(namesOf(doc, 'XObject').sort()).toEqual(['PellixForm2', 'X']);
  });

  test('moves a form once when something inside it is selected too', () => {
    const { doc, ids } = pageOf('/X Do', withForm('0 0 9 9 re f'));
    expect(shown(transformObjects(doc, 0, ids, STEP).model)).toEqual([
      [100, 0, 200, 100],
      [100, 0, 109, 9],
    ]);
  });

  test('takes a model only while it is unused and describes this very page', () => {
    const { doc, model, ids } = pageOf('0 0 1 1 re f');
    expect([isCurrent(doc, 0, model, true), isCurrent(documentOf('0 0 1 1 re f'), 0, model, true)]).toEqual([true, false]);
    // Reordering nothing leaves the page as it was but uses the model up. So the strict question,
    // with true, now fails while the lenient one still holds, until the deletion changes the page
    // itself.
    reorderObjects(doc, 0, [], 'front', { model });
    expect([isCurrent(doc, 0, model, true), isCurrent(doc, 0, model, false)]).toEqual([false, true]);
    deleteObjects(doc, 0, ids);
    expect(isCurrent(doc, 0, model, false)).toBe(false);
  });
});

describe('moving', () => {
  // The matrix makes the unit square of the image 50 by 50. In the first case a scale of 2 turns
  // the clip of 9 into 18, and the step, which counts in page units, puts it at 100 to 118. A
  // shared clip of 120 cuts the moved picture at 120, whereas a frame from -5 to 60 never cut it
  // and so must not start to.
  const PICTURE = '50 0 0 50 0 0 cm /Im Do';
  // prettier-ignore
  test.each([
    { why: 'a clip of its own goes along', content: `2 0 0 2 0 0 cm q 0 0 9 9 re W n q ${PICTURE} Q Q`, boxes: [[100, 0, 118, 18]] },
    { why: 'two of them both do', content: `q 0 0 20 9 re W n q 0 0 9 20 re W n ${PICTURE} Q Q`, boxes: [[100, 0, 109, 9]] },
    { why: 'a shared clip stays', content: `q 0 0 120 40 re W n q ${PICTURE} Q 1 1 1 1 re f Q`, boxes: [[100, 0, 120, 40], [1, 1, 2, 2]] },
    { why: 'a shared frame that hid nothing does not cut it', content: `q -5 -5 65 65 re W n q ${PICTURE} Q 1 1 1 1 re f Q`, boxes: [[100, 0, 150, 50], [1, 1, 2, 2]] },
    { why: 'an own clip inside a shared one', content: `q 0 0 105 99 re W n q 0 0 9 9 re W n ${PICTURE} Q 90 1 50 1 re f Q`, boxes: [[100, 0, 105, 9], [90, 1, 105, 2]] },
    { why: 'an own clip inside a frame that hid nothing', content: `q -5 -5 25 25 re W n q 0 0 9 9 re W n ${PICTURE} Q 1 1 1 1 re f Q`, boxes: [[100, 0, 109, 9], [1, 1, 2, 2]] },
    { why: 'a path that clips leaves its clip', content: '0 0 9 9 re W f 0 0 50 50 re f', boxes: [[100, 0, 109, 9], [0, 0, 9, 9]] },
    { why: 'state among the segments stays', content: '0 0 m 2 0 0 2 0 0 cm 5 5 l f 0 0 1 1 re f', boxes: [[100, 0, 110, 10], [0, 0, 2, 2]] },
  ])('$why', ({ content, boxes }) => {
    const { doc, ids } = pageOf(content, WITH_IMAGE);
    const { model, newIds } = transformObjects(doc, 0, [ids[0]!], STEP);
    expect(shown(model)).toEqual(boxes);
    expect(newIds.get(ids[0]!)).toEqual([model.objects[0]!.id]);
  });

  test('a soft mask that is set for one object moves with it', () => {
    const mask = form('1 g 0 0 9 9 re f', '/BBox[0 0 9 9]/Group<</S/Transparency/CS/DeviceGray>>');
    const resources = '/ExtGState<</M<</SMask<</S/Luminosity/G 10 0 R>>>>>>';
    const { doc, ids } = pageOf('q /M gs 0 0 50 50 re f Q', { resources, objects: [mask] });
    transformObjects(doc, 0, ids, STEP);
    // The `cm` has to stand before `/M gs`, because a soft mask takes the coordinate system in
    // force when it is set. After it, the shape would move and its mask would stay.
    expect(contentOf(doc).trim()).toBe('q 1 0 0 1 100 0 cm /M gs 0 0 50 50 re f Q');
  });

  test.each([
    '/Pattern cs /Shades scn 0 0 50 50 re f',
    'q 0 0 9 9 re W n /Pattern CS /Shades SCN 0 0 50 50 re S Q',
    '/Ink cs 1 0 0 /Shades scn BT /F1 9 Tf (a) Tj ET',
  ])('the gradient or pattern of %s moves with it', content => {
    // A pattern's matrix starts from the page's own coordinates and ignores a `cm` before the
    // painting, so moving the shape alone would let its pattern slide.
    const resources = '/ColorSpace<</Ink[/Pattern/DeviceRGB]>>/Pattern<</Shades<</PatternType 2/Matrix[2 0 0 2 5 5]>>>>';
    const { doc, ids } = pageOf(`0 0 9 9 re f ${content}`, { resources });
    transformObjects(doc, 0, ids, STEP);
    // The original keeps its offset of 5 for others that may name it, and a copy gets 5 + 100 =
    // 105.
    const matrices = entries(doc.findPage(0).get('Resources', 'Pattern')).map(([, pattern]) => matrixOf(get(pattern, 'Matrix')));
    expect(matrices).toEqual([
      [2, 0, 0, 2, 5, 5],
      [2, 0, 0, 2, 105, 5],
    ]);
    expect(contentOf(doc)).toContain('/PellixPattern1 ');
  });

  test('objects under one clip that move apart leave it where it is', () => {
    const { doc, ids } = pageOf('q 0 0 50 8 re W n 0 0 9 9 re f 0 0 9 9 re f Q');
    // With two different matrices the clip cannot follow both. The second square would reach from
    // 45 to 54 and is cut at 50, and both lose what lies above 8.
    const { model } = transformEach(
      doc,
      0,
      ids.map((id, index) => ({ id, matrix: translate(10 + 35 * index, 0) })),
    );
    expect(shown(model)).toEqual([
      [10, 0, 19, 8],
      [45, 0, 50, 8],
    ]);
  });

  test.each([
    ['0 0 1 1 re f', translate(NaN, 0), 'Expected a finite affine matrix'],
    ['0 0 1 1 re f', [1e-7, 0, 0, 1e-7, 0, 0] as typeof STEP, 'Singular matrix'],
    ['BT /F1 9 Tf 7 Tr (a) Tj ET', STEP, 'Text clipping takes effect at ET'],
  ])('refuses %s by %j', (content, matrix, message) => {
    const { doc, ids } = pageOf(content);
    expect(() => transformObjects(doc, 0, ids, matrix)).toThrow(message);
  });
});

// These operators do more than show letters: `'` and `"` first go to the next line, and `"` also
// sets word and character spacing for what follows. An edit of the second text must leave all that
// in force, as well as the point where the next text starts.
test.each(['(two) Tj', `(two) '`, '3 1 (t o) "', '[(t) 90 (o)] TJ'])('the text around %s stays in its place', show => {
  const content = `BT /F1 12 Tf 14 TL 80 Tz 50 700 Td (one) Tj ${show} (th ree) Tj T* (four) Tj ET`;
  const edits = [
    (doc: PDFDocument, id: string) => deleteObjects(doc, 0, [id]),
    (doc: PDFDocument, id: string) => transformObjects(doc, 0, [id], STEP),
    (doc: PDFDocument, id: string) => recolor(doc, 0, [id], [1, 0, 0], 'fill'),
    (doc: PDFDocument, id: string) => reorderObjects(doc, 0, [id], 'forward'),
  ];
  for (const edit of edits) {
    const { doc, model, ids } = pageOf(content);
    const result = edit(doc, ids[1]!);
    // The lookup needs an entry even for a deleted object, so `newIds` must hold a list for it
    // too.
    const others = drawn(result.model).filter(({ id }) => !result.newIds.get(ids[1]!)!.includes(id));
    expect(others.map(placeOf)).toEqual(model.objects.toSpliced(1, 1).map(placeOf));
    // Black for all three shows that the red of the recoloured text does not run on into its
    // neighbours.
    expect(others).toMatchObject(Array(3).fill({ fill: [0, 0, 0] }));
  }
});

describe('deleting', () => {
  const savedText = (doc: PDFDocument) => {
    const pdf = openPdf(save(doc));
    // Goes through every object of the saved file, dictionaries and streams alike, so that data
    // counts as gone only when nothing in the file holds it any more. Number 0 is skipped, as it
    // never holds an object.
    return Array.from({ length: pdf.countObjects() - 1 }, (_, index) => pdf.newIndirect(index + 1))
      .map(object => object.resolve().toString() + latin(object))
      .join();
  };

  test('a picture leaves the file, also from inherited resources, once nothing draws it', () => {
    const { doc, ids } = pageOf('/Im Do /Im Do', WITH_IMAGE);
    const { model } = deleteObjects(doc, 0, [ids[0]!]);
    expect(savedText(doc)).toContain('/Image');
    deleteObjects(doc, 0, [model.objects[0]!.id]);
    expect(savedText(doc)).not.toContain('/Image');
  });

  test('a tag keeps no picture that is gone, and leads to a form as it is now', () => {
    const tags = [
      '<</K[12 0 R 13 0 R]/ParentTree<</Nums[1[12 0 R]2 13 0 R]>>>>',
      '<</S/P/K<</Type/MCR/MCID 0/Stm 10 0 R>>>>',
      '<</S/Figure/K[<</Type/OBJR/Obj 14 0 R>>]>>',
    ];
    const group = form('/P<</MCID 0>>BDC 1 1 7 7 re f EMC 2 2 5 5 re f', '/BBox[0 0 9 9]/StructParents 1');
    const resources = '/XObject<</X 10 0 R/Im 14 0 R>>';
    const { doc, ids } = pageOf('/X Do /Im Do', {
      resources,
      objects: [group, ...tags, IMAGE.replace('/Image', '/Image/StructParent 2')],
    });
    doc.getTrailer().get('Root').put('StructTreeRoot', doc.newIndirect(11));
    // Picks the first rectangle inside the form and the picture. The tag's `Stm` must then lead to
    // the form without that rectangle, as a link to the old one would keep its drawing in the
    // file.
    deleteObjects(doc, 0, [ids[1]!, ids[3]!]);
    expect(['/Image', '1 1 7 7 re', '2 2 5 5 re'].map(drawing => savedText(doc).includes(drawing))).toEqual([false, false, true]);
    expect(latin(doc.newIndirect(12).get('K', 'Stm'))).toContain('2 2 5 5 re');
  });

  test.each(['<</ActualText(secret)/Lang(de)>>', '/P'])('the words of a span %s go with the last of its text', properties => {
    const resources =
      properties === '/P' ? '/Resources<</Font<</F1 4 0 R>>/Properties<</P<</ActualText(secret)/Lang(de)>>>>>>' : '';
    const { doc, ids } = pageOf(`/Span ${properties} BDC BT /F1 9 Tf (a) Tj (b) Tj ET EMC`, { entries: resources });
    // The words speak for both letters, so they have to stay while `(b)` is still shown.
    const { model } = deleteObjects(doc, 0, [ids[0]!]);
    expect(drawn(model)).toMatchObject([{ actualText: 'secret' }]);
    deleteObjects(doc, 0, [drawn(model)[0]!.id]);
    expect(savedText(doc)).toContain('/Lang');
    expect(savedText(doc)).not.toContain('ActualText');
  });

  test('what tags and marked content say of a figure goes with its last picture', () => {
    const figure = (id: number, more = '') => `/Figure<</MCID ${id}${more}>>BDC /Im Do EMC `;
    const tags = [
      '<</K[12 0 R 13 0 R]/ParentTree<</Nums[7[12 0 R 12 0 R 13 0 R]]>>>>',
      '<</S/Figure/P 11 0 R/Alt(two halves)/K[0<</MCID 1>>]>>',
      '<</S/Figure/P 11 0 R/Alt(neighbour)/K 2>>',
    ];
    const sketch = { ...WITH_IMAGE, entries: '/StructParents 7', objects: [IMAGE, ...tags] };
    const { doc, ids } = pageOf(figure(0, '/Alt(left half)') + figure(1) + figure(2), sketch);
    doc.getTrailer().get('Root').put('StructTreeRoot', doc.newIndirect(11));
    const described = () => ['left half', 'two halves', 'neighbour'].filter(words => savedText(doc).includes(words));
    // Section 0 loses its own words at once, but its tag also holds section 1, which still draws.
    // Only the second deletion empties that tag. The root above them also holds the neighbour,
    // whose words are therefore kept.
    const { model } = deleteObjects(doc, 0, [ids[0]!]);
    expect(described()).toEqual(['two halves', 'neighbour']);
    deleteObjects(doc, 0, [model.objects[0]!.id]);
    expect(described()).toEqual(['neighbour']);
  });
});

test('paint applies to its object alone', () => {
  // Green is set in the middle of the first path and holds for the second as well, so recolouring
  // the first must give green back afterwards.
  const { doc, ids } = pageOf('0 0 m 0 1 0 RG 9 9 l S 0 0 9 9 re B 0 0 9 9 re f');
  const firstOf = ({ model }: { model: PageModel }) => [model.objects[0]!.id];
  const wide = setStrokeWidth(doc, 0, firstOf(recolor(doc, 0, [ids[0]!], [1, 0, 0], 'stroke')), 0);
  const { model } = setOpacity(doc, 0, firstOf(wide), 0.5);
  expect(model.objects.slice(0, 2)).toMatchObject([
    { stroke: [1, 0, 0], lineWidth: 0, opacity: { fill: 0.5, stroke: 0.5 } },
    { stroke: [0, 1, 0], lineWidth: 1, opacity: { fill: 1, stroke: 1 } },
  ]);
  expect(() => setStrokeWidth(doc, 0, [model.objects[2]!.id], 1)).toThrow('only to a stroked vector path');
  expect(() => setOpacity(doc, 0, firstOf({ model }), 1.5)).toThrow('Opacity must be between 0 and 1');
});

describe('reordering', () => {
  test.each<[StackingDirection, number[], number[]]>([
    ['front', [0], [1, 2, 3, 0]],
    ['forward', [1, 0], [2, 0, 1, 3]],
    ['backward', [2], [0, 2, 1, 3]],
    ['backward', [0], [0, 1, 2, 3]],
    ['back', [1, 2], [1, 2, 0, 3]],
  ])('%s %j', (direction, picked, order) => {
    // The last one sets a clip, which must not catch what is brought in front of it.
    const { doc, model, ids } = pageOf(
      '0 g 0 0 9 9 re f .2 g 2 0 0 2 0 0 cm 1 1 9 9 re f .4 g 3 w 2 2 9 9 re B .6 g 3 3 1 1 re W f',
    );
    // Ids change with each edit, so objects are recognised by looks. These also show whether one
    // lost its scale, fill or clip state on the way to its new place.
    const looks = (object: ContentObject) => rounded([object.bbox, object.clipped, object.kind === 'path' && object.fill]);
    const result = reorderObjects(
      doc,
      0,
      picked.map(index => ids[index]!),
      direction,
    );
    expect(result.model.objects.map(looks)).toEqual(order.map(index => looks(model.objects[index]!)));
    // `order` lists old indexes from back to front. Picks move as one group in their page order:
    // [1, 0] forward passes object 2 and gives 2, 0, 1, 3.
    expect(order.map(index => result.newIds.get(ids[index]!))).toEqual(result.model.objects.map(({ id }) => [id]));
  });

  test('stays within one scope', () => {
    // The slice takes one rectangle from inside the `q` and `Q` and one from behind them.
    const { doc, ids } = pageOf('q 0 0 1 1 re f 0 0 1 1 re f Q 0 0 1 1 re f 0 0 1 1 re f');
    expect(() => reorderObjects(doc, 0, ids.slice(1, 3), 'front')).toThrow('one at a time');
  });
});

describe('expanding a form', () => {
  test('keeps its place, its box and its layer', () => {
    const sketch = withForm('0 0 500 9 re f', '/BBox[0 0 50 50]/Matrix[2 0 0 2 5 5]/OC 11 0 R');
    const { doc, ids } = pageOf('/X Do', { ...sketch, objects: [...sketch.objects, '<</Type/OCG/Name(L)>>'] });
    // The matrix doubles and adds 5: the box of 50 cuts the width at 2 * 50 + 5 = 105, and the
    // height of 9 ends at 2 * 9 + 5 = 23.
    expect(expandSimpleForm(doc, 0, ids[0]!).model.objects).toMatchObject([{ clipBBox: [5, 5, 105, 23], markedContent: ['OC'] }]);
    expect(doc.findPage(0).get('Resources', 'Properties', 'PellixLayer1').asIndirect()).toBe(11);
    expect(namesOf(doc, 'XObject')).toEqual([]);
  });

  test.each([
    ['/X Do', '0 0 1 1 re f', '/Resources<<>>', null],
    [
      '/X Do',
      '0 0 1 1 re f',
      '/Group<</S/Transparency>>',
      'This group blends its contents with one another, so it can only be changed as a whole.',
    ],
    ['/X Do', '0 0 1 1 re f', '/Matrix[0 0 0 0 0 0]', 'Form matrix is invalid'],
    [
      '/X Do',
      '/G gs',
      '',
      'This group holds more than plain shapes, such as text or pictures, so it can only be changed as a whole.',
    ],
    ['/X Do', 'Q q', '', 'Form graphics state is unbalanced'],
    ['/X Do', '0 0 m', '', 'Form ends with an unfinished path'],
    ['0 0 m 1 1 l /X Do', '', '', 'A page path is active at this form invocation'],
  ])('%s of "%s" with "%s"', (content, inner, more, reason) => {
    const { model, ids } = pageOf(content, withForm(inner, `/BBox[0 0 9 9]${more}`));
    // The reason is null where the form can be expanded, and otherwise the exact message.
    expect(simpleFormExpansionReason(model, ids[0]!)).toBe(reason);
  });
});
