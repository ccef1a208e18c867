// Work on a person's files. A network drive that has gone silent never ends a call, and each such call would hold one of the
// four threads with which Node touches files, and keep the program from ending. So on any drive but a local one the work is
// done by a process of its own, which can be killed.
import { DriveProcess } from './DriveProcess';
import { driveOf } from './driveOf';

type Work = (path: string, ...rest: never[]) => Promise<unknown>;

/** What the drive process can do, by name. */
export const works = new Map<string, Work>();
const driveProcess = new DriveProcess();
let isDriveProcess = false;

/** Answers the function that does `work` in the right process. What goes in and out must be plain data. */
export function onDrive<W extends Work>(name: string, work: W): W {
  works.set(name, work);
  const run: Work = (path, ...rest) =>
    isDriveProcess || driveOf(path).isLocal ? work(path, ...rest) : driveProcess.run(name, [path, ...rest]);
  return run as W;
}

/** For reading that others do, such as the browser: fails when the file's drive falls silent, and would never end it. */
export function unlessSilent<T>(path: string, reading: Promise<T>): Promise<T> {
  return driveOf(path).isLocal ? reading : driveProcess.unlessSilent(path, reading);
}

/** For the drive process, which does everything itself. */
export function stayHere(): void {
  isDriveProcess = true;
}
