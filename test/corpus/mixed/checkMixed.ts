// Thirty changes of all kinds on one file, with Undo and Redo among them: the tools work on each other's results.
import { deepStrictEqual } from 'node:assert';
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { mulberry32 } from '../../../src/engine/runtime/withChance';
import { verifyPdf } from '../../../src/main/files/writing/verifyPdf';
import { startMuPDFInNode } from '../../../src/mupdf/node';
import type { OpResult } from '../../../src/shared/documents';
import type { Chance } from '../../../src/shared/engineProtocol';
import { messageOf } from '../../../src/shared/errorCodes';
import type { EngineCaller } from '../../support/engineCaller';
import { startEngineThread } from '../../support/engineThread';
import { Refusal, Unjudged, type FileTrial } from '../frame/FileTrial';
import type { FileCheck } from '../frame/runCheck';
import { CHANGES, type Change, type Situation } from './changes';

/**
 * Counts the changes sent, with undo, redo and refused ones, but not the tries that found nothing
 * to change.
 */
const STEPS = 30;
const PAGES_USED = 3;
/**
 * Fixed, so that a run can be repeated and both engines are given the same time.
 */
const TIME = Date.UTC(2030, 0, 1);
/** The library's own messages begin in lower case. */
const SENTENCE = /^[A-Z"“\d]/;

/**
 * Method, arguments and chance are what the twin needs to repeat a change; the name is for the
 * complaint.
 */
type Sent = Change & { chance: Chance; name: string };

export const checkMixed =
  (seed: number): FileCheck =>
  async trial => {
    await startMuPDFInNode();
    // Made out here so that the names are still at hand when `mix` fails halfway.
    const sent: Sent[] = [];
    // Already now: a thread runs the engine as it is built when it starts, and the program may be built anew during a long run.
    const twin = await startEngineThread();
    await trial.attempt('thirty changes', () =>
      mix(trial, twin, seed, sent)
        .catch(error => {
          // These two must pass unwrapped, or they would lose their class and look like plain
          // errors.
          if (error instanceof Refusal || error instanceof Unjudged) throw error;
          throw new Error(`With seed ${seed}: ${messageOf(error)}\n  after: ${sent.map(({ name }) => name).join(', ')}`);
        })
        .finally(() => twin.stop()),
    );
  };

async function mix(trial: FileTrial, twin: EngineCaller, seed: number, sent: Sent[]): Promise<void> {
  const { engine, docId, file, report } = trial;
  // Gives each file name a sequence of its own, the same in every run with that seed.
  const random = mulberry32(seed ^ createHash('sha256').update(file.name).digest().readUInt32BE());
  // With three items, 0.7 gives index 2. An empty list gives undefined.
  const pick: Situation['pick'] = items => items[Math.floor(random() * items.length)];
  const opened = await look(engine, docId);
  let isHistoryLost = false;

  async function step(name: string): Promise<void> {
    const { pages, revision } = await engine.call('core.history', { docId });
    const read: Situation['read'] = (method, args) => trial.act(method, args);
    const situation = { read, docId, revision, pages, page: pick(pages.slice(0, PAGES_USED))!, pick };
    // Undo and redo are no plans: their name is the method itself.
    const change = name in CHANGES ? await CHANGES[name]!(situation) : ({ method: name, args: { docId } } as Change);
    if (!change) return;
    const chance = { seed: sent.length + 1, time: TIME };
    // Noted before it is sent, so that a refused change reaches the twin too and a failing one
    // ends the list in the complaint.
    sent.push({ ...change, chance, name });
    const answer = (await trial.act(change.method, change.args as never, { chance })) as Partial<OpResult> | null;
    isHistoryLost ||= answer?.historyDropped ?? false;
    report.done(name);
  }

  // A name that stands here four times is drawn four times as often as one that stands once.
  const names = [...Object.keys(CHANGES), 'core.undo', 'core.undo', 'core.undo', 'core.undo', 'core.redo', 'core.redo'];
  // At most 90 tries, so a document that offers little ends with fewer than thirty changes.
  for (let tries = 0; sent.length < STEPS && tries < 3 * STEPS; tries++) {
    const name = pick(names)!;
    await step(name).catch(error => {
      // Only a refusal in a proper sentence lets the run go on; anything else ends it. What
      // follows the first " (" is cut off, so that refusals differing only in such details are
      // counted together.
      if (!(error instanceof Refusal) || !SENTENCE.test(error.message)) throw new Error(`${name}: ${messageOf(error)}`);
      report.refused(name, file.name, error.message.replace(/ \(.*/s, ''));
    });
  }

  const saved = await trial.save();
  await verifyPdf((await saved.bytes()).slice(), saved.pages.length);
  // Has to come before the history is wound back, while the document still holds all changes.
  if ((await savedByTwin(trial, twin, sent)) !== (await snapshot(engine, docId))) throw new Error('A twin saves other bytes.');
  await engine.call('core.gotoHistory', { docId, position: 0 });
  // Thrown only now, so that a document with a lost history still has its saved file and its twin
  // compared.
  if (isHistoryLost) throw trial.excuseLostHistory();
  deepStrictEqual(await look(engine, docId), opened, 'Undoing everything does not give the opened pages back.');
}

const digest = (bytes: ArrayBufferLike) => createHash('sha256').update(new Uint8Array(bytes)).digest('hex');
const snapshot = async (engine: EngineCaller, docId: string) => digest((await engine.call('core.snapshot', { docId })).bytes);

/** The pages' ids, and the pixels and text of those that the changes can reach. */
async function look(engine: EngineCaller, docId: string) {
  const pages = await engine.call('core.pageInfo', { docId });
  const looks = [];
  for (const { id: pageId, width, height } of pages.slice(0, 4 * PAGES_USED)) {
    // Makes the longer side 400 pixels: a page of 600 by 800 is drawn at 0.5. One that cannot be
    // drawn counts as 'not shown', and must then be so after undoing as well.
    const drawing = engine.call('core.render', { docId, pageId, scale: 400 / Math.max(width, height) });
    looks.push(await drawing.then(({ pixels }) => digest(pixels!.buffer)).catch(() => 'not shown'));
    looks.push((await engine.call('core.text', { docId, pageId })).text);
  }
  return { pages, looks };
}

/** It gets the changes, the refused ones too, and none of the reads. */
async function savedByTwin({ file, docId }: FileTrial, twin: EngineCaller, sent: Sent[]): Promise<string> {
  // Opened under the same `docId`, since the noted arguments carry it.
  await twin.open(await readFile(file.path), { docId, password: file.password || undefined, readWhole: true });
  // One after the other, in the order sent. Failures are passed over, as a refused change is
  // expected to fail here again; if the two engines differ in that, the digests tell.
  for (const { method, args, chance } of sent) await twin.call(method, args as never, { chance }).catch(() => {});
  return snapshot(twin, docId);
}
