// The main process's half of the smoke test: the interface does the testing, and this supplies the files and ends the run.
import { randomUUID } from 'node:crypto';
import { dirname, join } from 'node:path';
import type { Application } from '../../desktop/types';
import type { FileDescriptor } from '../../shared/files';
import type { Payload } from '../../shared/requests';
import type { SmokeArguments } from '../commandLine';
import { writeJSON } from '../files/jsonFile';
import type { Stores } from '../files/stores';
import { saveAtomically } from '../files/writing/saveAtomically';
import { verifyPdf } from '../files/writing/verifyPdf';
import type { Handle } from '../handle';
import { smokeEnvironment } from './smokeEnvironment';
import { writeSmokeFailure } from './writeSmokeFailure';

const LIMIT_MINUTES = 5;
/** The page gets its last answer before it is closed. */
const LAST_ANSWER_MS = 100;

export class SmokeRun {
  private readonly limit: NodeJS.Timeout;

  constructor(
    private readonly paths: SmokeArguments,
    private readonly app: Application,
    private readonly stores: Stores,
  ) {
    const late = `The smoke test did not finish in ${LIMIT_MINUTES} minutes.`;
    this.limit = setTimeout(() => this.giveUp(late), LIMIT_MINUTES * 60_000).unref();
    // A window that closes by itself must not end the run with 0.
    app.on('window-all-closed', () => this.giveUp('The window closed before the smoke test had finished.'));
  }

  /** Without its input the interface can't even report, so that ends the run. */
  async input(): Promise<FileDescriptor> {
    try {
      return await this.stores.files.descriptor(this.paths.input);
    } catch (error) {
      this.giveUp(error);
      throw error;
    }
  }

  async save({ bytes, expectedPageCount }: Payload<'smoke-save'>): Promise<FileDescriptor> {
    const target = join(dirname(this.paths.output), `pellix-smoke-${randomUUID()}.pdf`);
    await saveAtomically(target, new Uint8Array(bytes), written => verifyPdf(written, expectedPageCount));
    return this.stores.files.descriptor(target);
  }

  async complete(result: Payload<'smoke-complete'>): Promise<void> {
    clearTimeout(this.limit);
    const environment = await smokeEnvironment(this.app, this.stores).catch(error => ({ error: String(error) }));
    try {
      await writeJSON(this.paths.output, { ...result, environment });
    } catch (error) {
      this.giveUp(error);
      throw error;
    }
    const hasPassed = !result.error && Object.values(result.checks).every(Boolean);
    setTimeout(() => this.app.exit(hasPassed ? 0 : 1), LAST_ANSWER_MS);
  }

  giveUp(error: unknown): void {
    clearTimeout(this.limit);
    console.error(String(error));
    void writeSmokeFailure(this.paths.output, error).then(() => this.app.exit(1));
  }
}

/** `run` is undefined outside smoke mode. */
export function registerSmokeRequests(handle: Handle, run: SmokeRun | undefined): void {
  function active(): SmokeRun {
    if (!run) throw new Error('Smoke mode is not active.');
    return run;
  }

  handle('smoke-request', async () => (run ? { input: await run.input() } : null));
  handle('smoke-save', copy => active().save(copy));
  handle('smoke-complete', result => active().complete(result));
}
