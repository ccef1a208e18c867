import { existsSync, mkdirSync, readdirSync, readFileSync, readlinkSync, statSync, writeFileSync } from 'node:fs';
import * as files from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { FileAnswer } from '../types';
import { HandOverFolder } from './HandOverFolder';
import { sendAnswer } from './sendAnswer';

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

test('a snap reads copies in the folder, and nothing of them stays', async () => {
  const { folder, way } = prepared();
  const file = join(temporaryFolder(), 'a.pdf');
  writeFileSync(file, 'from the disk');
  const read: string[] = [];
  const receiver = {
    call: async () => {},
    withObject: async (_: unknown, use: (id: string) => Promise<void>) => use(''),
    page: {
      send: async (_: string, { files: [path] }: { files: string[] }) => read.push(dirname(path!), readFileSync(path!, 'utf8')),
    },
  };
  const answer = [new FileAnswer(file, reading => reading), new Uint8Array(300_000).fill(65).buffer];
  await sendAnswer({ isSnap: true, handOverFolder: folder } as never, receiver as never, 1, answer);
  expect(read).toEqual([way, 'from the disk', way, 'A'.repeat(300_000)]);
  expect(readdirSync(way)).toEqual([]);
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
