// Makes a new document with several pages on each sheet.
import { useState, type CSSProperties } from 'react';
import type { PageInfo } from '../../../../shared/documents';
import type { NupOptions } from '../../../../shared/operations/pages';
import { sheetLayout, type Cell } from '../../../../shared/pages/sheetLayout';
import { PAPER, type PaperName } from '../../../../shared/paperSizes';
import { Select, type Option } from '../../../kit/choices';
import { classNames } from '../../../kit/classNames';
import { useBusy } from '../../../kit/dialogs/useBusy';
import { Check, Field } from '../../../kit/forms';
import { SegmentedControl } from '../../../kit/groups';
import { Note } from '../../../kit/messages';
import { NewFileNotices } from '../../../services/export/NewFileNotices';
import { openAsNewTab } from '../../../services/pages/commands/openAsNewTab';
import { pageOp } from '../../../services/pages/pageOp';
import { groupedPlural } from '../../../services/pages/pageTexts';
import { ORIENTATION_OPTIONS, PAPER_OPTIONS } from '../parts/controls';
import { PagePreview } from '../parts/PagePreview';
import { ToolDialog } from '../parts/ToolDialog';
import { usePageScope } from '../parts/usePageScope';
import type { ToolProps } from '../ToolProps';
import './geometry.css';

/**
 * Required makes each of these options present, so one object can both shape the preview and go
 * into the request.
 */
type SheetChoices = Required<Pick<NupOptions, 'perSheet' | 'sheet' | 'orientation' | 'order' | 'border'>>;

/**
 * Kept as strings, the values that the segmented control hands back; the component turns the
 * chosen one into a number.
 */
const PER_SHEET = ['2', '4', '6', '9'];
const ORIENTATIONS: Option<SheetChoices['orientation']>[] = [['auto', 'Best fit'], ...ORIENTATION_OPTIONS];
const ORDERS: Option<SheetChoices['order']>[] = [
  ['across', 'Across, then down'],
  ['down', 'Down, then across'],
];
/** The longer side of the previewed sheet, in pixels. */
const PREVIEW_BOX = 240;

/**
 * The choices live in separate states and are gathered anew on each render. The preview and the
 * request read the same gathered object, so a new option has to be added there to reach both.
 */
export function NupDialog({ tab, close }: ToolProps) {
  const { docId, pages } = tab.info;
  const scope = usePageScope(tab);
  const { busy, run } = useBusy();
  const [perSheet, setPerSheet] = useState('2');
  const [paper, setPaper] = useState<PaperName>('A4');
  const [orientation, setOrientation] = useState<SheetChoices['orientation']>('auto');
  const [order, setOrder] = useState<SheetChoices['order']>('across');
  const [border, setBorder] = useState(false);
  const choices: SheetChoices = { perSheet: Number(perSheet), sheet: PAPER[paper], orientation, order, border };

  // Runs inside useBusy's run, which supplies the signal. The signal goes to the page operation
  // and to the opening of the tab, so stopping covers both steps.
  async function create(signal: AbortSignal): Promise<void> {
    const file = await pageOp('pages.nup', { docId, pageIds: scope.ids, ...choices, name: tab.file.name }, { signal });
    // Without a file there is nothing to open, and the dialog stays as it is with its choices
    // intact.
    if (!file) return;
    // For the new document in front, this dialog would start afresh.
    await openAsNewTab(file.bytes, file.name, { signal, beforeShown: close });
    // Also covers an opening that ends without calling beforeShown. Otherwise close has already
    // run by now, so it must bear a second call.
    close();
  }

  // An error in the page scope blocks the action but not the preview. With no page chosen, the
  // preview falls back to the document's first page, so SheetPreview has a size to work with.
  return (
    <ToolDialog
      title="Pages per sheet"
      wide
      action="Create"
      busy={busy}
      stoppable
      disabled={Boolean(scope.error)}
      onAction={() => run(create)}
      onClose={close}
    >
      <div className="columns">
        <div className="stack">
          <Field label="Pages per sheet">
            <SegmentedControl label="Pages per sheet" options={PER_SHEET} value={perSheet} onChange={setPerSheet} />
          </Field>
          <Field label="Sheet">
            <div className="inline">
              <Select label="Sheet size" options={PAPER_OPTIONS} value={paper} onChange={setPaper} />
              <Select label="Orientation" options={ORIENTATIONS} value={orientation} onChange={setOrientation} />
            </div>
          </Field>
          <Field label="Order">
            <Select label="Page order" options={ORDERS} value={order} onChange={setOrder} />
          </Field>
          <Field label="Borders">
            <Check label="Draw a thin border around each page" checked={border} onChange={setBorder} />
          </Field>
          {scope.element}
        </div>
        <SheetPreview choices={choices} firstPage={pages[scope.indices[0] ?? 0]!} pageCount={scope.ids.length} />
      </div>
      <Note>Creates a new document in a new tab; this document is not changed.</Note>
      <NewFileNotices docId={tab.info.docId} />
    </ToolDialog>
  );
}

/** The cells are those that the engine will fill. */
function SheetPreview({ choices, firstPage, pageCount }: { choices: SheetChoices; firstPage: PageInfo; pageCount: number }) {
  // The layout and the drawn pages take their proportions from the first chosen page alone; pages
  // of other sizes are not reflected here.
  const { size, cells } = sheetLayout([firstPage.width, firstPage.height], choices);
  const [width, height] = size;
  // Pixels per point, set by the longer side so that either orientation fits the box. A sheet of
  // 595.28 by 841.89 points gets about 0.285 and is drawn 170 by 240 pixels.
  const scale = PREVIEW_BOX / Math.max(width, height);
  // A last sheet that is only partly filled still counts: 5 pages at 2 per sheet are 2.5, so 3
  // sheets.
  const caption = `${groupedPlural(pageCount, 'page')} on ${groupedPlural(Math.ceil(pageCount / choices.perSheet), 'sheet')}`;

  // Cells are measured in points from the sheet's bottom left corner, while CSS counts from the
  // top, so the vertical position is turned over here.
  function fittedInto([left, bottom, right, top]: Cell): CSSProperties {
    // The smaller ratio wins, so the page keeps its proportions and stays inside the cell. A page
    // of 600 by 1000 in a cell of 300 by 400 gives 0.5 and 0.4; with 0.4 it becomes 240 by 400
    // points, before the scale to pixels.
    const fit = Math.min((right - left) / firstPage.width, (top - bottom) / firstPage.height) * scale;
    // These are the coordinates of the item's centre, not of its corner, so the styles of the list
    // must place items by their centre. On a sheet 800 high, a cell from 400 to 800 has its centre
    // 800 - 600 = 200 points below the top.
    const centre = { left: ((left + right) / 2) * scale, top: (height - (top + bottom) / 2) * scale };
    return { ...centre, width: firstPage.width * fit, height: firstPage.height * fit };
  }

  // The numbers follow the order in which sheetLayout returns the cells, which is how the chosen
  // page order becomes visible. Each cell is drawn, even when fewer pages are chosen than fit on a
  // sheet.
  return (
    <PagePreview name="Sheet layout" page={{ width, height }} scale={scale} caption={caption}>
      <ol className={classNames('sheet-cells', choices.border && 'framed')}>
        {cells.map((cell, place) => (
          <li key={place} style={fittedInto(cell)}>
            {place + 1}
          </li>
        ))}
      </ol>
    </PagePreview>
  );
}
