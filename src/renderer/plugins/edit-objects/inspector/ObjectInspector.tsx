// The inspector of the selected objects, all of them together.
import {
  AlignCenterHorizontal,
  AlignCenterVertical,
  AlignEndHorizontal,
  AlignEndVertical,
  AlignHorizontalSpaceBetween,
  AlignStartHorizontal,
  AlignStartVertical,
  AlignVerticalSpaceBetween,
} from 'lucide-react';
import { useState, useSyncExternalStore } from 'react';
import type { ImageFit, InspectedObject } from '../../../../shared/operations/objects';
import type { Icon, PageGeometry } from '../../../host/types';
import { IconButton } from '../../../kit/Button';
import { Select, type Option } from '../../../kit/choices';
import { hexToRgb, rgbToHex } from '../../../kit/colors';
import { Field } from '../../../kit/forms';
import { Panel } from '../../../kit/groups';
import { Slider } from '../../../kit/inputs';
import { Note } from '../../../kit/messages';
import { SettledColorPicker } from '../../../kit/settledInputs';
import { about, angleInView, boxInView, fromView, unitLength, type AlignMode } from '../objectGeometry';
import { isPicture, type ObjectItem } from '../objectItems';
import type { ObjectsController } from '../ObjectsController';
import { ObjectActions } from './ObjectActions';
import { ObjectNumberInput } from './ObjectNumberInput';
import { PlaceFields } from './PlaceFields';
import { useKeptFocus } from './useKeptFocus';

interface SectionProps {
  controller: ObjectsController;
  /** Present when it is the only one selected. */
  object?: InspectedObject;
}

const FITS: Option<ImageFit>[] = [
  ['contain', 'Contain'],
  ['cover', 'Cover'],
  ['stretch', 'Stretch'],
];
const ALIGN_BUTTONS: [AlignMode, Icon][] = [
  ['left', AlignStartVertical],
  ['centre', AlignCenterVertical],
  ['right', AlignEndVertical],
  ['top', AlignStartHorizontal],
  ['middle', AlignCenterHorizontal],
  ['bottom', AlignEndHorizontal],
  ['horizontal', AlignHorizontalSpaceBetween],
  ['vertical', AlignVerticalSpaceBetween],
];

export function ObjectInspector({ controller }: { controller: ObjectsController }) {
  useSyncExternalStore(controller.subscribe, controller.snapshot);
  const items = controller.own();
  const keptFocus = useKeptFocus(controller.busy);
  if (items.length === 0) return null;
  const only = items.length === 1 ? items[0] : undefined;
  const object = only?.data.object;
  const isWithText = items.length < controller.context.selection.get().length;
  return (
    <div {...keptFocus}>
      {isWithText && <p className="hint">These settings leave the selected text as it is.</p>}
      <PlaceFields controller={controller} items={items} heading={only ? only.label : `${items.length} objects`} />
      <section className="group">
        <RotationField controller={controller} object={object} />
        <OpacityField controller={controller} />
      </section>
      {only && isPicture(only) && <PictureSection controller={controller} object={object} />}
      {object?.kind === 'path' && <PathSection controller={controller} object={object} />}
      {!only && <AlignSection controller={controller} />}
      <section className="group actions">
        <ObjectActions controller={controller} />
      </section>
      {object?.editability.reason && <p className="hint">{object.editability.reason}</p>}
    </div>
  );
}

function RotationField({ controller, object }: SectionProps) {
  const reason = controller.reasonForField('move');
  const items = controller.own();
  const seenPage = controller.page();
  const angleOf = (page: PageGeometry, [item]: ObjectItem[]) =>
    object ? angleInView(page, item!.data.userToPage, item!.data.object.ctm, isPicture(item!)) : 0;
  const rounded = (angle: number) => Number(angle.toFixed(2));
  const shown = seenPage ? rounded(angleOf(seenPage, items)) : 0;
  async function turnTo(degrees: number, page: PageGeometry): Promise<void> {
    // A turn on its way at the time has been made since.
    const now = await controller.current(items, page);
    const angle = angleOf(page, now);
    if (Math.abs(degrees - rounded(angle)) <= 0.001) return;
    await controller.transform(now, fromView(page, about(boxInView(page, now), degrees - angle)), page);
  }
  return (
    <Field label="Rotation">
      <ObjectNumberInput controller={controller} unit="°" value={shown} disabled={Boolean(reason)} title={reason} edit={turnTo} />
    </Field>
  );
}

function OpacityField({ controller }: SectionProps) {
  const [chosen, setChosen] = useState<number>();
  const reason = controller.reason('opacity');
  // Of several, that of the first: a further key has to go on from there.
  const percent = chosen ?? Math.round((controller.own()[0]?.data.object.opacity.fill ?? 1) * 100);

  async function send(): Promise<void> {
    if (chosen === undefined) return;
    const items = controller.own();
    const isChange = items.some(item => Math.round(item.data.object.opacity.fill * 100) !== chosen);
    if (isChange)
      await controller.runEdit((page, now) =>
        controller.edit({ type: 'opacity', ids: now.map(item => item.id), alpha: chosen / 100 }, page),
      );
    setChosen(undefined);
  }

  return (
    <Field label={`Opacity ${percent}%`}>
      <Slider
        aria-label="Object opacity"
        value={percent}
        disabled={Boolean(reason)}
        title={reason}
        onChange={event => setChosen(event.target.valueAsNumber)}
        onPointerUp={send}
        onKeyUp={send}
      />
    </Field>
  );
}

function PictureSection({ controller, object }: SectionProps) {
  const { fit, allUses } = controller.state;
  return (
    <section className="group">
      <Field label="Image fit">
        <Select options={FITS} value={fit} onChange={fit => controller.set({ fit })} />
      </Field>
      <label className="check">
        <input
          type="checkbox"
          aria-label="All uses"
          checked={allUses}
          onChange={event => controller.set({ allUses: event.target.checked })}
        />
        Replace all uses
      </label>
      {object?.image?.replaceRequiresAlpha && <Note>Use a transparent PNG when replacing this image.</Note>}
    </section>
  );
}

function PathSection({ controller, object }: Required<SectionProps>) {
  const ids = [object.id];
  const widthReason = controller.reasonForField('strokeWidth');
  // The file has it in units of the path's own.
  const pointsAUnit = unitLength(object.ctm);
  const colorField = (type: 'fill' | 'stroke', label: string) => {
    const reason = object.paint?.[type] ? controller.reason('recolor') : `This shape has no ${type}.`;
    return (
      <Field label={label}>
        <SettledColorPicker
          aria-label={`${label} color`}
          className={object.paint?.[type] ? undefined : 'no-color'}
          value={rgbToHex(object[type] ?? [0, 0, 0])}
          disabled={Boolean(reason)}
          title={reason}
          onSettle={hex => controller.runEdit(page => controller.edit({ type, ids, color: hexToRgb(hex) }, page))}
        />
      </Field>
    );
  };
  return (
    <section className="group">
      {colorField('fill', 'Fill')}
      {colorField('stroke', 'Stroke')}
      <Field label="Stroke width">
        <ObjectNumberInput
          controller={controller}
          unit="pt"
          min={0}
          step={0.25}
          value={Number(((object.lineWidth ?? 0) * pointsAUnit).toFixed(3))}
          disabled={Boolean(widthReason)}
          title={widthReason ?? 'Stroke width'}
          edit={(width, page) => width >= 0 && controller.edit({ type: 'strokeWidth', ids, width: width / pointsAUnit }, page)}
        />
      </Field>
    </section>
  );
}

function AlignSection({ controller }: SectionProps) {
  const reason = controller.reason('move');
  return (
    <Panel title="Align selection">
      <div className="align-buttons">
        {ALIGN_BUTTONS.map(([mode, ModeIcon]) => {
          const label = `${mode === 'horizontal' || mode === 'vertical' ? 'Distribute' : 'Align'} ${mode}`;
          return (
            <IconButton
              key={mode}
              label={label}
              title={reason ?? label}
              disabled={Boolean(reason)}
              onClick={() => controller.runEdit((page, items) => controller.align(page, items, mode))}
            >
              <ModeIcon />
            </IconButton>
          );
        })}
      </div>
    </Panel>
  );
}
