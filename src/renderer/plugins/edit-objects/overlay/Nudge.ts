// Arrow keys that follow each other become one move: the frame goes along at once, the page a moment after the last key.
import type { Point } from '../../../../shared/pageSpaces';
import { withinReach } from '../../../geometry';
import type { PageGeometry, SelectionItem } from '../../../host/types';
import { holdEdit } from '../../../state/openEditors';
import { isIdentity, translation } from '../../../viewer/edit-overlay/gestures';
import { boundsOf, transformItem } from '../../../viewer/edit-overlay/selectionItems';
import type { ObjectsController } from '../ObjectsController';

const PAUSE_MILLISECONDS = 600;

interface Pending {
  /** As they were before the first key. */
  items: SelectionItem[];
  shown: SelectionItem[];
  distance: Point<'page'>;
  timer?: ReturnType<typeof setTimeout>;
  release(): void;
}

export class Nudge {
  private pending?: Pending;

  constructor(
    private readonly controller: ObjectsController,
    private readonly page: PageGeometry,
  ) {}

  get isPending(): boolean {
    return this.pending !== undefined;
  }

  add([dx, dy]: Point<'page'>): void {
    const { selection } = this.controller.context;
    const pending = (this.pending ??= {
      items: selection.get(),
      shown: [],
      distance: [0, 0],
      release: holdEdit(this.page.docId, () => this.send()),
    });
    const { width, height } = this.page;
    const wanted: Point<'page'> = [pending.distance[0] + dx, pending.distance[1] + dy];
    pending.distance = withinReach(boundsOf(pending.items), wanted, [0, 0, width, height]);
    pending.shown = pending.items.map(item => transformItem(item, translation(pending.distance)));
    clearTimeout(pending.timer);
    pending.timer = setTimeout(() => this.send(), PAUSE_MILLISECONDS);
    selection.set(pending.shown);
  }

  async send(): Promise<boolean> {
    const pending = this.end();
    if (!pending) return true;
    const { controller, page } = this;
    const matrix = translation(pending.distance);
    const done =
      isIdentity(matrix) || (await controller.runBehind(page.docId, () => controller.transform(pending.items, matrix, page)));
    this.putBack(pending);
    return done;
  }

  cancel(): void {
    const pending = this.end();
    if (pending) this.putBack(pending);
  }

  private end(): Pending | undefined {
    const { pending } = this;
    this.pending = undefined;
    clearTimeout(pending?.timer);
    pending?.release();
    return pending;
  }

  /** Unless an edit or the person has selected something else since. */
  private putBack({ items, shown }: Pending): void {
    const { selection } = this.controller.context;
    if (selection.get() === shown) selection.set(items);
  }
}
