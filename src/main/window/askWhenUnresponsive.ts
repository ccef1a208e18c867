// A page that hangs can't agree to be closed, so the user is asked instead.
import type { AppWindow, Dialogs } from '../../desktop/types';
import { APP_NAME } from '../product';

const WAIT = 0;

export function askWhenUnresponsive(window: AppWindow, dialogs: Dialogs): void {
  let question: AbortController | undefined;

  async function ask(): Promise<void> {
    // One question at a time: further reports of the same hang are ignored while it is open.
    if (question) return;
    question = new AbortController();
    try {
      const answer = await dialogs.message({
        type: 'warning',
        message: `${APP_NAME} is not responding.`,
        detail: 'If you close it, unsaved work is offered at the next start as it was in its last recovery copy.',
        buttons: ['Wait', 'Close'],
        defaultId: WAIT,
        cancelId: WAIT,
        signal: question.signal,
      });
      // A normal close would wait for the page's answer in `MainWindow`, which a hanging page
      // can't give.
      if (answer !== WAIT) window.destroy();
    } finally {
      // Cleared after a failure too, or a later hang would never be asked about.
      question = undefined;
    }
  }

  window.on('unresponsive', () => void ask().catch(console.error));
  window.on('responsive', () => question?.abort());
}
