// One running program a user-data folder: a later start hands its command line to the first one, through a socket in that folder.
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { closeSync, lstatSync, openSync, rmSync } from 'node:fs';
import { createConnection, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { json, text } from 'node:stream/consumers';
import type { Dispose, Instance } from './types';

const SOCKET = 'instance';
const TAKEN = 'taken';
const ANSWER_LIMIT_MS = 20_000;

/** Drives of Windows servers, and those over SSH, hold no sockets. Ours then lies with the others of the user's session. */
function socketOfSession(folder: string): string {
  const { XDG_RUNTIME_DIR } = process.env;
  if (!XDG_RUNTIME_DIR) throw new Error(`The drive of the data folder ${folder} holds no sockets. PELLIX_DATA can name another.`);
  return join(XDG_RUNTIME_DIR, `pellix-pdf-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`);
}

/**
 * Answers the function that gives the lock back, or what this instance is when another one has taken `argv`. One that is ending
 * answers false to `onSecond`, and the later start then takes its place. A socket at which nobody listens is left over from a
 * killed run, or belongs to another computer that shares the folder: `isLeftOver` tells.
 */
export async function lockInstance(
  folder: string,
  argv: string[],
  onSecond: (argv: string[]) => boolean,
  isLeftOver: () => Promise<boolean> = async () => true,
): Promise<Dispose | Exclude<Instance, 'first'>> {
  // A socket's path holds about 100 bytes. Through the open folder it is short, however deep that lies.
  const descriptor = openSync(folder, 'r');
  const shared = join(process.platform === 'linux' ? `/proc/self/fd/${descriptor}` : folder, SOCKET);
  let path = shared;
  // It may have a number behind its name, as in ":1.0".
  const screen = (process.env.DISPLAY ?? '').replace(/\.\d+$/, '');
  for (let tries = 0; tries < 10; tries++) {
    const server = createServer({ allowHalfOpen: true }, connection => void takeOver(connection, screen, onSecond)).unref();
    try {
      await once(server.listen(path), 'listening');
      const unlock = () => void server.close(() => closeSync(descriptor));
      // Of another computer this socket tells nothing.
      if (path === shared || (await isLeftOver())) return unlock;
      unlock();
      return 'second';
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') {
        if (path !== shared) throw error;
        path = socketOfSession(folder);
        continue;
      }
    }
    const takenOn = await handOver(path, argv, isLeftOver);
    if (takenOn === undefined) continue;
    closeSync(descriptor);
    return [screen, ''].includes(takenOn) ? 'second' : 'second, on another screen';
  }
  throw new Error('The program is already running, but does not answer.');
}

async function takeOver(connection: Socket, screen: string, onSecond: (argv: string[]) => boolean): Promise<void> {
  try {
    connection.on('error', () => {}); // the later start has left; it tells its own user
    const argv = await json(connection.iterator({ destroyOnReturn: false }));
    connection.end(Array.isArray(argv) && onSecond(argv.map(String)) ? TAKEN + screen : '');
  } catch {
    connection.destroy();
  }
}

/** The screen of the instance that has taken it, if it tells; undefined when there is none. The socket of a killed run is then removed. */
async function handOver(path: string, argv: string[], isLeftOver: () => Promise<boolean>): Promise<string | undefined> {
  const before = identity(path);
  const connection = createConnection({ path, timeout: ANSWER_LIMIT_MS });
  connection.on('timeout', () => connection.destroy(new Error('The program is already running, but does not answer.')));
  try {
    const answer = await text(connection.end(JSON.stringify(argv)));
    return answer.startsWith(TAKEN) ? answer.slice(TAKEN.length) : undefined;
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (!code) throw error;
    if (code !== 'ECONNREFUSED') return undefined;
    if (!(await isLeftOver())) return '';
    // Of several starts at once, another may already have put its own socket there.
    if (identity(path) === before) rmSync(path, { force: true });
    return undefined;
  }
}

function identity(path: string): string {
  const status = lstatSync(path, { bigint: true, throwIfNoEntry: false });
  return `${status?.ino} ${status?.ctimeNs}`;
}
