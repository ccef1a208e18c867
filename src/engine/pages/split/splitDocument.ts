// Plans and builds the files of a split. The document stays as it is.
import { CANCELLED } from '../../../shared/errorCodes';
import { MOST_FILES } from '../../../shared/limits';
import type { PageFile, PagesProgress, SplitOptions, SplitPart } from '../../../shared/operations/pages';
import { indexesBetween } from '../../../shared/pages/pageRange';
import type { OperationRequest } from '../../document/operations';
import { extractFile } from '../copying/assemble';
import type { SourceDocument } from '../copying/SourceDocument';
import { nameParts } from './nameParts';
import { bytesOfInks, splitGroups } from './splitGroups';

const FILES_BETWEEN_PAUSES = 4;

export function planSplit(source: SourceDocument, options: SplitOptions): SplitPart[] {
  return nameParts(splitGroups(source, options), options);
}

export async function splitDocument(
  source: SourceDocument,
  options: SplitOptions,
  request: OperationRequest,
): Promise<PageFile[]> {
  const parts = planSplit(source, options);
  if (parts.length > MOST_FILES) throw new Error('That would make more than 2,000 files. Choose larger parts.');
  const files: PageFile[] = [];
  const limit = options.mode === 'size' ? options.maxBytes! : Infinity;
  const isSmall = !bytesOfInks(source, limit);
  for (const { name, first, last } of parts) {
    if (request.cancelled()) throw new Error(CANCELLED);
    const file = extractFile(name, source, indexesBetween(first - 1, last), { isSmall });
    files.push(file.bytes.byteLength > limit ? { ...file, oversize: true } : file);
    request.progress({ done: files.length, total: parts.length } satisfies PagesProgress);
    if (files.length % FILES_BETWEEN_PAUSES === 0) await request.yield();
  }
  return files;
}
