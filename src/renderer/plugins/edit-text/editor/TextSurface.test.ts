// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { plainText } from './styledText';
import { TextSurface } from './TextSurface';

test('a double click selects the word under the caret, also when another field has taken that meanwhile', () => {
  const editor = document.createElement('div');
  editor.contentEditable = 'true';
  editor.tabIndex = 0;
  const other = document.createElement('input');
  document.body.append(editor, other);
  const session = {
    content: plainText('48 of the panels'),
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
});
