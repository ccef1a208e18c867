// Fills pages with a colour behind their content.
import { useState } from 'react';
import { hexToRgb } from '../../../kit/colors';
import { Field } from '../../../kit/forms';
import { ColorPicker } from '../../../kit/inputs';
import type { ToolProps } from '../ToolProps';
import { PercentField } from './stampControls';
import { StampDialog } from './StampDialog';
import { storedColor, storedPercent } from './textStyle';
import { useExisting } from './useExisting';

const INITIAL_COLOR = '#fff8e1';

/**
 * Opacity is kept in percent for the field and divided by 100 for the spec, so 100 becomes 1. The
 * spec is built anew on each render from the two states, and nothing else holds the choice.
 */
export function BackgroundDialog({ tab, close }: ToolProps) {
  const [color, setColor] = useState(INITIAL_COLOR);
  const [opacity, setOpacity] = useState(100);
  // A stored background overwrites both fields through the same setters as the controls, so the
  // spec follows it at once. The starting values go along to the `stored…` helpers and should
  // match those of the states above.
  const existing = useExisting(tab.info.docId, 'background', stored => {
    setColor(storedColor(stored.color, INITIAL_COLOR));
    setOpacity(storedPercent(stored.opacity, 100));
  });

  return (
    <StampDialog
      tab={tab}
      close={close}
      existing={existing}
      spec={{ kind: 'background', color: hexToRgb(color), opacity: opacity / 100 }}
      note="The colour is drawn behind the page content, so text and images stay on top."
    >
      <Field label="Colour">
        <ColorPicker aria-label="Background colour" value={color} onChange={event => setColor(event.target.value)} />
      </Field>
      <PercentField label="Opacity" value={opacity} onChange={setOpacity} />
    </StampDialog>
  );
}
