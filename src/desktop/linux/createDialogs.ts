// The system's file dialogs and message boxes, as zenity shows them.
import type { Dialogs, FileFilter, MessageOptions } from '../types';
import type { Zenity } from './Zenity';

/** No path holds two slashes in a row. */
const SEPARATOR = '//|//';
const LONGEST_TEXT = 1500;

export function createDialogs(zenity: Pick<Zenity, 'ask'>, appName: string): Dialogs {
  async function choose(title: string, args: string[]): Promise<string[]> {
    const { accepted, text } = await zenity.ask(['--file-selection', `--title=${title}`, `--separator=${SEPARATOR}`, ...args]);
    return accepted && text ? text.split(SEPARATOR) : [];
  }

  return {
    open: ({ title = 'Open', defaultPath, filters = [], multiple }) =>
      choose(title, [...(multiple ? ['--multiple'] : []), ...startInside(defaultPath), ...filters.map(filterOption)]),

    async folder({ title = 'Choose a folder', defaultPath }) {
      const [path] = await choose(title, ['--directory', ...startInside(defaultPath)]);
      return path;
    },

    async save({ title = 'Save', defaultPath, filters = [] }) {
      const [path] = await choose(title, [
        '--save',
        '--confirm-overwrite',
        ...startAt(defaultPath),
        ...filters.map(filterOption),
      ]);
      return path;
    },

    message: options => showMessage(zenity, appName, options),
  };
}

function startAt(path: string | undefined): string[] {
  return path ? [`--filename=${path}`] : [];
}

/** With the slash, the dialog starts inside the folder. */
function startInside(folder: string | undefined): string[] {
  return startAt(folder?.replace(/\/?$/, '/'));
}

function filterOption({ name, extensions }: FileFilter): string {
  const inAnyCase = (extension: string) =>
    extension.replace(/[a-z]/gi, letter => `[${letter.toLowerCase()}${letter.toUpperCase()}]`);
  const patterns = extensions.map(extension => (extension === '*' ? '*' : `*.${inAnyCase(extension)}`));
  return `--file-filter=${name} | ${patterns.join(' ')}`;
}

/** A box has a main button, one that cancels, and extra buttons, which answer with their label. */
async function showMessage(zenity: Pick<Zenity, 'ask'>, title: string, options: MessageOptions): Promise<number> {
  const { type, message, detail, buttons, defaultId = 0, cancelId = buttons.length - 1, signal } = options;
  const text = fitToBox(detail ? `${message}\n\n${detail}` : message);
  const box = [`--title=${title}`, `--text=${text}`, '--no-markup', '--width=440'];
  if (buttons.length < 2) {
    await zenity.ask([type === 'question' ? '--info' : `--${type}`, ...box, `--ok-label=${buttons[0] ?? 'OK'}`], signal);
    return 0;
  }
  const mainId = defaultId === cancelId ? buttons.findIndex((_, id) => id !== cancelId) : defaultId;
  const extras = buttons.filter((_, id) => id !== mainId && id !== cancelId);
  const answer = await zenity.ask(
    [
      '--question',
      ...box,
      `--icon-name=dialog-${type === 'info' ? 'information' : type}`,
      `--ok-label=${buttons[mainId]}`,
      `--cancel-label=${buttons[cancelId]}`,
      ...extras.map(label => `--extra-button=${label}`),
      ...(defaultId === cancelId ? ['--default-cancel'] : []),
    ],
    signal,
  );
  if (answer.accepted) return mainId;
  return extras.includes(answer.text) ? buttons.indexOf(answer.text) : cancelId;
}

/** The box grows with its text and breaks no word: a long address would push the buttons off the screen. */
function fitToBox(text: string): string {
  const shown = text.length > LONGEST_TEXT ? `${text.slice(0, LONGEST_TEXT)}…` : text;
  return shown.replace(/\S{72}(?=\S)/gu, '$&\n');
}
