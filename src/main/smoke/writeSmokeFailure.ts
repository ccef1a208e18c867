// The result file of a smoke test that came to no result.
import { writeJSON } from '../files/jsonFile';

/** When even this can't be written, the exit code still tells. */
export async function writeSmokeFailure(output: string, error: unknown): Promise<void> {
  await writeJSON(output, { checks: {}, error: String(error) }).catch(console.error);
}
