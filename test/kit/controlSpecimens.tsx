// The kit's controls in each of their states.
import { Bookmark, CircleAlert, CircleCheck, Crop, FileOutput, FilePlus, Info, Save, TriangleAlert } from 'lucide-react';
import { useState, type ReactNode } from 'react';
import { Button, IconButton } from '../../src/renderer/kit/Button';
import { Check, Field, Progress } from '../../src/renderer/kit/forms';
import { Panel, SegmentedControl, Tabs, Toolbar } from '../../src/renderer/kit/groups';
import { ColorPicker, NumberInput, Slider } from '../../src/renderer/kit/inputs';
import { EmptyState, ErrorText, Toast } from '../../src/renderer/kit/messages';
import { Tooltip } from '../../src/renderer/kit/Tooltip';

/**
 * Each name is heading, key and class at once. The plugin in openGallery.ts makes the classes
 * hover, press and focus match the real pseudo-classes, so a state renamed here would look like
 * rest. Only 'disabled' sets a property as well.
 */
const STATES = ['rest', 'hover', 'press', 'focus', 'disabled'];
/**
 * Each name goes into var(--name), so it must match a custom property of the style sheets. Without
 * one the swatch stays transparent, and no error tells.
 */
const COLOURS = ['frame', 'bar', 'panel', 'raised', 'desk', 'accent', 'accent-soft', 'danger', 'warning', 'success'];

/**
 * A row has to hand both props on to its control, or its cells would all look alike.
 */
type DrawInState = (props: { className: string; disabled: boolean }) => ReactNode;

/** One row for each of `rows`, one column for each state. */
function States({ rows }: { rows: DrawInState[] }) {
  // Headings come first, then the cells row by row, so order alone puts a cell below its state.
  // The key joins a number and a name, as in "0rest" and "1hover", and stays unique since no state
  // holds a digit.
  return (
    <div className="states">
      {STATES.map(state => (
        <small key={state} className="muted">
          {state}
        </small>
      ))}
      {rows.flatMap((draw, row) =>
        STATES.map(state => <div key={row + state}>{draw({ className: state, disabled: state === 'disabled' })}</div>),
      )}
    </div>
  );
}

export function Buttons() {
  // Takes the look first and answers the function that draws the row. className stands after the
  // spread and joins both, as in "primary hover"; before it, the state's class would replace the
  // look.
  const inLook =
    (look: string, text: string): DrawInState =>
    props => (
      <Button {...props} className={`${look} ${props.className}`}>
        {text}
      </Button>
    );
  return (
    <States
      rows={[
        inLook('', 'Cancel'),
        inLook('primary', 'Save'),
        inLook('danger', 'Delete'),
        inLook('quiet', 'More'),
        inLook('link', 'Link'),
        props => (
          <IconButton {...props} label="Save" shortcut="Ctrl+S">
            <Save />
          </IconButton>
        ),
        props => (
          <IconButton {...props} label="Crop" aria-pressed>
            <Crop />
          </IconButton>
        ),
      ]}
    />
  );
}

export function Groups() {
  // The light and the dark half of the page each mount their own copy, so a choice in one leaves
  // the other as it is.
  const [alignment, setAlignment] = useState('left');
  const [tab, setTab] = useState('Draw');
  return (
    <>
      <Toolbar>
        <Button>
          <FilePlus /> Insert
        </Button>
        <Button className="hover">
          <FileOutput /> Extract
        </Button>
        <Button aria-pressed>
          <Crop /> Crop
        </Button>
        <Button disabled>
          <Bookmark /> Mark
        </Button>
        <hr />
        <Tooltip label="About this file" shortcut="Ctrl+I">
          <Info tabIndex={0} role="img" aria-label="About this file" />
        </Tooltip>
      </Toolbar>
      <SegmentedControl
        label="Alignment"
        options={['left', 'centre', 'right', 'justified']}
        value={alignment}
        onChange={setAlignment}
      />
      <Tabs aria-label="Signature">
        {['Draw', 'Type', 'Picture'].map(name => (
          <Button key={name} role="tab" aria-selected={name === tab} onClick={() => setTab(name)}>
            {name}
          </Button>
        ))}
      </Tabs>
    </>
  );
}

export function Fields() {
  // Nothing here checks the range: the error is fixed text beside a default value, and stays when
  // another is typed.
  return (
    <>
      <States rows={[props => <input {...props} aria-label="Text" defaultValue="Text" />]} />
      <Field label="Author">
        <input placeholder="Your name" />
      </Field>
      <Field label="Zoom">
        <select>
          <option>Fit width</option>
          <option>Fit page</option>
        </select>
      </Field>
      <div className="pair">
        <Field label="Size" stacked>
          <NumberInput unit="pt" defaultValue={12} />
        </Field>
        <Field label="Colour" stacked>
          <ColorPicker defaultValue="#0a6577" />
        </Field>
      </div>
      <Field label="Pages">
        <input aria-invalid defaultValue="9-12" />
        <ErrorText>Page 9 is outside this document (1-7).</ErrorText>
      </Field>
    </>
  );
}

export function Choices() {
  const [checked, setChecked] = useState(true);
  // Radio buttons without a name form no group, so all five chosen ones of a row stay chosen. With
  // a common name the browser would keep just one.
  const ofType =
    (type: string, chosen: boolean): DrawInState =>
    props => <input {...props} type={type} aria-label={type} defaultChecked={chosen} />;
  return (
    <>
      <States rows={[ofType('checkbox', false), ofType('checkbox', true), ofType('radio', false), ofType('radio', true)]} />
      <Check label="Comments" count={12} help="Notes, highlights and drawings." checked={checked} onChange={setChecked} />
      <Check label="Attachments" count={0} disabled checked={false} onChange={setChecked} />
    </>
  );
}

export function Sliders() {
  // The bars stand at both ends and between. With 0 of 0 there is no share to compute, as 0 / 0 is
  // not a number.
  return (
    <>
      <States rows={[props => <Slider {...props} aria-label="Opacity" defaultValue={40} />]} />
      <Progress label="Reading the document" done={0} total={0} />
      <Progress label="Exporting pages" done={3} total={7} onCancel={() => {}} />
      <Progress label="Writing files" done={7} total={7} />
    </>
  );
}

export function Lists() {
  // A list item has no disabled property, so ARIA attributes mark the chosen and the disabled row,
  // while a class holds the hovered one.
  return (
    <div className="pair">
      <Panel title="Layers" className="box">
        <ul className="list">
          <li>
            Rest <span className="end muted">2</span>
          </li>
          <li className="hover">
            Hover <span className="end muted">3</span>
          </li>
          <li aria-current="true">
            Chosen <span className="end muted">4</span>
          </li>
          <li aria-disabled="true">Disabled</li>
        </ul>
      </Panel>
      <div className="box stack">
        <EmptyState icon={Bookmark}>No bookmarks yet. Add one with Ctrl+B.</EmptyState>
      </div>
    </div>
  );
}

export function Messages() {
  // This tooltip is bare markup without a role. It shows with no pointer near, and the tooltip
  // test, which searches by role, doesn't count it.
  return (
    <div className="stack in-place">
      <Toast>Saved Finland country report.pdf</Toast>
      <div className="tooltip">
        Save<span>Ctrl+S</span>
      </div>
      <p className="notice">
        <TriangleAlert /> Changes will invalidate the signature.
      </p>
      <p className="notice danger">
        <CircleAlert /> The file is read-only. Use Save As.
      </p>
      <p className="notice success">
        <CircleCheck /> All changes saved
      </p>
    </div>
  );
}

export function Colours() {
  // Il1 and O0 set characters side by side that are easily confused, and the Greek and Russian
  // words show how the font copes with other scripts.
  return (
    <>
      <div className="states">
        {COLOURS.map(name => (
          <small key={name}>
            <i className="colour" style={{ background: `var(--${name})` }} />
            {name}
          </small>
        ))}
      </div>
      <p style={{ font: 'var(--text-title)' }}>Dialog title</p>
      <p>Text: Fit width (100%), 595 × 842 pt, Il1 O0, Ελληνικά, Русский</p>
      <small className="muted">Small text: Page 3 of 7, Created 12 Mar 2026, 14:05</small>
    </>
  );
}
