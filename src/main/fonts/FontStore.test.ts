import { mkdirSync, readFileSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { create, type Font } from 'fontkit';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { LARGEST_FONT } from '../../shared/limits';
import { buildFont, checksum, type FontTable } from '../../shared/text/buildFont';
import { programFolder } from '../programFolder';
import { FontStore } from './FontStore';

const realFont = (style: string) =>
  readFileSync(join(programFolder, `node_modules/pdfjs-dist/standard_fonts/LiberationSans-${style}.ttf`));
const words = (...numbers: number[]) => Buffer.from(new Uint16Array(numbers).buffer).swap16();

/** A font of nothing but a naming table, and maybe `others`. `names` holds texts by name ID. */
function fontNamed(names: Record<number, string>, ...others: FontTable[]): Buffer {
  const texts = Object.values(names).map(text => Buffer.from(text, 'utf16le').swap16());
  const records = Object.keys(names).map((id, index) =>
    words(3, 1, 0x409, Number(id), texts[index]!.length, Buffer.concat(texts.slice(0, index)).length),
  );
  const data = Buffer.concat([words(0, texts.length, 6 + 12 * texts.length), ...records, ...texts]);
  return Buffer.from(buildFont('OTTO', [...others, { tag: 'name', data }]));
}

const recordsOf = (font: Buffer, at = 0) => Array.from({ length: font.readUInt16BE(at + 4) }, (_, index) => at + 12 + 16 * index);

/** Whole fonts behind each other; their tables' offsets count from the start of the file. */
function collectionOf(...fonts: Buffer[]): Buffer {
  const file = Buffer.concat([Buffer.from('ttcf'), words(1, 0, 0, fonts.length), Buffer.alloc(4 * fonts.length), ...fonts]);
  let start = 12 + 4 * fonts.length;
  fonts.forEach((font, index) => {
    file.writeUInt32BE(start, 12 + 4 * index);
    for (const record of recordsOf(file, start)) file.writeUInt32BE(file.readUInt32BE(record + 8) + start, record + 8);
    start += font.length;
  });
  return file;
}

let folder: string;
beforeEach(() => {
  folder = temporaryFolder();
});

function install(name: string, bytes: Buffer | string): string {
  const path = join(folder, name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, bytes, { mode: 0o755 });
  return path;
}
const listed = async (store = new FontStore('linux', [folder])) =>
  (await store.list()).map(({ family, style }) => `${family}, ${style}`);

test('a face of a collection becomes a sound font of its own', async () => {
  install('three.ttc', collectionOf(realFont('Regular'), realFont('Bold'), realFont('Italic')));
  const store = new FontStore('linux', [folder]);
  expect(await listed(store)).toEqual(['Liberation Sans, Bold', 'Liberation Sans, Italic', 'Liberation Sans, Regular']);

  const [face, original] = [await store.read((await store.list())[0]!.handle), realFont('Bold')];
  const tagsAndChecksums = (font: Buffer) => recordsOf(font).map(record => font.toString('hex', record, record + 8));
  const outlineOfG = (font: Buffer) => (create(font) as Font).glyphForCodePoint(103).path.toSVG();
  expect(face.subarray(0, 12)).toEqual(original.subarray(0, 12));
  expect(tagsAndChecksums(face)).toEqual(tagsAndChecksums(original));
  expect(checksum(face)).toBe(0xb1b0afba);
  expect(outlineOfG(face)).toBe(outlineOfG(original));
});

test('a font file is answered as it is, while it is the font that was listed', async () => {
  const path = install('one.TTF', realFont('Regular'));
  const store = new FontStore('linux', [folder]);
  const [[font], again] = await Promise.all([store.list(), store.list()]);
  expect(again).toEqual([font]);
  expect((await store.read(font!.handle)).equals(realFont('Regular'))).toBe(true);
  await expect(store.read('unknown')).rejects.toThrow('Font is no longer available. Refresh the font list.');
  truncateSync(path, 64 * 2 ** 20 + 1);
  await expect(store.read(font!.handle)).rejects.toThrow('Font file is too large.');
});

test.each([
  { bytes: fontNamed({ 1: 'A' }), message: 'Font is no longer available.' },
  { bytes: collectionOf(), message: 'Font collection is damaged.' },
  { bytes: Buffer.from('%!PS-AdobeFont-1.0'), message: 'Not a TrueType or OpenType font.' },
  { bytes: collectionOf(fontNamed({}), Buffer.from(buildFont('true', []))), message: 'Font is damaged.' },
  { bytes: collectionOf(fontNamed({}), fontNamed({ 1: 'Cut' })).subarray(0, -4), message: 'Font file ends too early.' },
])('a collection that has changed since the list: $message', async ({ bytes, message }) => {
  install('two.otc', collectionOf(fontNamed({ 1: 'A' }), fontNamed({ 1: 'B' })));
  const store = new FontStore('linux', [folder]);
  const [, second] = await store.list();
  install('two.otc', bytes);
  await expect(store.read(second!.handle)).rejects.toThrow(message);
});

test('lists what PDF text can be set in, at most four folders deep, without links, hidden families and damaged files', async () => {
  install('1/2/3/4/deep.otf', fontNamed({ 6: 'Deep-PostScript' }));
  symlinkSync(install('1/2/3/4/5/too deep.otf', fontNamed({ 1: 'Too deep' })), join(folder, 'link.otf'));
  install('nameless.otf', fontNamed({ 2: 'Bold' }));
  install('hidden.otf', fontNamed({ 1: '.System' }));
  install('other.woff', fontNamed({ 1: 'Other kind' }));
  install('damaged.ttf', realFont('Bold').subarray(0, 100));
  install('variable.otf', fontNamed({ 1: 'Variable' }, { tag: 'CFF2', data: new Uint8Array(4) }));
  install('large.otf', fontNamed({ 1: 'Large' }, { tag: 'CFF ', data: new Uint8Array(LARGEST_FONT) }));
  expect(await listed()).toEqual(['Deep-PostScript, Regular', 'Unknown, Bold']);
});

test.each([
  { platform: 'linux', rows: ['Big Sans, Black', 'Big Sans, Bold'] },
  { platform: 'darwin', rows: ['Big Sans, Bold', 'Big Sans, Black', 'BigSans, Bold', 'BigSans, Black'] },
])('the rows on $platform', async ({ platform, rows }) => {
  for (const style of ['Bold', 'Black']) install(`${style}.otf`, fontNamed({ 1: 'Big Sans', 2: style }));
  expect(await listed(new FontStore(platform, [folder]))).toEqual(rows);
});

test("on Linux, fontconfig's index is asked first, and the folders are searched without it", async () => {
  vi.stubEnv('PATH', join(folder, 'bin')).stubEnv('HOME', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  install('.local/share/fonts/own.otf', fontNamed({ 1: 'Own' }));
  expect(await listed(new FontStore('linux'))).toContain('Own, Regular');
  const indexed = install('indexed', fontNamed({ 1: 'Indexed' }));
  install('bin/fc-list', `#!/bin/sh\nprintf '%s\\n' '${indexed}' '${indexed}' '${install('type1.pfb', '%!PS-AdobeFont-1.0')}'`);
  expect(await listed(new FontStore('linux'))).toEqual(['Indexed, Regular']);
});
