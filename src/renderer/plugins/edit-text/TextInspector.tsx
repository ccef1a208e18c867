// The "Text" panel: the style of the paragraph that is being edited. Nothing reaches the document before Apply.
import { AlignCenter, AlignJustify, AlignLeft, AlignRight, Bold, Italic } from 'lucide-react';
import { useEffect, useState, useSyncExternalStore, type ComponentProps } from 'react';
import { ARABIC_FAMILY, LATIN_FAMILIES, normaliseFontName } from '../../../shared/text/fontNames';
import type { Alignment, Paragraph } from '../../../shared/text/paragraphs';
import type { Icon, SelectionItem } from '../../host/types';
import { IconButton } from '../../kit/Button';
import { hexToRgb, rgbToHex } from '../../kit/colors';
import { Field } from '../../kit/forms';
import { Panel, Toolbar } from '../../kit/groups';
import { NumberInput } from '../../kit/inputs';
import { SettledColorPicker } from '../../kit/settledInputs';
import { watchSelection } from '../../viewer/pageElements';
import type { Marks } from './editor/styledText';
import { plainMessage } from './session/plainMessage';
import { changeWhole, restyle, styleInForce, toggleStyle } from './session/restyle';
import type { TextSession } from './session/TextSession';
import type { TextEditing } from './TextEditing';

const ALIGNMENTS: [Alignment, Icon][] = [
  ['left', AlignLeft],
  ['centre', AlignCenter],
  ['right', AlignRight],
  ['justified', AlignJustify],
];

export function TextInspector({ editing, item }: { editing: TextEditing; item: SelectionItem }) {
  useSyncExternalStore(editing.subscribe, editing.snapshot);
  const session = editing.sessionOn(item);
  const systemFamilies = useSystemFamilies(editing);
  useStyleUnderSelection(session);
  const paragraph = item.data as Paragraph | undefined;
  const whole = session ?? paragraph;
  const style = session ? styleInForce(session) : paragraph?.dominantStyle;
  if (!whole || !style) return null;

  const fonts = session?.fonts ?? editing.readings.peek(item)?.fonts ?? [];
  const listed = [...fonts.map(font => font.baseName), ...systemFamilies, ...LATIN_FAMILIES, ARABIC_FAMILY];
  const family = style.family ?? fonts.find(font => font.key === style.fontKey)?.baseName ?? listed[0]!;
  const setStyle = (patch: Marks) => session && restyle(editing, session, patch);
  const setWhole = (patch: Partial<TextSession>) => session && changeWhole(editing, session, patch);

  async function chooseFamily(chosen: string): Promise<void> {
    if (!session) return;
    try {
      await editing.systemFonts.registerNeeded(
        session.docId,
        session.content.text,
        [{ ...session.style, family: chosen }],
        fonts,
      );
      const { bold, italic } = normaliseFontName(chosen);
      setStyle({ family: chosen, ...(bold && { bold }), ...(italic && { italic }) });
    } catch (error) {
      editing.context.ui.toast(`Cannot load ${chosen}: ${plainMessage(error)}`);
    }
  }

  return (
    <Panel title="Text" className="text-panel">
      <Field label="Font" stacked>
        <select
          aria-label="Font family"
          value={family}
          disabled={!session}
          title={family}
          onChange={event => chooseFamily(event.target.value)}
        >
          {[...new Set([...listed, family])].map(name => (
            <option key={name}>{name}</option>
          ))}
        </select>
      </Field>
      <Field label="Size">
        <PointsInput
          aria-label="Font size"
          min={1}
          max={500}
          value={style.size}
          disabled={!session}
          onType={size => setStyle({ size })}
        />
      </Field>
      <Field label="Colour">
        <SettledColorPicker
          aria-label="Text colour"
          value={rgbToHex(style.color)}
          disabled={!session}
          onSettle={hex => setStyle({ color: hexToRgb(hex) })}
        />
      </Field>
      <Field label="Style">
        <Toolbar label="Text style" onMouseDown={keepFocus}>
          <IconButton
            label="Bold"
            aria-pressed={style.bold}
            disabled={!session}
            onClick={() => toggleStyle(editing, session!, 'bold')}
          >
            <Bold />
          </IconButton>
          <IconButton
            label="Italic"
            aria-pressed={style.italic}
            disabled={!session}
            onClick={() => toggleStyle(editing, session!, 'italic')}
          >
            <Italic />
          </IconButton>
        </Toolbar>
      </Field>
      <Field label="Alignment" stacked>
        <div role="group" aria-label="Text alignment" className="segmented" onMouseDown={keepFocus}>
          {ALIGNMENTS.map(([alignment, AlignmentIcon]) => (
            <IconButton
              key={alignment}
              label={alignment}
              aria-pressed={alignment === whole.alignment}
              disabled={!session}
              onClick={() => setWhole({ alignment })}
            >
              <AlignmentIcon />
            </IconButton>
          ))}
        </div>
      </Field>
      <Field label="Line spacing">
        <PointsInput min={1} value={whole.leading} disabled={!session} onType={leading => setWhole({ leading })} />
      </Field>
      <Field label="Character spacing">
        <PointsInput step={0.1} value={style.charSpacing} disabled={!session} onType={charSpacing => setStyle({ charSpacing })} />
      </Field>
    </Panel>
  );
}

/** The editor keeps the focus, and with it its selection. */
function keepFocus(event: { preventDefault(): void }): void {
  event.preventDefault();
}

type PointsInputProps = Omit<ComponentProps<typeof NumberInput>, 'value'> & { value: number; onType(value: number): void };

/** Tells each number as it is typed, and lets a half-typed one stand until an undo brings another. */
function PointsInput({ value, onType, ...props }: PointsInputProps) {
  const [draft, setDraft] = useState<string>();
  const isStale = draft !== undefined && draft !== '' && Number(draft) !== value;
  return (
    <NumberInput
      {...props}
      unit="pt"
      value={isStale ? Number(value.toFixed(2)) : (draft ?? Number(value.toFixed(2)))}
      onBlur={() => setDraft(undefined)}
      onChange={({ target }) => {
        setDraft(target.value);
        if (Number.isFinite(target.valueAsNumber)) onType(target.valueAsNumber);
      }}
    />
  );
}

/** Empty while the list is unread, or can't be read. */
function useSystemFamilies({ systemFonts }: TextEditing): string[] {
  const [families, setFamilies] = useState<string[]>([]);
  useEffect(() => {
    systemFonts.fontEntries().then(
      entries => setFamilies([...new Set(entries.map(entry => entry.family))]),
      () => {},
    );
  }, [systemFonts]);
  return families;
}

/** Redraws when the selection comes to letters of another style, and not with every keystroke. */
function useStyleUnderSelection(session: TextSession | undefined): void {
  useSyncExternalStore(watchSelection, () => session && JSON.stringify(styleInForce(session)));
}
