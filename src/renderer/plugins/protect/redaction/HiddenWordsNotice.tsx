import { Progress } from '../../../kit/forms';
import { Notice } from '../../../kit/messages';
import { hiddenWordsText } from '../../../services/hidden-words/hiddenWordsText';
import { useHiddenWords } from '../../../services/hidden-words/useHiddenWords';
import { tabFor, useApp } from '../../../state/store';

/** Looked at in a moment. */
const FEW_PAGES = 10;

interface Props {
  docId: string;
  isAnswered: boolean;
  /** While the engine has nothing else to do for the user. */
  isFree?: boolean;
}

/** Every page has to be looked at: where that takes a while, or "No results" may not be all, it shows how far that is. */
export function HiddenWordsNotice({ docId, isAnswered, isFree = true }: Props) {
  const { hidden, done } = useHiddenWords(docId, isFree);
  const total = useApp(() => tabFor(docId)?.info.pages.length ?? 0);
  return (
    <>
      {hidden.size > 0 && <Notice>{hiddenWordsText(hidden)}. Look there yourself, and mark an area over what must go.</Notice>}
      {isFree && done < total && (total > FEW_PAGES || !isAnswered) && (
        <Progress label="Looking for words that are not text" done={done} total={total} />
      )}
    </>
  );
}
