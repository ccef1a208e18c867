// Saves a changed document, and sees that one undo gives the file back.
import type { FileTrial } from '../frame/FileTrial';
import { runReader, type JudgedFile } from '../frame/JudgedFile';

export async function saveAndUndo(trial: FileTrial, change: () => Promise<unknown>): Promise<JudgedFile> {
  const { engine, docId } = trial;
  // The first change prepares the document in ways that are no step. An empty one does so, too.
  await engine.call('core.beginTransaction', { docId, label: 'Nothing' });
  await engine.call('core.endTransaction', { docId });
  const before = await objectsOf(trial);
  await change();
  const saved = await trial.save();
  await engine.call('core.undo', { docId });
  if (!before.equals(await objectsOf(trial))) throw new Error('Undo did not give the file back.');
  return saved;
}

/** As qpdf numbers them anew: the numbers of objects that were undone stay taken, which shifts the bytes of a file. */
async function objectsOf(trial: FileTrial): Promise<Buffer> {
  const { bytes } = await trial.engine.call('core.snapshot', { docId: trial.docId });
  const options = ['--static-id', '--object-streams=disable', '--stream-data=preserve'];
  return (await runReader('qpdf', [...options, await trial.write(bytes), '-'])).output;
}
