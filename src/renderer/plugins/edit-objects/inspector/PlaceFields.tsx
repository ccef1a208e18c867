// The position and size of the selected objects, as numbers.
import { useState } from 'react';
import type { Matrix, Rect } from '../../../../shared/pageSpaces';
import { fullViewMatrix, transformRect, withinReach } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { Check, Field } from '../../../kit/forms';
import { POINTS_PER_UNIT, storedUnit, UnitSelect } from '../../../kit/lengths';
import { translation } from '../../../viewer/edit-overlay/gestures';
import { useNudged } from '../../../viewer/edit-overlay/nudged';
import { boxInView, fromView, resized } from '../objectGeometry';
import { isObjectItem, type ObjectItem } from '../objectItems';
import type { ObjectsController } from '../ObjectsController';
import { ObjectNumberInput } from './ObjectNumberInput';

const sidesOf = ([x0, y0, x1, y1]: Rect<'view'>) => [x1 - x0, y1 - y0] as const;

interface PlaceFieldsProps {
  controller: ObjectsController;
  items: ObjectItem[];
  heading: string;
}

export function PlaceFields({ controller, items, heading }: PlaceFieldsProps) {
  const [unit, setUnit] = useState(() => storedUnit('pt'));
  const [wantsLock, setLock] = useState(true);
  const nudged = useNudged(state => state.items)?.filter(isObjectItem);
  const isTurned = items.some(item => item.isTurned);
  const lock = wantsLock || isTurned;
  const reason = controller.reasonForField('move', items);
  const seenPage = controller.page();
  if (!seenPage) return null;
  // As the page is seen: what is left on a turned page is left here.
  const box = boxInView(seenPage, nudged?.length ? nudged : items);
  const paper = transformRect(fullViewMatrix(seenPage), [0, 0, seenPage.width, seenPage.height]);
  const [left, top] = box;
  const [width, height] = sidesOf(box);

  /** `matrixFor` answers nothing for a length that is of no use. */
  function field(label: string, points: number, matrixFor: (wanted: number, box: Rect<'view'>) => Matrix<'view'> | false) {
    async function take(value: number, page: PageGeometry): Promise<void> {
      const wanted = value * POINTS_PER_UNIT[unit];
      // A move on its way at the time has shifted them since.
      const now = boxInView(page, await controller.current(items, page));
      const matrix = Math.abs(wanted - points) > 1e-4 && matrixFor(wanted, now);
      if (!matrix) return;
      // Who typed the number again while it was being applied has it by now, and an undo would take nothing back.
      const isThere = transformRect(matrix, now).every((edge, side) => Math.abs(edge - now[side]!) < 0.001);
      if (!isThere) await controller.transform(items, fromView(page, matrix), page);
    }
    const shown = Number((points / POINTS_PER_UNIT[unit]).toFixed(3));
    return (
      <Field label={label} stacked>
        <ObjectNumberInput
          controller={controller}
          unit={unit}
          step={0.1}
          value={shown}
          disabled={Boolean(reason)}
          title={reason}
          edit={take}
        />
      </Field>
    );
  }

  return (
    <section className="group object-place">
      <h3 className="panel-title">{heading}</h3>
      <div className="pair">
        {field('X', left, (x, now) => translation(withinReach(now, [x - now[0], 0], paper)))}
        {field('Y', top, (y, now) => translation(withinReach(now, [0, y - now[1]], paper)))}
        {field('Width', width, (wanted, now) => {
          const [wide, high] = sidesOf(now);
          return wanted > 0 && resized(now, wanted, lock && wide > 0 ? (high * wanted) / wide : high);
        })}
        {field('Height', height, (wanted, now) => {
          const [wide, high] = sidesOf(now);
          return wanted > 0 && resized(now, lock && high > 0 ? (wide * wanted) / high : wide, wanted);
        })}
      </div>
      <Field label="Units">
        <UnitSelect label="Object units" unit={unit} onChange={setUnit} />
      </Field>
      <Check
        label="Lock aspect ratio"
        checked={lock}
        disabled={isTurned}
        help={isTurned ? 'What is turned keeps its proportions.' : undefined}
        onChange={setLock}
      />
    </section>
  );
}
