// The check of Edit mode: changes what real pages draw, and asks other readers whether anything else has changed.
import type { FileTrial } from '../frame/FileTrial';
import { correctAgain } from './correctAgain';
import { correctParagraphs } from './correctParagraphs';
import { editObjects } from './editObjects';
import { editParagraphs } from './editParagraphs';

export async function checkEdits(trial: FileTrial): Promise<void> {
  await editObjects(trial);
  await editParagraphs(trial);
  await correctParagraphs(trial);
}

/** Only the smaller half of it, but again and again. */
export async function checkCorrections(trial: FileTrial): Promise<void> {
  await correctParagraphs(trial);
  await correctAgain(trial);
}
