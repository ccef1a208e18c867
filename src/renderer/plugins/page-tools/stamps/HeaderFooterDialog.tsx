// Puts up to six texts at the top and the bottom of pages: page numbers, the date, Bates numbers.
import { useState } from 'react';
import { Select, type Option } from '../../../kit/choices';
import { Section } from '../../../kit/forms';
import { NumberInput } from '../../../kit/inputs';
import { storedUnit, UnitSelect } from '../../../kit/lengths';
import { MarginFields } from '../parts/MarginFields';
import type { ToolProps } from '../ToolProps';
import {
  DATE_FORMATS,
  formatDate,
  hasText,
  headerProblem,
  headerSpec,
  INITIAL_HEADER,
  MOST_BATES_DIGITS,
  MOST_HEADER_SIZE,
  storedHeader,
  usesToken,
  type DateFormat,
  type HeaderFields,
} from './headerFields';
import { SlotFields } from './SlotFields';
import { TextStyleLine } from './stampControls';
import { StampDialog } from './StampDialog';
import { useExisting } from './useExisting';

const MOST_MARGIN = 400;

/**
 * All that goes into the spec is in `fields`, apart from the file name. The unit is kept
 * separately and is not passed to `headerSpec`, so choosing another one does not alter the
 * margins, which are set in points.
 */
export function HeaderFooterDialog({ tab, close }: ToolProps) {
  const [fields, setFields] = useState(INITIAL_HEADER);
  const [unit, setUnit] = useState(storedUnit);
  // Replaces all the fields together, unlike `change`, which merges.
  const existing = useExisting(tab.info.docId, 'header-footer', stored => setFields(storedHeader(stored)));
  // Merges into the latest state, so two changes in the same event do not undo each other. The
  // merge is shallow: `texts`, `margins` and `bates` are replaced whole, and callers must pass
  // them complete, as the margin handler does by spreading the old ones.
  const change = (changed: Partial<HeaderFields>) => setFields(fields => ({ ...fields, ...changed }));
  // While `hasText` is false the other fields are not checked, so no problem is passed on before
  // there is a text to place.
  const problem = hasText(fields) ? headerProblem(fields) : undefined;

  return (
    <StampDialog tab={tab} close={close} existing={existing} spec={headerSpec(fields, tab.file.name)} problem={problem}>
      <SlotFields texts={fields.texts} onChange={texts => change({ texts })} />
      <Section title="Text">
        <TextStyleLine style={fields} mostSize={MOST_HEADER_SIZE} onChange={change} />
        <div className="inline">
          <label className="stamp-number">
            First page number
            <NumberInput value={fields.startNumber} onChange={event => change({ startNumber: event.target.value })} />
          </label>
          {usesToken(fields, '{date}') && (
            <DateFormatSelect value={fields.dateFormat} onChange={dateFormat => change({ dateFormat })} />
          )}
        </div>
        {usesToken(fields, '{bates}') && <BatesLine bates={fields.bates} onChange={bates => change({ bates })} />}
      </Section>
      <Section title="Margins">
        <div className="inline stamp-margins">
          <MarginFields
            margins={fields.margins}
            unit={unit}
            max={MOST_MARGIN}
            onChange={(side, points) => change({ margins: { ...fields.margins, [side]: points } })}
          />
          <UnitSelect unit={unit} onChange={setUnit} />
        </div>
      </Section>
    </StampDialog>
  );
}

/**
 * Each option is labelled with what `formatDate` gives for it, so the user picks by example. The
 * mark on 'mdy' helps where a date such as 3/4 does not tell which number is the month.
 */
function DateFormatSelect({ value, onChange }: { value: DateFormat; onChange(format: DateFormat): void }) {
  const options = DATE_FORMATS.map((format): Option<DateFormat> => [
    format,
    formatDate(format) + (format === 'mdy' ? ' (US)' : ''),
  ]);
  return <Select label="Date format" options={options} value={value} onChange={onChange} />;
}

type Bates = HeaderFields['bates'];

/**
 * Shown only while a text uses {bates}. The values live in the dialog's fields, so they are still
 * there when the token is taken out and put back.
 */
function BatesLine({ bates, onChange }: { bates: Bates; onChange(bates: Bates): void }) {
  // One key serves as the accessible name, the value and the field to change, so renaming a key of
  // `Bates` also changes what a screen reader says, such as "Bates prefix".
  const bound = (name: keyof Bates) => ({
    'aria-label': `Bates ${name}`,
    value: bates[name],
    // The event type asks for no more than a target, so the same handler fits the plain inputs and
    // `NumberInput`. Numbers are passed on as typed text.
    onChange: (event: { target: HTMLInputElement }) => onChange({ ...bates, [name]: event.target.value }),
  });
  return (
    <div className="inline">
      <input type="text" placeholder="Prefix" spellCheck={false} {...bound('prefix')} />
      <label className="stamp-number">
        Start
        <NumberInput {...bound('start')} />
      </label>
      <label className="stamp-number">
        Digits
        <NumberInput min={1} max={MOST_BATES_DIGITS} {...bound('digits')} />
      </label>
      <input type="text" placeholder="Suffix" spellCheck={false} {...bound('suffix')} />
    </div>
  );
}
