// @vitest-environment happy-dom
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { ContextMenu } from './ContextMenu';

afterEach(cleanup);
vi.stubGlobal('innerWidth', 820);
vi.stubGlobal('innerHeight', 600);

test.each([
  { why: 'where there is room', x: 10, y: 20, height: 100, place: ['10px', '20px'] },
  { why: 'in the far corner', x: 815, y: 595, height: 100, place: ['600px', '360px'] },
  { why: 'with many entries', x: 10, y: 595, height: 396, place: ['10px', '200px'] },
  { why: 'as tall as the window', x: 10, y: 300, height: 600, place: ['10px', '0px'] },
])('a menu $why stays inside the window', ({ x, y, height, place }) => {
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(height);
  render(
    <ContextMenu x={x} y={y} onClose={() => {}}>
      <button role="menuitem">Copy</button>
    </ContextMenu>,
  );
  const { left, top } = screen.getByRole('menu').style;
  expect([left, top]).toEqual(place);
});
