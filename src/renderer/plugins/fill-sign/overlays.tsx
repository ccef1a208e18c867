// What lies over a page in Fill & Sign mode: the placed items above the form's fields, or the item that is being placed.
import { Check, Circle, X } from 'lucide-react';
import { useState } from 'react';
import type { AnnotationSpec } from '../../../shared/operations/annots';
import type { Point, Rect } from '../../../shared/pageSpaces';
import { contains, pageSize, pctRect } from '../../geometry';
import type { PageGeometry } from '../../host/types';
import { ontoPage, textFontsLoaded } from '../../services/annotations/editors/textBoxes';
import { AnnotLayer } from '../../services/annotations/layer/AnnotLayer';
import { pictureUrl } from '../../services/annotations/pictures/signStore';
import { isOnPage, select, useAnnots, type Annotation } from '../../services/annotations/store/annotationStore';
import { createAndSelect } from '../../services/annotations/store/changes';
import type { Widget } from '../../services/forms/formsStore';
import { FormsLayer } from '../../services/forms/layer/FormsLayer';
import { fitInside, itemSpec, pictureSpec, placedRect, TEXT_SIZE, TYPED, wordsOf } from './itemSpecs';
import './overlays.css';
import { finishPlacing, usePlacing, type Placement } from './placing';

const MARKS = { tick: Check, cross: X, dot: Circle };

const isFillSignItem = (item: Annotation) => Boolean(item.fillSign);

export function FillSignOverlay({ page }: { page: PageGeometry }) {
  const placement = usePlacing(state => state.placement);
  return placement ? <PlaceOverlay page={page} placement={placement} /> : <SelectOverlay page={page} />;
}

function SelectOverlay({ page }: { page: PageGeometry }) {
  const items = useAnnots(state => state.items);
  const middleOf = ([x0, y0, x1, y1]: Rect<'shown'>): Point<'shown'> => [(x0 + x1) / 2, (y0 + y1) / 2];
  const holdsPicture = (widget: Widget) =>
    items.some(item => item.fillSign === 'signature' && isOnPage(item, widget) && contains(widget.rect, middleOf(item.bounds)));
  // The keys of a field must not move or delete an item that was selected before.
  const fields = (
    <div onFocus={() => select(null)}>
      <FormsLayer page={page} signing={{ sign: signField, holdsPicture }} />
    </div>
  );
  return <AnnotLayer page={page} capture selectable={isFillSignItem} underlay={fields} />;
}

/** The field itself stays unsigned: it only gets a picture. */
async function signField(widget: Widget): Promise<void> {
  const item = await (await import('./signatures/chooseSignature')).chooseSignature('signature');
  if (item) await createAndSelect(widget, pictureSpec('signature', item, fitInside(item, widget.rect)));
}

function PlaceOverlay({ page, placement }: { page: PageGeometry; placement: Placement }) {
  const [hover, setHover] = useState<Point<'shown'>>();
  return (
    <AnnotLayer
      page={page}
      capture
      onHover={setHover}
      onBackgroundMove={point => setHover(point)}
      onLeave={() => setHover(undefined)}
      onPlace={(point, isBeginning) => placeAt(page, placement, isBeginning ? middleFrom(placement, point) : point)}
    >
      {hover && (
        <div className="placing-page">
          <div className="placing-preview" data-kind={placement.kind} style={pctRect(page, previewRect(page, placement, hover))}>
            <Likeness placement={placement} />
          </div>
        </div>
      )}
    </AnnotLayer>
  );
}

/** Where an item that begins at this point has the point that it is placed by. */
function middleFrom(placement: Placement, [x, y]: Point<'shown'>): Point<'shown'> {
  const [left] = placedRect(placement, [x, y]);
  return [x + (x - left), y];
}

/** Words are moved onto the page; of everything else, what reaches over its edge is cut off. */
function previewRect(page: PageGeometry, placement: Placement, point: Point<'shown'>): Rect<'shown'> {
  const rect = placedRect(placement, point);
  return placement.kind === 'text' || placement.kind === 'date' ? ontoPage(rect, pageSize(page)) : rect;
}

function Likeness({ placement }: { placement: Placement }) {
  if ('item' in placement) return <img src={pictureUrl(placement.item)} alt="" />;
  if (placement.kind === 'text' || placement.kind === 'date') return wordsOf(placement.kind);
  const Mark = MARKS[placement.kind];
  return <Mark size={14} />;
}

async function placeAt(page: PageGeometry, placement: Placement, point: Point<'shown'>): Promise<void> {
  // The second click of a double-click places nothing more.
  if (usePlacing.getState().placement !== placement) return;
  finishPlacing();
  const { docId, pageId } = page;
  if (placement.kind === 'text') {
    const typed: Partial<AnnotationSpec> = { ...TYPED, fillSign: 'text' };
    const [x, y] = point;
    return useAnnots.setState({ draft: { kind: 'freetext', docId, pageId, point: [x, y - 0.7 * TEXT_SIZE], spec: typed } });
  }
  if (placement.kind === 'date') await textFontsLoaded(wordsOf('date'));
  const spec = itemSpec(placement, point);
  if (placement.kind === 'date') spec.rect = ontoPage(spec.rect!, pageSize(page));
  await createAndSelect({ docId, pageId }, spec);
}
