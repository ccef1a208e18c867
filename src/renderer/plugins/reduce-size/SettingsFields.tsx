// What is to be done to make the file smaller: a preset, or settings of one's own.
import { JPEG_QUALITY, TARGET_DPI, THRESHOLD_DPI, type ReduceSettings } from '../../../shared/reduceSettings';
import { Check, Field, Section } from '../../kit/forms';
import { SegmentedControl } from '../../kit/groups';
import { NumberInput, Slider } from '../../kit/inputs';
import { Note } from '../../kit/messages';
import { PRESETS, settingsOf, type Preset } from './presets';

/**
 * The settings are complete even when a preset is named, so they can be handed to the engine as
 * they are, and Custom can start from them.
 */
export interface Choice {
  preset: Preset | 'Custom';
  settings: ReduceSettings;
}

/**
 * Maps each setting to its own name if its value fits and to never if not; the index at the end
 * then drops the nevers. So tick('jpegQuality') and number('grayscale') don't compile.
 */
type Keys<Value> = { [Key in keyof ReduceSettings]: ReduceSettings[Key] extends Value ? Key : never }[keyof ReduceSettings];

/**
 * Object.keys gives plain strings, hence the cast. The buttons stand in the order of PRESETS, with
 * Custom last.
 */
const PRESET_NAMES = [...Object.keys(PRESETS), 'Custom'] as Choice['preset'][];

/**
 * Holds no state of its own: each edit hands a whole new Choice to onChange, and the fields show
 * what comes back in choice.
 */
export function SettingsFields({ choice: { preset, settings }, onChange }: { choice: Choice; onChange(choice: Choice): void }) {
  // Touching one setting leaves the preset but keeps its other values. From Balanced, a quality of
  // 80 gives Custom with 80 and still 200 and 150 dpi.
  const change = (changed: Partial<ReduceSettings>) => onChange({ preset: 'Custom', settings: { ...settings, ...changed } });
  const tick = (key: Keys<boolean>) => ({ checked: settings[key], onChange: (isTicked: boolean) => change({ [key]: isTicked }) });
  // An emptied field gives Number(''), which is 0, and 0 is shown as an empty field again. So a
  // number can be deleted and typed anew without a 0 standing in the way; until then the settings
  // do hold 0.
  const number = (key: Keys<number>) => ({
    value: settings[key] || '',
    onChange: (event: { target: HTMLInputElement }) => change({ [key]: Number(event.target.value) }),
  });

  // Choosing Custom by its button keeps the present settings, while a preset replaces them all.
  // The threshold's min stands after the spread so that it wins: with a target of 150, the
  // threshold's lower bound is 150 too.
  return (
    <>
      <SegmentedControl
        label="Preset"
        options={PRESET_NAMES}
        value={preset}
        onChange={name => onChange({ preset: name, settings: name === 'Custom' ? settings : settingsOf(name) })}
      />
      <Note>{preset === 'Custom' ? 'Your own settings.' : PRESETS[preset].hint}</Note>
      <Section title="Images">
        <Field label="Downsample above">
          <span className="inline">
            <NumberInput
              aria-label="Threshold resolution"
              {...THRESHOLD_DPI}
              min={settings.targetDpi}
              {...number('thresholdDpi')}
            />
            dpi, to
            <NumberInput aria-label="Target resolution" {...TARGET_DPI} {...number('targetDpi')} />
            dpi
          </span>
        </Field>
        <Field label={`JPEG quality ${settings.jpegQuality}`}>
          <Slider aria-label="JPEG quality" {...JPEG_QUALITY} {...number('jpegQuality')} />
        </Field>
        <Check
          label="Compress lossless photos as JPEG"
          help="Images with transparency stay lossless. Images under 20 KB are left as they are."
          {...tick('convertLossless')}
        />
        <Check label="Convert images to grayscale" {...tick('grayscale')} />
      </Section>
      <Section title="Document">
        <div className="pair">
          <Check label="Keep only the font characters that are used" {...tick('subsetFonts')} />
          <Check label="Remove document information (metadata)" {...tick('removeMetadata')} />
          <Check label="Remove embedded page thumbnails" {...tick('removeThumbnails')} />
          <Check label="Remove attached files" {...tick('removeAttachments')} />
        </div>
        <Note>Unused objects are always removed and objects are packed together when the file is saved.</Note>
      </Section>
    </>
  );
}
