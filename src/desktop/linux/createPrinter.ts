// Prints through CUPS, after the desktop's print dialog, or where that is missing after a question for the printer and the copies.
import type { PrintOutcome } from '../../shared/requests';
import type { Printer, PrintOrder } from '../types';
import { runsOfOnePaper } from './papers';
import { choiceIn, dialogArguments, type PrintChoice } from './printDialog';
import { runProgram } from './runProgram';
import type { Zenity } from './Zenity';

const CHANGE_COPIES = 'Copies…';
const MOST_COPIES = 999;
/** lpstat waits for ever where a server takes the call and then says nothing. Looking for printers in the network takes seconds. */
const SERVER_LIMIT_MS = 30_000;
/** For a job of hundreds of megabytes that goes to a server far away. */
const SENDING_LIMIT_MS = 15 * 60_000;
/** In bytes. From 256 on it becomes "Untitled" in the queue; the rest is for a job's place among several. */
const LONGEST_TITLE = 235;

const NO_ANSWER = 'The print server does not answer. Nothing can be printed until it does.';
const NOT_RUNNING =
  "The system's print service is not running, or its server cannot be reached. Nothing can be printed until it is.";

type Dialogs = Pick<Zenity, 'ask' | 'show'>;

export function createPrinter(dialogs: Dialogs): Printer {
  return {
    checkSetUp: async () => void (await listPrinters()),
    async print(order) {
      const printers = await listPrinters();
      let choice = await askInFull(dialogs, printers[0]!, order);
      if (choice === undefined) choice = await askForPrinter(dialogs, printers, order);
      if (!choice) return null;
      if (!choice.pages.length) throw new Error('Choose at least one page to print.');
      await checkServer('-p', choice.printer); // a server that hangs still counts as running, until it is asked something
      const jobs = jobsOf(order, choice);
      for (const [index, job] of jobs.entries()) {
        // Under one name, each would replace the one before in a printer that writes files.
        const place = jobs.length > 1 ? ` (${index + 1} of ${jobs.length})` : '';
        await submit(order, choice, { ...job, title: asTitle(order.title) + place });
      }
      return whatBecameOf(choice.printer);
    },
  };
}

async function askServer(...options: string[]): Promise<string> {
  const signal = AbortSignal.timeout(SERVER_LIMIT_MS);
  const { output } = await runProgram('lpstat', options, { env: { LC_ALL: 'C' }, signal });
  if (signal.aborted) throw new Error(NO_ANSWER);
  return output;
}

/** Without it, a printer would seem to be missing. */
async function checkServer(...question: string[]): Promise<void> {
  if ((await askServer('-r', ...question)).includes('not running')) throw new Error(NOT_RUNNING);
}

/** Their names, the default one's first. */
async function listPrinters(): Promise<string[]> {
  const [all, usual] = await Promise.all([askServer('-e'), askServer('-d')]);
  const names = all.split('\n').filter(name => name && !name.startsWith('-'));
  const defaultName = /destination: (\S+)/.exec(usual)?.[1];
  if (!names.length) {
    await checkServer();
    throw new Error('No printer is set up. Add one in the system settings and try again.');
  }
  return [...names.filter(name => name === defaultName), ...names.filter(name => name !== defaultName)];
}

/** Undefined where the dialog can't be shown: not every desktop brings what it needs. */
async function askInFull(dialogs: Dialogs, printer: string, order: PrintOrder): Promise<PrintChoice | null | undefined> {
  const { title, pages, copies, fitToPaper, signal } = order;
  const [width, height] = pages[0]!;
  const paper = fitToPaper ? undefined : runsOfOnePaper(pages, [0])[0]!.paper;
  const question = { title, printer, copies, pageCount: pages.length, paper, landscape: width > height };
  const showing = dialogs.show('/usr/bin/python3', windowId => dialogArguments(question, windowId), signal);
  const outcome = await showing.catch(() => ({ code: null, output: '' }));
  return outcome ? choiceIn(outcome, pages.length) : null;
}

/** A field with the names behind it: of a list of rows zenity can't choose one beforehand, so that Enter would do nothing. */
async function askForPrinter(
  dialogs: Dialogs,
  [first, ...others]: string[],
  { pages, signal, ...order }: PrintOrder,
): Promise<PrintChoice | null> {
  let { copies } = order;
  let complaint = '';
  for (;;) {
    const question = `Print ${counted(copies, 'copy', 'copies')} of ${counted(pages.length, 'page', 'pages')} on:`;
    const { accepted, text } = await dialogs.ask(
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
    if (accepted && [first, ...others].includes(text)) {
      const look = { scale: 1, landscape: false, isReversed: false };
      return { printer: text, copies, pages: [...pages.keys()], ...look, options: { collate: 'true' } };
    }
    complaint = accepted ? 'There is no printer of that name. Choose one from the list.\n\n' : '';
    if (!accepted && text !== CHANGE_COPIES) return null;
    if (!accepted) copies = await askForCopies(dialogs, copies, signal);
  }
}

/** Asks until the answer is a number that can be printed. Cancelling keeps the former one. */
async function askForCopies(dialogs: Dialogs, copies: number, signal: AbortSignal): Promise<number> {
  for (;;) {
    const question = ['--entry', '--title=Print', `--text=Copies (1 to ${MOST_COPIES}):`, `--entry-text=${copies}`];
    const { accepted, text } = await dialogs.ask(question, signal);
    if (!accepted) return copies;
    const typed = Number(text);
    if (Number.isInteger(typed) && typed >= 1 && typed <= MOST_COPIES) return typed;
  }
}

function counted(count: number, one: string, many: string): string {
  return `${count} ${count === 1 ? one : many}`;
}

interface Job {
  pages: number[];
  copies: number;
  /** The printer's usual one when undefined. */
  paper?: string;
}

/** A job has one paper. Where a document needs several, its copies come out one after the other only as jobs of their own. */
function jobsOf({ pages: sizes, fitToPaper }: PrintOrder, { pages, copies, paper, isReversed, options }: PrintChoice): Job[] {
  // The dialog has asked for the first page's paper, which says nothing about pages of another size.
  const isChosen = fitToPaper || (paper && runsOfOnePaper(sizes, [0, ...pages]).length === 1);
  if (isChosen) return [{ pages, copies, paper }];
  const runs = runsOfOnePaper(sizes, pages);
  const sets = options.collate === 'true' && runs.length > 1 ? copies : 1;
  const jobs = (isReversed ? runs.reverse() : runs).map(run => ({
    pages: run.pages,
    copies: copies / sets,
    paper: run.paper ? `Custom.${run.paper.join('x')}` : paper,
  }));
  return Array.from({ length: sets }, () => jobs).flat();
}

/** The document goes through standard input, so that no copy of it lies in a temporary folder. */
async function submit(order: PrintOrder, choice: PrintChoice, job: Job & { title: string }): Promise<void> {
  const { title, pages, copies, paper } = job;
  const options = {
    ...choice.options,
    'print-scaling': order.fitToPaper ? 'fit' : 'none',
    ...(paper && { media: paper }),
  };
  const args = ['-d', choice.printer, '-n', String(copies), '-t', title];
  for (const [name, value] of Object.entries(options)) args.push('-o', `${name}=${quoted(value)}`);
  const signal = AbortSignal.timeout(SENDING_LIMIT_MS);
  const { code, complaints } = await runProgram('lp', args, { input: order.write(pages, choice), signal });
  if (signal.aborted) throw new Error(NO_ANSWER);
  if (code !== 0) throw new Error(complaints.replace(/^lp: (Error - )?/, '') || 'The printer did not take the job.');
}

function asTitle(name: string): string {
  let title = name.replace(/\p{Cc}+/gu, ' ');
  while (Buffer.byteLength(title) > LONGEST_TITLE) title = [...title].slice(0, -1).join('');
  return title;
}

/** A space would begin another option. */
const quoted = (value: string) => (/^[\w.,:-]*$/.test(value) ? value : `"${value.replace(/["\\]/g, '\\$&')}"`);

/** A stopped printer takes jobs, too. Who isn't told prints again, and gets all copies later. */
async function whatBecameOf(printer: string): Promise<PrintOutcome> {
  const state = await askServer('-p', printer).catch(() => '');
  const [, reason] = /^printer \S+ disabled since .*\n\s*(.*)/.exec(state) ?? [];
  if (reason === undefined) return { text: `Sent to ${printer}.`, isWaiting: false };
  const why = /^(paused)?$/i.test(reason) ? '' : `: ${reason.replace(/\.$/, '')}`;
  return { text: `${printer} is stopped${why}. Your document waits there until the printer goes on.`, isWaiting: true };
}
