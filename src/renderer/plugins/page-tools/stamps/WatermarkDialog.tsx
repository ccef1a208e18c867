// Lays a text or a picture over or under the content of pages.
import { useId, useState } from 'react';
import { Button } from '../../../kit/Button';
import { Radios, type Option } from '../../../kit/choices';
import { Field, Section } from '../../../kit/forms';
import { NumberInput } from '../../../kit/inputs';
import { pickFiles } from '../../../services/pages/commands/sourceFiles';
import type { ToolProps } from '../ToolProps';
import { PercentField, TextStyleLine } from './stampControls';
import { StampDialog } from './StampDialog';
import { useExisting } from './useExisting';
import {
  INITIAL_WATERMARK,
  MOST_WATERMARK_SIZE,
  POSITIONS,
  storedWatermark,
  watermarkSpec,
  type WatermarkFields,
} from './watermarkFields';

const SOURCES: Option<WatermarkFields['source']>[] = [
  ['text', 'Text'],
  ['image', 'Image'],
];
const LAYERS: Option<boolean>[] = [
  [false, 'On top of the page'],
  [true, 'Behind the page content'],
];

interface GroupProps {
  fields: WatermarkFields;
  change(changed: Partial<WatermarkFields>): void;
}

export function WatermarkDialog({ tab, close }: ToolProps) {
  const [fields, setFields] = useState(INITIAL_WATERMARK);
  const existing = useExisting(tab.info.docId, 'watermark', stored => setFields(storedWatermark(stored)));
  const change: GroupProps['change'] = changed => setFields(fields => ({ ...fields, ...changed }));
  const isText = fields.source === 'text';

  return (
    <StampDialog tab={tab} close={close} existing={existing} spec={watermarkSpec(fields)}>
      <div role="radiogroup" aria-label="Watermark source" className="stamp-sources">
        <Radios options={SOURCES} value={fields.source} onChange={source => change({ source })} />
      </div>
      {isText ? <TextGroup fields={fields} change={change} /> : <ImageGroup fields={fields} change={change} />}
      <AppearanceGroup fields={fields} change={change} />
    </StampDialog>
  );
}

function TextGroup({ fields, change }: GroupProps) {
  return (
    <Section title="Text">
      <input
        type="text"
        aria-label="Watermark text"
        dir="auto"
        value={fields.text}
        onChange={event => change({ text: event.target.value })}
      />
      <TextStyleLine style={fields} mostSize={MOST_WATERMARK_SIZE} onChange={change} />
    </Section>
  );
}

function ImageGroup({ fields: { picture, pictureWidth }, change }: GroupProps) {
  async function choose(): Promise<void> {
    const [chosen] = await pickFiles();
    if (chosen) change({ picture: chosen });
  }
  return (
    <Section title="Image">
      <div className="inline">
        <Button onClick={choose}>Choose…</Button>
        <span className={picture ? 'cut' : 'cut muted'} title={picture?.name}>
          {picture?.name ?? 'No image chosen'}
        </span>
      </div>
      <PercentField
        label="Width"
        name="Image width"
        unit="% of the page"
        value={pictureWidth}
        onChange={pictureWidth => change({ pictureWidth })}
      />
    </Section>
  );
}

function AppearanceGroup({ fields: { opacity, rotation, position, behind }, change }: GroupProps) {
  const positions = useId();
  return (
    <Section title="Appearance">
      <PercentField label="Opacity" value={opacity} onChange={opacity => change({ opacity })} />
      <Field label="Rotation">
        <div className="stamp-number">
          <NumberInput
            unit="°"
            min={-360}
            max={360}
            step={15}
            value={rotation}
            onChange={event => change({ rotation: event.target.value })}
          />
        </div>
      </Field>
      <Field label="Position">
        <div className="stamp-placing">
          <div role="radiogroup" aria-label="Position" className="stamp-positions">
            {POSITIONS.map(place => (
              <input
                key={place.label}
                type="radio"
                name={positions}
                aria-label={place.label}
                title={place.label}
                checked={place === position}
                onChange={() => change({ position: place })}
              />
            ))}
          </div>
          <div className="choices">
            <Radios options={LAYERS} value={behind} onChange={behind => change({ behind })} />
          </div>
        </div>
      </Field>
    </Section>
  );
}
