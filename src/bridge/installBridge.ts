// Runs in every frame before its own scripts: guards it, and gives the top frame the one object that reaches the main process.
import { COVERED_EVENT, RECEIVER_NAME, SEND_NAME, type BridgeMember, type PageNotice } from '../shared/bridgeMessages';
import { createBridge } from './createBridge';
import { createCover } from './createCover';
import { confineFrame, guardDocument } from './guardDocument';
import { guardInput } from './guardInput';
import { Messenger } from './Messenger';
import { wakeSpellCheckerOnDemand } from './wakeSpellChecker';

export function installBridge(members: BridgeMember[]): void {
  const send = Reflect.get(globalThis, SEND_NAME) as (message: string) => void;
  Reflect.deleteProperty(globalThis, SEND_NAME);
  confineFrame();
  if (window !== window.top) return;

  const messenger = new Messenger(send);
  const setCovered = createCover();
  messenger.listen(COVERED_EVENT, value => setCovered(value === true));

  const tell = (notice: PageNotice) => send(JSON.stringify(notice));
  guardDocument(url => tell({ kind: 'blocked', url }));
  guardInput(shortcut => tell({ kind: 'shortcut', shortcut }));
  const tellSize = () => tell({ kind: 'resized', screen: { width: screen.availWidth, height: screen.availHeight } });
  addEventListener('resize', tellSize);
  tellSize();
  addEventListener('blur', () => tell({ kind: 'blurred' }));
  wakeSpellCheckerOnDemand();

  Object.defineProperty(globalThis, RECEIVER_NAME, { value: messenger, configurable: true });
  Object.defineProperty(globalThis, 'pellix', { value: createBridge(members, messenger) });
}
