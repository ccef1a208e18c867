// Shows the question that a page command asks, from the grid and from the strip alike.
import { useEffect, useRef } from 'react';
import { Button } from '../../kit/Button';
import { Dialog } from '../../kit/dialogs/Dialog';
import { answerQuestion, useQuestion } from '../../services/pages/questions';

export function QuestionDialog() {
  const question = useQuestion(state => state.question);
  const action = useRef<HTMLButtonElement>(null);
  useEffect(() => action.current?.focus(), [question]);
  if (!question) return null;
  return (
    <Dialog title={question.title} onClose={() => answerQuestion(false)}>
      <div className="body">
        <p>{question.detail}</p>
      </div>
      <footer>
        <Button onClick={() => answerQuestion(false)}>Cancel</Button>
        <Button ref={action} className="primary" autoFocus onClick={() => answerQuestion(true)}>
          {question.action}
        </Button>
      </footer>
    </Dialog>
  );
}
