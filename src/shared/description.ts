// The four fields by which a person describes a document.

/** Each with its entry in the document's Info dictionary. */
export const INFO_KEYS = { title: 'Title', author: 'Author', subject: 'Subject', keywords: 'Keywords' } as const;

export type DescriptionField = keyof typeof INFO_KEYS;
export type Description = Record<DescriptionField, string>;

export const DESCRIPTION_FIELDS = Object.keys(INFO_KEYS) as DescriptionField[];

/** Blanks typed around a text are no change, and neither are those that the stored text has always had. */
export function changedFields(typed: Description, stored: Description): DescriptionField[] {
  return DESCRIPTION_FIELDS.filter(field => typed[field] !== stored[field] && typed[field].trim() !== stored[field]);
}
