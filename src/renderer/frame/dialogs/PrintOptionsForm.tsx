// What to print, and how.
import { useState } from 'react';
import type { PrintChoice } from '../../app/questions';
import { Select, type Option } from '../../kit/choices';
import { DialogForm } from '../../kit/dialogs/DialogForm';
import { Check, Field } from '../../kit/forms';
import { NumberInput } from '../../kit/inputs';
import { Note } from '../../kit/messages';

const SIZINGS: Option<PrintChoice['sizing']>[] = [
  ['fit', 'Fit to printer paper'],
  ['actual', 'Actual size'],
];

interface PrintOptionsFormProps {
  pageCount: number;
  onAnswer(choice: PrintChoice | null): void;
}

export function PrintOptionsForm({ pageCount, onAnswer }: PrintOptionsFormProps) {
  const [range, setRange] = useState(`1-${pageCount}`);
  const [copies, setCopies] = useState('1');
  const [sizing, setSizing] = useState<PrintChoice['sizing']>('fit');
  const [grayscale, setGrayscale] = useState(false);

  return (
    <DialogForm
      action="Continue to print"
      checksBounds
      onAction={() => onAnswer({ range, copies: Number(copies), sizing, grayscale })}
      onClose={() => onAnswer(null)}
    >
      <Field label="Pages">
        <input
          aria-label="Print pages"
          spellCheck={false}
          value={range}
          onFocus={event => event.target.select()}
          onChange={event => setRange(event.target.value)}
        />
      </Field>
      <Field label="Copies">
        <div className="inline">
          <NumberInput required min={1} max={999} step={1} value={copies} onChange={event => setCopies(event.target.value)} />
        </div>
      </Field>
      <Field label="Page sizing">
        <Select options={SIZINGS} value={sizing} onChange={setSizing} />
      </Field>
      <Check label="Grayscale" checked={grayscale} onChange={setGrayscale} />
      <Note>Choose your printer and the number of copies in the next step.</Note>
    </DialogForm>
  );
}
