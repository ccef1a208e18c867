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
const own = running.filter(({ to }) => files.includes(to));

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

test('only the list that starts them names a plugin', () => {
  expect(
    named(imports.filter(({ from, to }) => pluginOf(to) && pluginOf(to) !== pluginOf(from) && from !== PLUGIN_LIST)),
  ).toEqual([]);
});

test('the PDF library is loaded only with its repairs', () => {
  expect(named(running.filter(({ from, to }) => to === 'package:mupdf' && from !== 'mupdf/library.ts'))).toEqual([]);
});

test('no modules import each other in a circle', () => {
  const done = new Set<string>();
  const circles: string[] = [];
  const visit = (file: string, path: string[]) => {
    if (path.includes(file)) circles.push([...path.slice(path.indexOf(file)), file].join(' -> '));
    if (done.has(file)) return;
    done.add(file);
    for (const { from, to } of own) if (from === file) visit(to, [...path, file]);
  };
  for (const file of files) visit(file, []);
  expect(circles).toEqual([]);
});
