// Opens what a page tool has made as a document that has no file yet.
import { firstFreeName, withoutPdfEnding } from '../../../../shared/fileNames';
import { openBytes, type NewDocumentOptions } from '../../../app/openDocuments';
import { useApp } from '../../../state/store';
import { toast } from '../../../state/ui';
import { friendlyError } from '../pageTexts';

/** A file name that no open tab has, whatever the letter case. */
export function uniqueDocName(base: string): string {
  const taken = new Set(useApp.getState().tabs.map(tab => tab.file.name.toLowerCase()));
  return firstFreeName(`${withoutPdfEnding(base)}.pdf`, name => taken.has(name.toLowerCase()));
}

/**
 * False after a cancel, and after a failure, which has been told. The bytes move to the engine.
 *
 * The dialog that asks for it stays open until then, or Ctrl+S would save the document that was in front before.
 */
export async function openAsNewTab(bytes: ArrayBuffer, name: string, options: NewDocumentOptions = {}): Promise<boolean> {
  try {
    await openBytes(bytes, uniqueDocName(name), options);
    return !options.signal?.aborted;
  } catch (error) {
    toast(friendlyError(error));
    return false;
  }
}
