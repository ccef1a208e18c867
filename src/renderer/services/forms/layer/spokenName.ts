// What a screen reader says of a field.
import type { FormWidget } from '../../../../shared/operations/forms';

type Field = Pick<FormWidget, 'id' | 'pageId' | 'type' | 'name' | 'label' | 'exportValue'>;

/** "00" tells nothing, and "baby_dob" is for programs. */
const tells = (label: string) => /\p{L}/u.test(label) && !/^\S+_\S+$/.test(label);

/** Many boxes to tick share the label of their question and would all sound the same, so they add what the page says beside them. */
export function spokenName(field: Field, words: string | undefined, fields: Field[]) {
  const label = field.label || field.name;
  const hasOwnLabel = label !== field.name && !field.name.endsWith(`.${label}`) && tells(label);
  if (words && !hasOwnLabel) return { 'aria-label': words, 'aria-description': label };
  const answer = words ?? (isOneOfSeveral(field, fields) ? field.exportValue : undefined);
  if (!answer || label.includes(answer) || !isToggle(field) || !fields.some(other => sharesLabel(other, field)))
    return { 'aria-label': label };
  return { 'aria-label': answer.startsWith(label) ? answer : `${label}: ${answer}` };
}

/** Boxes of one name, too, may be the answers to one question. "Yes" of a single box would tell nothing. */
function isOneOfSeveral({ id, type, name, exportValue }: Field, fields: Field[]): boolean {
  if (type === 'radio') return true;
  return fields.some(other => other.id !== id && other.name === name && other.exportValue !== exportValue);
}

const isToggle = ({ type }: Field) => type === 'checkbox' || type === 'radio';

function sharesLabel(other: Field, { id, pageId, type, label }: Field): boolean {
  return other.id !== id && other.pageId === pageId && other.type === type && other.label === label;
}
