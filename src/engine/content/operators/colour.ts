// Operators that set the fill and the stroke colour.
import { clamp } from '../../../shared/clamp';
import type { RGB } from '../model';
import { serializeName, serializeValue } from '../syntax/operands';
import type { OperatorHandlers, Step } from '../Walker';

type Paint = 'fill' | 'stroke';
type Handler = OperatorHandlers[string];

const DEVICE_SPACES = ['DeviceGray', 'DeviceRGB', 'DeviceCMYK'];
const SPACE_OPERATOR = { fill: 'cs', stroke: 'CS' };

/** A colour of a space that has a name of its own is guessed from how many values it has. */
function rgb(values: number[], space: string): RGB {
  const [first = 0, second = 0, third = 0, black = 0] = values;
  if (space === 'DeviceCMYK' || space === 'CMYK' || values.length === 4)
    return [1 - asLevel(first + black), 1 - asLevel(second + black), 1 - asLevel(third + black)];
  return values.length >= 3
    ? [asLevel(first), asLevel(second), asLevel(third)]
    : [asLevel(first), asLevel(first), asLevel(first)];
}

function asLevel(value: number): number {
  return clamp(value, 0, 1);
}

function written({ operation }: Step): string {
  return [...operation.operands.map(serializeValue), operation.operator].join(' ');
}

function setDeviceColour(paint: Paint, space: string): Handler {
  return ({ state }, step) => {
    const values = step.operation.operands.map((_, place) => step.number(place));
    state[`${paint}Space`] = space;
    state[paint] = rgb(values, space);
    state[`${paint}Command`] = written(step);
  };
}

function setSpace(paint: Paint): Handler {
  return ({ state }, { name }) => {
    state[`${paint}Space`] = name;
    state[`${paint}Command`] = `${serializeName(name)} ${SPACE_OPERATOR[paint]}`;
  };
}

function setColour(paint: Paint): Handler {
  return ({ state, page }, step) => {
    const space = state[`${paint}Space`];
    const values = step.operation.operands.filter(operand => typeof operand === 'number');
    state[paint] = rgb(values, space);
    state[`${paint}Command`] = `${serializeName(space)} ${SPACE_OPERATOR[paint]} ${written(step)}`;
    page.budget.spend('bytes', space.length);
    if (!DEVICE_SPACES.includes(space)) page.warn(`Approximate colour: ${space}`);
  };
}

export const colourOperators: OperatorHandlers = {
  g: setDeviceColour('fill', 'DeviceGray'),
  G: setDeviceColour('stroke', 'DeviceGray'),
  rg: setDeviceColour('fill', 'DeviceRGB'),
  RG: setDeviceColour('stroke', 'DeviceRGB'),
  k: setDeviceColour('fill', 'DeviceCMYK'),
  K: setDeviceColour('stroke', 'DeviceCMYK'),
  cs: setSpace('fill'),
  CS: setSpace('stroke'),
  sc: setColour('fill'),
  scn: setColour('fill'),
  SC: setColour('stroke'),
  SCN: setColour('stroke'),
};
