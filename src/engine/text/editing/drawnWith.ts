// Text is offered for itself also where a form draws it. When the form is selected as well, what happens to that happens to its text.
import { flattenObjects, type PageModel } from '../../content/model';
import { getPageDetails } from '../../content/pageDetails';
import { paragraphRuns, type PageParagraph } from '../../paragraphs/runs';

/** The ids of these objects and of all that they draw. */
export function drawnWith(model: PageModel, objectIds: readonly string[]): ReadonlySet<string> {
  const { objects } = getPageDetails(model);
  const chosen = objectIds.flatMap(id => objects.get(id)?.object ?? []);
  return new Set(flattenObjects(chosen).map(({ id }) => id));
}

export function isDrawnWith(drawn: ReadonlySet<string>, paragraph: PageParagraph): boolean {
  return paragraphRuns(paragraph).every(({ id }) => drawn.has(id));
}
