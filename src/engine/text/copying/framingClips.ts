// Finds the clips that would hide new letters, and that hide nothing now: they only frame what they hold, and may go.
import { bounds, expand, type Point, type Rect } from '../../base/geometry';
import type { ContentObject, PageModel, TextRun } from '../../content/model';
import { getPageDetails } from '../../content/pageDetails';
import { clipPoints } from '../../content/clips';
import { isLetter } from '../../paragraphs/runs';

/** In points: how far a frame's edge may cut into what it holds. */
const TOLERANCE = 0.5;

export class FramingClips {
  private readonly boxes = new Map<string, Rect>();
  private readonly framing = new Map<string, boolean>();

  constructor(private readonly model: PageModel) {}

  /** The clips of a run that must go for a place in user space to be seen. Nothing when one of them hides other things. */
  hiding(run: TextRun, place: Point): string[] | undefined {
    const { clip, clips } = getPageDetails(this.model).objects.get(run.id)!.before;
    if (!clip || holds(clip, place)) return [];
    const hiding = clips.filter(one => !holds(this.boxOf(one), place));
    return hiding.length > 0 && hiding.every(one => this.onlyFrames(one)) ? hiding : undefined;
  }

  private boxOf(clip: string): Rect {
    const box = this.boxes.get(clip) ?? bounds(clipPoints(clip));
    this.boxes.set(clip, box);
    return box;
  }

  private onlyFrames(clip: string): boolean {
    const known = this.framing.get(clip);
    if (known !== undefined) return known;
    const box = this.boxOf(clip);
    const held = [...getPageDetails(this.model).objects.values()].filter(({ before }) => before.clips.includes(clip));
    const frames = held.every(({ object }) => placesOf(object).every(place => holds(box, place)));
    this.framing.set(clip, frames);
    return frames;
  }
}

function holds(box: Rect, [x, y]: Point): boolean {
  const [left, top, right, bottom] = expand(box, TOLERANCE);
  return x >= left && x <= right && y >= top && y <= bottom;
}

/** What must lie inside: of letters their middles, since their boxes reach past their ink. */
function placesOf(object: ContentObject): Point[] {
  const middle = ([left, top, right, bottom]: Rect): Point => [(left + right) / 2, (top + bottom) / 2];
  if (object.kind === 'text') return object.glyphs.filter(isLetter).map(glyph => middle(glyph.bbox));
  if (object.kind === 'shading') return [[Infinity, Infinity]];
  const [left, top, right, bottom] = object.bbox;
  return [
    [left, top],
    [right, bottom],
  ];
}
