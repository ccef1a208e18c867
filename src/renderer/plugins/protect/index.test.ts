// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { openTab, resetWindow } from '../../../../test/support/fakeWindow';
import { anyDialogOpen } from '../../kit/dialogs/Dialog';
import { queueOf } from '../../state/engine';
import { host } from '../../state/host';
import { activateTab } from '../../state/store';
import plugin from './index';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));
host.activate(plugin);

test.each(['protect.findRedact', 'protect.apply', 'protect.sanitize'])(
  '%s opens no dialog over another document, whose hidden words would seem to be removed',
  async command => {
    resetWindow();
    const [asked, other] = [openTab('asked.pdf'), openTab('other.pdf')];
    activateTab(asked);
    let endChange!: () => void;
    void queueOf(asked).change(() => new Promise<void>(resolve => (endChange = resolve)));
    const opened = host.execute(command);
    activateTab(other);
    endChange();
    await opened;
    expect(anyDialogOpen()).toBe(false);
  },
);
