// Takes calls from a port and runs them one at a time.
import type { FromWorker, ToWorker } from '../../shared/engineProtocol';

export interface EnginePort {
  post(message: FromWorker, transfers?: Transferable[]): void;
  listen(handler: (message: ToWorker) => void): void;
}

export function startEngine(port: EnginePort): void {
  port.listen(message => {
    if (message.type === 'call') port.post({ id: message.id, ok: false, error: `Unknown engine operation: ${message.method}` });
  });
}
