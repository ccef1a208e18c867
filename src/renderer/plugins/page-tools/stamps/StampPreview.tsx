// One page as it will look with the stamp, drawn anew at every pause in the editing.
import { useEffect, useEffectEvent, useState } from 'react';
import type { PageInfo } from '../../../../shared/documents';
import type { StampPreviewArgs, StampSpec } from '../../../../shared/operations/pageStamps';
import { PRIORITY } from '../../../engine-client/priorities';
import { ErrorText } from '../../../kit/messages';
import { pageContext } from '../../../services/pages/pageContext';
import { friendlyError } from '../../../services/pages/pageTexts';
import type { DocumentTab } from '../../../state/types';
import { imageDataOf } from '../parts/pageImage';
import { PagePreview } from '../parts/PagePreview';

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
  const { docId, revision } = tab.info;
  const scale = PREVIEW_BOX / Math.max(page.width, page.height);
  const place = { position: Math.max(0, pageIds.indexOf(page.id)), count: Math.max(1, pageIds.length) };
  const { image, error } = useStampPreview(spec && { docId, pageId: page.id, spec, scale, replaceId, ...place }, revision);
  const label = `Preview of page ${page.index + 1}`;
  const caption = error ? <ErrorText>{error}</ErrorText> : label;
  return <PagePreview name="Preview" page={page} scale={scale} picture={{ image, label }} caption={caption} />;
}

function useStampPreview(request: StampPreviewArgs | null, revision: number) {
  const [preview, setPreview] = useState<{ image?: ImageData; error?: string }>({});
  // A picture is told from another by its identity: as JSON, an ArrayBuffer is empty.
  const key = JSON.stringify(request);
  const picture = request && pictureOf(request.spec);

  const draw = useEffectEvent(async (signal: AbortSignal) => {
    if (!request) return;
    try {
      const args = { ...request, spec: withOwnPicture(request.spec) };
      const drawn = await pageContext().engine.call('pages.stampPreview', args, { priority: PRIORITY.stampPreview, signal });
      if (!signal.aborted) setPreview({ image: imageDataOf(drawn) });
    } catch (failure) {
      if (!signal.aborted) setPreview(({ image }) => ({ image, error: friendlyError(failure) }));
    }
  });
  useEffect(() => {
    const asking = new AbortController();
    const pause = setTimeout(() => void draw(asking.signal), PAUSE_MS);
    return () => {
      clearTimeout(pause);
      asking.abort();
    };
  }, [key, picture, revision]);
  return preview;
}

function pictureOf(spec: StampSpec) {
  return spec.kind === 'watermark' ? spec.image : undefined;
}

/** Bytes that are sent move to the engine, and the dialog needs its own again. */
export function withOwnPicture(spec: StampSpec): StampSpec {
  return spec.kind === 'watermark' && spec.image ? { ...spec, image: spec.image.slice(0) } : spec;
}
