// The process that touches files on drives which may never answer.
import { open, statfs } from 'node:fs/promises';
import { dirname } from 'node:path';
import '../disk';
import '../fingerprint';
import { isTemporaryName } from '../writing/saveAtomically';
import { failureFrom, type DriveAnswer, type DriveCall } from './messages';
import { onDrive, stayHere, works } from './onDrive';

/** A save that is under way when the program ends may still finish. */
const LAST_WORK_MS = 10_000;

/** Answers as soon as the drive does. The system remembers much of a file, but asks the drive for these two each time. */
onDrive('probe', async path => {
  await statfs(dirname(path));
  // What we are writing ourselves can't be closed before it is written, which takes minutes on a slow drive.
  if (!isTemporaryName(path)) await (await open(path, 'r')).close();
});

async function run({ id, work, args }: DriveCall): Promise<DriveAnswer> {
  try {
    return { id, value: await works.get(work)!(...(args as [string])) };
  } catch (error) {
    return { id, failure: failureFrom(error) };
  }
}

stayHere();
process.on('message', async call => {
  const answer = await run(call as DriveCall);
  if (process.connected) process.send!(answer, undefined, undefined, () => {}); // the program may end at this moment
});
process.on('disconnect', () => setTimeout(() => process.kill(process.pid, 'SIGKILL'), LAST_WORK_MS).unref());
