// A map from codes that a font's ranges fill. A range takes twenty bytes of a file and asks for 65,536 entries.

export const MAX_RANGE = 65_536;
/** Twice what the largest fonts need, whose codes are two bytes long and named twice. */
const MAX_WRITES = 4 * MAX_RANGE;

/** Takes no more entries after a limit. It counts writes, not keys: the same range a million times takes no room, but hours. */
export class BoundedMap<Value> {
  readonly entries = new Map<number, Value>();
  private writesLeft = MAX_WRITES;

  /** `weigh` tells how many writes a value counts for. */
  constructor(private readonly weigh: (value: Value) => number = () => 1) {}

  get isFull(): boolean {
    return this.writesLeft <= 0;
  }

  set(code: number, value: Value): void {
    this.setRange(code, 1, () => value);
  }

  /** Sets `count` codes from `first` on. */
  setRange(first: number, count: number, valueAt: (distance: number) => Value): void {
    for (let distance = 0; distance < count && !this.isFull; distance++) {
      const value = valueAt(distance);
      this.entries.set(first + distance, value);
      this.writesLeft -= this.weigh(value);
    }
  }
}
