// The order in which Tab visits the fields of a whole document.
import type { FormWidget } from '../../../shared/operations/forms';
import { holdsValue, sameRadioField, sameWidget } from './formsStore';

/** A radio field is one stop, in the place of its first button: the checked one, when it has one. */
function tabStops<Field extends FormWidget>(widgets: Field[]): Field[] {
  const taken = widgets.filter(widget => holdsValue(widget) && !widget.hidden && !widget.readOnly);
  const stops = new Map<Field | string, Field>();
  for (const widget of taken.sort((a, b) => a.tabIndex - b.tabIndex)) {
    const key = widget.type === 'radio' ? widget.name : widget;
    const known = stops.get(key);
    if (!known || (widget.checked && !known.checked)) stops.set(key, widget);
  }
  return [...stops.values()];
}

/** Wraps around at both ends. From a field that is no stop, the way leads to the first or the last. */
export function nextStop<Field extends FormWidget>(widgets: Field[], from: FormWidget, backwards: boolean): Field | undefined {
  const stops = tabStops(widgets);
  const index = stops.findIndex(stop => sameWidget(stop, from) || sameRadioField(stop, from));
  return backwards ? stops.at(Math.max(index, 0) - 1) : stops[(index + 1) % stops.length];
}
