// What the clips in force leave to be seen. Some programs paint a large box for each line of a border, or for each bar of a
// chart, of which only that line shows.
import type { Path } from 'mupdf';
import { NO_STROKE } from '../../mupdf/drawing/listen';
import type { Box } from '../../shared/word/pageLayout';
import { holds } from '../base/boxes';
import { intersect, type Matrix } from '../base/geometry';
import { asRect, walkPath, type Paint, type Subpath } from './sortPath';

interface Clip {
  box: Box;
  /** The innermost clip that is no plain box. */
  outline?: Subpath[];
}

export class Clips {
  private readonly clips: Clip[];

  constructor(visible: Box) {
    this.clips = [{ box: visible }];
  }

  get count(): number {
    return this.clips.length;
  }

  get box(): Box {
    return this.clips.at(-1)!.box;
  }

  get isBox(): boolean {
    return !this.clips.at(-1)!.outline;
  }

  push(box: Box, outline?: Subpath[]): void {
    this.clips.push({ box: intersect(this.box, box), outline: outline ?? this.clips.at(-1)!.outline });
  }

  pushPath(path: Path, ctm: Matrix): void {
    const subpaths = walkPath(path, ctm);
    const isBox = subpaths.length === 1 && asRect(subpaths[0]!.points) !== undefined;
    this.push(path.getBounds(NO_STROKE, ctm), isBox ? undefined : subpaths);
  }

  pop(): void {
    if (this.clips.length > 1) this.clips.pop();
  }

  /** Of a filled box that covers the clip, one sees the clip's own outline. */
  seenOf(subpaths: Subpath[], { stroke }: Paint): Subpath[] {
    const { box, outline } = this.clips.at(-1)!;
    if (!outline || stroke !== undefined || subpaths.length > 1) return subpaths;
    const filled = asRect(subpaths[0]?.points ?? []);
    return filled && holds(filled, box) ? outline : subpaths;
  }
}
