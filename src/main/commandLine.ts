// What the command line asks for: files to open, or the smoke test.
import { isAbsolute, resolve } from 'node:path';
import { kindOf } from './files/fileKinds';

export interface SmokeArguments {
  input: string;
  output: string;
}

/** A relative path is never taken: a later start has another working folder than ours. */
export function pathsFromArgv(argv: string[]): string[] {
  return argv.filter(argument => isAbsolute(argument) && kindOf(argument));
}

export function smokeArguments(argv: string[]): SmokeArguments | undefined {
  const at = argv.indexOf('--smoke-test');
  const [input, output] = at < 0 ? [] : argv.slice(at + 1);
  return input && output ? { input: resolve(input), output: resolve(output) } : undefined;
}
