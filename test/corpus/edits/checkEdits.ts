// The check of Edit mode: changes what real pages draw, and asks other readers whether anything else has changed.
import type { FileTrial } from '../frame/FileTrial';
import { correctParagraphs } from './correctParagraphs';
import { editObjects } from './editObjects';
import { editParagraphs } from './editParagraphs';

export async function checkEdits(trial: FileTrial): Promise<void> {
  await editObjects(trial);
  await editParagraphs(trial);
  await correctParagraphs(trial);
}
