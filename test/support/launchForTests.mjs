// The only start that opens the window's debugging port. PELLIX_TEST is "hidden" or "shown"; without it, this is `npm start`.
import { launch } from '../../scripts/launch.mjs';

const { PELLIX_TEST } = process.env;
await launch(PELLIX_TEST ? [`--driven=${PELLIX_TEST}`] : []);
