// One page as it will look with the stamp, drawn anew at every pause in the editing.
import type { PageInfo } from '../../../../shared/documents';
import type { StampPreviewArgs, StampSpec } from '../../../../shared/operations/pageStamps';
import { PRIORITY } from '../../../engine-client/priorities';
import { ErrorText } from '../../../kit/messages';
import { pageContext } from '../../../services/pages/pageContext';
import type { DocumentTab } from '../../../state/types';
import { drawPage, imageDataOf } from '../parts/pageImage';
import { PagePreview } from '../parts/PagePreview';
import { useAnswer } from '../parts/useAnswer';
import { sendFonts } from './sendFonts';

/** The longer side of the page, in pixels. */
const PREVIEW_BOX = 320;
const PAUSE_MS = 250;

interface StampPreviewProps {
  tab: DocumentTab;
  page: PageInfo;
  /** Without one, the last picture stays. */
  spec: StampSpec | null;
  replaceId?: string;
  /** All pages that will be stamped: the page is numbered among them. */
  pageIds: number[];
}

export function StampPreview({ tab, page, spec, replaceId, pageIds }: StampPreviewProps) {
  const { docId } = tab.info;
  const scale = PREVIEW_BOX / Math.max(page.width, page.height);
  const place = { position: Math.max(0, pageIds.indexOf(page.id)), count: Math.max(1, pageIds.length) };
  const { value: image, error } = useStampPreview(tab, spec && { docId, pageId: page.id, spec, scale, replaceId, ...place });
  // The dialog of a picture watermark starts without a stamp to show, and shows the page as it is.
  const { value: unchanged } = useAnswer(
    [spec === null],
    spec || image ? null : signal => drawPage(docId, page.id, scale, signal),
  );
  const label = `Preview of page ${page.index + 1}`;
  const caption = error ? <ErrorText>{error}</ErrorText> : label;
  return (
    <PagePreview name="Preview" page={page} scale={scale} picture={{ image: image ?? unchanged, label }} caption={caption} />
  );
}

function useStampPreview(tab: DocumentTab, request: StampPreviewArgs | null) {
  // A picture is told from another by its identity: as JSON, an ArrayBuffer is empty.
  const question = [JSON.stringify(request), request && pictureOf(request.spec), tab.info.revision];
  return useAnswer(question, request && (signal => drawPreview(tab, request, signal)), PAUSE_MS);
}

async function drawPreview(tab: DocumentTab, request: StampPreviewArgs, signal: AbortSignal): Promise<ImageData> {
  await sendFonts(tab, request.spec);
  const args = { ...request, spec: withOwnPicture(request.spec) };
  return imageDataOf(await pageContext().engine.call('pages.stampPreview', args, { priority: PRIORITY.stampPreview, signal }));
}

function pictureOf(spec: StampSpec) {
  return spec.kind === 'watermark' ? spec.image : undefined;
}

/** Bytes that are sent move to the engine, and the dialog needs its own again. */
export function withOwnPicture(spec: StampSpec): StampSpec {
  return spec.kind === 'watermark' && spec.image ? { ...spec, image: spec.image.slice(0) } : spec;
}
