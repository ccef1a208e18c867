// Shows one of zenity's dialogs over the application's window.
import { runProgram } from './runProgram';
import { utf8Locale } from './utf8Locale';
import { findWindow } from './windowList';

/** The window that a dialog belongs to. */
export interface DialogParent {
  processId: number;
  setCovered(value: boolean): void;
}

export interface ZenityAnswer {
  /** The dialog's main button was chosen. */
  accepted: boolean;
  /** What was chosen or typed, or the label of an extra button. */
  text: string;
}

export class Zenity {
  private readonly open = new Set<AbortController>();

  constructor(private readonly parent: () => DialogParent | undefined) {}

  /** Values must stand in one argument with their option, so that none can become an option itself. */
  async ask(args: string[], signal?: AbortSignal): Promise<ZenityAnswer> {
    const parent = this.parent();
    const dialog = new AbortController();
    this.open.add(dialog);
    parent?.setCovered(true);
    try {
      // Without a window to belong to, the dialog stands on its own.
      const windowId = parent && (await findWindow(parent.processId));
      const modal = windowId ? ['--modal', `--attach=${windowId}`] : [];
      const takenBack = signal ? AbortSignal.any([signal, dialog.signal]) : dialog.signal;
      const { code, output, complaints } = await runProgram('zenity', [...args, ...modal], {
        env: await utf8Locale(),
        signal: takenBack,
      });
      if (takenBack.aborted) return { accepted: false, text: '' };
      // Without a display it ends as if the user had cancelled.
      if (code === null || code > 1 || /open display/.test(complaints))
        throw new Error(`The dialog could not be shown. ${complaints}`.trim());
      return { accepted: code === 0, text: output.replace(/\n$/, '') };
    } finally {
      this.open.delete(dialog);
      if (!this.open.size) parent?.setCovered(false);
    }
  }

  /** They answer as if the user had cancelled. */
  closeAll(): void {
    for (const dialog of this.open) dialog.abort();
  }
}
