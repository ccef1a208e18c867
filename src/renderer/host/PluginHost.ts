// Holds everything that plugins contribute, hands each of them its context, and tells the window when something changed.
import type { ComponentType } from 'react';
import { HistoryRecorder } from './HistoryRecorder';
import { Listeners, reporting } from './Listeners';
import { normalizeShortcut } from './shortcuts';
import type {
  CommandSpec,
  ContextMenuItem,
  Dispose,
  DocumentEvent,
  DocumentRef,
  EditProvider,
  HostBridge,
  PageTool,
  PluginContext,
  PluginManifest,
  SelectionItem,
  SidePanel,
  ToolbarItem,
} from './types';

/** The registries keep the order of registration. The window reads them; only a context writes them. */
export class PluginHost {
  readonly commands = new Map<string, CommandSpec>();
  /** From a normalised shortcut to a command id. */
  readonly keybindings = new Map<string, string>();
  /** By mode id. */
  readonly toolbar = new Map<string, readonly ToolbarItem[]>();
  /** From a mode id to its label. */
  readonly modes = new Map<string, string>();
  readonly panels = { left: new Map<string, SidePanel>(), right: new Map<string, SidePanel>() };
  /** By target, such as "page" or "document". */
  readonly menus = new Map<string, readonly ContextMenuItem[]>();
  readonly tools = new Map<string, PageTool>();
  /** By selection kind. */
  readonly inspectors = new Map<string, ComponentType<{ selection: SelectionItem[] }>>();
  readonly providers = new Map<string, EditProvider>();
  /** The window's own context, whose registrations last until they are disposed. */
  readonly ctx: PluginContext;
  activeTool: string | null = null;
  selected: SelectionItem[] = [];

  private version = 0;
  private readonly plugins = new Map<string, Dispose>();
  private readonly recorder: HistoryRecorder;
  private readonly report = (error: unknown) => this.bridge.report(error);
  private readonly changeListeners = new Listeners(this.report);
  private readonly selectionListeners = new Listeners(this.report);
  private readonly documentListeners: Record<DocumentEvent, Listeners<[DocumentRef]>> = {
    opened: new Listeners(this.report),
    changed: new Listeners(this.report),
    saved: new Listeners(this.report),
    closed: new Listeners(this.report),
  };

  constructor(private readonly bridge: HostBridge) {
    this.recorder = new HistoryRecorder(bridge, () => this.emit());
    this.ctx = this.createContext(dispose => dispose);
  }

  /** When the plugin throws, what it has registered so far is taken back and the error passes on. */
  activate(manifest: PluginManifest): void {
    if (this.plugins.has(manifest.id)) throw new Error(`Plugin already active: ${manifest.id}`);
    const disposers = new Set<Dispose>();
    let ended = false;
    const takeBack = () => {
      ended = true;
      for (const dispose of [...disposers].reverse()) dispose();
    };
    const context = this.createContext(dispose => {
      // An answer that the plugin was waiting for may arrive after its end.
      if (ended) dispose();
      else disposers.add(dispose);
      return () => {
        disposers.delete(dispose);
        dispose();
      };
    });
    try {
      const cleanup = manifest.activate(context);
      this.plugins.set(manifest.id, () => {
        if (cleanup) reporting(this.report, cleanup);
        takeBack();
      });
    } catch (error) {
      takeBack();
      throw error;
    }
  }

  deactivate(id: string): void {
    const deactivation = this.plugins.get(id);
    this.plugins.delete(id);
    deactivation?.();
  }

  async execute(id: string): Promise<void> {
    const command = this.commands.get(id);
    if (!command) throw new Error(`Unknown command: ${id}`);
    if (command.enabled?.() !== false) await command.run();
  }

  /** Bound, like `snapshot`, so that both can be handed to React as they are. */
  readonly subscribe = (listener: () => void): Dispose => this.changeListeners.add(listener);
  readonly snapshot = (): number => this.version;

  emit(): void {
    this.version++;
    this.changeListeners.notify();
  }

  emitDocument(event: DocumentEvent, document: DocumentRef): void {
    this.documentListeners[event].notify(document);
  }

  /** Answers false when the document, or else that in front, has no such step: then it is the engine's turn. */
  undoLocal(docId?: string): Promise<boolean> {
    return this.recorder.undoLocal(docId);
  }

  redoLocal(docId?: string): Promise<boolean> {
    return this.recorder.redoLocal(docId);
  }

  getLocalHistory(): { position: number; steps: string[] } {
    return this.recorder.getLocalHistory();
  }

  /** Every registration passes its disposer through `keep`. */
  private createContext(keep: (dispose: Dispose) => Dispose): PluginContext {
    const { bridge } = this;
    return {
      commands: { register: command => keep(this.put(this.commands, command.id, command)) },
      keybindings: { register: (shortcut, id) => keep(this.put(this.keybindings, normalizeShortcut(shortcut), id)) },
      toolbar: { addItem: (mode, item) => keep(this.append(this.toolbar, mode, item)) },
      modes: { register: ({ id, label }) => keep(this.put(this.modes, id, label)) },
      panels: { register: (side, panel) => keep(this.put(this.panels[side], panel.id, panel)) },
      contextMenu: { add: (target, item) => keep(this.append(this.menus, target, item)) },
      tools: {
        register: tool => keep(this.addTool(tool)),
        activate: id => this.activateTool(id),
        active: () => this.activeTool,
      },
      inspector: { register: (kind, component) => keep(this.put(this.inspectors, kind, component)) },
      edit: { registerProvider: provider => keep(this.put(this.providers, provider.id, provider)) },
      engine: bridge.engine,
      documents: {
        active: () => bridge.active(),
        subscribe: (event, listener) => keep(this.documentListeners[event].add(listener)),
      },
      selection: {
        get: () => this.selected,
        set: items => this.select(items),
        subscribe: listener => keep(this.selectionListeners.add(listener)),
      },
      settings: { get: () => bridge.getSettings(), set: patch => bridge.setSettings(patch) },
      ui: bridge.ui,
      history: { run: (label, fn, local) => this.recorder.run(label, fn, local) },
    };
  }

  private put<Value>(registry: Map<string, Value>, key: string, value: Value, removed?: () => void): Dispose {
    if (registry.has(key)) throw new Error(`Already registered: ${key}`);
    registry.set(key, value);
    return this.registered(() => {
      registry.delete(key);
      removed?.();
    });
  }

  private append<Value>(registry: Map<string, readonly Value[]>, key: string, value: Value): Dispose {
    registry.set(key, [...(registry.get(key) ?? []), value]);
    return this.registered(() => {
      const list = registry.get(key)!;
      if (list.length === 1) registry.delete(key);
      else registry.set(key, list.toSpliced(list.indexOf(value), 1));
    });
  }

  /** The disposer acts once: a second call must not remove what has taken the key since. */
  private registered(remove: () => void): Dispose {
    let disposed = false;
    this.emit();
    return () => {
      if (disposed) return;
      disposed = true;
      remove();
      this.emit();
    };
  }

  private addTool(tool: PageTool): Dispose {
    return this.put(this.tools, tool.id, tool, () => {
      if (this.activeTool === tool.id) this.activeTool = null;
    });
  }

  private activateTool(id: string | null): void {
    if (id && !this.tools.has(id)) throw new Error('Unknown tool');
    this.activeTool = id || null;
    this.emit();
  }

  /** An edit may end after another tab has come to the front, where its items would pass for those with the same ids. */
  private select(items: SelectionItem[]): void {
    const isInFront = (item: SelectionItem) => item.docId === this.bridge.active()?.docId;
    this.selected = items.every(isInFront) ? items : items.filter(isInFront);
    this.selectionListeners.notify();
    this.emit();
  }
}
