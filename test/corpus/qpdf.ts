// Asks qpdf, where it is installed, whether a saved file is any worse than the one that was opened.
import { execFile } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const TIME_LIMIT_MS = 60_000;
/** qpdf's exit codes, the best first: sound, warnings, errors. */
const GRADES = [0, 3, 2];

interface Check {
  grade: number;
  complaint: string;
}

export const hasQpdf = await new Promise<boolean>(resolve => execFile('qpdf', ['--version'], error => resolve(!error)));

/** qpdf's first complaint if the saved file fares worse. */
export async function worseInQpdf(openedPath: string, saved: Uint8Array, password: string): Promise<string | undefined> {
  const folder = await mkdtemp(join(tmpdir(), 'pellix-corpus-'));
  try {
    const savedPath = join(folder, 'saved.pdf');
    await writeFile(savedPath, saved);
    const after = await check(savedPath, password);
    return after.grade > 0 && after.grade > (await check(openedPath, password)).grade ? after.complaint : undefined;
  } finally {
    await rm(folder, { recursive: true });
  }
}

function check(path: string, password: string): Promise<Check> {
  return new Promise(resolve => {
    execFile('qpdf', ['--check', `--password=${password}`, path], { timeout: TIME_LIMIT_MS }, (error, _output, complaints) => {
      const grade = GRADES.indexOf(error ? Number(error.code ?? NaN) : 0);
      resolve({ grade: grade < 0 ? GRADES.length : grade, complaint: complaints.split('\n')[0]! });
    });
  });
}
