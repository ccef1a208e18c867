// How a module of the main process answers a request of the page.
import type { FileAnswer } from '../desktop/types';
import type { Answer, Channel, Payload } from '../shared/requests';

type Result<C extends Channel> = Answer<C> | (Answer<C> extends ArrayBuffer ? FileAnswer : never);

/** `run` is called only for the application window's top frame, and with a payload that passed its schema. */
export type Handle = <C extends Channel>(channel: C, run: (payload: Payload<C>) => Result<C> | Promise<Result<C>>) => void;
