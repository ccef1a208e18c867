// Asks the engine, in the pauses of typing, how it would set the edit, and lets the editor show just that.
import type { FontPlan } from '../../../../shared/operations/text';
import { bundledName } from '../../../services/fonts/bundledFaces';
import { placeLines } from '../editor/frameGeometry';
import { requestFor } from '../session/editRequest';
import { swapKey, untold, type FontSwap, type TextSession } from '../session/TextSession';
import type { TextEditing } from '../TextEditing';
import { facesAtHand } from './editorFaces';

const PAUSE_MILLISECONDS = 250;

let timer: ReturnType<typeof setTimeout> | undefined;
let newestTurn = 0;

/** Failures are not told: applying will tell them. */
export function planFonts(editing: TextEditing, session: TextSession): void {
  clearTimeout(timer);
  timer = setTimeout(() => plan(editing, session).catch(() => {}), PAUSE_MILLISECONDS);
}

function swapOf({ kept, fonts }: FontPlan): FontSwap | undefined {
  if (kept) return undefined;
  const swap: FontSwap = {};
  for (const { fontKey, wanted, family, source } of fonts) {
    const entry = (swap[swapKey({ fontKey, family: wanted })] ??= { names: [], keepsOwn: false });
    if (source === 'original') entry.keepsOwn = true;
    else entry.names.push(source === 'bundled' ? bundledName(family) : family);
  }
  return swap;
}

async function plan(editing: TextEditing, session: TextSession): Promise<void> {
  const turn = ++newestTurn;
  const isWanted = () => turn === newestTurn && editing.isOpen(session) && session.editing;
  if (!isWanted() || !session.dirty || session.content.text.trim() === '') return;
  const { content } = session;
  const answer = await editing.context.engine.call('text.fonts', await requestFor(editing, session));
  if (!isWanted()) return;
  const news = untold(session, answer.notices);
  if (news) editing.context.ui.toast(news);
  const swap = swapOf(answer);
  if (JSON.stringify(swap) !== JSON.stringify(session.swap)) await facesAtHand({ ...session, swap }, editing.systemFonts);
  // What was typed since will have an answer of its own.
  if (isWanted()) editing.update(session, { swap, ...(session.content === content && placeLines(session, answer.lines ?? [])) });
}
