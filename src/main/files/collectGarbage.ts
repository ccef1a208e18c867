// Frees large buffers that nobody reads any more. A process that has nothing to do would keep a saved file's copies for good.
import { setTimeout as sleep } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

let collect: (() => void) | undefined;

export function collectGarbage(): void {
  if (!collect) {
    setFlagsFromString('--expose-gc');
    collect = runInNewContext('gc') as () => void;
  }
  collect();
}

/** Once whoever has asked for `work` has let go of it, too. */
export async function collectAfter<T>(work: Promise<T>): Promise<T> {
  try {
    return await work;
  } finally {
    void sleep(500, undefined, { ref: false }).then(collectGarbage);
  }
}
