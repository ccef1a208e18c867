import { describe, expect, test, vi } from 'vitest';
import { numberedPages, pageObject, pdfOfPages, stream, streamThatBreaksOff } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { mupdf } from '../../mupdf/library';
import type { RenderArgs, SearchProgress } from '../../shared/operations/core';

const engine = await startTestEngine();

/** 30 by 10 points: red content, a green annotation and a blue field, side by side. */
function threeSquares(): Uint8Array {
  const first = pageObject(1);
  const annotation = (kind: string, x: number, look: number) => `<<${kind}/Rect[${x} 0 ${x + 10} 10]/AP<</N ${look} 0 R>>>>`;
  const look = (colour: string) => stream(`${colour} rg 0 0 10 10 re f`, '/Subtype/Form/BBox[0 0 10 10]');
  const annotations = annotation('/Subtype/Stamp', 10, first) + annotation('/Subtype/Widget/FT/Btn/Ff 65536/T(a)', 20, first + 1);
  return pdfOfPages([{ size: [30, 10], content: '1 0 0 rg 0 0 10 10 re f', entries: `/Annots[${annotations}]` }], {
    objects: [look('0 1 0'), look('0 0 1')],
  });
}

describe('drawing', async () => {
  const { docId } = await engine.open(threeSquares());
  const render = (args: Partial<RenderArgs>) =>
    engine.call('core.render', { docId, pageId: 1, scale: 0.1, cache: false, ...args });
  const colours = async (args: Partial<RenderArgs>) =>
    Buffer.from((await render(args)).pixels!)
      .toString('hex')
      .match(/.{8}/g);

  describe.each<Partial<RenderArgs>>([{}, { rect: [0, 0, 30, 10] }])('with the tile $rect', ({ rect }) => {
    test.each([
      [{}, ['ff0000ff', '00ff00ff', '0000ffff']],
      [{ annots: false }, ['ff0000ff', 'ffffffff', '0000ffff']],
      [{ forms: false }, ['ff0000ff', '00ff00ff', 'ffffffff']],
    ])('%o', async (args, expected) => {
      expect(await colours({ ...args, rect })).toEqual(expected);
    });
  });

  test.each<[Partial<RenderArgs>, number[]]>([
    [{ scale: 32, dpr: 2 }, [1920, 640]],
    [{ scale: 1.1, dpr: 0 }, [33, 11]],
    [{ scale: 0.00001 }, [1, 1]],
    [{ scale: 2, rect: [10.2, 0, 20.7, 5] }, [22, 10]],
  ])('%o gives %j pixels', async (args, size) => {
    const { width, height } = await render(args);
    expect([width, height]).toEqual(size);
  });

  test.each<[Partial<RenderArgs>, string]>([
    [{ scale: 33, dpr: 2 }, 'Zoom is out of range.'],
    [{ scale: 0 }, 'Zoom is out of range.'],
    [{ scale: undefined }, 'Zoom is out of range.'],
    [{ rect: [20, 0, 10, 5] }, 'The area to draw is empty.'],
    [{ pageId: 2 }, 'Page 2 is no longer in this document.'],
  ])('%o is refused', async (args, error) => {
    await expect(render(args)).rejects.toThrow(error);
  });

  test('a picture that would exhaust the memory is refused before any is taken, while its tiles are drawn', async () => {
    const huge = { docId: (await engine.open(numberedPages(1))).docId, scale: 25 };
    const before = engine.context.memory();
    await expect(render(huge)).rejects.toThrow('The page is too large to draw at this size.');
    expect(engine.context.memory()).toBe(before);
    expect((await render({ ...huge, rect: [0, 0, 10, 10] })).width).toBe(250);
  });

  test('the tiles of a page run it once, and anew after a change', async () => {
    const other = (await engine.open(threeSquares())).docId;
    const running = vi.spyOn(mupdf.Page.prototype, 'runPageContents');
    const tile = (x: number) => colours({ docId: other, rect: [x, 0, x + 10, 10] });
    expect([await tile(0), await tile(20)]).toEqual([['ff0000ff'], ['0000ffff']]);
    expect(running).toHaveBeenCalledTimes(1);
    await engine.call('example.rotate', { docId: other, pageId: 1, degrees: 180 });
    expect(await tile(0)).toEqual(['0000ffff']);
    running.mockRestore();
  });

  test('data that cannot be decoded make a page that is not shown', async () => {
    const running = vi.spyOn(mupdf.Page.prototype, 'runPageContents').mockImplementation(() => {
      throw new Error('Failed to decode JPX image');
    });
    await expect(render({})).rejects.toThrow(/^PAGE_NOT_SHOWN:1 Failed to decode JPX image/);
    running.mockRestore();
  });
});

test('text comes in lines with the place of each character, as the page is shown', async () => {
  const { docId } = await engine.open(pdfOfPages([{ text: 'Hi  there', size: [200, 100], entries: '/Rotate 90' }]));
  const { text, lines } = await engine.call('core.text', { docId, pageId: 1 });
  expect(text.trim()).toBe('Hi  there');
  expect(lines).toMatchObject([{ text: 'Hi  there', direction: [0, 1] }]);
  expect(lines[0]!.chars[0]).toMatchObject({ c: 'H', origin: [40, 40], font: 'Helvetica', size: 18, bidi: 0 });
});

test('links tell the page that they lead to, by a name too', async () => {
  const targets = [`/Dest[${pageObject(1)} 0 R/Fit]`, '/Dest(end)', '/Dest(nowhere)', '/A<</S/URI/URI(https://example.org)>>'];
  const entries = `/Annots[${targets.map(target => `<</Subtype/Link/Rect[0 0 10 20]${target}>>`).join('')}]`;
  const catalog = `/Names<</Dests<</Names[(end)[${pageObject(2)} 0 R/Fit]]>>>>`;
  const { docId } = await engine.open(pdfOfPages([{ entries }, {}, {}], { catalog }));
  const bounds = [0, 822, 10, 842];
  expect(await engine.call('core.getLinks', { docId, pageId: 1 })).toEqual([
    { bounds, uri: '#page=2&view=Fit', external: false, page: 1 },
    { bounds, uri: '#nameddest=end', external: false, page: 2 },
    { bounds, uri: '#nameddest=nowhere', external: false },
    { bounds, uri: 'https://example.org', external: true },
  ]);
});

test.each([
  ['www.example.org/a?b', 'http://www.example.org/a?b'],
  ['ann@example.org', 'mailto:ann@example.org'],
  ['notes.txt', 'file://notes.txt'],
  ['/etc/passwd', 'file:///etc/passwd'],
])('a link written as %s leads to %s', async (written, uri) => {
  const entries = `/Annots[<</Subtype/Link/Rect[0 0 10 20]/A<</S/URI/URI(${written})>>>>]`;
  const { docId } = await engine.open(pdfOfPages([{ entries }]));
  expect(await engine.call('core.getLinks', { docId, pageId: 1 })).toMatchObject([{ uri, external: true }]);
});

describe('searching', () => {
  const progressOf = (id: number) =>
    engine.messages.flatMap(message => (message.type === 'progress' && message.id === id ? [message.data] : []));

  test('reports hits and pages as it goes', async () => {
    const { docId } = await engine.open(pdfOfPages([{ text: 'the end of', content: 'BT /F1 18 Tf 40 9 Td (Line) Tj ET' }, {}]));
    const { id, reply } = engine.send('core.search', { docId, query: 'of line' });
    const hit = { pageId: 1, pageIndex: 0, quads: [expect.any(Array), expect.any(Array)] };
    expect(await reply).toMatchObject({ result: [hit] });
    expect(progressOf(id)).toEqual([
      { type: 'searchHit', hit },
      { type: 'searchProgress', page: 1, pages: 2 },
      { type: 'searchProgress', page: 2, pages: 2 },
    ]);
    expect(await engine.call('core.search', { docId, query: 'line', caseSensitive: true })).toEqual([]);
  });

  test('reads what fields and comments show', async () => {
    const look = '/F 4/DA(/Helv 12 Tf 0 g)';
    const entries = `/Annots[<</Subtype/Widget/FT/Tx/T(a)/V(Byron)${look}/Rect[40 400 240 420]>> <</Subtype/FreeText/Contents(By Byron)${look}/Rect[40 300 240 320]>> <</Subtype/Widget/FT/Tx/T(b)/V(I M Lilly)/Ff 16777216/MaxLen 12${look}/Rect[40 200 440 220]>>]`;
    const form = await engine.open(pdfOfPages([{ entries }]));
    expect(await engine.call('core.search', { docId: form.docId, query: 'byron' })).toHaveLength(2);
    expect(await engine.call('core.search', { docId: form.docId, query: 'I M Lilly' })).toHaveLength(1);
  });

  test('both searches tell the pages on which they may have missed something', async () => {
    const text = Array.from({ length: 3000 }, (_, at) => `BT /F1 9 Tf 9 ${at % 800} Td (${at * 7919}) Tj ET`).join('\n');
    const data = `/Contents ${pageObject(3)} 0 R`;
    const pages = [
      { text: 'First', entries: data },
      { text: 'Second', entries: data },
      { text: 'Draft.doc', entries: '/CropBox[0 0 595 700]' },
    ];
    const { docId } = await engine.open(pdfOfPages(pages, { objects: [streamThatBreaksOff(text)] }));
    const { id, reply } = engine.send('core.search', { docId, query: 'byron' });
    await reply;
    const reports = progressOf(id) as SearchProgress[];
    const doubts = reports.flatMap(report => ('pageId' in report ? `${report.type} ${report.pageId}` : []));
    expect(doubts).toEqual(['searchBroken 1', 'searchBroken 2']);
    const found = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'byron' } });
    expect(found).toEqual({ hits: [], truncated: false, blocked: [], broken: 2, outside: 1 });
  });

  test('both searches find a word behind its large first letter', async () => {
    const initial = 'BT /F1 40 Tf 40 700 Td (M) Tj /F1 12 Tf 34 14 Td (arie Keller lives here) Tj -34 -40 Td (A) Tj ET';
    const { docId } = await engine.open(pdfOfPages([{ content: initial }]));
    expect(await engine.call('core.search', { docId, query: 'marie keller' })).toHaveLength(1);
    const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'marie keller' } });
    expect(hits.map(({ text }) => text)).toEqual(['M', 'arie Keller']);
  });

  test('both searches find a name that the file writes in radicals, also when one is asked for', async () => {
    const names = stream('1 beginbfchar <41><2ed1> <42><2f95> <43><2f3e> endbfchar');
    const fonts = `/Font<</F2<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode ${pageObject(1)} 0 R>>>>`;
    const file = pdfOfPages([{ content: 'BT /F2 12 Tf 40 700 Td (ABC) Tj ET', resources: fonts }], { objects: [names] });
    const { docId } = await engine.open(file);
    expect((await engine.call('core.text', { docId, pageId: 1 })).text.trim()).toBe('長谷户');
    for (const query of ['長谷户', '長谷戸', '\u2ed1\u2f95']) {
      expect(await engine.call('core.search', { docId, query })).toHaveLength(1);
      expect((await engine.call('redact.find', { docId, spec: { kind: 'literal', query } })).hits).toHaveLength(1);
    }
  });

  test('stops between pages when it is cancelled', async () => {
    const { docId } = await engine.open(numberedPages(2000));
    const { id, reply } = engine.send('core.search', { docId, query: 'nothing' });
    while (!progressOf(id).length) await new Promise(setImmediate);
    engine.cancel(id);
    expect(await reply).toMatchObject({ error: 'CANCELLED' });
    expect(progressOf(id).length).toBeLessThan(2000);
  });
});
