// Dialogs and menus: held open to be looked at, and behind buttons to be tried.
import { Clipboard, CopyPlus, RotateCw, Trash2 } from 'lucide-react';
import { useState, type ReactNode } from 'react';
import { Button } from '../../src/renderer/kit/Button';
import { ContextMenu } from '../../src/renderer/kit/ContextMenu';
import { Dialog } from '../../src/renderer/kit/dialogs/Dialog';
import { openDialog } from '../../src/renderer/kit/dialogs/openDialog';
import { openSharedDialog } from '../../src/renderer/kit/dialogs/sharedDialogs';
import { Check, Field } from '../../src/renderer/kit/forms';
import { Toolbar } from '../../src/renderer/kit/groups';
import { ErrorText } from '../../src/renderer/kit/messages';
import { PluginBoundary } from '../../src/renderer/kit/PluginBoundary';

/**
 * Given as both onClose and close, so neither buttons nor Escape can end a specimen through it.
 */
const stayOpen = () => {};

/**
 * The keys are headings in main.tsx and also the values of "open" in the address. The elements are
 * made as the module loads, before the components below are reached. That works because function
 * declarations are hoisted; as arrow functions in constants they would throw here.
 */
export const HELD_OPEN: Record<string, ReactNode> = {
  Question: (
    <Dialog title="Save changes to Finland country report, second draft.pdf?" onClose={stayOpen}>
      <Question close={stayOpen} />
    </Dialog>
  ),
  'Dialog that scrolls': (
    <Dialog title="Extract pages" onClose={stayOpen}>
      <ExtractForm close={stayOpen} error="Enter a page range." />
    </Dialog>
  ),
  Menu: <PageMenu x={16} y={16} onClose={stayOpen} />,
};

/** A modal takes the whole window, so each gets a small window of its own. */
export function HeldOpen({ name, theme }: { name: string; theme: string }) {
  // An address of a query alone loads the same page again, as in "?open=Menu&theme=dark". main.tsx
  // then draws that one specimen instead of the gallery, so frames don't nest without end. The
  // tabIndex keeps the frame itself out of the Tab order.
  return <iframe tabIndex={-1} title={name} src={`?${new URLSearchParams({ open: name, theme })}`} />;
}

export function Openers() {
  // Position and open state in one: undefined means closed, and a rectangle puts the menu at the
  // button's lower left corner.
  const [menu, setMenu] = useState<DOMRect>();
  const [failing, setFailing] = useState(false);
  const extract = () => openDialog('Extract pages', close => <ExtractForm close={close} />);
  const askWide = () => openSharedDialog('Save changes?', close => <Question close={close} />, { wide: true });
  return (
    <>
      <Toolbar label="To try">
        <Button onClick={extract}>Open dialog</Button>
        <Button onClick={askWide}>Open wide dialog</Button>
        <Button onClick={event => setMenu(event.currentTarget.getBoundingClientRect())}>Open menu</Button>
      </Toolbar>
      {menu && <PageMenu x={menu.left} y={menu.bottom} onClose={() => setMenu(undefined)} />}
      <Check label="Make the panel fail" checked={failing} onChange={setFailing} />
      <div className="box">
        <PluginBoundary name="Bookmarks">
          <FragilePanel failing={failing} />
        </PluginBoundary>
      </div>
    </>
  );
}

function FragilePanel({ failing }: { failing: boolean }) {
  // Thrown while rendering, since an error boundary doesn't catch what an event handler throws.
  if (failing) throw new Error('The panel was made to fail.');
  return <p className="hint">A plugin's panel.</p>;
}

function Question({ close }: { close(): void }) {
  // All three answers just close, and the arrow functions keep the click event from being passed
  // along. The focus starts on Save, which the keyboard tests rely on.
  return (
    <>
      <p className="body">Your changes have not been saved.</p>
      <footer>
        <Button onClick={() => close()}>Cancel</Button>
        <Button onClick={() => close()}>Don't save</Button>
        <Button onClick={() => close()} className="primary" autoFocus>
          Save
        </Button>
      </footer>
    </>
  );
}

function ExtractForm({ close, error }: { close(): void; error?: string }) {
  // Any text enables Extract, as no range is parsed: "abc" does as well as "1-3, 7".
  const [pages, setPages] = useState('');
  // Never goes back while the form is mounted. The button thus disables itself while it has the
  // focus, the case that the Escape test tries.
  const [chosen, setChosen] = useState(false);
  // Opens a second dialog above this one. Its closing function has a name of its own, so that it
  // isn't mistaken for close, which ends this form.
  const ask = () => openDialog('Save changes?', closeQuestion => <Question close={closeQuestion} />);
  return (
    <form
      onSubmit={event => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault();
        close();
      }}
    >
      <div className="body">
        <Field label="Pages">
          <input placeholder="1-3, 7" value={pages} onChange={event => setPages(event.target.value)} />
        </Field>
        <Field label="Files">
          <select>
            <option>One file</option>
            <option>One for each page</option>
          </select>
        </Field>
        <div className="pair">
          <Button onClick={ask}>Ask a question</Button>
          <Button disabled={chosen} onClick={() => setChosen(true)}>
            Choose folder…
          </Button>
        </div>
      </div>
      <footer>
        <ErrorText>{error}</ErrorText>
        <Button onClick={() => close()}>Cancel</Button>
        <Button type="submit" className="primary" disabled={!pages}>
          Extract
        </Button>
      </footer>
    </form>
  );
}

function PageMenu({ x, y, onClose }: { x: number; y: number; onClose(): void }) {
  // Whatever is chosen only closes the menu. The shortcut is part of the button's text and so of
  // its name, as in 'Duplicate Ctrl+D'.
  const entry = (icon: ReactNode, label: string, shortcut: string, disabled = false) => (
    <Button role="menuitem" disabled={disabled} onClick={onClose}>
      {icon}
      {label}
      <span className="shortcut">{shortcut}</span>
    </Button>
  );
  // The keyboard test depends on this order, with the disabled entry between two enabled ones.
  return (
    <ContextMenu label="Page" x={x} y={y} onClose={onClose}>
      {entry(<RotateCw />, 'Rotate right', 'Ctrl+R')}
      {entry(<CopyPlus />, 'Duplicate', 'Ctrl+D')}
      {entry(<Clipboard />, 'Paste after', 'Ctrl+V', true)}
      <hr />
      {entry(<Trash2 />, 'Remove', 'Delete')}
    </ContextMenu>
  );
}
