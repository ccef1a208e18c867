// What the user should know before a document's pages go into a new file.
import { Notice } from '../../kit/messages';
import { tabFor } from '../../state/store';
import { UnappliedMarksNotice } from './UnappliedMarksNotice';

export function NewFileNotices({ docId }: { docId: string }) {
  return (
    <>
      {tabFor(docId)?.info.encrypted && <Notice>The new files are not password protected.</Notice>}
      <UnappliedMarksNotice docId={docId} />
    </>
  );
}
