// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { openTab, resetWindow } from '../../../../test/support/fakeWindow';
import { requestTool } from '../../services/pages/toolRequest';
import { DialogHost } from './DialogHost';
import { DIALOGS } from './dialogs';
import type { ToolProps } from './ToolProps';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));
afterEach(cleanup);

test('a dialog starts afresh for each request and each document, and closes only itself', async () => {
  const closers: (() => void)[] = [];
  function Tool({ tab, close }: ToolProps) {
    closers.push(close);
    return <input aria-label="Tool" defaultValue={tab.file.name} />;
  }
  resetWindow();
  vi.spyOn(DIALOGS, 'split').mockResolvedValue(Tool);
  const shownAfter = async (step: () => unknown) => {
    await act(async () => void step());
    return screen.queryByLabelText('Tool');
  };
  openTab('a.pdf');
  render(<DialogHost />);

  const first = await shownAfter(() => requestTool('split'));
  const closeFirst = closers.at(-1)!;
  const second = await shownAfter(() => requestTool('split'));
  expect(second).not.toBe(first);
  expect(await shownAfter(closeFirst)).toBe(second);
  expect(await shownAfter(() => openTab('b.pdf'))).toHaveProperty('value', 'b.pdf');
  expect(await shownAfter(closers.at(-1)!)).toBeNull();
});
