// What has to be asked before a document goes on paper, such as whether a form's totals are to be worked out.
import type { Dispose } from '../../host/types';

type Question = (docId: string) => Promise<void>;

const questions = new Set<Question>();

export function askBeforePrinting(question: Question): Dispose {
  questions.add(question);
  return () => void questions.delete(question);
}

/** Answers once all are settled. A failed one is told by whoever asks it, and keeps nobody from printing. */
export async function questionsBeforePrinting(docId: string): Promise<void> {
  for (const question of questions) await question(docId).catch(() => {});
}
