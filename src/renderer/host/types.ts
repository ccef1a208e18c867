// What a plugin is, and what it may ask of the window.
import type { ComponentType, ReactNode } from 'react';
import type { Journal } from '../../shared/documents';
import type { Matrix, Point, QuarterTurn, Rect } from '../../shared/pageSpaces';
import type { AppSettings } from '../../shared/requests';
import type { Engine } from '../engine-client/types';

/** Takes a registration or a subscription back. */
export type Dispose = () => void;
export type Icon = ComponentType<{ size?: number | string }>;
type Later<T> = T | Promise<T>;

export interface PluginManifest {
  id: string;
  name: string;
  version: string;
  /** Only registers. What goes through the context is taken back by itself; the answered cleanup ends everything else. */
  activate(context: PluginContext): Dispose | void;
}

/** One page, as tools, overlays and edit providers get it. `width` and `height` are its size in page space. */
export interface PageGeometry {
  docId: string;
  pageId: number;
  width: number;
  height: number;
  rotation: QuarterTurn;
  viewRotation?: QuarterTurn;
  pageToView: Matrix<'page', 'shown'>;
  viewToPage: Matrix<'shown', 'page'>;
}

/** `pageId` is the page that the tab shows. */
export interface DocumentRef {
  docId: string;
  name: string;
  pageId?: number;
  pageCount: number;
}
export type DocumentEvent = 'opened' | 'changed' | 'saved' | 'closed';

export interface CommandSpec {
  id: string;
  title: string;
  icon?: Icon;
  /** Only shown, in the Ctrl form; the key itself is bound through `keybindings`. */
  shortcut?: string;
  enabled?(): boolean;
  /** The sentence for someone who asks for it, in an open document, while it is not enabled. */
  whyDisabled?(): string | undefined;
  /** For a switch or a tool: whether its button shows as pressed. Asked again when the store or the host changes. */
  pressed?(): boolean;
  run(): unknown;
}
export interface ToolbarItem {
  id: string;
  command: string;
  label?: string;
  /** People begin with it: where not every button has room for its words, this one's come first. */
  isFirst?: boolean;
}
export interface SidePanel {
  id: string;
  title: string;
  component: ComponentType;
  icon?: Icon;
}
export interface ContextMenuItem {
  id: string;
  label: string;
  run(): unknown;
}

export interface PageTool {
  id: string;
  cursor: string;
  overlay?: ComponentType<{ page: PageGeometry }>;
  onPointerDown?(page: PageGeometry, point: Point<'page'>): void;
  onPointerMove?(page: PageGeometry, point: Point<'page'>): void;
  onPointerUp?(page: PageGeometry, point: Point<'page'>): void;
}

export interface SelectionItem {
  id: string;
  providerId: string;
  /** Chooses the inspector. */
  kind: string;
  /** A write for this item goes to this document, whichever tab is in front by then. */
  docId: string;
  pageId: number;
  bounds: Rect<'page'>;
  /** What it is, in a word, or its text. */
  label?: string;
  /** Its sides don't run along the page's: stretched in one direction only, it would lose its right angles. */
  isTurned?: boolean;
  /** Whether this point of its bounds lies beside all that it shows. Another item there is then meant. */
  isBeside?(point: Point<'page'>): boolean;
  data?: unknown;
}

/** How a provider resizes its own items, in place of the overlay's rule and undo step. `apply` tells its own failures. */
export interface ResizeRule {
  aspect: boolean;
  apply(matrix: Matrix<'page'>): Promise<void>;
}

/** `onTransform` and `onDelete` are called inside a run, and get its `history` to join it. */
export interface EditProvider {
  id: string;
  kinds: string[];
  /** Its inspector shows all of its selected items at once, and is asked only for the first. */
  inspectedTogether?: boolean;
  hitTest(page: PageGeometry, point: Point<'page'>): Later<SelectionItem | null>;
  hoverCandidates(page: PageGeometry): Later<SelectionItem[]>;
  overlay?: ComponentType<{ page: PageGeometry }>;
  onActivate?(items: SelectionItem[], page: PageGeometry): Later<void>;
  /** Where alone the items will show once they have been moved. Without an answer, everywhere. */
  stayingClip?(items: SelectionItem[], page: PageGeometry): Rect<'page'> | undefined;
  /** The sides by which its items can be dragged wider, as the page is shown. Without an answer, all. */
  sides?(items: SelectionItem[], page: PageGeometry): readonly ('n' | 'e' | 's' | 'w')[];
  /** Asked at a press on a resize handle. Without an answer the overlay resizes as it always does. */
  beginResize?(items: SelectionItem[], page: PageGeometry, shift: boolean): ResizeRule | 'refused' | undefined;
  onTransform(items: SelectionItem[], matrix: Matrix<'page'>, page: PageGeometry, history: History): Later<void>;
  onDelete?(items: SelectionItem[], page: PageGeometry, history: History): Later<void>;
  contextMenu?(items: SelectionItem[], page: PageGeometry): ContextMenuItem[];
}

/** An undo step of a plugin's own state, which the engine knows nothing of. */
export interface LocalAction {
  undo(): Later<void>;
  redo(): Later<void>;
}

export interface History {
  /**
   * Makes all that `fn` asks of the engine one undo step. Which `history` is called tells a new step from a part of one: a run of
   * `context.history` waits for its turn in the document, and a run of the `history` handed to `fn` joins the open one.
   * So hand that `history` on to whatever `fn` calls. Before the first `await` of `fn`, `context.history` joins too; after
   * it, it would wait for the very run that it is part of, and fails once that run has stood still for some seconds.
   */
  run<T>(label: string, fn: (history: History) => Later<T>, local?: LocalAction): Promise<T>;
}

export interface PluginUi {
  toast(message: string): void;
  /**
   * Stays with its document until the user closes it, also beside a toast. For what must not be missed. With the `journal` of a
   * change result, it is away while that change is undone. `renew` is asked when later changes may have ended what it tells of,
   * and answers what still holds: an empty text for nothing.
   */
  notify(docId: string, message: string, journal?: Journal, renew?: (message: string) => Promise<string>): void;
  /** Null when dismissed. */
  prompt(message: string, initial?: string): Promise<string | null>;
  confirm(message: string): Promise<boolean>;
  dialog(content: ReactNode, title?: string): Promise<void>;
}

export interface PluginContext {
  commands: { register(command: CommandSpec): Dispose };
  keybindings: { register(shortcut: string, commandId: string): Dispose };
  toolbar: { addItem(mode: string, item: ToolbarItem): Dispose };
  modes: { register(mode: { id: string; label: string }): Dispose };
  panels: { register(side: 'left' | 'right', panel: SidePanel): Dispose };
  contextMenu: { add(target: string, item: ContextMenuItem): Dispose };
  tools: { register(tool: PageTool): Dispose; activate(id: string | null): void; active(): string | null };
  inspector: { register(kind: string, component: ComponentType<{ selection: SelectionItem[] }>): Dispose };
  edit: { registerProvider(provider: EditProvider): Dispose };
  /** Change results reach the store by themselves. */
  engine: Engine;
  documents: {
    active(): DocumentRef | null;
    subscribe(event: DocumentEvent, listener: (document: DocumentRef) => void): Dispose;
  };
  selection: { get(): SelectionItem[]; set(items: SelectionItem[]): void; subscribe(listener: () => void): Dispose };
  settings: { get(): AppSettings; set(patch: Partial<AppSettings>): Promise<void> };
  ui: PluginUi;
  history: History;
}

/** What the host needs of the application. */
export interface HostBridge {
  engine: Engine;
  active(): DocumentRef | null;
  getSettings(): AppSettings;
  setSettings(patch: Partial<AppSettings>): Promise<void>;
  ui: PluginUi;
  /** When its turn has come, makes all that `fn` changes in the document one undo step of the engine, or nothing when it fails. */
  transaction<T>(docId: string | null, label: string, fn: () => Promise<T>): Promise<T>;
  /** Tells of a failure that has no caller to go to. */
  report(error: unknown): void;
}
