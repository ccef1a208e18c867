// The row that says where new pages go.
import { useState, type ReactNode } from 'react';
import { clamp } from '../../../../shared/clamp';
import { Select, type Option } from '../../../kit/choices';
import { Field } from '../../../kit/forms';
import { NumberInput } from '../../../kit/inputs';
import { ErrorText } from '../../../kit/messages';
import { indexOf } from '../../../services/pages/selection';
import { targetPages } from '../../../services/pages/store';
import type { DocumentTab } from '../../../state/types';
import { wholeNumber } from '../parts/typedNumbers';

/**
 * Only 'after' and 'before' need a page number; for the other two the number field is hidden.
 */
type Where = 'after' | 'before' | 'start' | 'end';
/**
 * The number is kept while 'start' or 'end' is chosen, so it is back when one returns to a page.
 */
interface Position {
  where: Where;
  /** As typed. */
  pageNumber: string;
}

const PLACES: Option<Where>[] = [
  ['after', 'After page'],
  ['before', 'Before page'],
  ['start', 'At the start'],
  ['end', 'At the end'],
];

/**
 * Without a gap the row starts after the last of the target pages; the + 1 turns its index into a
 * page number. In a document of 10 pages a gap of 4 gives "After page 4", and a gap of 10 gives
 * "At the end" with 10 waiting in the hidden field.
 */
function startingPosition(tab: DocumentTab, gap: number | undefined): Position {
  const { pages } = tab.info;
  const number = gap ?? indexOf(pages, targetPages(tab).at(-1)) + 1;
  const where = gap !== undefined && gap >= pages.length ? 'end' : 'after';
  return { where, pageNumber: String(clamp(number, 1, pages.length)) };
}

/** A gap is the number of pages that stay in front of the new ones. */
function gapOf({ where, pageNumber }: Position, pageCount: number): number | null {
  if (where === 'start') return 0;
  if (where === 'end') return pageCount;
  const number = wholeNumber(pageNumber, 1, pageCount);
  // After page 5 is gap 5, before page 5 is gap 4, and before page 1 is gap 0, the same as the
  // start. Null must pass through unchanged, since null - 1 would count as -1.
  return number !== null && where === 'before' ? number - 1 : number;
}

/** `gap` is null while the page number is not one of the document. */
export function usePosition(tab: DocumentTab, initialGap?: number): { gap: number | null; element: ReactNode } {
  const { pageCount } = tab.info;
  // `initialGap` is read only once; a later value doesn't move what the user has set.
  const [position, setPosition] = useState(() => startingPosition(tab, initialGap));
  // Worked out anew in each render, so a number beyond the end turns into null when the document
  // loses pages.
  const gap = gapOf(position, pageCount);
  const element = (
    <Field label="Position">
      <div className="inline">
        <Select
          label="Position"
          options={PLACES}
          value={position.where}
          onChange={where => setPosition({ ...position, where })}
        />
        {(position.where === 'after' || position.where === 'before') && (
          <NumberInput
            aria-label="Page number"
            aria-invalid={gap === null}
            min={1}
            max={pageCount}
            value={position.pageNumber}
            onChange={event => setPosition({ ...position, pageNumber: event.target.value })}
          />
        )}
        <span className="muted">of {pageCount.toLocaleString()}</span>
      </div>
      <ErrorText>{gap === null && 'Enter a page number in this document.'}</ErrorText>
    </Field>
  );
  return { gap, element };
}
