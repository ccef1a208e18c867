// Marks selected text for redaction. It remembers the selection, since the way to its command may clear that.
import type { LineRange } from '../../../../shared/operations/redact';
import type { Dispose, PluginContext } from '../../../host/types';
import { useAnnots, type TextSelectionDraft } from '../../../services/annotations/store/annotationStore';
import { showWhileLong } from '../../../state/longWork';
import { activeTab, tabFor } from '../../../state/store';
import { pageIndexOf, watchSelection } from '../../../viewer/pageElements';
import { wholeLines } from '../../../viewer/text/textLines';
import { layerContents, selectedRanges, selectionHasArrived } from '../../../viewer/text/textSelection';
import { wholeTextSelected } from '../../../viewer/text/wholeText';

const LABEL = 'Mark selected text for redaction';
const CHANGED = 'Nothing was marked: the selected text has changed meanwhile. Select it again.';
const MARKED = 'Selected text marked for redaction. Choose Apply redactions to remove it.';

interface SeenRange extends LineRange {
  /** All that its line said. */
  lineText?: string;
}

interface PageSelection {
  /** By page index; or the whole document, of which only some pages are in the window. */
  pages: Map<number, SeenRange[]> | 'all';
  /** The text of some of its pages has not been read yet. */
  isPartial: boolean;
}

export class TextMarker {
  /** After a change the same lines may hold other words. */
  private cachedSelection?: PageSelection & { docId: string; revision: number };

  constructor(private readonly context: PluginContext) {}

  watchSelection(): Dispose {
    return watchSelection(() => {
      const [tab, selection] = [activeTab(), readSelection()];
      if (tab && selection) this.cachedSelection = { ...selection, docId: tab.info.docId, revision: tab.info.revision };
    });
  }

  async markSelection(docId: string): Promise<void> {
    const { engine, history, ui } = this.context;
    const dragged = useAnnots.getState().textSelection;
    if (dragged?.docId === docId) return this.markDragged(dragged);
    const { pages, revision } = tabFor(docId)?.info ?? {};
    const cached = this.cachedSelection;
    const selection = readSelection() ?? (cached?.docId === docId && cached.revision === revision ? cached : undefined);
    if (!selection || !pages) return ui.toast('Select text on the page first, then choose Mark selection.');
    if (selection.isPartial) return ui.toast('Nothing was marked: the selected text is still being read. Try again in a moment.');

    let marked = 0;
    const marking = history.run(LABEL, async () => {
      for (const [index, { id: pageId }] of pages.entries()) {
        const ranges = selection.pages === 'all' ? await this.allOf(docId, pageId) : selection.pages.get(index);
        if (!ranges?.length) continue;
        if (selection.pages !== 'all' && !(await this.areSame(docId, pageId, ranges))) throw new Error(CHANGED);
        await engine.call('redact.markTextRanges', { docId, pageId, ranges });
        marked++;
      }
    });
    await showWhileLong('Marking the text…', marking);
    if (!marked) return ui.toast('Nothing was marked: there is no text here. Choose Mark area for pictures.');
    getSelection()?.removeAllRanges();
    this.cachedSelection = undefined;
    ui.toast(MARKED);
  }

  /** The select tool of the comments has a selection of its own. */
  private async markDragged({ docId, pageId, quads }: TextSelectionDraft): Promise<void> {
    const { engine, history, ui } = this.context;
    await history.run(LABEL, () => engine.call('redact.markHits', { docId, hits: [{ pageId, quads }] }));
    useAnnots.setState({ textSelection: null });
    ui.toast(MARKED);
  }

  /** After a change that the text layer doesn't show yet, the lines may have other numbers. */
  private async areSame(docId: string, pageId: number, ranges: SeenRange[]): Promise<boolean> {
    const { lines } = await this.context.engine.call('core.text', { docId, pageId });
    return ranges.every(({ line, lineText }) => lineText === lines[line]?.text);
  }

  private async allOf(docId: string, pageId: number): Promise<LineRange[]> {
    const { lines } = await this.context.engine.call('core.text', { docId, pageId });
    return lines.some(({ text }) => text.trim()) ? wholeLines(lines.map(({ text }) => text)) : [];
  }
}

/** A page of which only blanks are selected is left out: the engine would refuse it, and the other pages with it. */
function readSelection(): PageSelection | undefined {
  const viewer = document.querySelector('.viewer');
  if (!viewer || getSelection()?.isCollapsed !== false) return undefined;
  if (wholeTextSelected()) return { pages: 'all', isPartial: false };
  const pages = new Map<number, SeenRange[]>();
  for (const layer of viewer.querySelectorAll('.text-layer')) {
    const index = pageIndexOf(layer);
    const { lines = [] } = layerContents.get(layer) ?? {};
    const ranges = selectedRanges(layer).map(range => ({ ...range, lineText: lines[range.line]?.text }));
    const holdsText = ranges.some(({ lineText, start, end }) => lineText?.slice(start, end).trim());
    if (index !== undefined && holdsText) pages.set(index, ranges);
  }
  return pages.size ? { pages, isPartial: !selectionHasArrived(viewer) } : undefined;
}
