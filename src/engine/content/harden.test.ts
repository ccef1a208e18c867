/*
 * Feeds short content streams to the page reader and checks what comes back: which edits each
 * object allows and for what reason, which text object encloses it, and how far its render box
 * reaches. MuPDF has to be running before the first test. The helpers build the expected
 * permissions, so that each row of the table pairs one stream with the verdicts on its objects.
 */
import { beforeAll, expect, test } from 'vitest';
import { form, IMAGE, readContent, rounded } from '../../../test/support/fixtures/contentFixture';
import { startMuPDFInNode } from '../../mupdf/node';
import type { Editability } from '../../shared/operations/objects';

beforeAll(startMuPDFInNode);

const BOX = '0 0 5 5 re f';
const sketch = {
  resources: '/XObject<</I 10 0 R/Odd 11 0 R/Fine 12 0 R>>/ExtGState<</Mask<</SMask<<>>>>>>',
  objects: [IMAGE, form(`odd ${BOX}`), form(`${BOX} ${BOX}`)],
};

const all = (allowed: boolean): Editability => ({
  ...{ move: allowed, delete: allowed, recolor: allowed, opacity: allowed },
  ...{ reorder: allowed, replace: allowed, crop: allowed },
});
const free = all(true);
const refused = (reason: string) => ({ ...all(false), reason });
/**
 * Only reordering is lost, as after `refuseReordering`; the other six edits stay allowed.
 */
const inPlace = (reason: string) => ({ ...free, reorder: false, reason });

const alone = inPlace('The file keeps this object in a group of its own, so it cannot be moved past others.');
const onlyOne = inPlace('There is nothing else here to move it past.');
const masked = inPlace('Soft-mask placement cannot be reconstructed for reordering');
const unknown = refused('Unknown operator odd in enclosing content');
const malformed = refused('Malformed content cannot be safely edited');
const clipping = refused('Text clipping takes effect at ET; edit the complete clipping block');
const unmapped = refused('Unsupported font, Type3 glyph procedure or unmapped code');
const inText = refused('Painting inside a text object cannot be isolated safely');

// A form stands before its children in the verdicts: `/Odd Do` yields the form itself, free by the
// page's rules, then the refused path inside it, then the page's own path.
test.each<[string, string, Editability[]]>([
  ['neighbours may change places', `${BOX} 1 g 2 0 0 2 0 0 cm /I Do`, [free, free]],
  ['a single object has no neighbours', BOX, [onlyOne]],
  ['each scope stands by itself', `${BOX} q ${BOX} Q ${BOX} /None gs ${BOX} /T BMC ${BOX} EMC ${BOX}`, Array(6).fill(alone)],
  ['an unknown operator spoils its source', `${BOX} odd other ]`, [unknown]],
  ['but not the page around it', `/Odd Do ${BOX}`, [free, unknown, free]],
  ['nor a form inside it', 'odd /Fine Do', [unknown, free, free]],
  ['a syntax warning spoils its source', `${BOX} ]`, [malformed]],
  [
    'clipping text takes its whole text object',
    'BT /F1 9 Tf (a) Tj 7 Tr (b) Tj ET 1 Tr BT (c) Tj ET',
    [clipping, clipping, alone],
  ],
  ['an open text object', `${BOX} BT /F1 9 Tf (a) Tj`, [alone, refused('Unterminated text object')]],
  ['the later reason wins', 'odd BT /F1 9 Tf (\x01) Tj (a) Tj ET', [unmapped, unknown]],
  ['a guessed image end', 'BI /F/CCF ID x EI ', [refused('Unknown inline image filter CCITTFaxDecode')]],
  ['painting inside text', 'BT /I Do ET', [inText]],
  [
    'a path with foreign operators',
    '0 0 m /T BMC 1 1 l S EMC',
    [refused('Path is interleaved with other painting or unsupported state')],
  ],
  ['a path with colours in it', `${BOX} 0 0 m 1 G 2 w 1 1 l S`, [free, free]],
  ['a soft mask', `/Mask gs ${BOX} ${BOX} q ${BOX} Q`, [masked, masked, alone]],
  ['a path that clips', `${BOX} 0 0 5 5 re W f ${BOX}`, [free, inPlace('Path establishes a clipping dependency'), alone]],
])('%s', (_, content, expected) => {
  expect(readContent(content, sketch).objects.map(object => object.editability)).toEqual(expected);
});

test('objects know the closed text object around them', () => {
  // Counted from 0, the BT at 3 replaces the open one at 1, and the ET at 6 closes it. So the
  // first image has no block, the path ends at 7, past the ET, and the last BT stays open.
  const { details } = readContent('ET BT /I Do BT /I Do 0 0 m ET f BT /I Do', sketch);
  expect(details.map(detail => detail.textBlock)).toEqual([undefined, [3, 6], undefined, undefined]);
});

test('stroked text may show beyond its box', () => {
  // The matrix has a scale of hypot(3, 0, 0, 4) = 5, so the stroke adds 2 × 5 × 3 = 30, and the
  // filled text adds nothing.
  const { runs } = readContent('3 0 0 4 0 0 cm 2 w 3 M BT /F1 1 Tf (a) Tj 1 Tr (a) Tj ET');
  expect(rounded(runs.map(run => run.renderBBox[2] - run.bbox[2]))).toEqual([0, 30]);
});
