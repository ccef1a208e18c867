// Prints through CUPS, after a question for the printer and the copies.
import type { Printer, PrintOrder } from '../types';
import { runProgram } from './runProgram';
import type { Zenity } from './Zenity';

const CHANGE_COPIES = 'Copies…';
const MOST_COPIES = 999;
/** lpstat waits for ever where a server takes the call and then says nothing. Looking for printers in the network takes seconds. */
const SERVER_LIMIT_MS = 30_000;

interface Choice {
  printer: string;
  copies: number;
}

export function createPrinter(zenity: Pick<Zenity, 'ask'>): Printer {
  return {
    checkSetUp: async () => void (await listPrinters()),
    async print(order) {
      const choice = await askForPrinter(zenity, await listPrinters(), order);
      if (choice) await submit(order, choice);
      return choice !== undefined;
    },
  };
}

/** Their names, the default one's first. */
async function listPrinters(): Promise<string[]> {
  const signal = AbortSignal.timeout(SERVER_LIMIT_MS);
  async function ask(option: string): Promise<string> {
    const { output } = await runProgram('lpstat', [option], { env: { LC_ALL: 'C' }, signal });
    if (signal.aborted) throw new Error('The print server does not answer. Nothing can be printed until it does.');
    return output;
  }
  const [all, usual] = await Promise.all([ask('-e'), ask('-d')]);
  const names = all.split('\n').filter(name => name && !name.startsWith('-'));
  const defaultName = /destination: (\S+)/.exec(usual)?.[1];
  if (!names.length) {
    const state = await ask('-r');
    throw new Error(
      state.includes('not running')
        ? "The system's print service is not running, or its server cannot be reached. Nothing can be printed until it is."
        : 'No printer is set up. Add one in the system settings and try again.',
    );
  }
  return [...names.filter(name => name === defaultName), ...names.filter(name => name !== defaultName)];
}

/** A field with the names behind it: of a list of rows zenity can't choose one beforehand, so that Enter would do nothing. */
async function askForPrinter(
  zenity: Pick<Zenity, 'ask'>,
  [first, ...others]: string[],
  { pageCount, signal, ...order }: PrintOrder,
): Promise<Choice | undefined> {
  let { copies } = order;
  let complaint = '';
  for (;;) {
    const question = `Print ${counted(copies, 'copy', 'copies')} of ${counted(pageCount, 'page', 'pages')} on:`;
    const { accepted, text } = await zenity.ask(
      [
        '--entry',
        '--title=Print',
        `--text=${complaint}${question}`,
        '--ok-label=Print',
        `--extra-button=${CHANGE_COPIES}`,
        '--width=420',
        `--entry-text=${first}`,
        ...others,
      ],
      signal,
    );
    if (accepted && [first, ...others].includes(text)) return { printer: text, copies };
    complaint = accepted ? 'There is no printer of that name. Choose one from the list.\n\n' : '';
    if (!accepted && text !== CHANGE_COPIES) return undefined;
    if (!accepted) copies = await askForCopies(zenity, copies, signal);
  }
}

/** Asks until the answer is a number that can be printed. Cancelling keeps the former one. */
async function askForCopies(zenity: Pick<Zenity, 'ask'>, copies: number, signal: AbortSignal): Promise<number> {
  for (;;) {
    const question = ['--entry', '--title=Print', `--text=Copies (1 to ${MOST_COPIES}):`, `--entry-text=${copies}`];
    const { accepted, text } = await zenity.ask(question, signal);
    if (!accepted) return copies;
    const typed = Number(text);
    if (Number.isInteger(typed) && typed >= 1 && typed <= MOST_COPIES) return typed;
  }
}

function counted(count: number, one: string, many: string): string {
  return `${count} ${count === 1 ? one : many}`;
}

/** The document goes through standard input, so that no copy of it lies in a temporary folder. */
async function submit({ title, pdf, fitToPaper }: PrintOrder, { printer, copies }: Choice): Promise<void> {
  const options = [`print-scaling=${fitToPaper ? 'fit' : 'none'}`, 'collate=true'];
  const args = ['-d', printer, '-n', String(copies), '-t', title, ...options.flatMap(option => ['-o', option])];
  const { code, complaints } = await runProgram('lp', args, { input: pdf });
  if (code !== 0) throw new Error(complaints.replace(/^lp: (Error - )?/, '') || 'The printer did not take the job.');
}
