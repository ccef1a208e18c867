// Whether a document has work that its file lacks: changes in the engine, or text that is still being typed.
import { useEffect } from 'react';
import { create } from 'zustand';
import type { DocumentInfo } from '../../shared/documents';
import { tabFor, useApp } from './store';

interface Mark {
  docId: string;
  /** Whether the window says so: not of what no save would take, and nobody sees. */
  isShown: boolean;
  /** A recovery copy holds what was typed, up to the last key. */
  isCopied?: boolean;
}
const useMarks = create<{ marks: Mark[] }>(() => ({ marks: [] }));

/** For work that the engine doesn't know of yet. Answers the function that takes the mark away. */
export function markUnsaved(docId: string, { isShown = true } = {}): () => void {
  const mark: Mark = { docId, isShown };
  useMarks.setState(({ marks }) => ({ marks: [...marks, mark] }));
  return () => useMarks.setState(({ marks }) => ({ marks: marks.filter(other => other !== mark) }));
}

export function useUnsavedMark(docId: string, isUnsaved: boolean): void {
  useEffect(() => (isUnsaved ? markUnsaved(docId) : undefined), [docId, isUnsaved]);
}

export function hasUnsavedMark(docId: string): boolean {
  return useMarks.getState().marks.some(mark => mark.docId === docId);
}

export const isUnsaved = ({ dirty, docId }: DocumentInfo) => dirty || hasUnsavedMark(docId);

/** Whether a crash would now lose text that is being typed. */
export function hasUncopiedMark(docId: string): boolean {
  return useMarks.getState().marks.some(mark => mark.docId === docId && !mark.isCopied);
}

export function noteCopied(docId: string): void {
  for (const mark of useMarks.getState().marks) if (mark.docId === docId) mark.isCopied = true;
  useMarks.setState(({ marks }) => ({ marks: [...marks] }));
}

/** The copies lack what is typed from now on. What isn't shown gets another mark when it changes. */
export function noteTyping(): void {
  const { marks } = useMarks.getState();
  const outdated = marks.filter(mark => mark.isShown && mark.isCopied);
  if (!outdated.length) return;
  for (const mark of outdated) mark.isCopied = false;
  useMarks.setState({ marks: [...marks] });
}

export function onUnsavedMarks(listener: () => void): () => void {
  return useMarks.subscribe(listener);
}

export function useHasUnsavedWork(docId: string): boolean {
  const isDirty = useApp(state => tabFor(docId, state)?.info.dirty ?? false);
  const isMarked = useMarks(({ marks }) => marks.some(mark => mark.docId === docId && mark.isShown));
  return isDirty || isMarked;
}
