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
import { groupedPlural } from '../../../services/pages/pageTexts';
import { toast } from '../../../state/ui';
import { ToolDialog } from '../parts/ToolDialog';
import { usePageScope } from '../parts/usePageScope';
import type { ToolProps } from '../ToolProps';
import { sendFonts } from './sendFonts';
import { StampPreview, withOwnPicture } from './StampPreview';
import './stamps.css';
import { tellOfBadPlaces } from './tellOfBadPlaces';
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
    toast(told);
    void tellOfBadPlaces(told, { kind, docId, pageIds: scope.ids, stampId: result.stampId });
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
