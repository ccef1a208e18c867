// Offers a page's objects to the edit overlay.
import { lazy } from 'react';
import { openInspector } from '../../app/panels';
import type { EditProvider, PageGeometry } from '../../host/types';
import { groupedPlural } from '../../services/pages/pageTexts';
import { activeTab } from '../../state/store';
import { whenPressEnds } from '../../viewer/edit-overlay/pressOutcome';
import { CSS_DPI } from '../../viewer/layout/rows';
import { hitObject, isObjectItem, isPicture, kinds, providerId, stayingClip } from './objectItems';
import type { ObjectsController } from './ObjectsController';

const ObjectOverlay = lazy(async () => ({ default: (await import('./overlay/ObjectOverlay')).ObjectOverlay }));

export function objectProvider(controller: ObjectsController): EditProvider {
  const { selection, ui } = controller.context;
  /** An edit of another provider in the same step has given the objects other ids, and nobody was told yet. */
  function dropStale({ docId }: PageGeometry): void {
    if (!selection.get().every(isObjectItem)) controller.readings.clear(docId);
  }

  return {
    id: providerId,
    kinds,
    inspectedTogether: true,
    overlay: ({ page }) => <ObjectOverlay controller={controller} page={page} />,

    async hitTest(page, point) {
      const scale = (activeTab()?.zoom ?? 1) * CSS_DPI;
      return hitObject(await controller.items(page), point, scale, controller.state.alt);
    },

    async hoverCandidates(page) {
      const items = await controller.items(page);
      return controller.state.alt ? items : items.filter(item => !item.data.isBackground);
    },

    stayingClip: (items, page) => stayingClip(page, items.filter(isObjectItem)),

    onActivate() {
      controller.set({ allUses: false });
      void whenPressEnds().then(openInspector);
    },

    beginResize(items, page, shift) {
      const reason = controller.reason('move', items.filter(isObjectItem));
      if (reason) {
        ui.toast(reason);
        return 'refused';
      }
      if (items.length < selection.get().length) return undefined;
      return {
        aspect: items.some(isPicture) !== shift,
        apply: async matrix => void (await controller.runBehind(page.docId, () => controller.transform(items, matrix, page))),
      };
    },

    onTransform(items, matrix, page) {
      dropStale(page);
      return controller.transform(items, matrix, page);
    },

    async onDelete(items, page) {
      dropStale(page);
      const goesAlone = selection.get().every(isObjectItem);
      const found = await controller.current(items, page);
      await controller.edit({ type: 'delete', ids: found.map(item => item.id) }, page);
      const names = new Set(found.map(item => item.label.toLowerCase()));
      // Of a scan, the whole page has gone with its picture.
      if (goesAlone && found.length > 0)
        ui.toast(`Deleted ${groupedPlural(found.length, names.size === 1 ? [...names][0]! : 'object')}. Undo with Ctrl+Z.`);
    },
  };
}
