// What the X server knows of the windows on the screen. Under Wayland it knows none of ours.
import { runProgram } from './runProgram';

const idsIn = (text: string) => text.match(/0x[0-9a-f]+/g) ?? [];

async function propertiesOf(id: string, ...names: string[]): Promise<string> {
  return (await runProgram('xprop', ['-id', id, ...names])).output;
}

const belongsTo = (processId: number, properties: string) => new RegExp(`_NET_WM_PID.* = ${processId}$`, 'm').test(properties);

/** The process's window, of several the uppermost. */
export async function findWindow(processId: number): Promise<number | undefined> {
  try {
    const list = await runProgram('xprop', ['-root', '_NET_CLIENT_LIST_STACKING']);
    for (const id of idsIn(list.output).reverse()) {
      if (belongsTo(processId, await propertiesOf(id, '_NET_WM_PID'))) return Number(id);
    }
  } catch {
    // Without xprop, likewise.
  }
  return undefined;
}

/**
 * The bubbles of the process, unless another program is in front. No window manager lists them, so while one has the keyboard
 * no window counts as active, or still that from which it came.
 */
export async function findBubblesInFront(processId: number): Promise<string[]> {
  try {
    const [active] = idsIn((await runProgram('xprop', ['-root', '_NET_ACTIVE_WINDOW'])).output);
    if (Number(active) && !belongsTo(processId, await propertiesOf(active!, '_NET_WM_PID'))) return [];
    const { output } = await runProgram('xwininfo', ['-root', '-children']);
    const named = output.split('\n').filter(line => /^ +0x[0-9a-f]+ "/.test(line));
    const bubbles: string[] = [];
    for (const [id] of named.map(idsIn)) {
      const properties = await propertiesOf(id!, '_NET_WM_PID', 'WM_WINDOW_ROLE');
      if (belongsTo(processId, properties) && properties.includes('"bubble"')) bubbles.push(id!);
    }
    return bubbles;
  } catch {
    return [];
  }
}
