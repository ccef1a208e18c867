// The names by which the program finds its own stamps and text boxes in a document again.

/** On a stamp's form, its marker: /Kind, /Id and /Spec. On the content stream that draws the form, the stamp's id. */
export const STAMP_KEY = 'PellixStamp';
/** On a page's content stream: /Behind, /Front, /Guard or /Close. */
export const STAMP_ROLE_KEY = 'PellixStampRole';
/** With the stamp's id behind it, the form's name in the page's resources. */
export const STAMP_PREFIX = 'PellixStamp_';
/** In the marker, the description that all pages of a stamp share; and in that, what the user chose, texts included. */
export const STAMP_SPEC_KEY = 'Spec';
export const STAMP_JSON_KEY = 'Json';
/** On a stamp's font: the tag by which later stamps find and share it. */
export const STAMP_FONT_KEY = 'PellixFont';

/** With its object number behind it, the name of the form that holds a page's damaged content. */
export const DAMAGED_PREFIX = 'PellixDamaged';

/** On a page: by tag, each text box's frame and text as JSON. */
export const TEXT_BOXES_KEY = 'PellixTextBoxes';
export { TEXT_BOX_PREFIX } from '../../../shared/text/ownBoxes';
