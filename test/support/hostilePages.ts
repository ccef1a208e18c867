// Files whose second page is built to take a worker down. The first and the third are sound.
import { pageObject, pdfOfPages, stream, type PageSketch } from './pdfFile';

const FIRST_OBJECT = pageObject(3);
const ENDLESS_FILTERS = `/Filter[${'/AHx'.repeat(100_000)}]`;
const next = (level: number) => `${FIRST_OBJECT + level + 1} 0 R`;

function between(page: PageSketch, objects: string[]): Uint8Array<ArrayBuffer> {
  const size: PageSketch['size'] = [600, 90]; // all three fit into a window
  return pdfOfPages(
    [
      { text: 'Page 1', size },
      { ...page, size },
      { text: 'Page 3', size },
    ],
    { objects },
  );
}

/** Patterns within patterns, each used 30 times by the one above it: more fills than a lifetime has room for. */
export function endlessPage(): Uint8Array<ArrayBuffer> {
  const levels = 8;
  const fills = `/Pattern cs /P scn ${'1 1 8 8 re f '.repeat(30)}`;
  const patterns = Array.from({ length: levels }, (_, level) => {
    const cell = '/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 10 10]/XStep 10/YStep 10';
    return level < levels - 1
      ? stream(fills, `${cell}/Resources<</Pattern<</P ${next(level)}>>>>`)
      : stream('0 0 5 5 re f', `${cell}/Resources<<>>`);
  });
  return between({ content: fills, resources: `/Pattern<</P ${FIRST_OBJECT} 0 R>>` }, patterns);
}

/** A stream behind so many filters that reading it overflows the stack. */
export function trappingPage(): Uint8Array<ArrayBuffer> {
  const form = stream('00>', `/Subtype/Form/BBox[0 0 9 9]${ENDLESS_FILTERS}`);
  return between({ content: '/X Do', resources: `/XObject<</X ${FIRST_OBJECT} 0 R>>` }, [form]);
}

/** Its content lies in an object stream of that kind, so even a look at the content, without running it, traps. */
export function untouchablePage(): Uint8Array<ArrayBuffer> {
  const trap = FIRST_OBJECT + 1;
  const objectStream = stream('00>', `/Type/ObjStm/N 1/First 0${ENDLESS_FILTERS}`);
  const sound = Buffer.from(between({ entries: `/Contents ${trap} 0 R` }, [objectStream]));
  const previous = /(\d+)\n%%EOF\n$/.exec(sound.toString('latin1'))![1];
  const table = stream(
    `02${FIRST_OBJECT.toString(16).padStart(8, '0')}00>`,
    `/Type/XRef/W[1 4 1]/Index[${trap} 1]/Size ${trap + 2}/Root 1 0 R/Prev ${previous}/Filter/AHx`,
  );
  const update = `${trap + 1} 0 obj\n${table}\nendobj\nstartxref\n${sound.length}\n%%EOF\n`;
  return new Uint8Array(Buffer.concat([sound, Buffer.from(update)]));
}
