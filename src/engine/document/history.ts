// Moves along the undo journal.
import type { OpResult } from '../../shared/documents';
import type { EngineContext } from './context';

export function undo(context: EngineContext, docId: string): OpResult {
  const pdf = documentAtRest(context, docId);
  if (!pdf.canUndo()) return context.result(docId, []);
  const { position } = pdf.getJournal();
  pdf.undo();
  return context.travelled(docId, position);
}

export function redo(context: EngineContext, docId: string): OpResult {
  const pdf = documentAtRest(context, docId);
  if (!pdf.canRedo()) return context.result(docId, []);
  const { position } = pdf.getJournal();
  pdf.redo();
  return context.travelled(docId, position);
}

export function gotoHistory(context: EngineContext, docId: string, wanted: number): OpResult {
  const pdf = documentAtRest(context, docId);
  const { position, steps } = pdf.getJournal();
  if (!Number.isInteger(wanted) || wanted < 0 || wanted > steps.length) throw new Error('History position is out of range.');
  for (let at = position; at > wanted; at--) pdf.undo();
  for (let at = position; at < wanted; at++) pdf.redo();
  return context.travelled(docId, position);
}

function documentAtRest(context: EngineContext, docId: string) {
  const { pdf, transaction } = context.get(docId);
  if (transaction) throw new Error('Finish the current edit before using Undo.');
  return pdf;
}
