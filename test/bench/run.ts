// npm run bench [-- NAME…]: prints the figures of all benchmarks, or of the named ones, as JSON.
// A benchmark is a file NAME.bench.ts beside this one, whose default export answers its figures.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { programFolder } from '../../src/main/programFolder';
import type { Figures } from './measure';

const all = readdirSync(join(programFolder, 'test/bench')).flatMap(file => /^(.+)\.bench\.ts$/.exec(file)?.[1] ?? []);
const results: Record<string, Figures> = {};
for (const name of process.argv.length > 2 ? process.argv.slice(2) : all) {
  console.error(`Measuring ${name}…`);
  const { default: measure } = (await import(`./${name}.bench.ts`)) as { default(): Promise<Figures> };
  results[name] = await measure();
}
console.log(JSON.stringify(results, (_, value) => (typeof value === 'number' ? Number(value.toPrecision(4)) : value), 2));
process.exit();
