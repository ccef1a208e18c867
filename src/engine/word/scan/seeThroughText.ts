// Gives letters through which their ground shows the colour that is seen. Word's text hides what lies below it.
import { clamp } from '../../../shared/clamp';
import type { Colour } from '../../../shared/word/pageLayout';
import type { Rect } from '../../base/geometry';
import type { ContentObject, PageModel } from '../../content/model';
import { textRuns } from '../../paragraphs/runs';

/** From here on, nobody sees the ground. */
const SOLID = 0.97;

/** As `flattenObjects`, with what is seen of each object when the forms around it are see-through. */
export function flattenSeeThrough(objects: readonly ContentObject[], around = 1): ContentObject[] {
  return objects.flatMap(object => {
    const own = object.opacity.fill;
    // An object that sets none of its own has that of the form.
    const fill = own === around ? own : own * around;
    const seen = fill === own ? object : { ...object, opacity: { ...object.opacity, fill } };
    return object.kind === 'form' ? [seen, ...flattenSeeThrough(object.children, fill)] : seen;
  });
}

/** Changes the model's runs. */
export function takeSeenColours(model: PageModel, colourBehind: (box: Rect) => Colour): void {
  for (const run of textRuns(model)) {
    const opacity = clamp(run.opacity.fill, 0, 1);
    if (run.renderMode !== 0 || opacity === 0 || opacity >= SOLID) continue;
    const ground = colourBehind(run.bbox);
    const mixed = run.fill.map((channel, at) => channel * opacity + ground[at]! * (1 - opacity));
    Object.assign(run, { fill: mixed });
  }
}
