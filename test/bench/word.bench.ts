// How long it takes to convert pages to Word, from the first page's reading to the bytes.
import { startEngineThread } from '../support/engineThread';
import { book, pdfOfPages } from '../support/fixtures/pdfFile';
import { convertToWord } from '../support/wordFile';
import { timed, type Figures } from './measure';

/** One piece of content for each place of a grid over the page. */
function pageOfGrid(columns: number, rows: number, piece: (x: number, y: number) => string): Uint8Array {
  // With 20 columns and 100 rows each place is 560 / 20 = 28 wide and 800 / 100 = 8 high.
  const [across, down] = [560 / columns, 800 / rows];
  const pieces = Array.from({ length: columns * rows }, (_, index) =>
    piece(20 + (index % columns) * across, 20 + Math.floor(index / columns) * down),
  );
  return pdfOfPages([{ content: pieces.join('\n') }]);
}

const entry = (x: number, y: number) => `BT /F1 5 Tf ${x + 2} ${y + 2} Td (${Math.round(x + y)}) Tj ET`;
/**
 * The box fills one place of a 20 by 100 grid exactly, so neighbouring boxes share their edges.
 * Another grid would need another size here.
 */
const ruledEntry = (x: number, y: number) => `.3 w ${x} ${y} 28 8 re S ${entry(x, y)}`;
const triangle = (x: number, y: number) => `${x} ${y} m ${x + 4} ${y} l ${x + 2} ${y + 4} l f`;

export default async function measure(): Promise<Figures> {
  const engine = await startEngineThread();
  // Opening is awaited before the clock starts, so only the conversion is timed. `call` is bound
  // because it is handed over as a bare function.
  async function convertingMs(bytes: Uint8Array): Promise<number> {
    const info = await engine.open(bytes);
    return timed(() => convertToWord(engine.call.bind(engine), info));
  }
  try {
    // Each conversion is awaited before the next starts, so they don't compete for the one engine.
    return {
      textPages100Ms: await convertingMs(book(100)),
      cells2000Ms: await convertingMs(pageOfGrid(20, 100, entry)),
      ruledCells2000Ms: await convertingMs(pageOfGrid(20, 100, ruledEntry)),
      shapes5000Ms: await convertingMs(pageOfGrid(60, 84, triangle)),
    };
  } finally {
    await engine.stop();
  }
}
