// Which pages of a document were given up on, which are under suspicion, and which get more time.

const MAX_PATIENCE = 8;

export class PageVerdicts {
  private readonly blockedIds: Set<number>;
  /** Tried in a scout first, until a drawing of them has come to an end. */
  private readonly suspects = new Set<number>();
  private readonly patience = new Map<number, number>();
  /** Drawn as before, but no longer read for Edit mode. */
  private readonly closedToEditing = new Set<number>();
  private readonly met = new Set<number>();
  private listIsFatal = false;

  constructor(blocked?: number[]) {
    this.blockedIds = new Set(blocked);
  }

  get blocked(): ReadonlySet<number> {
    return this.blockedIds;
  }

  get everBlocked(): boolean {
    return this.blockedIds.size > 0 || this.patience.size > 0;
  }

  /** A worker looks at the pages of such a list. Once one has died of that, others learn the list only as they open. */
  get canBeTold(): boolean {
    return !this.listIsFatal;
  }

  listEndedWorker(): void {
    this.listIsFatal = true;
  }

  isSuspect(pageId: number): boolean {
    return this.suspects.has(pageId);
  }

  /** Multiplies the page's limits. */
  patienceWith(pageId: number): number | undefined {
    return this.patience.get(pageId);
  }

  block(pageId: number): void {
    this.blockedIds.add(pageId);
  }

  closeToEditing(pageId: number): void {
    this.closedToEditing.add(pageId);
  }

  isClosedToEditing(pageId: number): boolean {
    return this.closedToEditing.has(pageId);
  }

  suspect(pageId: number): void {
    this.suspects.add(pageId);
  }

  acquit(pageId: number): void {
    this.suspects.delete(pageId);
  }

  /** Answers whether the page was blocked. */
  grantAnotherTry(pageId: number): boolean {
    if (!this.blockedIds.delete(pageId)) return false;
    this.patience.set(pageId, Math.min(2 * (this.patience.get(pageId) ?? 1), MAX_PATIENCE));
    this.suspects.add(pageId);
    return true;
  }

  /** Answers whether any of these pages is new. */
  meet(pageIds: number[]): boolean {
    const before = this.met.size;
    for (const pageId of pageIds) this.met.add(pageId);
    return this.met.size > before;
  }

  keepOnly(pageIds: number[]): void {
    for (const pageId of this.blockedIds) if (!pageIds.includes(pageId)) this.blockedIds.delete(pageId);
  }
}
