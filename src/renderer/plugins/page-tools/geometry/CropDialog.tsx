// Trims margins off pages: the same from all of them, or the white ones that each page has.
import { Link2 } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import type { PageInfo } from '../../../../shared/documents';
import type { Margins } from '../../../../shared/operations/pages';
import { Button, IconButton } from '../../../kit/Button';
import { useBusy } from '../../../kit/dialogs/useBusy';
import { Check, Section } from '../../../kit/forms';
import { storedUnit, UnitSelect, type LengthUnit } from '../../../kit/lengths';
import { Note } from '../../../kit/messages';
import { pageOp } from '../../../services/pages/pageOp';
import { groupedPlural } from '../../../services/pages/pageTexts';
import type { DocumentTab } from '../../../state/types';
import { toast } from '../../../state/ui';
import { NotShownMark } from '../../../viewer/page/PageNotShown';
import { MarginFields } from '../parts/MarginFields';
import { usePageImage } from '../parts/pageImage';
import { PagePreview } from '../parts/PagePreview';
import { ToolDialog } from '../parts/ToolDialog';
import { fromPoints } from '../parts/units';
import { usePageScope } from '../parts/usePageScope';
import type { ToolProps } from '../ToolProps';
import { evenMargins, hasMargin, leavesNoPage, marginsOf, pagesToCrop, undetected, type CropChoice } from './cropChoice';
import './geometry.css';

/** The longer side of the previewed page, in pixels. */
const PREVIEW_BOX = 260;
/** The points of white that stay around what is found on a page. */
const PADDING = 6;
/**
 * How long the chosen pages must stay unchanged before margins are looked for on the added ones.
 */
const TYPING_PAUSE_MS = 250;

/**
 * The choice has the entered margins, the same for all pages, and after a detection also margins
 * for each page. Typing returns to the first kind. `crop` completes the detected margins if pages
 * are missing, then sends the pages that have something to crop.
 */
export function CropDialog({ tab, close }: ToolProps) {
  const { docId, pages } = tab.info;
  const scope = usePageScope(tab);
  const { busy, progress, setProgress, run } = useBusy();
  const [unit, setUnit] = useState(storedUnit);
  const [choice, setChoice] = useState<CropChoice>({ entered: evenMargins(0) });
  const [linked, setLinked] = useState(false);
  const [removeContent, setRemoveContent] = useState(false);
  // Falls back to the tab's current page and then to the first, so the preview has a page even
  // when the scope is empty.
  const previewed = pages[scope.indices[0] ?? tab.page] ?? pages[0]!;
  // One page that would vanish is enough to hold the action, even if the margins fit all the
  // others.
  const isTooMuch = scope.indices.some(index => leavesNoPage(choice, pages[index]!));

  function enter(side: keyof Margins, points: number): void {
    // The new choice has no `detected`, so one typed value ends the separate margins of all pages.
    // When linked, 36 points on one side become 36 on all four. Otherwise the other three sides
    // keep what the fields show.
    setChoice({ entered: linked ? evenMargins(points) : { ...choice.entered, [side]: points } });
  }

  /** Answers the choice with the margins of these pages too; null after a failure. */
  async function detect(pageIds: number[], signal: AbortSignal): Promise<CropChoice | null> {
    setProgress('Looking for the margins…');
    const found = await pageOp('pages.detectMargins', { docId, pageIds, padding: PADDING }, { signal });
    // Cleared here because `crop` goes on in the same run. The dialog can be stopped only while
    // there is a progress text, so the crop itself no longer offers it.
    setProgress('');
    if (!found) return null;
    // Pages found earlier keep their margins, and a page that was searched again takes the new
    // ones.
    const detected = { ...choice.detected, ...found };
    // The fields show the margins of the first page in the scope. If that page looked empty, they
    // keep their values.
    const complete = { detected, entered: detected[scope.ids[0]!] ?? choice.entered };
    // The state changes only with the next drawing, so `crop` has to go on with the returned
    // choice and not with its own `choice`.
    setChoice(complete);
    // Counts only the pages of this search, so empty pages from an earlier one are not announced
    // again.
    const emptyCount = pageIds.filter(id => !found[id]).length;
    if (emptyCount) toast(`${groupedPlural(emptyCount, 'page')} looked empty and will not be cropped.`);
    return complete;
  }

  // Reads the current choice and `busy` without making them dependencies, so neither typing a
  // margin nor the end of a run starts a search. Pages skipped while busy are caught up by `crop`.
  const detectAdded = useEffectEvent(() => {
    const added = undetected(choice, scope.ids);
    if (added.length && !busy) void run(signal => detect(added, signal));
  });
  // Every change of the pages starts the pause anew: two changes 100 ms apart lead to one call,
  // 250 ms after the second. `scope.ids` must stay the same array between drawings, or each
  // drawing would restart it.
  useEffect(() => {
    const pause = setTimeout(() => detectAdded(), TYPING_PAUSE_MS);
    return () => clearTimeout(pause);
  }, [scope.ids]);

  async function crop(signal: AbortSignal): Promise<void> {
    // Asked again because the action can be pressed before the pause is over.
    const added = undetected(choice, scope.ids);
    const complete = added.length ? await detect(added, signal) : choice;
    // After a failed detection nothing is cropped, since some pages would have no margins of their
    // own yet.
    if (!complete) return;
    const request = pagesToCrop(complete, scope.ids);
    // Pages without anything to crop are not in the request. If none is left, the dialog stays
    // open for other margins.
    if (!request.pageIds.length) return toast('There is nothing to crop on these pages.');
    if (!(await pageOp('pages.crop', { docId, ...request, removeContent }))) return;
    toast(`Cropped ${groupedPlural(request.pageIds.length, 'page')}.`);
    close();
  }

  return (
    <ToolDialog
      title="Crop pages"
      wide
      busy={busy}
      progress={progress}
      stoppable={Boolean(progress)}
      disabled={Boolean(scope.error) || isTooMuch || !(hasMargin(choice) || removeContent)}
      action="Crop"
      onAction={() => run(crop)}
      error={isTooMuch && 'The margins leave no page. Make them smaller.'}
      onClose={close}
    >
      <div className="columns">
        <div className="stack">
          <Section title="Margins to remove">
            <MarginFields margins={choice.entered} unit={unit} onChange={enter} />
            <div className="inline">
              <UnitSelect unit={unit} onChange={setUnit} />
              <IconButton
                label={linked ? 'Margins linked' : 'Link margins'}
                aria-pressed={linked}
                onClick={() => setLinked(!linked)}
              >
                <Link2 />
              </IconButton>
              <Button disabled={busy || Boolean(scope.error)} onClick={() => run(signal => detect(scope.ids, signal))}>
                Remove white margins
              </Button>
            </div>
            {choice.detected && (
              <Note>Margins found for each page separately. Changing a value uses the same margins for all pages.</Note>
            )}
          </Section>
          {scope.element}
          <div>
            <Check label="Remove the cropped content permanently" checked={removeContent} onChange={setRemoveContent} />
            <Note>
              {removeContent
                ? 'Text, images and drawings outside the crop are deleted and the page is made smaller. Undo works until you close the document.'
                : 'Cropping hides the margins; the content stays in the file and can be restored.'}
            </Note>
          </div>
        </div>
        <CropPreview tab={tab} page={previewed} margins={marginsOf(choice, previewed)} unit={unit} />
      </div>
    </ToolDialog>
  );
}

/**
 * The margins are those of this one page, in points. The unit matters for the caption only.
 */
interface CropPreviewProps {
  tab: DocumentTab;
  page: PageInfo;
  margins: Margins;
  unit: LengthUnit;
}

function CropPreview({ tab, page, margins: { top, bottom, left, right }, unit }: CropPreviewProps) {
  const { docId, revision } = tab.info;
  // Pixels for each point. A page of 612 × 792 points gets 260 / 792, about 0.328, and is drawn
  // about 201 × 260 pixels large.
  const scale = PREVIEW_BOX / Math.max(page.width, page.height);
  const image = usePageImage(docId, page.id, scale, revision);
  const name = `Page ${page.index + 1}`;
  // Margins that overlap give 0 and not a negative size: 100 points of width less 60 on each side
  // would be -20.
  const shown = (points: number) => fromPoints(Math.max(0, points), unit);
  const size = `${shown(page.width - left - right)} × ${shown(page.height - top - bottom)} ${unit}`;
  // The distances of the kept area from the page's edges, in pixels: at a scale of 0.328, 72
  // points are about 24. Top and left end at the page's own size, so the area never starts beyond
  // the picture.
  const inset = {
    top: Math.min(top, page.height) * scale,
    left: Math.min(left, page.width) * scale,
    bottom: bottom * scale,
    right: right * scale,
  };
  return (
    <PagePreview
      name="Crop preview"
      page={page}
      scale={scale}
      picture={{ image, label: name }}
      caption={`${name} · ${size} after cropping`}
    >
      <NotShownMark docId={docId} pageId={page.id} />
      <div className="crop-kept" style={inset} />
    </PagePreview>
  );
}
