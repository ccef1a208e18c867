// A model of what an engine worker holds. Its document is a list of pages and a list of the marks that changes have left.
import type { OpResult, RecoveryState } from '../../src/shared/documents';
import type { CallMessage } from '../../src/shared/engineProtocol';
import type { OpenArgs, SaveArgs } from '../../src/shared/operations/core';

/** The milliseconds that it takes to run, or what it does to a worker instead. */
export type Cost = number | 'hang' | 'trap';

export interface ModelFile {
  pages: Cost[];
  marks?: string[];
  password?: string;
  opening?: Cost;
}

interface Content {
  pages: { id: number; cost: Cost }[];
  marks: string[];
}

export const encodeFile = (file: ModelFile) => new TextEncoder().encode(JSON.stringify(file)).buffer;
export const decodeFile = (bytes: ArrayBuffer) => JSON.parse(new TextDecoder().decode(bytes)) as ModelFile;

export class ModelEngine {
  content: Content = { pages: [], marks: [] };
  revision = 0;
  blocked: number[] = [];
  fonts = 0;

  /** The content before each undo step. */
  private steps: { label: string; before: Content }[] = [];
  private transaction?: { label: string; before: Content };
  private saved?: Content;
  private readonly written = new Map<number, Content>();
  private nextPageId = 1;

  /** Every operation that is not known here is a change, which leaves `args.mark`. */
  run({ method, args, chance }: CallMessage): unknown {
    switch (method) {
      case 'core.open':
        return this.open(args as unknown as OpenArgs);
      case 'core.render':
      case 'core.text':
      case 'core.search':
      case 'redact.find':
      case 'pages.findBlank':
      case 'pages.extract':
      case 'pages.fingerprints':
      case 'metadata.get':
        return { marks: this.content.marks, fonts: this.fonts };
      case 'text.registerFonts':
        return void this.fonts++;
      case 'security.checkOwnerPassword':
        return args.password === 'owner';
      case 'core.history':
        return this.result([]);
      case 'core.save':
      case 'core.snapshot':
        return this.write(args as unknown as SaveArgs);
      case 'core.markSaved':
        this.saved = this.written.get(args.revision as number);
        return this.result([]);
      case 'core.setBlockedPages':
        return void (this.blocked = args.pageIds as number[]);
      case 'core.blockedLike':
        return this.content.pages.filter(page => page.cost === 'hang' && !this.blocked.includes(page.id)).map(page => page.id);
      case 'core.undo':
        return this.steps.length ? this.goBack(this.steps.pop()!.before) : this.result([]);
      case 'core.clearHistory':
        this.steps = [];
        return { ...this.result('all'), historyDropped: true };
      case 'core.beginTransaction':
        if (this.transaction) throw new Error('A document transaction is already open.');
        return void (this.transaction = { label: args.label as string, before: this.content });
      case 'core.endTransaction':
        return this.addStep(this.closeTransaction(), 'all');
      case 'core.abortTransaction':
        return this.goBack(this.closeTransaction().before);
      default:
        // As at a checkpoint.
        if (args.dropsHistory) return { ...this.change(method, args, chance?.seed), historyDropped: true };
        return this.change(method, args, chance?.seed);
    }
  }

  private open({ bytes, password, unsaved, restore = {} }: OpenArgs) {
    const file = decodeFile(bytes as ArrayBuffer);
    if (file.password && file.password !== password) throw new Error('PASSWORD_INCORRECT');
    const pages = file.pages.map((cost, index) => ({ id: restore.pageIds?.[index] ?? index + 1, cost }));
    this.content = { pages, marks: file.marks ?? [] };
    this.nextPageId = Math.max(restore.nextPageId ?? 1, ...pages.map(page => page.id + 1));
    this.saved = unsaved ? undefined : this.content;
    this.revision = restore.revision ?? 0;
    this.blocked = restore.blocked ?? [];
    return this.result([]);
  }

  private write({ encryption }: SaveArgs) {
    const { pages, marks } = this.content;
    this.written.set(this.revision, this.content);
    const bytes = encodeFile({ pages: pages.map(page => page.cost), marks, password: encryption?.userPassword });
    return { bytes, revision: this.revision, state: { pageIds: pages.map(page => page.id) } satisfies Partial<RecoveryState> };
  }

  private change(method: string, args: CallMessage['args'], seed?: number): OpResult {
    const before = this.content;
    const page = before.pages.find(({ id }) => id === args.pageId);
    let { pages } = before;
    if (method === 'pages.delete') pages = pages.filter(other => other !== page);
    if (method === 'pages.duplicate') pages = [...pages, { ...page!, id: this.nextPageId++ }];
    this.content = { pages, marks: [...before.marks, args.mark === 'seed' ? `${seed}` : `${args.mark ?? method}`] };
    const changed = page ? [page.id] : [];
    return this.transaction ? this.result(changed) : this.addStep({ label: `Add ${args.mark}`, before }, changed);
  }

  private addStep(step: { label: string; before: Content }, changed: OpResult['changedPages']): OpResult {
    this.steps.push(step);
    this.revision++;
    return this.result(changed);
  }

  private goBack(content: Content): OpResult {
    this.content = content;
    this.revision++;
    return this.result('all');
  }

  private closeTransaction() {
    const { transaction } = this;
    if (!transaction) throw new Error('No document transaction is open.');
    this.transaction = undefined;
    return transaction;
  }

  private result(changedPages: OpResult['changedPages']): OpResult {
    const pages = this.content.pages.map(({ id }, index) => ({ id, index, width: 1000, height: 1000, rotation: 0, label: '' }));
    const journal = { position: this.steps.length, steps: this.steps.map(step => step.label) };
    const dirty = this.content !== this.saved;
    return { journal, changedPages, pages, pageCount: pages.length, dirty, revision: this.revision, objects: 9 };
  }
}
