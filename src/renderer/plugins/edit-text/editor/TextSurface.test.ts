// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { select } from './editorNodes';
import { plainText } from './styledText';
import { TextSurface } from './TextSurface';

test('a double click selects the word under the caret, also when another field has taken that meanwhile', () => {
  const editor = document.createElement('div');
  editor.contentEditable = 'true';
  editor.tabIndex = 0;
  const other = document.createElement('input');
  document.body.append(editor, other);
  const session = {
    content: plainText('48 of the panels at 13:40'),
    lines: [],
    edits: [],
    history: { past: [], future: [] },
    editing: true,
    commit: async () => true,
  };
  const owner = { lookOf: () => ({}), fitLines() {} };
  const surface = new TextSurface(editor, session as never, owner as never);
  surface.draw();
  editor.focus();
  surface.placeCaret(12, false);
  other.focus();
  getSelection()!.removeAllRanges();
  surface.selectWord();
  expect(surface.selection()).toEqual({ from: 10, to: 16 });

  // The browser has selected one half of the time.
  select(editor, { from: 23, to: 25 });
  editor.dispatchEvent(new MouseEvent('dblclick'));
  expect(surface.selection()).toEqual({ from: 20, to: 25 });
});
