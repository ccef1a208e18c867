// What the command line asks for: files to open, or the smoke test.
import { lstatSync } from 'node:fs';
import { isAbsolute, resolve } from 'node:path';
import { statusOf, unlessMissing } from './files/disk';
import { kindOfFile, mayBeOpened } from './files/fileKinds';

export interface SmokeArguments {
  input: string;
  output: string;
}

/** A relative path is never taken: a later start has another working folder than ours. */
export function pathsFromArgv(argv: string[]): string[] {
  return argv.filter(argument => isAbsolute(argument) && mayBeOpened(argument));
}

/** One line for each named file that will not be opened. */
export async function complaintsAbout(argv: string[]): Promise<string[]> {
  const complaints: string[] = [];
  for (const path of argv.filter(isAbsolute)) {
    const found = await unlessMissing(statusOf(path)).catch(error => error as Error);
    if (found instanceof Error) complaints.push(`${path} could not be opened: ${found.message}`);
    else if (!found) complaints.push(`${path} was not found.`);
    else if (!found.isFile || !(await kindOfFile(path).catch(() => undefined)))
      complaints.push(`${path} is neither a PDF file nor a picture.`);
  }
  return complaints;
}

/** Only the tests' own start gives this option; the environment has no say, since any program may have set it. */
export function drivenBy(argv: string[]): { hidden: boolean } | undefined {
  if (argv.includes('--driven=shown')) return { hidden: false };
  return argv.includes('--driven=hidden') ? { hidden: true } : undefined;
}

export function smokeArguments(argv: string[]): SmokeArguments | undefined {
  const at = argv.indexOf('--smoke-test');
  const [input, output] = at < 0 ? [] : argv.slice(at + 1);
  return input && output && mayBeReport(output) ? { input: resolve(input), output: resolve(output) } : undefined;
}

/** The option may be a file's name that "*" stood for, and what follows it the user's files: a report would replace the second. */
function mayBeReport(path: string): boolean {
  return /\.json$/i.test(path) || !lstatSync(path, { throwIfNoEntry: false });
}
