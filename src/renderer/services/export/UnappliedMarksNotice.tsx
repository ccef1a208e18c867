// A redaction mark removes nothing by itself. Whoever hands pages on, in a file or on paper, may believe that it did.
import { useEffect, useState } from 'react';
import { unappliedMarksText } from '../../../shared/plural';
import { Notice } from '../../kit/messages';
import { engine } from '../../state/engine';

export function UnappliedMarksNotice({ docId }: { docId: string }) {
  const [count, setCount] = useState(0);
  useEffect(() => {
    engine.call('redact.marks', { docId }).then(marks => setCount(marks.length), console.error);
  }, [docId]);
  return count > 0 && <Notice>{unappliedMarksText(count)}</Notice>;
}
