// Gives pages another size of paper.
import { useState } from 'react';
import type { PageSize } from '../../../../shared/operations/pages';
import { PAPER, type PaperName } from '../../../../shared/paperSizes';
import { Radios, Select, type Option } from '../../../kit/choices';
import { useBusy } from '../../../kit/dialogs/useBusy';
import { Field } from '../../../kit/forms';
import { storedUnit, UnitSelect, type LengthUnit } from '../../../kit/lengths';
import { Note } from '../../../kit/messages';
import { pageOp } from '../../../services/pages/pageOp';
import { groupedPlural } from '../../../services/pages/pageTexts';
import { toast } from '../../../state/ui';
import { LengthInput, ORIENTATION_OPTIONS } from '../parts/controls';
import { ToolDialog } from '../parts/ToolDialog';
import { fromPoints, PAPER_NAMES, type Orientation } from '../parts/units';
import { usePageScope } from '../parts/usePageScope';
import type { ToolProps } from '../ToolProps';
import { targetSizes } from './targetSizes';

/**
 * "custom" has no entry in PAPER, so it must be told apart before a size is looked up.
 */
type Preset = PaperName | 'custom';
type ContentMode = 'fit' | 'centre';

/** Half an inch to 200 inches. */
const CUSTOM_BOUNDS = { min: 36, max: 14_400 };
/**
 * "auto" is passed on to targetSizes, which then decides for each page by comparing its width and
 * height.
 */
const ORIENTATIONS: Option<Orientation | 'auto'>[] = [['auto', 'Match each page'], ...ORIENTATION_OPTIONS];
const CONTENT_MODES: Option<ContentMode>[] = [
  ['fit', 'Scale to fit the new size'],
  ['centre', 'Keep the size and centre it'],
];

/**
 * Sizes are held in points throughout; the unit only affects how they are shown and typed. Nothing
 * changes in the document until the action runs.
 */
export function PageSizeDialog({ tab, close }: ToolProps) {
  const { docId, pages } = tab.info;
  const scope = usePageScope(tab);
  const { busy, run } = useBusy();
  // The function itself is passed, so React calls it for the first render only.
  const [unit, setUnit] = useState(storedUnit);
  const [preset, setPreset] = useState<Preset>('A4');
  // In points, and separate from the preset: choosing another paper leaves it alone, so "Custom"
  // opens with A4 at first and later with what was last entered.
  const [[width, height], setCustom] = useState<PageSize>(PAPER.A4);
  const [orientation, setOrientation] = useState<Orientation | 'auto'>('auto');
  const [mode, setMode] = useState<ContentMode>('fit');

  async function apply(): Promise<void> {
    // The indices lead to the page records, whose width and height are needed for "auto"; the
    // request names the same pages by id.
    const chosen = scope.indices.map(index => pages[index]!);
    // targetSizes sorts the two sides itself, so 300 by 400 and 400 by 300 mean the same paper and
    // the orientation alone decides which side is the width. With A4 and "auto", a page of 800 by
    // 600 becomes 841.89 by 595.28; a square page becomes upright.
    const sizeByPage = targetSizes(chosen, preset === 'custom' ? [width, height] : PAPER[preset], orientation);
    // Without a result there is no message, and the dialog stays open with the choices as they
    // were.
    if (!(await pageOp('pages.resize', { docId, pageIds: scope.ids, sizeByPage, mode }))) return;
    toast(`Changed the size of ${groupedPlural(chosen.length, 'page')}.`);
    close();
  }

  // One element for two places: beside the paper size, or beside the custom lengths. The two
  // conditions exclude each other, so it is shown once.
  const units = <UnitSelect unit={unit} onChange={setUnit} />;

  // Each custom length replaces the whole pair, so its handler has to pass the other side along
  // unchanged.
  return (
    <ToolDialog
      title="Page size"
      action="Apply"
      busy={busy}
      disabled={Boolean(scope.error)}
      onAction={() => run(apply)}
      onClose={close}
    >
      <Field label="Size">
        <div className="inline">
          <Select label="Paper size" options={presetOptions(unit)} value={preset} onChange={setPreset} />
          {preset !== 'custom' && units}
        </div>
      </Field>
      {preset === 'custom' && (
        <Field label="Custom size">
          <div className="inline">
            <LengthInput
              label="Width"
              points={width}
              unit={unit}
              {...CUSTOM_BOUNDS}
              onChange={width => setCustom([width, height])}
            />
            <span aria-hidden>×</span>
            <LengthInput
              label="Height"
              points={height}
              unit={unit}
              {...CUSTOM_BOUNDS}
              onChange={height => setCustom([width, height])}
            />
            {units}
          </div>
        </Field>
      )}
      <Field label="Orientation">
        <Select label="Orientation" options={ORIENTATIONS} value={orientation} onChange={setOrientation} />
      </Field>
      <Field label="Content">
        <div className="choices">
          <Radios options={CONTENT_MODES} value={mode} onChange={setMode} />
        </div>
      </Field>
      {scope.element}
      <Note>Comments, links and form fields move with the content.</Note>
    </ToolDialog>
  );
}

/**
 * Built anew for the current unit, because the labels spell out each paper's size in it. The
 * values stay the bare paper names, so a change of unit does not disturb the selection.
 */
function presetOptions(unit: LengthUnit): Option<Preset>[] {
  const sizeOf = (name: PaperName) => PAPER[name].map(points => fromPoints(points, unit)).join(' × ');
  return [...PAPER_NAMES.map((name): Option<Preset> => [name, `${name} (${sizeOf(name)} ${unit})`]), ['custom', 'Custom']];
}
