// All widgets of a document, in the order in which Tab visits them.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { PageInfo } from '../../shared/documents';
import type { FormWidget } from '../../shared/operations/forms';
import type { QuarterTurn } from '../../shared/pageSpaces';
import { isHidden } from '../annots/annotations';
import { storedRect, unitOf } from '../annots/placement';
import { transformRect, type Rect } from '../base/geometry';
import { get, nameOf } from '../base/pdfObjects';
import { hiddenLayers } from '../document/layerVisibility';
import { describeWidget, turnOf } from './describeWidget';
import { widgetsOf, type Widget } from './fieldTree';
import { comparePaths, structurePaths, type Path } from './structureOrder';

/**
 * `pages` must run parallel to the document's pages, as it is indexed by page number. `tabIndex`
 * is given last, across all pages, so a skipped page leaves no gap in the count.
 */
export function listWidgets(pdf: PDFDocument, pages: PageInfo[]): FormWidget[] {
  const layers = hiddenLayers(pdf);
  let pathOf: ReturnType<typeof structurePaths> | undefined;
  const ordered = [...byPage(widgetsOf(pdf))].flatMap(([pageIndex, widgets]) => {
    // A page that fails to load contributes no widgets, and the rest are still listed.
    const toShown = attempt(() => destroyAfter(pdf.loadPage(pageIndex), page => page.getTransform()));
    if (!toShown) return [];
    const tabs = nameOf(get(pdf.findPage(pageIndex), 'Tabs'));
    // The structure is read at most once, when the first page with "S" turns up, and kept for
    // later ones.
    if (tabs === 'S') pathOf ??= structurePaths(pdf);
    const unit = unitOf(toShown);
    // The angle of the page's x axis as shown: a matrix starting 0, 1 gives 90. It can be
    // negative, hence the 720 added below: -90 less a widget turn of 270 becomes 360, and so 0.
    const pageTurn = Math.round((Math.atan2(toShown[1], toShown[0]) * 180) / Math.PI);
    const described = widgets.map(({ dictionary }) => {
      const facts = describeWidget(dictionary);
      const widget = {
        ...facts,
        fontSize: facts.fontSize * unit,
        pageId: pages[pageIndex]!.id,
        pageIndex,
        rect: transformRect(storedRect(dictionary), toShown),
        turn: ((pageTurn - turnOf(dictionary) + 720) % 360) as QuarterTurn,
        hidden: isHidden(dictionary, layers),
      };
      return { widget, rect: widget.rect, path: tabs === 'S' ? pathOf?.(dictionary) : undefined };
    });
    return sortByTabs(described, tabs).map(({ widget }) => widget);
  });
  return ordered.map((widget, tabIndex) => ({ ...widget, tabIndex }));
}

/**
 * A `Map` keeps the order of insertion, so pages come in the order of `widgets`; those without any
 * have no entry.
 */
export function byPage(widgets: Widget[]): Map<number, Widget[]> {
  const pages = new Map<number, Widget[]>();
  for (const widget of widgets) {
    if (!pages.has(widget.pageIndex)) pages.set(widget.pageIndex, []);
    pages.get(widget.pageIndex)!.push(widget);
  }
  return pages;
}

/** "R" goes row by row, "C" column by column, "S" by the tags, and by rows where there are none. Anything else keeps the order. */
export function sortByTabs<Placed extends { rect: Rect; path?: Path }>(widgets: Placed[], tabs: string): Placed[] {
  if (tabs === 'S') {
    const tagged = widgets.filter(({ path }) => path).sort((a, b) => comparePaths(a.path!, b.path!));
    const others = widgets.filter(({ path }) => !path);
    return [...tagged, ...sortByTabs(others, 'R')];
  }
  if (tabs !== 'R' && tabs !== 'C') return widgets;
  // Positions in `rect`: rows are told apart by y (1) and sorted by x (0), columns the other way
  // round. Adding 2 gives the opposite edge.
  const [along, across] = tabs === 'R' ? ([1, 0] as const) : ([0, 1] as const);
  const size = ({ rect }: Placed) => rect[along + 2]! - rect[along];
  const centre = (widget: Placed) => widget.rect[along] + size(widget) / 2;

  const groups: Placed[][] = [];
  for (const widget of widgets.toSorted((a, b) => centre(a) - centre(b))) {
    const first = groups.at(-1)?.[0];
    // Measured from the group's first widget, not its last, so that a slanting run can't drift
    // into one row. With heights of 20 and centres at 100, 108 and 112, the second joins (8 < 10)
    // and the third starts a new row (12).
    if (first && centre(widget) - centre(first) < Math.min(size(widget), size(first)) / 2) groups.at(-1)!.push(widget);
    else groups.push([widget]);
  }
  return groups.flatMap(group => group.sort((a, b) => a.rect[across] - b.rect[across]));
}
