// What becomes of a document's attached files where only some of its pages go into a new file.
import { useEffect, useState } from 'react';
import { Notice } from '../../kit/messages';
import { engine } from '../../state/engine';

export function AttachedFilesNote({ docId }: { docId: string }) {
  const [hasFiles, setHasFiles] = useState(false);
  useEffect(() => {
    let isCurrent = true;
    engine.call('attachments.list', { docId }).then(
      files => isCurrent && setHasFiles(files.some(file => file.pageIndex === null)),
      () => {}, // the dialog's own call tells what is wrong
    );
    return () => void (isCurrent = false);
  }, [docId]);
  return hasFiles ? (
    <Notice>Attached files, such as an electronic invoice's data, go only with all the pages that they belong to.</Notice>
  ) : null;
}
