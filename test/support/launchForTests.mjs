// The only start that opens the window's debugging port. PELLIX_TEST is "hidden" or "shown"; without it, this is `npm start`.
// With PELLIX_TEST_PACKAGED it shows what people have, and none of the demonstration.
import { launch } from '../../scripts/launch.mjs';

const { PELLIX_TEST, PELLIX_TEST_PACKAGED } = process.env;
await launch(PELLIX_TEST ? [`--driven=${PELLIX_TEST}`, ...(PELLIX_TEST_PACKAGED ? ['--packaged'] : [])] : []);
