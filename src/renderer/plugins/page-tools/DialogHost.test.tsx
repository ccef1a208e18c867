// @vitest-environment happy-dom
import { act, configure, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { changeResult, engineAnswers, fakeTab } from '../../../../test/support/fakeEngineClient';
import { openNames, openTab, resetWindow } from '../../../../test/support/fakeWindow';
import { countSignsOfWork } from '../../app/typing';
import { anyDialogOpen, Dialog } from '../../kit/dialogs/Dialog';
import { setPageContext } from '../../services/pages/pageContext';
import { requestTool, useToolRequest, type ToolKind } from '../../services/pages/toolRequest';
import { queueOf, takeDocumentState } from '../../state/engine';
import { host } from '../../state/host';
import { DialogHost } from './DialogHost';
import { DIALOGS } from './dialogs';
import type { ToolProps } from './ToolProps';

// Each dialog is loaded at its first use, which takes a busy machine longer than the usual second.
configure({ asyncUtilTimeout: 20_000 });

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

test('a dialog waits for a change of the pages that it starts on, unless someone has begun to write elsewhere', async () => {
  resetWindow();
  vi.spyOn(DIALOGS, 'insert').mockResolvedValue(({ at }: ToolProps) => <output>Behind page {at}</output>);
  const docId = openTab('a.pdf');
  countSignsOfWork();
  render(
    <>
      <input aria-label="Find" />
      <DialogHost />
    </>,
  );
  let endChange!: () => void;
  const change = queueOf(docId).change(() => new Promise<void>(resolve => (endChange = resolve)));
  void change.then(() => takeDocumentState(docId, changeResult(1, [4, 1, 2, 3])));
  await act(async () => void requestTool('insert', { at: 2 }));
  expect(screen.queryByRole('status')).toBeNull();
  await act(async () => endChange());
  await screen.findByText('Behind page 3');

  act(() => useToolRequest.getState().set(null));
  const isOpenedBehind = async (write: () => void) => {
    void queueOf(docId).change(() => new Promise<void>(resolve => (endChange = resolve)));
    void requestTool('insert', { at: 2 });
    write();
    fireEvent.keyDown(document.activeElement!, { key: 'a' });
    await act(async () => endChange());
    await act(async () => void (await queueOf(docId).ask(() => {})));
    return useToolRequest.getState().request !== null;
  };
  expect(await isOpenedBehind(() => screen.getByLabelText('Find').focus())).toBe(false);
  // Who has asked from within a field or a dialog, by the palette, has gone nowhere.
  expect(await isOpenedBehind(() => {})).toBe(true);
  act(() => useToolRequest.getState().set(null));
  render(<Dialog title="Find and redact" onClose={() => {}} />);
  expect(await isOpenedBehind(() => {})).toBe(true);
});

describe('closing a tool at work', () => {
  /** The engine's answer to the one call that the test lets go. */
  let answer: (result: unknown) => void;
  let called: string[];
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));

  async function openTool(kind: ToolKind, slow: string, answers: Record<string, unknown> = {}): Promise<void> {
    resetWindow();
    setPageContext(host.ctx);
    called = [];
    engineAnswers.mockImplementation(method => {
      called.push(method);
      if (method === slow) return new Promise(resolve => (answer = resolve));
      return answers[method] ?? (/\.(marks|list)$/.test(method) ? [] : undefined);
    });
    openTab('a.pdf');
    render(<DialogHost />);
    await act(async () => void requestTool(kind));
    await screen.findByRole('dialog');
  }

  test('ends what only makes a document', async () => {
    await openTool('nup', 'pages.nup');
    await press('Create');
    await press('Cancel');
    await act(async () => answer({ name: 'sheets.pdf', bytes: new ArrayBuffer(8) }));
    expect(called).not.toContain('core.open');
  });

  describe('while its document is being opened', () => {
    const file = { name: 'made.pdf', bytes: new ArrayBuffer(8) };

    test.each([
      { kind: 'nup', action: 'Create' },
      { kind: 'extract', action: 'Extract' },
    ] as const)('is left to that document, for $kind: until it is in front, Ctrl+S would save the other', async tool => {
      await openTool(tool.kind, 'core.open', { 'pages.nup': file, 'pages.extract': { files: [file] } });
      await press(tool.action);
      expect([called.at(-1), anyDialogOpen(), openNames()]).toEqual(['core.open', true, ['a.pdf']]);
      await act(async () => answer(fakeTab('new').info));
      expect([anyDialogOpen(), openNames()]).toEqual([false, ['a.pdf', 'made.pdf']]);
    });

    test('lets none appear', async () => {
      await openTool('nup', 'core.open', { 'pages.nup': file });
      await press('Create');
      await press('Cancel');
      await act(async () => answer(fakeTab('new').info));
      expect([called.at(-1), openNames()]).toEqual(['core.close', ['a.pdf']]);
    });
  });

  test('keeps a change from following its preparation', async () => {
    await openTool('crop', 'pages.detectMargins');
    await act(async () => void fireEvent.click(screen.getByLabelText(/^Current page/)));
    await press('Remove white margins');
    await act(async () => answer({ 1: { left: 9, top: 9, right: 9, bottom: 9 } }));
    await act(async () => void fireEvent.click(screen.getByLabelText(/^All pages/)));
    await press('Crop');
    await press('Cancel');
    await act(async () => answer({ 2: { left: 9, top: 9, right: 9, bottom: 9 } }));
    expect(called).not.toContain('pages.crop');
  });

  test('is no "Cancel" when the change is being made', async () => {
    await openTool('insertBlank', 'pages.insertBlank');
    await press('Insert');
    expect(screen.queryByRole('button', { name: 'Cancel' })).toBeNull();
    await press('Close');
    expect(screen.queryByRole('dialog')).toBeNull();
  });
});

test.each([
  { everyPage: true, pages: 'All pages (3)' },
  { everyPage: false, pages: 'Range' },
])('an update of page numbers means $pages when they spared no page: $everyPage', async ({ everyPage, pages }) => {
  resetWindow();
  setPageContext(host.ctx);
  const spec = { kind: 'header-footer', texts: { topLeft: '{page}' }, everyPage };
  engineAnswers.mockImplementation(method =>
    method === 'pages.listStamps' ? [{ id: 'a', kind: spec.kind, spec, pageIds: [1, 3] }] : undefined,
  );
  openTab('a.pdf');
  render(<DialogHost />);
  await act(async () => void requestTool('headerFooter'));
  await screen.findByText(/^This document already has a header/);
  expect(screen.getByLabelText<HTMLInputElement>(pages).checked).toBe(true);
  expect(screen.getByLabelText('Page range')).toHaveProperty('value', everyPage ? '1-3' : '1, 3');
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Update' })));
  await vi.waitFor(() => expect(engineAnswers).toHaveBeenCalledWith('pages.stamp', expect.anything()));
  const [, sent] = engineAnswers.mock.calls.find(([method]) => method === 'pages.stamp')!;
  expect(sent).toMatchObject({ pageIds: everyPage ? [1, 2, 3] : [1, 3], spec: { everyPage } });
});
