// What the object tools add to a page's edit overlay: their own hover, the crop frame and their menu.
import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react';
import type { Point } from '../../../../shared/pageSpaces';
import { pageNotShown, wasCancelled, wasLost } from '../../../engine-client/errors';
import { usePageScale } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { ContextMenu } from '../../../kit/ContextMenu';
import { errorText } from '../../../kit/errorText';
import { tabFor } from '../../../state/store';
import { isOnPage, pageKey } from '../../../viewer/edit-overlay/selectionItems';
import { PageBox } from '../../../viewer/edit-overlay/SelectionMarks';
import { ObjectActions } from '../inspector/ObjectActions';
import { hitObject, type ObjectItem } from '../objectItems';
import type { ObjectsController } from '../ObjectsController';
import { CropFrame } from './CropFrame';
import { filterEvents } from './filterEvents';
import './ObjectOverlay.css';

/** The pages of which it was said why they can't be read. Each is told once, however often it comes into view. */
const toldPages = new Set<string>();

export function ObjectOverlay({ controller, page }: { controller: ObjectsController; page: PageGeometry }) {
  useSyncExternalStore(controller.subscribe, controller.snapshot);
  const layer = useRef<HTMLDivElement>(null);
  const scale = usePageScale(layer, page);
  const [hover, setHover] = useState<ObjectItem | null>(null);
  const [menu, setMenu] = useState<{ x: number; y: number }>();
  const crop = controller.state.crop && isOnPage(controller.state.crop.page, page) ? controller.state.crop : undefined;

  const onHover = useEffectEvent((point?: Point<'page'>) => {
    const items = controller.readings.peek(page)?.items ?? [];
    setHover(point ? hitObject(items, point, scale, controller.state.alt) : null);
  });
  useEffect(
    () => filterEvents(layer.current!.parentElement!, controller, page, { onHover: point => onHover(point), onMenu: setMenu }),
    [controller, page],
  );

  useEffect(() => {
    setHover(null);
    controller.items(page).catch(error => {
      if (toldPages.has(pageKey(page)) || !tabFor(page.docId)) return;
      if (pageNotShown(error) || wasCancelled(error) || wasLost(error)) return;
      toldPages.add(pageKey(page));
      controller.context.ui.toast(errorText(error));
    });
  }, [controller, page, controller.contentVersion]);

  const { addedTo } = controller.state;
  useEffect(() => {
    if (!addedTo || !isOnPage(addedTo, page)) return;
    layer.current!.parentElement!.focus({ preventScroll: true });
    controller.set({ addedTo: undefined });
  }, [addedTo]);

  return (
    <div ref={layer} className="object-layer" data-hides-selection={crop && ''}>
      {hover && !crop && <PageBox page={page} box={hover.bounds} className="edit-hover" />}
      {crop && <CropFrame controller={controller} crop={crop} page={page} scale={scale} />}
      {menu && (
        <ContextMenu {...menu} label="Object actions" className="object-menu" onClose={() => setMenu(undefined)}>
          <ObjectActions controller={controller} compact onChosen={() => setMenu(undefined)} />
        </ContextMenu>
      )}
    </div>
  );
}
