import { expect, test } from 'vitest';
import { normalizeShortcut, shortcutForEvent } from './shortcuts';

const NO_MODIFIER = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false };

test.each([
  {
    why: 'modifiers in their order',
    key: 'Z',
    code: 'KeyZ',
    shiftKey: true,
    altKey: true,
    ctrlKey: true,
    written: 'Control + Alt + Shift + Z',
  },
  { why: 'Command is Ctrl', key: 's', code: 'KeyS', metaKey: true, written: 'Ctrl+S' },
  { why: 'a named key', key: 'F11', code: 'F11', written: 'F11' },
  { why: 'Russian', key: 'ы', code: 'KeyS', ctrlKey: true, written: 'Ctrl+S' },
  { why: 'Greek', key: 'Ζ', code: 'KeyZ', ctrlKey: true, shiftKey: true, written: 'Ctrl+Shift+Z' },
  { why: 'Hebrew, which has a sign on W', key: "'", code: 'KeyW', ctrlKey: true, written: 'Ctrl+W' },
  { why: 'German keeps its own letters', key: 'z', code: 'KeyY', ctrlKey: true, written: 'Ctrl+Z' },
  { why: 'Dvorak keeps its comma, and closes no tab', key: ',', code: 'KeyW', ctrlKey: true, written: 'Ctrl+,' },
])('$why', ({ written, ...press }) => {
  expect(shortcutForEvent({ ...NO_MODIFIER, ...press })).toBe(normalizeShortcut(written));
});
