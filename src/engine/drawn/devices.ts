// The colours that listening devices are told.
import type { Color, ColorSpace, Device } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { paintedColours } from '../../mupdf/drawing/paintedColours';
import { clamp } from '../../shared/clamp';
import type { Colour } from '../../shared/word/pageLayout';
import { BLACK } from '../base/colours';
import { largest } from '../base/numbers';

/**
 * The package takes one, three or four components. Print shops mix two inks, or more than four, which are told by the strongest;
 * a mask without a space of its own has none, which is black.
 */
export function ink(space: ColorSpace, components: number[]): [ColorSpace, Color] {
  if (components.length > 4) return [mupdf.ColorSpace.DeviceGray, [1 - largest(components)]];
  // What stands behind the components of a space is not looked at.
  const isTaken = [1, 3, 4].includes(components.length);
  return [space, (isTaken ? components : [...components, 0, 0, 0, 0].slice(0, 4)) as Color];
}

/** As the page shows it. */
export function toRGB(space: ColorSpace, components: number[]): Colour {
  const [first = 0, second = 0, third = 0] = components.map(component => clamp(component, 0, 1));
  function convert(): Colour {
    if (space.isRGB()) return [first, second, third];
    if (space.isGray()) return [first, first, first];
    if (!space.isCMYK()) return painted(space, components);
    const mixture = components.join();
    if (lastInk?.mixture !== mixture) lastInk = { mixture, colour: painted(space, components) };
    return lastInk.colour;
  }
  return (space.pointer && attempt(convert)) || BLACK;
}

/** Painting takes longer than all else that is done for a path, and most have the colour of the one before. */
let lastInk: { mixture: string; colour: Colour } | undefined;

function painted(space: ColorSpace, components: number[]): Colour {
  return destroyAfter(new mupdf.Path(), path => {
    path.rect(0, 0, 1, 1);
    const fill = (device: Device) => device.fillPath(path, false, mupdf.Matrix.identity, ...ink(space, components), 1);
    return paintedColours(1, fill)[0]!;
  });
}
