// Marks text: at once with a markup tool, or from the bar beside what the select tool has chosen.
import { Copy } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { MarkupType } from '../../../../shared/operations/annots';
import type { TextLine } from '../../../../shared/operations/core';
import type { Point, Quad } from '../../../../shared/pageSpaces';
import { pageSize, pctPoint } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { IconButton } from '../../../kit/Button';
import { rgbToHex } from '../../../kit/colors';
import { anyDialogOpen } from '../../../kit/dialogs/Dialog';
import { Toolbar } from '../../../kit/groups';
import { untilTaken } from '../../../services/annotations/editors/heldEdits';
import { AnnotLayer } from '../../../services/annotations/layer/AnnotLayer';
import { PageDrawing } from '../../../services/annotations/layer/PageDrawing';
import {
  isOnPage,
  useAnnots,
  type Annotation,
  type PageRef,
  type TextSelectionDraft,
} from '../../../services/annotations/store/annotationStore';
import { createAnnotation, prepared, sayAdded } from '../../../services/annotations/store/changes';
import type { Turn } from '../../../state/DocumentQueue';
import { isTextField } from '../../../text-menu/textEntries';
import { watchSelection } from '../../../viewer/pageElements';
import { quadBounds } from '../../../viewer/quadBounds';
import { copyInEvent } from '../../../viewer/text/copyInEvent';
import { wholeTextSelected } from '../../../viewer/text/wholeText';
import { rectOf } from '../drawing/shapes';
import { useDrag } from '../drawing/useDrag';
import { COMMENT_TOOLS } from '../tools/commentTools';
import { styleOf } from '../tools/toolStore';
import { isForWords, keptApart, selectText } from './selectText';
import { usePageLines } from './usePageLines';

const MARKUP_TYPE = {
  highlight: 'Highlight',
  underline: 'Underline',
  strike: 'StrikeOut',
  squiggly: 'Squiggly',
} satisfies Record<string, MarkupType>;
type MarkupTool = keyof typeof MARKUP_TYPE;

const LEAST_AREA_SIDE = 4;
const BAR_ROOM = 34;
const BAR_PIXELS = 160;

const isSelectable = (item: Annotation) => !item.fillSign;
const dropTextSelection = () => useAnnots.setState({ textSelection: null });

async function createMarkup(
  tool: MarkupTool,
  page: PageRef,
  quads: Quad<'shown'>[],
  { color, opacity } = styleOf(tool),
  turn?: Turn,
): Promise<boolean> {
  if (quads.length === 0) return true;
  dropTextSelection();
  const marked = tool === 'highlight' ? keptApart(quads) : quads;
  const made = await createAnnotation(page, { type: MARKUP_TYPE[tool], quads: marked, color, opacity }, turn);
  if (made) sayAdded(made);
  return made !== null;
}

/** Where there are no words, the highlighter marks the dragged area. */
function quadsOfDrag(tool: MarkupTool, lines: TextLine[], from: Point<'shown'>, to: Point<'shown'>): Quad<'shown'>[] {
  const quads = isForWords(lines, from, to) ? selectText(lines, from, to).quads : [];
  const [x0, y0, x1, y1] = rectOf(from, to);
  const isArea = quads.length === 0 && tool === 'highlight' && Math.min(x1 - x0, y1 - y0) > LEAST_AREA_SIDE;
  return isArea ? [[x0, y0, x1, y0, x0, y1, x1, y1]] : quads;
}

export function MarkupOverlay({ page, tool }: { page: PageGeometry; tool: MarkupTool }) {
  const { lines, current } = usePageLines(page);
  const { drag, handlers } = useDrag(({ from }, to) => {
    // Another colour that is chosen meanwhile is for the next one.
    const style = styleOf(tool);
    const mark = async (turn: Turn) => createMarkup(tool, page, quadsOfDrag(tool, await current(), from, to), style, turn);
    const made = prepared(page.docId, mark);
    void untilTaken(page.docId, made);
  });
  const quads = drag ? quadsOfDrag(tool, lines, drag.from, drag.to) : [];
  const markFound = (words: Quad<'shown'>[]) => void untilTaken(page.docId, createMarkup(tool, page, words));
  return (
    <AnnotLayer page={page} capture onFound={markFound} {...handlers}>
      <SelectionPreview
        page={page}
        quads={quads}
        color={rgbToHex(styleOf(tool).color)}
        opacity={tool === 'highlight' ? 0.45 : 0.25}
      />
    </AnnotLayer>
  );
}

export function SelectOverlay({ page }: { page: PageGeometry }) {
  const { lines } = usePageLines(page);
  const from = useRef<Point<'shown'>>([0, 0]);
  const [isDragging, setDragging] = useState(false);
  const selection = useAnnots(({ textSelection }) => (isOnPage(textSelection, page) ? textSelection : null));

  function press(point: Point<'shown'>): void {
    from.current = point;
    getSelection()?.removeAllRanges(); // or two selections would be on screen, and the other would be copied
    setDragging(true);
    dropTextSelection();
  }
  function extend(to: Point<'shown'>): void {
    const { quads, text, count } = selectText(lines, from.current, to);
    useAnnots.setState({ textSelection: count > 0 ? { docId: page.docId, pageId: page.pageId, quads, text } : null });
  }
  const release = () => setDragging(false);
  function cancel(): void {
    release();
    dropTextSelection();
  }
  return (
    <AnnotLayer
      page={page}
      capture
      selectable={isSelectable}
      onBackgroundDown={press}
      onBackgroundMove={extend}
      onBackgroundUp={release}
      onBackgroundCancel={cancel}
    >
      {selection && <SelectionPreview page={page} quads={selection.quads} color="#2876ed" opacity={0.28} />}
      {selection && !isDragging && <SelectionBar page={page} selection={selection} />}
    </AnnotLayer>
  );
}

function SelectionPreview({
  page,
  quads,
  color,
  opacity,
}: {
  page: PageGeometry;
  quads: Quad<'shown'>[];
  color: string;
  opacity: number;
}) {
  return (
    <PageDrawing page={page} fill={color} fillOpacity={opacity}>
      {keptApart(quads)
        .map(quadBounds)
        .map(([x0, y0, x1, y1], index) => (
          <rect key={index} x={x0} y={y0} width={x1 - x0} height={y1 - y0} />
        ))}
    </PageDrawing>
  );
}

function SelectionBar({ page, selection: { quads, text } }: { page: PageGeometry; selection: TextSelectionDraft }) {
  const [, top, right, bottom] = quadBounds(quads.at(-1)!);
  const y = bottom + BAR_ROOM < pageSize(page)[1] ? bottom + 4 : top - BAR_ROOM;
  const anchor = pctPoint(page, [right, y]);
  // The bar ends at its anchor, and must not begin beside the page.
  const style = { ...anchor, left: `max(${anchor.left}, ${BAR_PIXELS}px)`, rotate: `${-(page.viewRotation ?? 0)}deg` };
  useEffect(() => {
    function onCopy(event: ClipboardEvent): void {
      if (isTextField(event.target) || anyDialogOpen()) return;
      event.clipboardData?.setData('text/plain', text);
      event.preventDefault();
    }
    window.addEventListener('copy', onCopy);
    return () => window.removeEventListener('copy', onCopy);
  }, [text]);
  useEffect(() => watchSelection(() => wholeTextSelected() && dropTextSelection()), []);
  function copy(): void {
    copyInEvent(clipboard => clipboard.setData('text/plain', text));
    dropTextSelection();
  }
  return (
    <Toolbar
      label="Selected text"
      className="comment-selection-bar"
      style={style}
      onPointerDown={event => event.stopPropagation()}
    >
      {(Object.keys(MARKUP_TYPE) as MarkupTool[]).map(tool => {
        const { title, icon: Icon } = COMMENT_TOOLS[tool];
        return (
          <IconButton key={tool} label={title} onClick={() => createMarkup(tool, page, quads)}>
            <Icon />
          </IconButton>
        );
      })}
      <IconButton label="Copy text" onClick={copy}>
        <Copy />
      </IconButton>
    </Toolbar>
  );
}
