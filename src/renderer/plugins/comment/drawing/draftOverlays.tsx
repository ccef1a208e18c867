// The tools whose annotation is made only when its text has been typed: note, text box and callout.
import { NOTE_SIZE } from '../../../../shared/operations/annots';
import type { Point } from '../../../../shared/pageSpaces';
import type { PageGeometry } from '../../../host/types';
import { AnnotLayer } from '../../../services/annotations/layer/AnnotLayer';
import { PageDrawing } from '../../../services/annotations/layer/PageDrawing';
import { useAnnots, type AnnotationDraft } from '../../../services/annotations/store/annotationStore';
import { activateTool } from '../tools/commentMode';
import { styleOf } from '../tools/toolStore';
import { previewPen } from './placing';
import { distance } from './shapes';
import { useDrag } from './useDrag';

const LEAST_CALLOUT_LENGTH = 12;

function beginDraft({ docId, pageId }: PageGeometry, draft: Pick<AnnotationDraft, 'kind' | 'point' | 'spec'>): void {
  useAnnots.setState({ draft: { docId, pageId, ...draft } });
  activateTool('select');
}

export function ClickDraftOverlay({ page, tool }: { page: PageGeometry; tool: 'note' | 'textbox' }) {
  function begin([x, y]: Point<'shown'>): void {
    const { color, fontSize, opacity } = styleOf(tool);
    if (tool === 'note')
      return beginDraft(page, { kind: 'note', point: [x - NOTE_SIZE / 2, y - NOTE_SIZE / 2], spec: { color, opacity } });
    const spec = { intent: 'FreeTextTypeWriter', fontSize, textColor: color, borderWidth: 0, opacity };
    beginDraft(page, { kind: 'freetext', point: [x, y - 0.7 * fontSize], spec });
  }
  return <AnnotLayer page={page} capture onPlace={begin} />;
}

export function CalloutOverlay({ page }: { page: PageGeometry }) {
  const { drag, handlers } = useDrag(({ from: tip }, end) => {
    const { fontSize, fill, width, opacity } = styleOf('callout');
    beginDraft(page, {
      kind: 'freetext',
      point: distance(tip, end) > LEAST_CALLOUT_LENGTH ? end : [tip[0] + 50, tip[1] - 50],
      spec: {
        intent: 'FreeTextCallout',
        callout: [tip],
        fontSize,
        textColor: [0, 0, 0],
        color: fill ?? [1, 1, 1],
        borderWidth: Math.max(0.5, width),
        opacity,
      },
    });
  });
  return (
    <AnnotLayer page={page} capture {...handlers}>
      {drag && (
        <PageDrawing page={page} {...previewPen(styleOf('callout'))}>
          <polyline points={[drag.from, drag.to].join(' ')} />
        </PageDrawing>
      )}
    </AnnotLayer>
  );
}
