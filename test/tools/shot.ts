// npm run shot -- [FILE…] OUT.png [--mode NAME] [--size WxH] [--theme light|dark]: a picture of the window, which is never shown.
import { writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { pictureOfWindow } from './pictureOfWindow';

const USAGE = 'Usage: npm run shot -- [FILE…] OUT.png [--mode NAME] [--size WxH] [--theme light|dark]';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    mode: { type: 'string' },
    size: { type: 'string', default: '1440x900' },
    theme: { type: 'string', default: 'light' },
  },
});
const files = positionals.map(path => resolve(path));
const output = files.pop();
const [width, height] = values.size.split('x').map(Number);
if (!output?.endsWith('.png') || !width || !height || !['light', 'dark'].includes(values.theme)) {
  console.error(USAGE);
  process.exit(1);
}

writeFileSync(output, await pictureOfWindow({ files, width, height, mode: values.mode, settings: { theme: values.theme } }));
