// Keeps a store in step with the document in front: one listing at a time, and one more for all that was asked meanwhile.
import { follow } from '../../app/follow';
import type { Dispose, PluginContext } from '../../host/types';
import { activeTab } from '../../state/store';
import { afterPageImages } from '../../viewer/images/rightOfWay';

/** What a store's listing was made of. */
export interface Listed {
  docId: string | null;
  revision: number;
}

interface FollowingStore<Listing> {
  /** The failure of whatever needs a plugin while none is connected. */
  notReady: string;
  held(): Listed;
  list(context: PluginContext, docId: string): Promise<Listing>;
  take(listing: Listing, from: { docId: string; revision: number }): void;
  empty(): void;
}

export class DocumentFollower<Listing> {
  private readonly contexts = new Set<PluginContext>();
  private running?: Promise<void>;
  private wantsPass = false;

  constructor(private readonly store: FollowingStore<Listing>) {}

  /** That of the plugin that has been connected longest. */
  get context(): PluginContext {
    const [first] = this.contexts;
    if (!first) throw new Error(this.store.notReady);
    return first;
  }

  connect(context: PluginContext): Dispose {
    this.contexts.add(context);
    const stop = follow(
      state => [state.activeId, activeTab(state)?.info.revision],
      () => void this.refresh(),
    );
    return () => {
      stop();
      this.contexts.delete(context);
    };
  }

  /** Never fails. `force` lists also what is up to date, unless a refresh is running already. */
  refresh(force = false): Promise<void> {
    this.wantsPass = true;
    return (this.running ??= this.runPasses(force));
  }

  private async runPasses(force: boolean): Promise<void> {
    for (let isFirst = true; this.wantsPass; isFirst = false) {
      this.wantsPass = false;
      // After a failure the store keeps what it has, and the next revision tries again.
      await this.pass(force && isFirst).catch(() => {});
    }
    this.running = undefined;
  }

  private async pass(force: boolean): Promise<void> {
    const held = this.store.held();
    const front = activeTab()?.info;
    if (!front || this.contexts.size === 0) return held.docId === null ? undefined : this.store.empty();
    if (!force && held.docId === front.docId && held.revision === front.revision) return;

    // A listing can't be interrupted.
    await afterPageImages();
    const listed = activeTab()?.info;
    if (!listed) return;
    const listing = await this.store.list(this.context, listed.docId);
    if (activeTab()?.info.docId === listed.docId) this.store.take(listing, { docId: listed.docId, revision: listed.revision });
    else this.wantsPass = true;
  }
}
