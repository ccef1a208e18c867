// The check of the page operations.
import type { FileTrial } from '../frame/FileTrial';
import { checkCopiedForms } from './checkCopiedForms';
import { checkGeometry } from './checkGeometry';
import { checkStamps } from './checkStamps';
import { checkStructure } from './checkStructure';

/**
 * Runs four groups of checks on the same trial, each awaited before the next begins, so that no
 * two work on its document at once.
 */
export async function checkPages(trial: FileTrial): Promise<void> {
  await checkStructure(trial);
  await checkCopiedForms(trial);
  await checkGeometry(trial);
  await checkStamps(trial);
}
