// The check of the page operations.
import type { FileTrial } from '../frame/FileTrial';
import { checkStructure } from './checkStructure';

export async function checkPages(trial: FileTrial): Promise<void> {
  await checkStructure(trial);
}
