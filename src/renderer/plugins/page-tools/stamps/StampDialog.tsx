// The frame of the three stamp dialogs: the offer to replace, the fields beside the preview, the pages, adding and removing.
import { Trash2 } from 'lucide-react';
import { type ReactNode } from 'react';
import type { PageInfo } from '../../../../shared/documents';
import type { StampInfo, StampKind, StampSpec } from '../../../../shared/operations/pageStamps';
import { Button } from '../../../kit/Button';
import { Radios, type Option } from '../../../kit/choices';
import { useBusy } from '../../../kit/dialogs/useBusy';
import { Note } from '../../../kit/messages';
import { pageOp } from '../../../services/pages/pageOp';
import { formatPageRange, groupedPlural } from '../../../services/pages/pageTexts';
import { indicesOf } from '../../../services/pages/selection';
import { tabFor } from '../../../state/store';
import { takeBackToast, toast, toastInTurn } from '../../../state/ui';
import { ToolDialog } from '../parts/ToolDialog';
import { usePageScope } from '../parts/usePageScope';
import type { ToolProps } from '../ToolProps';
import { sendFonts } from './sendFonts';
import { StampPreview, withOwnPicture } from './StampPreview';
import './stamps.css';
import type { Existing } from './useExisting';

const TITLES: Record<StampKind, string> = {
  'header-footer': 'Header and footer',
  watermark: 'Watermark',
  background: 'Background',
};
const REPLACE_OPTIONS: Option<boolean>[] = [
  [true, 'Replace it'],
  [false, 'Add another'],
];

/** In letters; a longer one is left out of a message. */
const LONGEST_RANGE = 40;

interface StampDialogProps extends ToolProps {
  existing: Existing;
  /** Null while the fields describe no stamp. */
  spec: StampSpec | null;
  problem?: string | null;
  note?: string;
  children: ReactNode;
}

export function StampDialog({ tab, close, existing, spec, problem, note, children }: StampDialogProps) {
  const { docId, pages } = tab.info;
  const { kind, replaceId } = existing;
  const noun = TITLES[kind].toLowerCase();
  const scope = usePageScope(tab, { startsOn: replaceId ? pagesMeant(existing.current, pages) : undefined });
  const { busy, run } = useBusy();
  const previewed = pages[scope.indices[0] ?? tab.page];

  async function apply(): Promise<void> {
    if (!spec) return;
    await sendFonts(tab, spec);
    const placed = { ...withOwnPicture(spec), everyPage: scope.ids.length === pages.length };
    const result = await pageOp('pages.stamp', { docId, pageIds: scope.ids, spec: placed, replaceId });
    if (!result) return;
    close();
    const told = `${replaceId ? 'Updated' : 'Added'} the ${noun} on ${groupedPlural(scope.ids.length, 'page')}.`;
    toast(kind === 'background' ? await withHidden(told, docId, scope.ids) : told);
    if (kind === 'header-footer') await tellOfOverprinted(told, docId, { pageIds: scope.ids, stampId: result.stampId });
  }

  async function removeAll(): Promise<void> {
    const result = await pageOp('pages.removeStamps', { docId, kind });
    if (!result) return;
    toast(`Removed the ${noun} from ${groupedPlural(result.removedFrom, 'page')}.`);
    close();
  }

  return (
    <ToolDialog
      title={TITLES[kind]}
      className="stamp-dialog"
      busy={busy}
      disabled={!spec || Boolean(scope.error)}
      action={replaceId ? 'Update' : 'Add'}
      onAction={() => run(apply)}
      error={problem}
      extra={
        existing.current && (
          <Button disabled={busy} onClick={() => run(removeAll)}>
            <Trash2 />
            Remove
          </Button>
        )
      }
      onClose={close}
    >
      <ExistingNotice what={noun} existing={existing} />
      <div className="columns">
        <div className="stack">
          {children}
          {scope.element}
          {note && <Note>{note}</Note>}
        </div>
        {previewed && <StampPreview tab={tab} page={previewed} spec={spec} replaceId={replaceId} pageIds={scope.ids} />}
      </div>
    </ToolDialog>
  );
}

/** Says so where nobody will see the background. */
async function withHidden(told: string, docId: string, pageIds: number[]): Promise<string> {
  const count = (await pageOp('pages.hidingBackground', { docId, pageIds }, { tell: () => {} }))?.length ?? 0;
  if (count === 0) return told;
  const reason = `${count === 1 ? 'the page paints most of its' : 'these pages paint most of their'} sheet, usually white.`;
  if (count === pageIds.length) return `The background hardly shows: ${reason}`;
  return `${told} On ${count.toLocaleString()} of them it hardly shows: ${reason}`;
}

/** The preview shows one page only, and others may have a footnote there, or a number. */
async function tellOfOverprinted(told: string, docId: string, stamped: { pageIds: number[]; stampId: string }): Promise<void> {
  const found = await pageOp('pages.overprinted', { docId, ...stamped }, { tell: () => {} });
  if (!found?.length) return;
  const range = formatPageRange(indicesOf(tabFor(docId)?.info.pages ?? [], found));
  const pages =
    range.length > LONGEST_RANGE ? `${found.length.toLocaleString()} of them` : `page${/\D/.test(range) ? 's' : ''} ${range}`;
  takeBackToast(told);
  toastInTurn(`${told} On ${pages} it lies on what was there already, or close to it.`);
}

/** Whom a stamp spared, as the cover, it goes on sparing. */
function pagesMeant(stamp: StampInfo | undefined, pages: PageInfo[]): number[] | undefined {
  const isForAll = stamp && 'everyPage' in stamp.spec && stamp.spec.everyPage;
  return isForAll ? pages.map(page => page.id) : stamp?.pageIds;
}

function ExistingNotice({ what, existing: { stamps, current, replace, setReplace } }: { what: string; existing: Existing }) {
  if (!current) return null;
  const found = stamps.length === 1 ? `a ${what}` : `${stamps.length} ${what}s`;
  return (
    <div ref={focusChoice} className="box stamp-existing">
      <p role="status">{`This document already has ${found} (${groupedPlural(current.pageIds.length, 'page')}).`}</p>
      <Radios options={REPLACE_OPTIONS} value={replace} onChange={setReplace} />
    </div>
  );
}

/** The notice comes after the dialog has placed the focus, and is its first question. */
function focusChoice(notice: HTMLElement | null): void {
  notice?.querySelector<HTMLElement>(':checked')?.focus();
}
