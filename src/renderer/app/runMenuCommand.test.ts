// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { runMenuCommand } from './runMenuCommand';

test.each([
  { command: 'edit.undo', done: 'run view.undo' },
  { command: 'edit.redo', focused: 'checkbox', done: 'run view.redo' },
  { command: 'edit.undo', focused: 'search', dialog: true, done: 'field undo' },
  { command: 'edit.undo', dialog: true },
  { command: 'shell.closeTab', dialog: true },
  { command: 'shell.closeTab', done: 'close' },
  { command: 'shell.about', done: 'about' },
  { command: 'shell.zoom:fit-page', done: 'zoom fit-page' },
  { command: 'shell.mode:Fill & Sign', done: 'mode Fill & Sign' },
  { command: 'view.print', done: 'run view.print' },
  { command: 'nobody.knows' },
])('$command (field: $focused, dialog: $dialog) does: $done', async ({ command, focused, dialog = false, done }) => {
  const result = await runMenuCommand(command, {
    dialogOpen: () => dialog,
    focused: () => (focused ? Object.assign(document.createElement('input'), { type: focused }) : null),
    hasCommand: id => id.startsWith('view.'),
    runCommand: id => `run ${id}`,
    editField: step => `field ${step}`,
    showAbout: () => 'about',
    closeTab: () => 'close',
    setZoom: value => `zoom ${value}`,
    setMode: mode => `mode ${mode}`,
  });
  expect(result).toBe(done);
});
