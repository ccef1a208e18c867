// The script that gives the page its bridge object.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { BridgeMember } from '../../shared/bridgeMessages';
import { events, requests } from '../../shared/requests';
import { programFolder } from '../programFolder';

const members = [
  ...Object.entries(requests).map(([channel, { member, names }]): BridgeMember => ({
    kind: 'request',
    path: member,
    channel,
    names,
  })),
  ...Object.entries(events).map(([channel, { member }]): BridgeMember => ({ kind: 'event', path: member, channel, names: [] })),
];

let script: Promise<string> | undefined;
/** One for all windows of a run, also when the program is updated meanwhile. */
export const bridgeScript = () => (script ??= makeScript());

/** The members go along as data, so that the page need not load the table with its schemas. */
async function makeScript(): Promise<string> {
  const bundle = await readFile(join(programFolder, 'dist/bridge.js'), 'utf8');
  return `(() => {\n${bundle}\nbridge.installBridge(${JSON.stringify(members)});\n})();`;
}
