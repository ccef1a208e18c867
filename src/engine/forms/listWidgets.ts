// All widgets of a document, in the order in which Tab visits them.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { PageInfo } from '../../shared/documents';
import type { FormWidget } from '../../shared/operations/forms';
import type { QuarterTurn } from '../../shared/pageSpaces';
import { isHidden } from '../annots/annotations';
import { storedRect } from '../annots/placement';
import { transformRect, type Rect } from '../base/geometry';
import { get, nameOf } from '../base/pdfObjects';
import { hiddenLayers } from '../document/layerVisibility';
import { describeWidget, turnOf } from './describeWidget';
import { widgetsOf, type Widget } from './fieldTree';

export function listWidgets(pdf: PDFDocument, pages: PageInfo[]): FormWidget[] {
  const layers = hiddenLayers(pdf);
  const ordered = [...byPage(widgetsOf(pdf))].flatMap(([pageIndex, widgets]) => {
    const toShown = attempt(() => destroyAfter(pdf.loadPage(pageIndex), page => page.getTransform()));
    if (!toShown) return [];
    const pageTurn = Math.round((Math.atan2(toShown[1], toShown[0]) * 180) / Math.PI);
    const described = widgets.map(({ dictionary }) => ({
      ...describeWidget(dictionary),
      pageId: pages[pageIndex]!.id,
      pageIndex,
      rect: transformRect(storedRect(dictionary), toShown),
      turn: ((pageTurn - turnOf(dictionary) + 720) % 360) as QuarterTurn,
      hidden: isHidden(dictionary, layers),
    }));
    return sortByTabs(described, nameOf(get(pdf.findPage(pageIndex), 'Tabs')));
  });
  return ordered.map((widget, tabIndex) => ({ ...widget, tabIndex }));
}

export function byPage(widgets: Widget[]): Map<number, Widget[]> {
  const pages = new Map<number, Widget[]>();
  for (const widget of widgets) {
    if (!pages.has(widget.pageIndex)) pages.set(widget.pageIndex, []);
    pages.get(widget.pageIndex)!.push(widget);
  }
  return pages;
}

/** "R" goes row by row, "C" column by column; anything else keeps the order. */
export function sortByTabs<Placed extends { rect: Rect }>(widgets: Placed[], tabs: string): Placed[] {
  if (tabs !== 'R' && tabs !== 'C') return widgets;
  const [along, across] = tabs === 'R' ? ([1, 0] as const) : ([0, 1] as const);
  const size = ({ rect }: Placed) => rect[along + 2]! - rect[along];
  const centre = (widget: Placed) => widget.rect[along] + size(widget) / 2;

  const groups: Placed[][] = [];
  for (const widget of widgets.toSorted((a, b) => centre(a) - centre(b))) {
    const first = groups.at(-1)?.[0];
    if (first && centre(widget) - centre(first) < Math.min(size(widget), size(first)) / 2) groups.at(-1)!.push(widget);
    else groups.push([widget]);
  }
  return groups.flatMap(group => group.sort((a, b) => a.rect[across] - b.rect[across]));
}
