// Saves a changed document, and sees that one undo gives the file back.
import type { OpResult } from '../../../src/shared/documents';
import { Unjudged, type FileTrial } from './FileTrial';
import { runReader, type JudgedFile } from './JudgedFile';

/** Every attempt begins with the opened file, so its objects are listed once. */
const openedObjects = new WeakMap<FileTrial, Buffer>();

export async function saveAndUndo(trial: FileTrial, change: () => Promise<OpResult>): Promise<JudgedFile> {
  const { engine, docId } = trial;
  // The first change prepares the document in ways that are no step. An empty one does so, too.
  await engine.call('core.beginTransaction', { docId, label: 'Nothing' });
  await engine.call('core.endTransaction', { docId });
  const before = openedObjects.get(trial) ?? (await objectsOf(trial));
  openedObjects.set(trial, before);
  const { historyDropped } = await change();
  const saved = await trial.save();
  if (historyDropped) throw trial.excuseLostHistory();
  await engine.call('core.undo', { docId });
  if (!before.equals(await objectsOf(trial))) throw new Error('Undo did not give the file back.');
  return saved;
}

/** As qpdf numbers them anew: the numbers of objects that were undone stay taken, which shifts the bytes of a file. */
async function objectsOf(trial: FileTrial): Promise<Buffer> {
  const { bytes } = await trial.engine.call('core.snapshot', { docId: trial.docId });
  const options = ['--static-id', '--object-streams=disable', '--stream-data=preserve'];
  const { output } = await runReader('qpdf', [...options, await trial.write(bytes), '-']);
  if (!output.length && !openedObjects.has(trial)) throw new Unjudged('qpdf cannot read the file as it was.');
  return output;
}
