/*
 * Runs RecentStore together with a real FileStore on a temporary folder that holds the files,
 * recent.json and the thumbnails. Changes go through the store, and the tests then look at the
 * described rows and at the folder of pictures. Some write recent.json by hand to see what the
 * store makes of rows it did not write.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import type { ViewState } from '../../shared/files';
import { FileStore } from './FileStore';
import { RecentStore } from './RecentStore';

const VIEW: ViewState = { page: 3, zoom: 1.5, rotation: 90, layout: 'single' };
/**
 * Eight signature bytes, padded with zeros or cut to the size: png(7) lacks the last one and so is
 * no PNG.
 */
const png = (size = 8) => Buffer.concat([Buffer.of(137, 80, 78, 71, 13, 10, 26, 10)], size);

let folder: string;
let files: FileStore;
let store: RecentStore;
/**
 * Both stores are new while the folder stays, as after a restart. The same path then gets another
 * handle.
 */
function startAgain(): void {
  files = new FileStore();
  store = new RecentStore(folder, files);
}
beforeEach(() => {
  folder = temporaryFolder();
  startAgain();
});

function fileNamed(name: string): string {
  writeFileSync(join(folder, name), '');
  return files.remember(join(folder, name));
}
const names = async () => (await store.recent()).map(file => file.name);
const pictures = () => readdirSync(join(folder, 'thumbnails'));

test('keeps the newest 24 of files that are opened at once, and drops the pictures of the others', async () => {
  const all = Array.from({ length: 30 }, (_, index) => `${index}.pdf`);
  await store.touchRecent(fileNamed('0.pdf'));
  await store.setThumbnail(fileNamed('0.pdf'), png());
  // Nothing waits for these calls. The store's queue runs them in order, and the reading in
  // names() comes after them. Touching '24.pdf' makes a 25th row, so '0.pdf' drops out and its
  // picture goes with it.
  for (const name of all) void store.touchRecent(fileNamed(name));
  expect(await names()).toEqual(all.slice(6).reverse());
  expect(pictures()).toEqual([]);
});

test('a view and a picture keep the order, and move along when the file is opened again', async () => {
  const [a, b] = [fileNamed('a.pdf'), fileNamed('b.pdf')];
  await store.touchRecent(a);
  // 'b.pdf' has no row yet, so its view adds one in front. 'a.pdf' has one, which is changed where
  // it stands.
  await store.setView(b, VIEW);
  await store.setView(a, VIEW);
  await store.setThumbnail(a, png());
  expect(await names()).toEqual(['b.pdf', 'a.pdf']);
  await store.touchRecent(a);
  expect((await store.recent())[0]).toMatchObject({
    handle: a,
    viewState: VIEW,
    thumbnail: 'data:image/png;base64,iVBORw0KGgo=',
  });
  await store.removeRecent(a);
  expect([await names(), pictures()]).toEqual([['b.pdf'], []]);
});

test('a file that is gone comes back with its row', async () => {
  await store.touchRecent(fileNamed('a.pdf'));
  // The row outlives the file. It is only left out while the file cannot be described, and returns
  // at its old place.
  rmSync(join(folder, 'a.pdf'));
  await store.touchRecent(fileNamed('b.pdf'));
  expect(await names()).toEqual(['b.pdf']);
  fileNamed('a.pdf');
  expect(await names()).toEqual(['b.pdf', 'a.pdf']);
});

test('takes only PNG pictures of up to 2,000,000 bytes, and goes on after a failure', async () => {
  const a = fileNamed('a.pdf');
  await store.touchRecent(a);
  await expect(store.setThumbnail(a, png(2_000_001))).rejects.toThrow('Thumbnail is too large.');
  // The size is checked before anything is queued, the signature only while the picture is being
  // saved, so this error arrives as a cause. The next call shows that the queue still runs.
  await expect(store.setThumbnail(a, png(7))).rejects.toMatchObject({ cause: { message: 'Invalid PNG thumbnail.' } });
  await store.setThumbnail(a, png(2_000_000));
  expect(pictures()).toEqual([`${a}.png`]);
});

test('only the pictures that rows name outlast a run', async () => {
  await store.touchRecent(fileNamed('a.pdf'));
  await store.setThumbnail(fileNamed('a.pdf'), png());
  const first = pictures();
  writeFileSync(join(folder, 'thumbnails/left behind.png'), png());
  startAgain();
  await store.tidy();
  expect(pictures()).toEqual(first);
  // The picture is now named after the new handle. The row names this one, so the one from the
  // earlier run is deleted.
  await store.setThumbnail(fileNamed('a.pdf'), png());
  // No row takes up the name, so the picture is deleted by the same change that wrote it.
  await store.setThumbnail(fileNamed('without a row.pdf'), png());
  expect(pictures()).toEqual([`${fileNamed('a.pdf')}.png`]);
});

// The three texts fail at different steps: the first is no JSON, the second no list, and in the
// third no item has a path.
test.each(['{ damaged', '{}', '[null, 7, {}]'])('a list that holds %s is empty', async text => {
  writeFileSync(join(folder, 'recent.json'), text);
  await store.touchRecent(fileNamed('a.pdf'));
  expect(await names()).toEqual(['a.pdf']);
});

test('a view that makes no sense is forgotten, and the file stays', async () => {
  const a = fileNamed('a.pdf');
  // A zoom of null fails the schema, which drops the whole view but not its row.
  const row = { path: files.path(a), lastOpened: 1, viewState: { ...VIEW, zoom: null } };
  writeFileSync(join(folder, 'recent.json'), JSON.stringify([row]));
  expect([await names(), await store.viewOf(a)]).toEqual([['a.pdf'], undefined]);
});

test('the name of a picture cannot lead to another file', async () => {
  const path = files.path(fileNamed('a.pdf'));
  mkdirSync(join(folder, 'thumbnails'));
  writeFileSync(join(folder, 'secret'), 'secret');
  writeFileSync(join(folder, 'recent.json'), JSON.stringify([{ path, lastOpened: 1, thumbnail: '../secret' }]));
  // The base name of '../secret' is 'secret', which differs from what is stored, so the whole row
  // is refused. deleteThumbnail then finds no row and deletes nothing.
  expect(await store.recent()).toEqual([]);
  await store.deleteThumbnail(path);
  expect(readFileSync(join(folder, 'secret'), 'utf8')).toBe('secret');
});
