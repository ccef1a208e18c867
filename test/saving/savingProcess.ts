// A process that takes a snapshot and saves, and meets the fate that its argument names. Prints how the save ended.
import { messageOf } from '../../src/shared/errorCodes';
import { beforeDiskSteps } from '../support/diskSteps';
import { startFileRequests } from '../support/fileRequests';
import { LAST_REVISION, placesIn, saveLastRevision, takeSnapshot } from './scenario';

export interface Fate {
  folder: string;
  /** Counted from 1. */
  killedAtStep?: number;
}
export interface Outcome {
  steps: number;
  saved: boolean;
  failure?: string;
  warnings: (string | undefined)[];
}

const { folder, killedAtStep } = JSON.parse(process.argv[2]!) as Fate;

const { userData, document } = placesIn(folder);
const program = startFileRequests(userData);
program.dialogs.answers.message.push('Cancel');
const handle = await program.open(document);

const outcome: Outcome = { steps: 0, saved: false, warnings: [] };
beforeDiskSteps(() => ++outcome.steps === killedAtStep && process.kill(process.pid, 'SIGKILL'));
await takeSnapshot(program, LAST_REVISION).catch(() => {});
try {
  outcome.saved = (await saveLastRevision(program, handle)) !== null;
} catch (error) {
  outcome.failure = messageOf(error);
}
await program.ask('recent-list');
outcome.warnings = program.dialogs.shown.message.map(({ detail }) => detail);
console.log(JSON.stringify(outcome));
