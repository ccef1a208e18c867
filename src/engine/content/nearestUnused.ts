// Finds the character nearest to a point without measuring the distance to every character of the page.
import { distance, type Point } from '../base/geometry';

export interface PlacedCharacter {
  origin: Point;
  unicode: string;
  /** The caller sets it; such a character is not found again. */
  used: boolean;
}

/** An empty `text` matches any character. Of two that are equally near, the earlier is found. */
export type CharacterFinder<Character> = (at: Point, text?: string, within?: number) => Character | undefined;

const CELL = 24;
const cellOf = (coordinate: number) => Math.floor(coordinate / CELL);
/** Cells that are millions of rows apart may share a key: how far away a character is decides, not its cell. */
const cellKey = (column: number, row: number) => column * 2 ** 24 + row;
/** How near the next cell is. */
const toEdge = (coordinate: number) =>
  Math.min(coordinate - CELL * cellOf(coordinate), CELL * (cellOf(coordinate) + 1) - coordinate);

/** The indexes of the characters in each occupied cell. */
type Grid = Map<number, number[]>;

export function nearestUnused<Character extends PlacedCharacter>(characters: Character[]): CharacterFinder<Character> {
  const grids = gridsByText(characters);
  return (at, text = '', within = Infinity) => {
    const grid = grids.get(text);
    if (!grid || !at.every(Number.isFinite)) return undefined;
    let nearest = Infinity;
    let nearestDistance = within;
    const visit = (cell: number[] = []) => {
      for (const index of cell) {
        const { origin, used } = characters[index]!;
        if (used) continue;
        const away = distance(origin, at);
        if (away < nearestDistance || (away === nearestDistance && index < nearest)) [nearest, nearestDistance] = [index, away];
      }
    };
    // After a ring, all that is left lies farther away than that many cells and the way to the edge of the first.
    const edge = Math.min(toEdge(at[0]), toEdge(at[1]));
    for (let ring = 0; !ring || nearestDistance >= (ring - 1) * CELL + edge; ring++) {
      // A character may lie millions of cells away. Once the rings hold more cells than are occupied, those are the shorter way.
      if ((2 * ring + 1) ** 2 > grid.size) {
        for (const cell of grid.values()) visit(cell);
        break;
      }
      for (const key of ringKeys(cellOf(at[0]), cellOf(at[1]), ring)) visit(grid.get(key));
    }
    return characters[nearest];
  };
}

/** A grid for each text, and one of all characters under "". */
function gridsByText(characters: PlacedCharacter[]): Map<string, Grid> {
  const grids = new Map<string, Grid>();
  characters.forEach(({ origin, unicode }, index) => {
    if (!origin.every(Number.isFinite)) return;
    const key = cellKey(cellOf(origin[0]), cellOf(origin[1]));
    for (const text of new Set(['', unicode])) {
      const grid: Grid = grids.get(text) ?? new Map();
      const cell = grid.get(key) ?? [];
      cell.push(index);
      grids.set(text, grid.set(key, cell));
    }
  });
  return grids;
}

function* ringKeys(column: number, row: number, ring: number): Generator<number> {
  for (let down = -ring; down <= ring; down++) {
    const stride = Math.abs(down) === ring ? 1 : 2 * ring;
    for (let across = -ring; across <= ring; across += stride) yield cellKey(column + across, row + down);
  }
}
