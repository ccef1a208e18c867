// One real file, open in an engine of its own, on which a check tries one action after another:
//
//   await trial.attempt('turn a page', async () => {
//     await trial.act('example.rotate', { docId: trial.docId, pageId: 1 });
//     const [before, after] = [await trial.unchanged(), await trial.save()];
//     assertSamePixels(await before.picture(1), await after.picture(1), 'The next page has changed');
//   });
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { DocumentInfo, EncryptionDecision } from '../../../src/shared/documents';
import type { ArgsOf, Method, ResultOf } from '../../../src/shared/engineOperations';
import { messageOf } from '../../../src/shared/errorCodes';
import { MEMORY_CHECKPOINT } from '../../../src/shared/limits';
import type { CallSettings } from '../../support/engineCaller';
import type { EngineThread } from '../../support/engineThread';
import type { CorpusFile } from './corpusFiles';
import { JudgedFile } from './JudgedFile';
import type { Report } from './Report';

/** The engine has said no in a sentence of its own. */
export class Refusal extends Error {}

/** There is no measure for the result, as when the other reader fails on the unchanged file too. That is no harm. */
export class Unjudged extends Error {}

/** What the language says of a slip in our code. */
const SLIP = /Cannot read prop|Cannot destructure|is not a function|is not iterable|is not defined|Maximum call stack/;

export class FileTrial {
  readonly docId: string;
  private baseline?: Promise<JudgedFile>;
  private written = 0;

  /** `folder` is this trial's own, and is removed after it. */
  constructor(
    readonly file: CorpusFile,
    readonly engine: EngineThread,
    readonly info: DocumentInfo,
    readonly report: Report,
    readonly folder: string,
  ) {
    this.docId = info.docId;
  }

  /** The file as it lies in the corpus. */
  get original(): JudgedFile {
    return new JudgedFile(this.file.path, this.info.pages, this.file.password);
  }

  /** Counts `work` as done, refused, unjudged or, when it fails otherwise, harmed. Afterwards all its changes are undone. */
  async attempt(action: string, work: () => Promise<unknown>): Promise<void> {
    if (this.engine.isLost) return;
    try {
      await work();
      this.report.done(action);
    } catch (error) {
      if (error instanceof Refusal) this.report.refused(action, this.file.name, error.message);
      else if (error instanceof Unjudged) this.report.unjudged(action, this.file.name, error.message);
      else this.report.harmed(action, this.file.name, messageOf(error));
    }
    if (!this.engine.isLost) await this.backToOpened();
  }

  /** A call that the engine may refuse. One that must succeed goes to `engine.call`. */
  async act<M extends Method>(method: M, args: ArgsOf<M>, settings?: CallSettings): Promise<ResultOf<M>> {
    try {
      return await this.engine.call(method, args, settings);
    } catch (error) {
      throw this.engine.isLost || SLIP.test(messageOf(error)) ? error : new Refusal(messageOf(error));
    }
  }

  /** For a history that has started afresh, of which the window tells. On so few steps only a full heap may cause that. */
  excuseLostHistory(): Error {
    const wasShort = this.engine.messages.some(message => 'memory' in message && message.memory! > MEMORY_CHECKPOINT);
    if (wasShort) return new Unjudged('The history was started afresh for want of memory, so Undo cannot be tried.');
    return new Error('The history was started afresh without need.');
  }

  /** The opened file, saved with no change: the measure for a changed one, since saving repairs a damaged file. */
  unchanged(): Promise<JudgedFile> {
    return (this.baseline ??= this.saveAnotherCopy());
  }

  /** Saves the document without its protection. Fails when qpdf finds a new fault. */
  async save(): Promise<JudgedFile> {
    const saved = await this.saveOf(this.docId);
    await saved.assertNoWorseThan(await this.unchanged());
    return saved;
  }

  /** For a file that an operation has made. Fails when qpdf finds a new fault. */
  async judge(bytes: Uint8Array | ArrayBuffer): Promise<JudgedFile> {
    const { docId, pages } = await this.engine.open(bytes, { helper: true });
    await this.engine.call('core.close', { docId });
    const made = new JudgedFile(await this.write(bytes), pages);
    await made.assertNoWorseThan(await this.unchanged());
    return made;
  }

  /** Answers the path of a new file in the trial's folder. */
  async write(bytes: Uint8Array | ArrayBuffer, extension = 'pdf'): Promise<string> {
    const path = join(this.folder, `${++this.written}.${extension}`);
    await writeFile(path, new Uint8Array(bytes));
    return path;
  }

  private async saveOf(docId: string): Promise<JudgedFile> {
    const encryption: EncryptionDecision | undefined = this.info.encrypted ? { mode: 'remove' } : undefined;
    const { bytes } = await this.engine.call('core.save', { docId, encryption });
    return new JudgedFile(await this.write(bytes), await this.engine.call('core.pageInfo', { docId }));
  }

  private async saveAnotherCopy(): Promise<JudgedFile> {
    const { docId } = await this.open();
    return this.saveOf(docId).finally(() => this.engine.call('core.close', { docId }));
  }

  /** A document whose history was dropped on the way is opened again. */
  private async backToOpened(): Promise<void> {
    const { docId, engine } = this;
    const { dirty } = await engine.call('core.gotoHistory', { docId, position: 0 });
    if (!dirty) return;
    await engine.call('core.close', { docId });
    await this.open(docId);
  }

  private async open(docId?: string): Promise<DocumentInfo> {
    return this.engine.open(await readFile(this.file.path), { password: this.file.password || undefined, docId });
  }
}
