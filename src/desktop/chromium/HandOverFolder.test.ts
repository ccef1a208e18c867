import { existsSync, mkdirSync, readlinkSync, statSync, writeFileSync } from 'node:fs';
import * as files from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { HandOverFolder } from './HandOverFolder';

vi.mock('node:fs/promises', async load => {
  const real = await load<typeof files>();
  return { ...real, statfs: vi.fn(real.statfs) };
});

const SIZE = 1000;

function prepared() {
  const profile = temporaryFolder();
  const folder = new HandOverFolder(profile);
  folder.prepare();
  onTestFinished(() => folder.delete());
  const way = readlinkSync(join(profile, 'Default/File System'));
  /** What the browser does when the page writes that many bytes. */
  const write = (size: number) => async () => {
    mkdirSync(join(way, '000/t/00'), { recursive: true });
    writeFileSync(join(way, '000/t/00/00000000'), Buffer.alloc(size, 7));
  };
  return { folder, way, write };
}

test('what the page has written arrives whole, and nothing of it stays', async () => {
  const { folder, way, write } = prepared();
  for (const size of [SIZE, 2 * SIZE])
    expect(new Uint8Array((await folder.receive(size, write(size)))!)).toEqual(new Uint8Array(size).fill(7));
  expect(statSync(join(way, '000/t/00/00000000')).size).toBe(0);
});

test("another user's folder of that name is neither emptied nor written to", async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { folder, way, write } = prepared();
  await write(SIZE)();
  const us = vi.spyOn(process, 'getuid').mockReturnValue(process.getuid!() + 1);
  onTestFinished(() => us.mockRestore());
  folder.prepare();
  folder.delete();
  expect(await folder.receive(SIZE, write(SIZE))).toBeUndefined();
  expect(existsSync(join(way, '000/t/00/00000000'))).toBe(true);
  us.mockRestore();
});

test.each([
  { why: 'there is no such memory', before: () => void vi.mocked(files.statfs).mockRejectedValueOnce(new Error('ENOENT')) },
  { why: 'it is full', before: () => void vi.mocked(files.statfs).mockResolvedValueOnce({ bavail: 1, bsize: 4096 } as never) },
  { why: 'another user has taken the name', before: (way: string) => void mkdirSync(way) },
  { why: 'the page could write only a part', written: SIZE - 1 },
])('the data come by another way when $why', async ({ before, written = SIZE }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { folder, way, write } = prepared();
  before?.(way);
  expect(await folder.receive(SIZE, write(written))).toBeUndefined();
});
