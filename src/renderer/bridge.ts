// The page's one way to the main process. The object is there before any script of the page runs.
import type { Bridge } from '../shared/requests';

/** Looks each member up when it is used, so that a test can put its own object in place of `pellix`. */
export const bridge = new Proxy({} as Bridge, { get: (_, member) => Reflect.get(Reflect.get(globalThis, 'pellix'), member) });
