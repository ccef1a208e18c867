// Prints through CUPS, after a question for the printer and the copies.
import type { Printer, PrintOrder } from '../types';
import { runProgram } from './runProgram';
import type { Zenity } from './Zenity';

const CHANGE_COPIES = 'Copies…';
const MOST_COPIES = 999;

interface Printers {
  names: string[];
  defaultName?: string;
}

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

/** The default printer comes first. */
async function listPrinters(): Promise<Printers> {
  const env = { LC_ALL: 'C' };
  const [all, usual] = await Promise.all([runProgram('lpstat', ['-e'], { env }), runProgram('lpstat', ['-d'], { env })]);
  const names = all.output.split('\n').filter(name => name && !name.startsWith('-'));
  const defaultName = /destination: (\S+)/.exec(usual.output)?.[1];
  if (!names.length) throw new Error('No printer is set up. Add one in the system settings and try again.');
  return { names: [...names.filter(name => name === defaultName), ...names.filter(name => name !== defaultName)], defaultName };
}

async function askForPrinter(
  zenity: Pick<Zenity, 'ask'>,
  { names, defaultName }: Printers,
  order: PrintOrder,
): Promise<Choice | undefined> {
  const { pageCount, signal } = order;
  for (let { copies } = order; ; copies = await askForCopies(zenity, copies, signal)) {
    const { accepted, text } = await zenity.ask(
      [
        '--list',
        '--title=Print',
        `--text=Print ${counted(copies, 'copy', 'copies')} of ${counted(pageCount, 'page', 'pages')} on:`,
        '--ok-label=Print',
        `--extra-button=${CHANGE_COPIES}`,
        '--width=420',
        '--height=320',
        '--hide-header',
        '--column=Printer',
        '--column=Note',
        '--separator= ',
        ...names.flatMap(name => [name, name === defaultName ? '(default)' : '']),
      ],
      signal,
    );
    // No row is chosen at first, and some versions of zenity answer a double-clicked one twice.
    if (accepted) return { printer: text.split(' ')[0] || names[0]!, copies };
    if (text !== CHANGE_COPIES) return undefined;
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
