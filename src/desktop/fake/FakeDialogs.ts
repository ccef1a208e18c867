// Dialogs whose answers a test writes down beforehand.
import type { Dialogs, FolderOptions, MessageOptions, OpenOptions, SaveOptions } from '../types';

/** An answer, or a function that gives it while the dialog is open. */
type Scripted<T> = T | (() => T | Promise<T>);

export class FakeDialogs implements Dialogs {
  /** A message box is answered by the label of a button. */
  readonly answers = {
    open: [] as Scripted<string[]>[],
    folder: [] as Scripted<string | undefined>[],
    save: [] as Scripted<string | undefined>[],
    message: [] as Scripted<string>[],
  };
  readonly shown = {
    open: [] as OpenOptions[],
    folder: [] as FolderOptions[],
    save: [] as SaveOptions[],
    message: [] as MessageOptions[],
  };

  open(options: OpenOptions) {
    return answer(options, this.shown.open, this.answers.open);
  }
  folder(options: FolderOptions) {
    return answer(options, this.shown.folder, this.answers.folder);
  }
  save(options: SaveOptions) {
    return answer(options, this.shown.save, this.answers.save);
  }

  async message(options: MessageOptions) {
    const label = await answer(options, this.shown.message, this.answers.message);
    if (!options.buttons.includes(label)) throw new Error(`"${options.message}" has no button "${label}".`);
    return options.buttons.indexOf(label);
  }
}

async function answer<Options, T>(options: Options, shown: Options[], answers: Scripted<T>[]): Promise<T> {
  shown.push(options);
  if (!answers.length) throw new Error(`A dialog that the test did not expect: ${JSON.stringify(options)}`);
  const next = answers.shift();
  return typeof next === 'function' ? (next as () => T)() : (next as T);
}
