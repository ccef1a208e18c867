// Arguments and result of the listing of a page's content.
import type { QuarterTurn } from '../pageSpaces';
import type { OnPage } from './core';
import type { InspectedImage, InspectedObject } from './objects';

type Shared = 'id' | 'kind' | 'z' | 'bbox' | 'pageBBox' | 'renderBBox' | 'clipBBox' | 'editability' | 'formPath';

export interface ObjectSummary extends Pick<InspectedObject, Shared> {
  /** Of text: what its marked content says that it reads as, else what its glyphs say. */
  text?: string;
  fontName?: string;
  fontSize?: number;
  image?: Pick<InspectedImage, 'width' | 'height' | 'hasSMask' | 'filter'>;
}

export interface PageContent {
  revision: number;
  contentRevision: string;
  rotate: QuarterTurn;
  /** In paint order, each form followed by what it holds. */
  objects: ObjectSummary[];
  warnings: string[];
}

export interface ContentOperations {
  'content.objects'(args: OnPage): PageContent;
}
