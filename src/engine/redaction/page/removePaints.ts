// A font, a pattern or a shading that painted only what was removed still holds it: the letters in their order, a picture.
// Such a one is no longer chosen, so that it can leave the resources.
import { identityOf, isPresent } from '../../base/pdfObjects';
import { lookUp, type ContentSource } from '../../content/pageDetails';
import { name } from '../../content/syntax/operands';
import { replaceOperation, type ContentRewrite } from './ContentRewrite';
import type { Leftovers } from './Leftovers';
import { paintsOf, type Paint } from './paints';

const CHOOSES: Record<string, Paint['category'] | undefined> = { Tf: 'Font', scn: 'Pattern', SCN: 'Pattern', sh: 'Shading' };

/** `rewrites` are those of a whole page, since a form may paint with what the content around it has chosen. */
export function removePaints(rewrites: ContentRewrite[], leftovers: Leftovers): void {
  const unused = new Set<number>();
  for (const rewrite of rewrites) {
    for (const paint of distinctPaints(rewrite, true)) {
      const resource = lookUp(rewrite.source, paint.category, paint.name);
      if (isPresent(resource)) unused.add(identityOf(resource));
    }
  }
  for (const rewrite of rewrites) {
    if (!unused.size) return;
    for (const paint of distinctPaints(rewrite, false)) {
      for (const source of withParents(rewrite.source)) unused.delete(identityOf(lookUp(source, paint.category, paint.name)));
    }
  }
  if (unused.size) for (const rewrite of rewrites) removeChoices(rewrite, unused, leftovers);
}

/** Of the objects that have gone whole, or of all others. */
function distinctPaints(rewrite: ContentRewrite, areGone: boolean): Paint[] {
  const details = [...rewrite.objects].filter(([index]) => rewrite.isGone(index) === areGone).map(([, detail]) => detail);
  const paints = details.flatMap(paintsOf);
  return [...new Map(paints.map(paint => [`${paint.category}/${paint.name}`, paint])).values()];
}

function withParents(source: ContentSource): ContentSource[] {
  return source.parent ? [source, ...withParents(source.parent.source)] : [source];
}

function removeChoices({ operations, source }: ContentRewrite, unused: Set<number>, leftovers: Leftovers): void {
  for (const operation of operations) {
    const category = CHOOSES[operation.operator];
    const chosen = category && name(operation.operands.at(category === 'Pattern' ? -1 : 0));
    const resource = chosen && lookUp(source, category, chosen);
    if (!resource || !unused.has(identityOf(resource))) continue;
    replaceOperation(operation, '');
    if (category === 'Pattern') leftovers.noteRemoved(resource, source.resources);
    else leftovers.noteUnused(resource);
  }
}
