// Takes attached files along with copied pages: each where all the pages go that it belongs to, and with none that it doesn't.
import { enterFile, freeName } from '../../attachments/embeddedFiles';
import { fileName } from '../../attachments/fileSpec';
import type { OwnedFile } from '../../attachments/fileOwners';
import { arrayAt } from '../../base/dictionaries';
import { catalogOf } from '../../base/pdfObjects';
import type { PageCopier } from './PageCopier';
import type { SourceDocument } from './SourceDocument';

/** The files that come along with these pages, by their indexes. */
export function filesGoingWith({ files, pages }: SourceDocument, indices: ReadonlySet<number>): OwnedFile[] {
  const isWhole = indices.size === pages.length;
  return files.filter(file => (file.pages.size > 0 ? [...file.pages].every(index => indices.has(index)) : isWhole));
}

/** `isAlone` when the new document consists of these copies. What belongs to all of them then belongs to the document. */
export function carryFiles({ objects, pages }: PageCopier, indices: number[], isAlone = false): void {
  const { source, target } = objects;
  const chosen = new Set(indices);
  for (const file of filesGoingWith(source, chosen)) {
    const copy = objects.value(file.spec);
    const spec = copy.isIndirect() ? copy : target.addObject(copy);
    enterFile(target, freeName(target, properName(file)), spec);
    const belongs = (index: number) => file.pages.size === 0 || file.pages.has(index);
    const owners = isAlone && indices.every(belongs) ? [catalogOf(target)] : pages.filter((_, at) => belongs(indices[at]!));
    for (const owner of owners) arrayAt(owner, 'AF').push(spec);
  }
}

/** Without the number that it got among others of that name: programs look for an invoice's data by its name. */
function properName({ name, spec }: OwnedFile): string {
  const own = fileName(spec, name);
  return name.replace(/ \(\d+\)(?=(\.[^.]*)?$)/, '') === own ? own : name;
}
