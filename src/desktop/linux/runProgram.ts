// Runs one of the system's programs: always with a list of arguments, never through a shell.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';

export interface Outcome {
  /** Null when it crashed or was ended. */
  code: number | null;
  output: string;
  complaints: string;
}

export interface RunOptions {
  input?: Uint8Array[];
  env?: NodeJS.ProcessEnv;
  signal?: AbortSignal;
}

/** The Debian package of each program that we call. */
const PACKAGES = {
  // The system's, since another one on the PATH may lack GTK.
  '/usr/bin/python3': 'python3-gi',
  gdbus: 'libglib2.0-bin',
  locale: 'libc-bin',
  lp: 'cups-client',
  lpstat: 'cups-client',
  'xdg-open': 'xdg-utils',
  xprop: 'x11-utils',
  xwininfo: 'x11-utils',
  zenity: 'zenity',
};

export type Program = keyof typeof PACKAGES;

export async function runProgram(program: Program, args: string[], options: RunOptions = {}): Promise<Outcome> {
  const { input = [], env, signal } = options;
  const child = spawn(program, args, { env: { ...process.env, ...env } });
  await started(child, program);
  const stop = () => child.kill();
  if (signal?.aborted) stop();
  signal?.addEventListener('abort', stop);
  // A program that leaves before it has read its input says why in its exit code.
  pipeline(Readable.from(input), child.stdin).catch(() => {});
  const [[code], output, complaints] = await Promise.all([once(child, 'exit'), text(child.stdout), text(child.stderr)]);
  signal?.removeEventListener('abort', stop);
  return { code: code as number | null, output, complaints: complaints.trim() };
}

/** For a program that may go on for as long as the user likes, and outlive us. Answers its exit code, if that comes soon. */
export async function startProgram(program: Program, args: string[]): Promise<number | undefined> {
  const child = spawn(program, args, { stdio: 'ignore', detached: true });
  await started(child, program);
  try {
    const [code] = await once(child, 'exit', { signal: AbortSignal.timeout(1500) });
    return code as number;
  } catch {
    child.unref();
    return undefined;
  }
}

async function started(child: NodeJS.EventEmitter, program: Program): Promise<void> {
  try {
    await once(child, 'spawn');
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code !== 'ENOENT') throw cause;
    throw new Error(`This needs the program "${program}". Install the package "${PACKAGES[program]}" and try again.`, { cause });
  }
}
