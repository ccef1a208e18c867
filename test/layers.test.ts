// Keeps the import directions between the folders of src/, and finds cycles.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join, posix } from 'node:path';
import { expect, test } from 'vitest';
import { programFolder } from '../src/main/programFolder';

const source = join(programFolder, 'src');
const files = readdirSync(source, { recursive: true, encoding: 'utf8' }).filter(file => /(?<!\.test|\.d)\.tsx?$/.test(file));

/** Whose code a folder may run, beside its own and that of shared/. Types may come from anywhere. */
const MAY_IMPORT: Record<string, string[]> = {
  shared: [],
  mupdf: [],
  engine: ['mupdf'],
  desktop: [],
  main: ['desktop', 'mupdf'],
  bridge: [],
  renderer: ['mupdf'],
};
const PLUGIN_LIST = 'renderer/plugins/discoverPlugins.ts';

/** The floors of the two large processes, from the top. A folder uses what is below it, and its own floor one way only. */
const FLOORS: Record<string, string[][]> = {
  renderer: [
    ['main', 'boot'],
    ['plugins'],
    ['frame'],
    ['strip', 'services'],
    ['app'],
    ['viewer', 'text-menu'],
    ['state'],
    ['kit'],
    ['host', 'engine-client', 'geometry', 'bridge'],
  ],
  engine: [
    ['worker', 'engine', 'runtime'],
    ['ops'],
    'annots attachments edit export files forms metadata outline pages redaction reduce search sight text word'.split(' '),
    ['document'],
    ['letters'],
    ['paragraphs'],
    ['content', 'drawn'],
    ['fonts', 'images', 'resources'],
    ['base'],
  ],
};
/** The steps of a call in renderer/engine-client/. What isn't named here lies below them all. */
const CALL_STEPS = [
  ['createEngineClient.ts'],
  ['watchdog.ts', 'receive.ts'],
  ['restart/'],
  ['hand-over/'],
  ['scouts/'],
  ['calls/'],
  ['document/'],
  ['workers/'],
];
/** Arrows within one floor that must not exist, whether or not the other way is taken. */
const NEVER = ['engine/redaction -> engine/pages', 'engine/redaction -> engine/text', 'engine/edit -> engine/text'];

interface Import {
  from: string;
  to: string;
  typeOnly: boolean;
}
const imports: Import[] = files.flatMap(from => {
  const text = readFileSync(join(source, from), 'utf8');
  const found = text.matchAll(/^(?:import|export) (type )?(?:[\w\s,{}*$]+ from )?'([^']+)';|\bimport\('([^']+)'\)/gm);
  return [...found].map(([, type, name, lazy]) => ({ from, to: resolve(from, (name ?? lazy)!), typeOnly: Boolean(type) }));
});
const running = imports.filter(({ typeOnly }) => !typeOnly);
const inside = imports.filter(({ to }) => files.includes(to));
const own = inside.filter(({ typeOnly }) => !typeOnly);

/** A file of src/, or the name of a package. */
function resolve(from: string, name: string): string {
  if (!name.startsWith('.')) return `package:${name}`;
  const path = posix.join(posix.dirname(from), name);
  return (
    ['.ts', '.tsx', '/index.ts', '/index.tsx'].map(ending => path + ending).find(file => existsSync(join(source, file))) ?? path
  );
}
const layerOf = (file: string) => file.split('/')[0]!;
const pluginOf = (file: string) => /^renderer\/plugins\/([^/]+)\//.exec(file)?.[1];
const named = (list: Import[]) => list.map(({ from, to }) => `${from} -> ${to}`);

test('a folder runs only code of the folders below it', () => {
  expect(own.length).toBeGreaterThan(0);
  expect(
    named(own.filter(({ from, to }) => ![layerOf(from), 'shared', ...MAY_IMPORT[layerOf(from)]!].includes(layerOf(to)))),
  ).toEqual([]);
});

/** A file's folder on its floor, as "engine/ops"; each subject of the services is one. */
const roomOf = (file: string) => /^renderer\/services\/[^/]+|^[^/]+\/[^/.]+/.exec(file)![0];
const floorOf = (file: string) => FLOORS[layerOf(file)]!.findIndex(floor => floor.includes(roomOf(file).split('/')[1]!));
const arrowOf = ({ from, to }: Pick<Import, 'from' | 'to'>) => `${roomOf(from)} -> ${roomOf(to)}`;
const betweenRooms = imports.filter(
  ({ from, to }) => files.includes(to) && layerOf(from) in FLOORS && layerOf(to) === layerOf(from) && roomOf(to) !== roomOf(from),
);

test('every folder of the window and of the engine has its floor', () => {
  expect(files.filter(file => layerOf(file) in FLOORS && floorOf(file) < 0)).toEqual([]);
});

test('no arrow runs up a floor, not even for a type', () => {
  expect(named(betweenRooms.filter(({ from, to }) => floorOf(to) < floorOf(from)))).toEqual([]);
});

test('folders of one floor never use each other both ways', () => {
  const used = betweenRooms.filter(({ typeOnly }) => !typeOnly);
  const refused = new Set([...NEVER, ...used.map(({ from, to }) => arrowOf({ from: to, to: from }))]);
  expect(named(used.filter(arrow => refused.has(arrowOf(arrow))))).toEqual([]);
});

test('a call to the engine goes down the steps of its client, and no arrow runs back up', () => {
  const folder = 'renderer/engine-client/';
  const stepOf = (file: string) => CALL_STEPS.findIndex(step => step.some(name => file.startsWith(folder + name)));
  const steps = inside.filter(({ from, to }) => from.startsWith(folder) && stepOf(to) >= 0);
  expect(steps.length).toBeGreaterThan(0);
  expect(named(steps.filter(({ from, to }) => stepOf(from) < 0 || stepOf(from) > stepOf(to)))).toEqual([]);
});

test('only the list that starts them names a plugin', () => {
  expect(
    named(imports.filter(({ from, to }) => pluginOf(to) && pluginOf(to) !== pluginOf(from) && from !== PLUGIN_LIST)),
  ).toEqual([]);
});

test('the PDF library is loaded only with its repairs', () => {
  expect(named(running.filter(({ from, to }) => to === 'package:mupdf' && from !== 'mupdf/library.ts'))).toEqual([]);
});

test('no modules import each other in a circle, not even for a type', () => {
  const done = new Set<string>();
  const circles: string[] = [];
  const visit = (file: string, path: string[]) => {
    if (path.includes(file)) circles.push([...path.slice(path.indexOf(file)), file].join(' -> '));
    if (done.has(file)) return;
    done.add(file);
    for (const { from, to } of inside) if (from === file) visit(to, [...path, file]);
  };
  for (const file of files) visit(file, []);
  expect(circles).toEqual([]);
});
