// Asks the engine, in the pauses of typing, how it would set the edit, and lets the editor show just that.
import type { FontPlan } from '../../../../shared/operations/text';
import { bundledName } from '../../../services/fonts/bundledFaces';
import { placeLines } from '../editor/frameGeometry';
import { retypedLines } from '../editor/shownLines';
import { requestFor } from './editRequest';
import { swapKey, untold, type FontSwap, type TextSession } from './TextSession';
import type { TextEditing } from '../TextEditing';
import { facesAtHand } from '../fonts/editorFaces';

const PAUSE_MILLISECONDS = 250;
/** Whoever types without a pause still sees the text flow on. */
const LONGEST_WAIT_MILLISECONDS = 750;

let timer: ReturnType<typeof setTimeout> | undefined;
let waitingSince: number | undefined;
let newestTurn = 0;
let queue: Promise<void> = Promise.resolve();

/** Failures are not told: applying will tell them. */
export function planLayout(editing: TextEditing, session: TextSession): void {
  clearTimeout(timer);
  waitingSince ??= performance.now();
  const longest = waitingSince + LONGEST_WAIT_MILLISECONDS - performance.now();
  timer = setTimeout(
    () => {
      waitingSince = undefined;
      const turn = ++newestTurn;
      queue = queue.then(() => (turn === newestTurn ? plan(editing, session) : undefined)).catch(() => {});
    },
    Math.min(PAUSE_MILLISECONDS, Math.max(0, longest)),
  );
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
  const isWanted = () => editing.isOpen(session) && session.editing;
  if (!isWanted() || !session.dirty || session.content.text.trim() === '') return;
  const asked = { ...session };
  const editsBefore = session.edits.length;
  const answer = await editing.context.engine.call('text.fonts', await requestFor(editing, session));
  if (!isWanted()) return;
  const news = untold(session, answer.notices);
  if (news) editing.context.ui.toast(news);
  const swap = swapOf(answer);
  if (JSON.stringify(swap) !== JSON.stringify(session.swap)) await facesAtHand({ ...session, swap }, editing.systemFonts);
  // After more than typing, only the next answer fits.
  if (!isWanted() || session.edits !== asked.edits) return;
  const { frame } = answer;
  const { lines, baseline } = placeLines({ ...asked, frame }, answer.lines ?? []);
  editing.update(session, { swap, frame, lines: session.edits.slice(editsBefore).reduce(retypedLines, lines), baseline });
}
