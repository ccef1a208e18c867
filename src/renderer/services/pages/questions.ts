// The one question that a page command has open before it destroys something.
import { create } from 'zustand';
import { formatPageRange, groupedPlural } from './pageTexts';

const LONGEST_RANGE_TEXT = 60;

export interface Question {
  /** Whose pages it is about. */
  docId: string;
  title: string;
  detail: string;
  /** The label of the button that says yes. */
  action: string;
}
export interface PageQuestion extends Question {
  resolve(answer: boolean): void;
}

export const useQuestion = create<{ question: PageQuestion | null }>(() => ({ question: null }));

/** A question that is still open is answered with no. */
export function ask(question: Question): Promise<boolean> {
  useQuestion.getState().question?.resolve(false);
  return new Promise(resolve => useQuestion.setState({ question: { ...question, resolve } }));
}

export function answerQuestion(answer: boolean): void {
  const { question } = useQuestion.getState();
  useQuestion.setState({ question: null });
  question?.resolve(answer);
}

export function deleteQuestion(indices: number[]): Pick<Question, 'title' | 'detail'> {
  const range = formatPageRange(indices);
  if (indices.length === 1) return { title: `Delete page ${range}?`, detail: 'You can bring it back with Undo (Ctrl+Z).' };
  const which = range.length <= LONGEST_RANGE_TEXT ? `Pages ${range} will be removed. ` : '';
  return {
    title: `Delete ${groupedPlural(indices.length, 'page')}?`,
    detail: `${which}You can bring them back with Undo (Ctrl+Z).`,
  };
}

export function confirmDelete(docId: string, indices: number[]): Promise<boolean> {
  return ask({ ...deleteQuestion(indices), docId, action: 'Delete' });
}
