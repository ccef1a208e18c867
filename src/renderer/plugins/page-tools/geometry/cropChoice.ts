// The margins of the crop dialog: which of them each page loses, and whether anything is left of it.
import type { PageInfo } from '../../../../shared/documents';
import type { CropRequest, Margins } from '../../../../shared/operations/pages';

export interface CropChoice {
  /** The same for every page, while none are detected. */
  entered: Margins;
  /** By page id; null for a page that looked empty. */
  detected?: Record<number, Margins | null>;
}

/** More than this many points must stay of a page. */
const LEAST_LEFT = 10;

export function evenMargins(points: number): Margins {
  return { top: points, bottom: points, left: points, right: points };
}

/** After a detection, a page for which none were found is left alone. */
export function marginsOf({ entered, detected }: CropChoice, page: PageInfo): Margins {
  return detected ? (detected[page.id] ?? evenMargins(0)) : entered;
}

/** The pages that have been added to the chosen ones since their white margins were looked for. */
export function undetected({ detected }: CropChoice, pageIds: number[]): number[] {
  return detected ? pageIds.filter(id => !(id in detected)) : [];
}

export function leavesNoPage(choice: CropChoice, page: PageInfo): boolean {
  const { top, bottom, left, right } = marginsOf(choice, page);
  return left + right >= page.width - LEAST_LEFT || top + bottom >= page.height - LEAST_LEFT;
}

export function hasMargin({ entered, detected }: CropChoice): boolean {
  return Boolean(detected) || Object.values(entered).some(points => points > 0);
}

export function pagesToCrop({ entered, detected }: CropChoice, pageIds: number[]): Omit<CropRequest, 'docId'> {
  return detected ? { pageIds: pageIds.filter(id => detected[id]), marginsByPage: detected } : { pageIds, margins: entered };
}
