// Shows zenity's dialogs, and those of other programs, over the application's window.
import { showGtkDialog } from './gtkDialog';
import { runProgram, type Outcome, type Program } from './runProgram';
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
    // Without a window to belong to, the dialog stands on its own.
    const modal = (windowId?: number) => (windowId ? ['--modal', `--attach=${windowId}`] : []);
    const outcome = await this.show('zenity', windowId => [...args, ...modal(windowId)], signal);
    if (!outcome) return { accepted: false, text: '' };
    const { code, output, complaints } = outcome;
    // Without a display it ends as if the user had cancelled.
    if (code === null || code > 1 || /open display/.test(complaints))
      throw new Error(`The dialog could not be shown. ${complaints}`.trim());
    return { accepted: code === 0, text: output.replace(/\n$/, '') };
  }

  /** Any program's dialog. Answers nothing when it was taken back. */
  async show(
    program: Program,
    argumentsFor: (windowId: number | undefined) => string[],
    signal?: AbortSignal,
  ): Promise<Outcome | undefined> {
    const parent = this.parent();
    const dialog = new AbortController();
    this.open.add(dialog);
    parent?.setCovered(true);
    try {
      const windowId = parent && (await findWindow(parent.processId));
      const takenBack = signal ? AbortSignal.any([signal, dialog.signal]) : dialog.signal;
      const args = argumentsFor(windowId);
      // Only an X11 dialog can belong to an X11 window. And under Wayland, GTK at once deselects the name that it proposes: what
      // is typed would only be added to it.
      const backend = windowId || args.includes('--save') ? { GDK_BACKEND: 'x11,*' } : {};
      const options = { env: { ...(await utf8Locale()), ...backend }, signal: takenBack };
      const outcome = (await showGtkDialog(args, options)) ?? (await runProgram(program, args, options));
      return takenBack.aborted ? undefined : outcome;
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
