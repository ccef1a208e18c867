import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { numberedPages, pageObject, pdfOfPages, stream, withPackedObjects } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { readBudget } from './readAhead';

const engine = await startTestEngine();
const { context } = engine;

/** Its last object, which no page needs, is not where the table says: MuPDF notices only when it reads that one. */
function damagedAtItsEnd(): Uint8Array {
  const sound = Buffer.from(pdfOfPages([{ text: 'One' }], { objects: ['(far away)'] })).toString('latin1');
  return Buffer.from(sound.replace(`${pageObject(1)} 0 obj`, '9 0 obj'), 'latin1');
}

beforeEach(() => {
  const usual = { ...readBudget };
  readBudget.atOpen = 0;
  onTestFinished(() => void Object.assign(readBudget, usual));
});

test('idle reading tells the window of a late repair, which changes nothing that must be saved', async () => {
  const { docId, repaired } = await engine.open(damagedAtItsEnd());
  expect(repaired).toBe(false);
  await expect.poll(() => engine.messages).toContainEqual({ type: 'refresh', docId });
  expect(await engine.call('core.history', { docId })).toMatchObject({ revision: 1, dirty: false, pages: [{ id: 1 }] });
});

const SLIP = '<</Subtype/Text /Rect[0 0 9 9] (slip)>>';
const withSlip = (entries: string) => pdfOfPages([{ entries }], { objects: [SLIP] });
const withSpoiltStart = (entries: string) => pdfOfPages([{ entries }], { objects: ['x<</Subtype/Text/Rect[0 0 9 9]>>'] });
const withPackedSlip = (entries: string) => withPackedObjects(pdfOfPages([{ entries }]), [SLIP]);

test.each([
  { why: 'an object that cannot be parsed', entries: `/Annots[${pageObject(1)} 0 R]`, incomplete: true },
  { why: 'one whose beginning is spoilt', make: withSpoiltStart, entries: `/Annots[${pageObject(1)} 0 R]`, incomplete: true },
  { why: 'one that is packed', make: withPackedSlip, entries: `/Annots[${pageObject(1) + 1} 0 R]`, incomplete: true },
  { why: 'such an object that nothing needs', entries: '', incomplete: undefined },
  { why: 'a reference to no object', entries: '/Annots[99 0 R]', incomplete: undefined },
])(
  '$why: is told at the opening, in idle time, and at the latest by the save',
  async ({ make = withSlip, entries, incomplete }) => {
    const late = await engine.open(make(entries));
    await expect.poll(() => context.get(late.docId).unread).toBe(0);
    expect(engine.messages.some(message => message.type === 'refresh' && message.docId === late.docId)).toBe(incomplete ?? false);

    const neverRead = await engine.open(make(entries), { helper: true });
    expect((await engine.call('core.save', { docId: neverRead.docId })).incomplete).toBe(incomplete);

    readBudget.atOpen = Infinity;
    const atOnce = await engine.open(make(entries));
    expect([atOnce.incomplete, atOnce.repaired]).toEqual([incomplete, incomplete ?? false]);
  },
);

test('a form whose end is lost is told to lack it, though its fields were given fonts at the opening', async () => {
  const field = pageObject(1);
  const whole = pdfOfPages([{ entries: `/Annots[${field} 0 R 99 0 R]` }], {
    objects: [
      `<</Subtype/Widget/FT/Tx/T(name)/Rect[9 9 99 29]/AP<</N ${field + 1} 0 R>>>>`,
      stream('BT /Helvetica 9 Tf (Ann) Tj ET', '/Subtype/Form/BBox[0 0 90 20]'),
    ],
  });
  readBudget.atOpen = Infinity;
  const { docId, incomplete } = await engine.open(whole.subarray(0, Buffer.from(whole).indexOf('xref')));
  expect(incomplete).toBe(true);
  expect((await engine.call('core.save', { docId })).incomplete).toBe(true);
});

test('a sound file is read to its end without a word', async () => {
  const { docId } = await engine.open(numberedPages(20));
  await expect.poll(() => context.get(docId).unread).toBe(0);
  expect(engine.messages).not.toContainEqual({ type: 'refresh', docId });
});

test.each([{}, { helper: true }, { recoveryPoint: true }])(
  'the first change outlives damage that was not read yet (%o)',
  async args => {
    const { docId } = await engine.open(damagedAtItsEnd(), args);
    context.mutate(docId, 'Turn', [1], pdf => pdf.findPage(0).put('Rotate', 90));
    const { bytes } = await engine.call('core.save', { docId });
    expect(context.get(docId).pdf.wasRepaired()).toBe(true);
    expect(await engine.open(bytes)).toMatchObject({ pages: [{ rotation: 90 }] });
  },
);
