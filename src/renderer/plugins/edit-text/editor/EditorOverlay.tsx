// A page's open editor: the page without the paragraph, and on it the editable frame with its grip and its bar.
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { clamp } from '../../../../shared/clamp';
import type { TextStyle } from '../../../../shared/text/paragraphs';
import { fullViewMatrix, pctRect, transformPoint, transformRect } from '../../../geometry';
import { shortcutForEvent } from '../../../host/shortcuts';
import type { PageGeometry } from '../../../host/types';
import { rgbToHex } from '../../../kit/colors';
import { declareBundledFaces, fontLook } from '../../../services/fonts/bundledFaces';
import { tabFor, useApp } from '../../../state/store';
import { useUnsavedMark } from '../../../state/unsavedWork';
import { fieldElsewhere, KeysAhead } from '../../../viewer/edit-overlay/KeysAhead';
import { isOnPage } from '../../../viewer/edit-overlay/selectionItems';
import { CSS_DPI } from '../../../viewer/layout/rows';
import { useBarPlace } from '../bar-placement/useBarPlace';
import { fontStack } from '../fonts/editorFaces';
import { planLayout } from '../session/planLayout';
import { toggleByKey } from '../session/restyle';
import { isReady, type TextSession } from '../session/TextSession';
import type { TextEditing } from '../TextEditing';
import { EditBar } from './EditBar';
import type { Look } from './editorNodes';
import './EditorOverlay.css';
import { fitLines } from './fitLines';
import { frameGeometry } from './frameGeometry';
import type { Row } from './shownLines';
import { TextSurface } from './TextSurface';
import { useGrips } from './useGrips';

/** A press on these leaves the editor open. The viewer itself is pressed only on its scroll bars. */
const BELONGS_TO_EDITOR = '.text-frame, .text-bar, .text-panel, .context-menu, [aria-label="View controls"]';
const TEXT_ALIGN = { left: 'left', right: 'right', centre: 'center', justified: 'justify' } as const;
/** In pixels. */
const LEAST_WIDTH = 25;

interface EditorProps {
  editing: TextEditing;
  page: PageGeometry;
}

export function EditorOverlay({ editing, page }: EditorProps) {
  useSyncExternalStore(editing.subscribe, editing.snapshot);
  // The first click on a paragraph would wait for these. That click tells of a failure.
  useEffect(() => {
    declareBundledFaces();
    void Promise.allSettled([editing.systemFonts.fontEntries(), import('../session/openSession')]);
  }, [editing]);
  const session = editing.sessionOn(page);
  if (!session) return <OpeningMark editing={editing} page={page} />;
  return <Editor key={session.preview?.address} editing={editing} page={page} session={session} />;
}

/** In the frame of the clicked paragraph, while its editor is on its way. The status bar says it in words. */
function OpeningMark({ editing, page }: EditorProps) {
  const item = useSyncExternalStore(editing.subscribe, () => editing.opening);
  const isAwaited = item && isOnPage(item, page) && editing.context.selection.get().some(({ id }) => id === item.id);
  if (!isAwaited) return null;
  return (
    <div className="progress text-opening" style={pctRect(page, transformRect(page.pageToView, item.bounds))} aria-hidden>
      <div className="bar endless" />
    </div>
  );
}

function Editor({ editing, page, session }: EditorProps & { session: TextSession }) {
  const layer = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  const editor = useRef<HTMLDivElement>(null);
  const scale = useApp(state => tabFor(page.docId, state)?.zoom ?? 1) * CSS_DPI;
  const { anchor, at, width, grows } = frameGeometry(session);
  const { paragraph, preview, toPage, offset = [0, 0] } = session;
  const bar = useBarPlace({ editing, session, page, scale, layer, frame, editor });
  const { moveGrip, widthGrip } = useGrips(editing, session, page, layer, () =>
    grows ? frame.current!.offsetWidth / scale : width,
  );

  const [wasTypedIn, setWasTypedIn] = useState(session.content !== session.original);
  // A new box counts as changed from the start, but is dropped while it is empty.
  useUnsavedMark(page.docId, wasTypedIn || (session.dirty && !session.box));

  function lookOf(style: TextStyle): Look {
    const { weight, style: slant } = fontLook(style);
    return {
      fontFamily: fontStack(style, session, editing.systemFonts),
      fontSize: `${style.size * scale}px`,
      fontWeight: weight,
      fontStyle: slant,
      color: rgbToHex(style.color),
      top: `${-(style.rise ?? 0) * scale}px`,
      letterSpacing: `calc(${style.charSpacing * scale}px + var(--fit-spacing, 0px))`,
    };
  }

  const lookNow = useEffectEvent(lookOf);
  const fitNow = useEffectEvent((rows: Row[]) => fitLines(editor.current!, session, rows, scale));
  const placeBarSoon = useEffectEvent(bar.placeSoon);
  useLayoutEffect(() => {
    const [element, overlay] = [editor.current!, layer.current!.parentElement!];
    const surface = new TextSurface(element, session, {
      lookOf: marks => lookNow({ ...session.style, ...marks }),
      fitLines: rows => fitNow(rows),
      onEdit() {
        setWasTypedIn(true);
        placeBarSoon();
        planLayout(editing, session);
      },
      onRestore: () => editing.emit(),
      onToggle: flag => toggleByKey(editing, session, flag),
    });
    session.surface = surface;
    const redraw = () => surface.draw();
    document.fonts.addEventListener('loadingdone', redraw);
    return () => {
      document.fonts.removeEventListener('loadingdone', redraw);
      surface.dispose();
      session.surface = undefined;
      if (document.activeElement?.closest('.text-frame, .text-bar, .text-panel')) overlay.focus({ preventScroll: true });
    };
  }, [session]);
  // Not when only the bar has moved: each drawing lays the text out twice.
  useLayoutEffect(() => session.surface?.draw(), [session, scale, editing.snapshot()]);
  useLayoutEffect(() => {
    async function takeCaret(): Promise<void> {
      await KeysAhead.whenComposed();
      if (!session.surface) return;
      // What is typed by now comes behind what was typed before: the editor has the focus when it gets both.
      const focused = fieldElsewhere() ?? KeysAhead.fieldOfLast;
      editor.current!.focus({ preventScroll: true });
      placeCaret(editor.current!, layer.current!, session, page, scale);
      focused?.focus({ preventScroll: true });
      session.shown.resolve(session.surface);
    }
    void takeCaret();
  }, [session]);

  useEffect(() => {
    function onPress({ target }: PointerEvent): void {
      if (target instanceof Element && !target.closest(BELONGS_TO_EDITOR) && !target.matches('.viewer')) void session.commit();
    }
    // In the bar and the panel too, Ctrl+Z takes back the last change and not the whole edit, and Ctrl+Enter applies it.
    function onKey(event: KeyboardEvent): void {
      const { target } = event;
      const isBeside = target === document.body || (target instanceof Element && target.closest(BELONGS_TO_EDITOR));
      if (!isBeside || editor.current!.contains(target as Node) || session.surface?.travelByKey(event)) return;
      if (shortcutForEvent(event) !== 'ctrl+enter') return;
      event.preventDefault();
      void session.commit();
    }
    window.addEventListener('pointerdown', onPress, { capture: true });
    window.addEventListener('keydown', onKey, { capture: true });
    return () => {
      window.removeEventListener('pointerdown', onPress, { capture: true });
      window.removeEventListener('keydown', onKey, { capture: true });
    };
  }, [session]);

  const [x, y] = transformPoint(toPage, at);
  const [a, b, c, d] = toPage;
  const pixels = Math.max(LEAST_WIDTH, width * scale);
  const { letterSpacing: _, ...wholeLook } = lookOf(session.style);
  return (
    <div
      ref={layer}
      className="text-editor-layer"
      data-open-editor
      data-hides-selection
      // One that isn't ready yet, or is being applied, leaves the press to the page: it opens the text again behind that.
      onPointerDown={event => isReady(session) && event.stopPropagation()}
      onMouseDown={event => isReady(session) || event.preventDefault()}
    >
      {preview && <img src={preview.address} alt="" decoding="sync" style={pctRect(page, preview.area)} />}
      <div
        className="text-anchor"
        data-anchor={anchor}
        style={{ transform: `matrix(${[a, b, c, d, (x + offset[0]) * scale, (y + offset[1]) * scale].join()})` }}
      >
        <div
          ref={frame}
          className="text-frame"
          data-over-scan={paragraph?.invisible || undefined}
          style={grows ? { minWidth: LEAST_WIDTH, maxWidth: pixels } : { width: pixels }}
        >
          <div
            ref={editor}
            role="textbox"
            aria-label="Paragraph text"
            aria-multiline
            aria-busy={!session.editing}
            contentEditable
            spellCheck
            data-own-undo
            dir={paragraph?.direction}
            style={{
              ...wholeLook,
              ['--spacing' as string]: `${session.style.charSpacing * scale}px`,
              lineHeight: `${session.leading * scale}px`,
              textAlign: TEXT_ALIGN[session.alignment],
            }}
          />
          <div
            className="width-grip"
            role="button"
            aria-label="Change width"
            onMouseDown={event => event.preventDefault()}
            {...widthGrip}
          />
        </div>
      </div>
      <EditBar editing={editing} session={session} bar={bar} moveGrip={moveGrip} />
    </div>
  );
}

/** Under the click that opened the editor, once. */
function placeCaret(editor: HTMLElement, layer: HTMLElement, session: TextSession, page: PageGeometry, scale: number): void {
  if (!session.point) return;
  const [x, y] = transformPoint(fullViewMatrix(page), session.point);
  const { left, top } = layer.getBoundingClientRect();
  const at = [left + x * scale, top + y * scale] as const;
  const caret = document.caretPositionFromPoint(...at);
  if (caret && editor.contains(caret.offsetNode)) getSelection()?.collapse(caret.offsetNode, caret.offset);
  else collapseNear(editor, ...at);
  session.point = undefined;
}

/** Behind the end of a short line, that line is meant, though the one above may be nearer. */
const ACROSS_LINES = 1000;

/** The browser finds only what is in view. */
function collapseNear(editor: HTMLElement, x: number, y: number): void {
  const range = document.createRange();
  const texts = document.createTreeWalker(editor, NodeFilter.SHOW_TEXT);
  let nearest = Infinity;
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    for (let offset = 0; offset <= text.length; offset++) {
      range.setStart(text, offset);
      range.collapse(true);
      const { left, right, top, bottom } = range.getBoundingClientRect();
      const [dx, dy] = [x - clamp(x, left, right), y - clamp(y, top, bottom)];
      const isUpright = right - left < bottom - top; // on a turned page the caret lies
      const distance = isUpright ? Math.hypot(dx, dy * ACROSS_LINES) : Math.hypot(dx * ACROSS_LINES, dy);
      if (distance < nearest) getSelection()?.collapse(text, offset);
      nearest = Math.min(nearest, distance);
    }
  }
}
