// Whether a document has work that its file lacks: changes in the engine, or text that is still being typed.
import { useEffect } from 'react';
import { create } from 'zustand';
import { tabFor, useApp } from './store';

const useMarks = create<{ marks: { docId: string }[] }>(() => ({ marks: [] }));

/** For work that the engine doesn't know of yet. Answers the function that takes the mark away. */
export function markUnsaved(docId: string): () => void {
  const mark = { docId };
  useMarks.setState(({ marks }) => ({ marks: [...marks, mark] }));
  return () => useMarks.setState(({ marks }) => ({ marks: marks.filter(other => other !== mark) }));
}

export function useUnsavedMark(docId: string, isUnsaved: boolean): void {
  useEffect(() => (isUnsaved ? markUnsaved(docId) : undefined), [docId, isUnsaved]);
}

export function hasUnsavedMark(docId: string): boolean {
  return useMarks.getState().marks.some(mark => mark.docId === docId);
}

export function onUnsavedMarks(listener: () => void): () => void {
  return useMarks.subscribe(listener);
}

export function useHasUnsavedWork(docId: string): boolean {
  const isDirty = useApp(state => tabFor(docId, state)?.info.dirty ?? false);
  const isMarked = useMarks(() => hasUnsavedMark(docId));
  return isDirty || isMarked;
}
