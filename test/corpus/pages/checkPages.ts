// The check of the page operations.
import type { FileTrial } from '../frame/FileTrial';
import { checkGeometry } from './checkGeometry';
import { checkStamps } from './checkStamps';
import { checkStructure } from './checkStructure';

export async function checkPages(trial: FileTrial): Promise<void> {
  await checkStructure(trial);
  await checkGeometry(trial);
  await checkStamps(trial);
}
