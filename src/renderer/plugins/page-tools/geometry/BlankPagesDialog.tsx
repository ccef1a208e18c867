// Finds nearly empty pages, and deletes those that are ticked.
import { FileSearch } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import type { BlankCandidate, PagesProgress } from '../../../../shared/operations/pages';
import { Button } from '../../../kit/Button';
import { useBusy } from '../../../kit/dialogs/useBusy';
import { Check, Field } from '../../../kit/forms';
import { Slider } from '../../../kit/inputs';
import { EmptyState, Note } from '../../../kit/messages';
import { pageOp } from '../../../services/pages/pageOp';
import { groupedPlural } from '../../../services/pages/pageTexts';
import { toast } from '../../../state/ui';
import { ToolDialog } from '../parts/ToolDialog';
import type { ToolProps } from '../ToolProps';
import './geometry.css';

/**
 * Looks for nearly empty pages as soon as it opens, lists them with what was found on each, and
 * deletes the ticked ones. Searching and deleting both go through `run`, which holds the dialog
 * busy and hands the search its signal. A search fills the list and sets the ticks, the user
 * changes the ticks, and only they decide what is deleted.
 */
export function BlankPagesDialog({ tab, close }: ToolProps) {
  const { docId, pageCount } = tab.info;
  /** How many thousandths of a blank page may be marked. */
  const [sensitivity, setSensitivity] = useState(4);
  // Undefined until a search has answered, which the empty list is not: the first shows
  // "Searching…", the second "No blank pages found."
  const [candidates, setCandidates] = useState<BlankCandidate[]>();
  // Ids of pages, not their positions.
  const [ticked, setTicked] = useState<number[]>([]);
  const { busy, progress, setProgress, run } = useBusy();

  async function search(signal: AbortSignal): Promise<void> {
    setProgress('Checking pages…');
    // The slider's 4 becomes 0.004, so up to 0.4% of a page may be marked. Its range of 1 to 20
    // gives 0.1% to 2%.
    const found = await pageOp('pages.findBlank', { docId, maxInk: sensitivity / 1000 }, { onProgress, signal });
    // Without an answer the earlier list and its ticks stay.
    if (!found) return;
    setCandidates(found);
    const isBlank = ({ hasText, hasWriting, annotations }: BlankCandidate) => !hasText && !hasWriting && !annotations;
    // Replaces the ticks the user has set, as they belonged to the earlier list. Pages with text,
    // handwriting or comments are listed too, but ticking them is left to the user.
    setTicked(found.filter(isBlank).map(({ pageId }) => pageId));
  }

  function onProgress(data: unknown): void {
    const { done, total } = data as PagesProgress;
    // Without a total there is nothing to count against, so the earlier text stays.
    if (total) setProgress(`Checked ${done} of ${total} pages…`);
  }

  async function deleteTicked(): Promise<void> {
    // With 3 pages and all 3 ticked, nothing is sent and the dialog stays open, so that a tick can
    // be removed.
    if (ticked.length >= pageCount) return toast('A document needs at least one page.');
    // The dialog closes only after a deletion that was answered, so otherwise the ticks are still
    // there for another try.
    if (!(await pageOp('pages.delete', { docId, pageIds: ticked }))) return;
    toast(`Deleted ${groupedPlural(ticked.length, 'blank page')}. Undo with Ctrl+Z.`);
    close();
  }

  // As an effect event it can use the current `search` without being a dependency. The effect
  // therefore runs at opening only, and moving the slider starts no search until "Search again" is
  // pressed.
  const searchAtOpening = useEffectEvent(() => void run(search));
  useEffect(() => searchAtOpening(), []);

  // The dialog can be stopped while there is a progress text. `search` sets one at its start, and
  // `deleteTicked` sets none.
  return (
    <ToolDialog
      title="Find blank pages"
      busy={busy}
      progress={progress}
      stoppable={Boolean(progress)}
      disabled={!ticked.length}
      action={ticked.length ? `Delete ${groupedPlural(ticked.length, 'page')}` : 'Delete'}
      onAction={() => run(deleteTicked)}
      onClose={close}
    >
      <Field label="Sensitivity">
        <div className="inline">
          <Slider min={1} max={20} value={sensitivity} onChange={event => setSensitivity(Number(event.target.value))} />
          <Button disabled={busy} onClick={() => run(search)}>
            Search again
          </Button>
        </div>
        <small>Higher finds pages with a little more marking (scanner noise, page numbers).</small>
      </Field>
      <section aria-label="Blank page candidates" className="box blank-candidates">
        {candidates?.length ? (
          <>
            <h3 className="panel-title" role="status">
              {groupedPlural(candidates.length, 'candidate')}
            </h3>
            <ul>
              {candidates.map(candidate => (
                <li key={candidate.pageId}>
                  <Check
                    label={`Page ${candidate.index + 1}`}
                    checked={ticked.includes(candidate.pageId)}
                    onChange={isOn =>
                      setTicked(isOn ? [...ticked, candidate.pageId] : ticked.filter(id => id !== candidate.pageId))
                    }
                  />
                  <span className="small muted">{factsOf(candidate)}</span>
                </li>
              ))}
            </ul>
          </>
        ) : (
          <div role="status">
            <EmptyState icon={FileSearch}>{candidates ? 'No blank pages found.' : 'Searching…'}</EmptyState>
          </div>
        )}
      </section>
      <Note>Nothing is deleted until you choose. Pages with text, comments or handwriting are not ticked.</Note>
    </ToolDialog>
  );
}

function factsOf({ ink, hasText, hasWriting, annotations }: BlankCandidate): string {
  // Facts that don't hold are false or 0 and fall out below. An ink of 0.0031 with two comments
  // and nothing else gives "0.31% marked · 2 comments".
  const facts = [
    `${(ink * 100).toFixed(2)}% marked`,
    hasText && 'has text',
    hasWriting && 'may have handwriting',
    annotations && groupedPlural(annotations, 'comment'),
  ];
  return facts.filter(Boolean).join(' · ');
}
