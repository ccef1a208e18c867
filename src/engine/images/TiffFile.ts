// The directories of a TIFF file, one for each picture. EXIF data are laid out the same way.

const SHORT = 3;
export const LONG = 4;
/** By type, the bytes of one value. */
const VALUE_SIZES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8];

export interface TiffEntry {
  place: number;
  type: number;
  count: number;
  /** Where its values stand: in itself when they have room there. */
  at: number;
}

export interface TiffDirectory {
  at: number;
  /** Where it says which directory comes next. */
  next: number;
  byTag: Map<number, TiffEntry>;
}

/** Reading fails with a RangeError where the file ends too soon. */
export class TiffFile {
  readonly littleEndian: boolean;

  constructor(readonly view: DataView) {
    this.littleEndian = view.getUint16(0) === 0x4949; // "II"
  }

  get bytes(): Uint8Array {
    return new Uint8Array(this.view.buffer, this.view.byteOffset, this.view.byteLength);
  }

  short(at: number): number {
    return this.view.getUint16(at, this.littleEndian);
  }

  long(at: number): number {
    return this.view.getUint32(at, this.littleEndian);
  }

  *directories(): Generator<TiffDirectory> {
    const seen = new Set<number>();
    for (let at = this.long(4); at && !seen.has(at);) {
      seen.add(at);
      const places = Array.from({ length: this.short(at) }, (_, index) => at + 2 + 12 * index);
      const next = at + 2 + 12 * places.length;
      yield { at, next, byTag: new Map(places.map(place => [this.short(place), this.entryAt(place)])) };
      at = this.long(next);
    }
  }

  /** Whole numbers. */
  numbers({ byTag }: TiffDirectory, tag: number): number[] {
    const { type, count, at } = byTag.get(tag) ?? { type: 0, count: 0, at: 0 };
    return Array.from({ length: count }, (_, index) => (type === SHORT ? this.short(at + 2 * index) : this.long(at + 4 * index)));
  }

  private entryAt(place: number): TiffEntry {
    const [type, count] = [this.short(place + 2), this.long(place + 4)];
    return { place, type, count, at: count * (VALUE_SIZES[type] ?? 0) > 4 ? this.long(place + 8) : place + 8 };
  }
}
