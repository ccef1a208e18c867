// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { select, selectedRange } from './editorNodes';
import { joined, plainText, type StyledText } from './styledText';
import { TextSurface } from './TextSurface';

function surfaceOf(content: StyledText) {
  const editor = document.createElement('div');
  editor.contentEditable = 'true';
  editor.tabIndex = 0;
  document.body.append(editor);
  const session = {
    content,
    lines: [],
    edits: [],
    history: { past: [] as unknown[], future: [] },
    editing: true,
    commit: async () => true,
  };
  const owner = { lookOf: () => ({}), fitLines() {}, onEdit() {}, onChange() {} };
  const surface = new TextSurface(editor, session as never, owner as never);
  surface.draw();
  editor.focus();
  return { editor, session, surface };
}

test('a double click selects the word under the caret, also when another field has taken that meanwhile', () => {
  const { editor, surface } = surfaceOf(plainText('48 of the panels at 13:40'));
  const other = document.createElement('input');
  document.body.append(other);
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

test('all words that are typed over bold ones are bold, whatever follows, and each is a step to undo', () => {
  const { editor, session } = surfaceOf(joined([plainText('To '), plainText('Eva ', { bold: true }), plainText('of Bern')]));
  select(editor, { from: 3, to: 7 });
  for (const letter of 'Ann Li ') {
    editor.dispatchEvent(new InputEvent('beforeinput', { inputType: 'insertText' }));
    const range = getSelection()!.getRangeAt(0);
    const caret = selectedRange(editor)!.from + 1;
    range.deleteContents();
    range.insertNode(document.createTextNode(letter));
    select(editor, { from: caret, to: caret });
    editor.dispatchEvent(new InputEvent('input', { inputType: 'insertText' }));
  }
  expect(session.content.text).toBe('To Ann Li of Bern');
  expect(session.content.marks.map(({ bold }) => (bold ? 'b' : '-')).join('')).toBe('---bbbbbbb-------');
  expect(session.history.past).toHaveLength(2);
});

test('a table that is pasted from a word processor keeps the cells of a row on one line, and the words of a cell apart', () => {
  const { editor, session } = surfaceOf(plainText('a'));
  select(editor, { from: 0, to: 1 });
  const clipboardData = new DataTransfer();
  const cell = (text: string) => `<td width="41"><p>\n\t\t${text}</p>\n\t</td>`;
  const rows = ['Fruit', 'Plums'].map(name => `<tr>\n\t${cell(name)}${cell('7')}\n</tr>`);
  clipboardData.setData(
    'text/html',
    `<table>${rows.join('')}<tr><td>Total<div>in euros</div></td></tr></table><p>Kind regards</p>`,
  );
  editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData }));
  expect(session.content.text.replace(/ +/g, ' ')).toBe('Fruit 7 \nPlums 7 \nTotal\nin euros\nKind regards');
});
