// Runs programs from a small process of their own. Node starts one by copying the calling process, and a check's holds
// several engines: started from there, the other readers took more time to start than to work.
import { spawn, type ChildProcess } from 'node:child_process';

export interface Ending {
  /** The exit code, a name such as "ENOENT" for a program that did not start, or null for one that ran out of time. */
  code: number | string | null;
  output: Buffer;
  complaints: string;
}

const LAUNCHER = `
  process.on('message', ({ id, program, args, timeout }) => {
    child_process.execFile(program, args, { timeout, encoding: 'buffer', maxBuffer: 2 ** 30 }, (error, output, complaints) =>
      process.send({ id, code: error ? error.code : 0, output, complaints: complaints.toString() }),
    );
  });
  process.on('disconnect', () => process.exit());
`;

const waiting = new Map<number, (ending: Ending) => void>();
let launcher: ChildProcess | undefined;
let lastId = 0;

export function launch(program: string, args: string[], timeout: number): Promise<Ending> {
  launcher ??= startLauncher();
  launcher.channel!.ref();
  launcher.send({ id: ++lastId, program, args, timeout });
  return new Promise(resolve => waiting.set(lastId, resolve));
}

/** It keeps this process alive only while a program runs. */
function startLauncher(): ChildProcess {
  const child = spawn(process.execPath, ['-e', LAUNCHER], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    serialization: 'advanced',
  });
  child.unref();
  return child.on('message', ({ id, ...ending }: Ending & { id: number }) => {
    waiting.get(id)!(ending);
    waiting.delete(id);
    if (waiting.size === 0) child.channel!.unref();
  });
}
