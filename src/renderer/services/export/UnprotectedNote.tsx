// What is made of a protected document's pages has no password, and the user should know before.
import { Notice } from '../../kit/messages';
import { tabFor } from '../../state/store';

export function UnprotectedNote({ docId }: { docId: string }) {
  return tabFor(docId)?.info.encrypted ? <Notice>The new files are not password protected.</Notice> : null;
}
