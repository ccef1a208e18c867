// A page as objects.

export interface ContentObject {
  kind: 'text' | 'path' | 'image' | 'form' | 'inlineImage' | 'shading';
  /** Of a form. */
  children?: ContentObject[];
}

export interface PageModel {
  pageIndex: number;
  objects: ContentObject[];
}
