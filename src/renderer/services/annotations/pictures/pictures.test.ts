import { createCanvas, loadImage, type Canvas } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import type { RasterFactory } from './raster';
import { prepareImage, renderStrokes, renderTextBlock } from './renderPictures';
import { smoothStroke } from './strokes';

const raster = {
  create: (width: number, height: number) => createCanvas(Math.round(width), Math.round(height)),
  encodePng: (surface: Canvas) => surface.encode('png'),
  async decode(bytes: Uint8Array) {
    const source = await loadImage(bytes);
    return { width: source.width, height: source.height, source };
  },
} as unknown as RasterFactory;

function paper(width: number, height: number, inkSide = 0): Uint8Array {
  const canvas = createCanvas(width, height);
  const context = canvas.getContext('2d');
  context.fillStyle = 'white';
  context.fillRect(0, 0, width, height);
  context.fillStyle = 'black';
  context.fillRect(50, 50, inkSide, inkSide);
  return canvas.toBuffer('image/png');
}

test('an imported picture is made smaller, freed of its paper and trimmed', async () => {
  expect(await prepareImage(raster, paper(2400, 1800), { removeWhite: false, maxSide: 1200 })).toMatchObject({
    width: 1200,
    height: 900,
  });
  expect(await prepareImage(raster, paper(400, 200, 20), { removeWhite: true })).toMatchObject({ width: 24, height: 24 });
  await expect(prepareImage(raster, paper(400, 200), { removeWhite: true })).rejects.toThrow('There is nothing to use.');
  await expect(prepareImage(raster, new Uint8Array(40), { removeWhite: true })).rejects.toThrow('could not be read');
});

test('of a photographed signature only the ink stays, and a filled stamp on it stays whole', async () => {
  const canvas = createCanvas(640, 320);
  const context = canvas.getContext('2d');
  const light = context.createLinearGradient(0, 0, 640, 0);
  light.addColorStop(0, 'rgb(225 222 215)');
  light.addColorStop(1, 'rgb(140 138 130)');
  context.fillStyle = light;
  context.fillRect(0, 0, 640, 320);
  context.fillStyle = 'rgb(20 30 90)';
  context.fillRect(40, 100, 500, 4);
  context.fillStyle = 'rgb(160 30 40)';
  context.fillRect(340, 120, 200, 150);
  const { png } = await prepareImage(raster, canvas.toBuffer('image/png'), { removeWhite: true });
  const picture = await loadImage(png);
  expect([picture.width, picture.height]).toEqual([504, 174]);
  const left = createCanvas(504, 174).getContext('2d');
  left.drawImage(picture, 0, 0);
  const opaque = left.getImageData(0, 0, 504, 174).data.filter((level, at) => at % 4 === 3 && level === 255);
  expect(opaque).toHaveLength(500 * 4 + 200 * 150);
});

test('a tap on the pad is a dot with room around it', async () => {
  const strokes = [{ points: [{ x: 100, y: 100, pressure: 0.5, time: 0 }] }];
  const picture = await renderStrokes(raster, strokes, { width: 560, height: 180, color: [0, 0, 0], penWidth: 2.8, scale: 2 });
  expect(picture).toMatchObject({ width: 18, height: 18 });
});

test('a long text keeps its size on the page, with fewer pixels', async () => {
  const picture = await renderTextBlock(raster, 'a\n'.repeat(99), {
    fontSize: 12,
    color: [0, 0, 0],
    family: 'sans-serif',
    scale: 4,
  });
  expect(picture).toMatchObject({ height: 4800, pointHeight: (100 * 63 + 24) / 4 });
});

test('a loop that ends where it began stays a loop', () => {
  const loop = smoothStroke([
    [0, 0],
    [40, 0],
    [40, 40],
    [0, 40],
    [0, 0],
  ]);
  expect(Math.max(...loop.map(([x]) => x))).toBe(40);
});
