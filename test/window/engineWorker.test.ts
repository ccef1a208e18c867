// What the engine can do only as a worker of the real browser: decode WebP, and answer bitmaps.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { compileMuPDFInNode } from '../../src/mupdf/node';
import type { DocumentInfo } from '../../src/shared/documents';
import type { FromWorker } from '../../src/shared/engineProtocol';
import type { RenderResult, SaveResult } from '../../src/shared/operations/core';
import { startApplication, type RunningApplication } from '../support/window/startApplication';

let application: RunningApplication;
beforeAll(async () => {
  application = await startApplication();
});
afterAll(() => application.stop());

/** Runs in the page. Opens a WebP file of three squares, saves it, and answers what the saved file shows. */
async function throughTheEngine({ repairs, fills }: { repairs: object; fills: string[] }) {
  const worker = new Worker('/worker.js', { type: 'module' });
  const ask = <Result>(message: object) =>
    new Promise<Result>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<FromWorker>) => {
        if (data.type === 'ready') resolve(undefined as Result);
        else if (data.type === undefined) data.ok ? resolve(data.result as Result) : reject(new Error(data.error));
      };
      worker.postMessage(message);
    });
  let id = 0;
  const call = <Result>(method: string, args: object) => ask<Result>({ type: 'call', id: ++id, method, args, priority: 0 });
  await ask({ module: await WebAssembly.compileStreaming(fetch('/mupdf.wasm')), repairs });

  const canvas = new OffscreenCanvas(30, 10).getContext('2d')!;
  fills.forEach((fill, index) => {
    canvas.fillStyle = fill;
    canvas.fillRect(10 * index, 0, 10, 10);
  });
  const webp = await (await canvas.canvas.convertToBlob({ type: 'image/webp', quality: 1 })).arrayBuffer();
  const opened = await call<DocumentInfo>('core.open', { bytes: webp });
  const { bytes } = await call<SaveResult>('core.save', { docId: opened.docId });
  const { docId } = await call<DocumentInfo>('core.open', { bytes });
  const { bitmap, pixels } = await call<RenderResult>('core.render', { docId, pageId: 1, scale: 1 });
  const damaged = await call('core.open', { bytes: webp.slice(0, 20) }).catch((error: Error) => error.message);
  worker.terminate();

  canvas.drawImage(bitmap!, 0, 0);
  const colours = [5, 15, 25].map(x => [...canvas.getImageData(x, 5, 1, 1).data]);
  return { opened, colours, pixels, damaged };
}

test('a WebP file opens with its colours and its transparency, and is drawn as a bitmap', async () => {
  const { repairs } = await compileMuPDFInNode();
  const fills = ['#ff0000', '#0000ff80', 'transparent'];
  expect(await application.page.evaluate(throughTheEngine, { repairs, fills })).toEqual({
    opened: expect.objectContaining({ dirty: true, pages: [expect.objectContaining({ width: 30, height: 10 })] }),
    colours: [
      [255, 0, 0, 255],
      [expect.closeTo(127, -1), expect.closeTo(127, -1), expect.closeTo(255, -1), 255],
      [255, 255, 255, 255],
    ],
    pixels: undefined,
    damaged: expect.stringMatching(/^DAMAGED_FILE: /),
  });
});
