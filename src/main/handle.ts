// How a module of the main process answers a request of the page: first who sends it is checked, then what it holds.
import type { z } from 'zod';
import type { FileAnswer, Requests, Sender } from '../desktop/types';
import { CHANNEL_PREFIX } from '../shared/bridgeMessages';
import { REFUSED_CHOICES } from '../shared/errorCodes';
import { requests, type Answer, type Channel, type Payload } from '../shared/requests';
import { START_PAGE } from './installProtocol';
import { logFailure } from './logFailure';
import { plainFailure } from './plainFailure';

type Result<C extends Channel> = Answer<C> | (Answer<C> extends ArrayBuffer ? FileAnswer : never);

/** `run` is called only for the application window's top frame, and with a payload that passed its schema. */
export type Handle = <C extends Channel>(channel: C, run: (payload: Payload<C>) => Result<C> | Promise<Result<C>>) => void;

/** `allowedId` answers the id of the application window's page, or nothing while there is no window. */
export function createHandle(runtime: Requests, allowedId: () => number | undefined): Handle {
  return (channel, run) =>
    runtime.handle(CHANNEL_PREFIX + channel, async (payload, sender) => {
      assertIpcSender(sender, allowedId());
      try {
        return await run(parseIpcPayload(requests[channel].payload, payload) as Payload<typeof channel>);
      } catch (error) {
        const told = plainFailure(error);
        if (hasCause(told)) logFailure(channel, told);
        throw told;
      }
    });
}

const hasCause = (error: unknown) => error instanceof Error && error.cause !== undefined;

function assertIpcSender({ pageId, url, isTopFrame }: Sender, allowedId: number | undefined): void {
  if (pageId !== allowedId || !isTopFrame || !url?.startsWith(START_PAGE)) throw new Error('Access denied.');
}

/** The validator's words are for developers, and stand behind a sentence for the user. A schema's own text is one already. */
function parseIpcPayload(schema: z.ZodType, payload: unknown): unknown {
  const { success, data, error } = schema.safeParse(payload);
  if (success) return data;
  const problems = error.issues.map(({ path, message }) => (path.length ? `${message} (${path.join('.')})` : message));
  const sentence = error.issues.find(({ message }) => message.endsWith('.'))?.message ?? REFUSED_CHOICES;
  throw new Error(`${sentence} (${problems.join('; ')})`);
}
