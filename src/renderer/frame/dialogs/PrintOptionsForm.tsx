// What to print, and how.
import { useState } from 'react';
import { pagesToPrint } from '../../app/print/pagesToPrint';
import type { PrintChoice } from '../../app/questions';
import { Select, type Option } from '../../kit/choices';
import { DialogForm } from '../../kit/dialogs/DialogForm';
import { Check, Field } from '../../kit/forms';
import { NumberInput } from '../../kit/inputs';
import { errorText } from '../../kit/errorText';
import { ErrorText, Note } from '../../kit/messages';
import { UnappliedMarksNotice } from '../../services/export/UnappliedMarksNotice';
import { activeTab } from '../../state/store';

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
  const [sizing, setSizing] = useState<PrintChoice['sizing']>(activeTab()?.info.printsAtOwnSize ? 'actual' : 'fit');
  const [grayscale, setGrayscale] = useState(false);
  const [rangeError, setRangeError] = useState('');

  function finish(): void {
    const { docId, pages } = activeTab()!.info;
    try {
      pagesToPrint(docId, pages, range);
    } catch (error) {
      return setRangeError(errorText(error));
    }
    onAnswer({ range, copies: Number(copies), sizing, grayscale });
  }

  function changeRange(text: string): void {
    setRange(text);
    setRangeError('');
  }

  return (
    <DialogForm action="Continue to print" checksBounds onAction={finish} onClose={() => onAnswer(null)}>
      <Field label="Pages">
        <input
          aria-label="Print pages"
          aria-invalid={Boolean(rangeError)}
          spellCheck={false}
          value={range}
          onFocus={event => event.target.select()}
          onChange={event => changeRange(event.target.value)}
        />
        <ErrorText>{rangeError}</ErrorText>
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
      <Note>Choose your printer, duplex and other options in the system print dialog.</Note>
      <UnappliedMarksNotice docId={activeTab()!.info.docId} />
    </DialogForm>
  );
}
