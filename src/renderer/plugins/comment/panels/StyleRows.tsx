// The inspector's rows for an annotation's look. A choice also becomes the style of the tool that makes such annotations.
import {
  TEXT_SIZES,
  type AnnotationPatch,
  type LineEnding,
  type LineEndings,
  type RGB,
} from '../../../../shared/operations/annots';
import { Check, Field } from '../../../kit/forms';
import { SegmentedControl } from '../../../kit/groups';
import type { Annotation } from '../../../services/annotations/store/annotationStore';
import { isTypewriter } from '../../../services/annotations/store/descriptions';
import { toolFor } from '../tools/commentTools';
import { setStyle, type ToolStyle } from '../tools/toolStore';
import { OpacityField, SizeField, Swatches } from './styleFields';
import { usePatchQueue } from './usePatchQueue';

const AREAS = ['Square', 'Circle', 'Polygon'];
const LINES = ['Line', 'PolyLine'];
const DASHABLE = [...AREAS, ...LINES];
const ENDINGS: LineEnding[] = ['None', 'OpenArrow', 'ClosedArrow', 'Circle', 'Square', 'Diamond', 'Butt', 'Slash'];
const TYPING_MILLISECONDS = 350;
const SLIDING_MILLISECONDS = 450;

export function StyleRows({ item }: { item: Annotation }) {
  const { pending, queue } = usePatchQueue(item);
  const shown = { ...item, ...pending };
  const { type } = item;
  const isTextBox = type === 'FreeText';
  const isFramedBox = isTextBox && !isTypewriter(item);
  const isDrawnStamp = type === 'Stamp' && !item.fillSign && item.intent !== 'StampImage';
  const fillField = isTextBox ? 'color' : 'interiorColor';

  function choose(patch: AnnotationPatch, style: Partial<ToolStyle>, delay?: number): void {
    queue(patch, delay);
    const tool = toolFor(item);
    if (tool && !item.fillSign) setStyle(tool, style);
  }
  const chooseFill = (fill: RGB | null) => choose({ [fillField]: fill }, { fill });

  return (
    <>
      {!isTextBox && type !== 'Stamp' && (
        <Swatches title="Colour" value={shown.color} onChange={color => choose({ color }, { color })} />
      )}
      {isDrawnStamp && <Swatches title="Colour" label="Stamp colour" value={shown.color} onChange={color => queue({ color })} />}
      {isTextBox && (
        <>
          <Swatches
            title="Text colour"
            value={shown.textColor ?? [0, 0, 0]}
            onChange={color => choose({ textColor: color }, { color })}
          />
          <SizeField
            label="Font size"
            {...TEXT_SIZES}
            value={Math.round(2 * (shown.fontSize || 12)) / 2} // some programs make a text a little smaller with its box
            onChange={fontSize =>
              fontSize >= TEXT_SIZES.min && fontSize <= TEXT_SIZES.max && choose({ fontSize }, { fontSize }, TYPING_MILLISECONDS)
            }
          />
        </>
      )}
      {(isFramedBox || AREAS.includes(type)) && (
        <Swatches
          title="Fill"
          label="Fill colour"
          value={shown[fillField]}
          onChange={chooseFill}
          onNone={() => chooseFill(null)}
        />
      )}
      <OpacityField label="Opacity" value={shown.opacity} onChange={opacity => queue({ opacity }, SLIDING_MILLISECONDS)} />
      {(isFramedBox || type === 'Ink' || DASHABLE.includes(type)) && (
        <SizeField
          label="Line width"
          min={0}
          max={24}
          step={0.5}
          value={shown.borderWidth ?? 1}
          onChange={width => width >= 0 && width <= 24 && choose({ borderWidth: width }, { width }, TYPING_MILLISECONDS)}
        />
      )}
      {DASHABLE.includes(type) && (
        <Field label="Line style">
          <SegmentedControl
            label="Line style"
            options={['Solid', 'Dashed'] as const}
            value={shown.borderStyle === 'Dashed' ? 'Dashed' : 'Solid'}
            onChange={borderStyle => choose({ borderStyle }, { dashed: borderStyle === 'Dashed' })}
          />
        </Field>
      )}
      {AREAS.includes(type) && (
        <Check
          label="Cloudy border"
          checked={shown.borderEffect === 'Cloudy'}
          onChange={isCloudy => queue({ borderEffect: isCloudy ? 'Cloudy' : 'None' })}
        />
      )}
      {LINES.includes(type) && <Ends value={shown.lineEndings} onChange={lineEndings => queue({ lineEndings })} />}
    </>
  );
}

function Ends({ value = { start: 'None', end: 'None' }, onChange }: { value?: LineEndings; onChange(ends: LineEndings): void }) {
  return (
    <Field label="Ends" stacked>
      <div className="comment-pair">
        {(['start', 'end'] as const).map(side => (
          <select
            key={side}
            aria-label={`Line ${side}`}
            value={value[side]}
            onChange={event => onChange({ ...value, [side]: event.target.value })}
          >
            {[...new Set([...ENDINGS, value[side]])].map(name => (
              <option key={name} value={name}>
                {name.replace(/([a-z])([A-Z])/g, '$1 $2')}
              </option>
            ))}
          </select>
        ))}
      </div>
    </Field>
  );
}
