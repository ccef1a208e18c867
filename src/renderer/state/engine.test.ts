import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { changeResult, engineAnswers, fakeTab } from '../../../test/support/fakeEngineClient';
import type { DocumentRef } from '../host/types';
import { applyChange, engine } from './engine';
import { host } from './host';
import { addTab, showPage, tabFor, useApp } from './store';
import { useUI } from './ui';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));

const changed = vi.fn<(document: DocumentRef) => void>();
host.ctx.documents.subscribe('changed', changed);

const change = (docId: string) => engine.call('example.rotate', { docId, pageId: 1 });
const refused = new Error('Refused');
const revisions = () => useApp.getState().tabs.map(tab => tab.info.revision);

/** Every other operation answers nothing. */
function script(answers: Record<string, unknown>): void {
  engineAnswers.mockImplementation(method => {
    if (answers[method] instanceof Error) throw answers[method];
    return answers[method];
  });
}

beforeEach(() => {
  vi.resetAllMocks();
  useApp.setState(useApp.getInitialState());
  addTab(fakeTab('back'));
  addTab(fakeTab('front'));
  showPage('back', 2);
  showPage('front', 2);
});

test('a change reaches the tab of its own document, which leaves a page that is gone', async () => {
  script({ 'example.rotate': { ...changeResult(1, [7]), historyDropped: true } });
  const version = host.snapshot();
  await change('back');
  expect(tabFor('back')).toMatchObject({ page: 0, info: { pageCount: 1, dirty: true, revision: 1 } });
  expect(tabFor('front')).toMatchObject({ page: 2, info: { dirty: false } });
  expect(changed.mock.calls).toEqual([[{ docId: 'back', name: 'back.pdf', pageId: 7, pageCount: 1 }]]);
  expect(host.snapshot()).toBeGreaterThan(version);
  expect(useUI.getState().toast).toMatch(/^Older undo steps were cleared/);
});

test('reading the history is no change', async () => {
  script({ 'core.history': changeResult(5) });
  await engine.call('core.history', { docId: 'front' });
  expect(revisions()).toEqual([0, 0]);
});

test('a transaction holds back its own document only, until it ends', async () => {
  script({ 'example.rotate': changeResult(1), 'core.endTransaction': changeResult(2) });
  await host.ctx.history.run('Two turns', async () => {
    await change('front');
    applyChange('front', changeResult(1));
    await change('back');
    expect(revisions()).toEqual([1, 0]);
  });
  expect(revisions()).toEqual([1, 2]);
  expect(changed.mock.calls.map(([{ docId }]) => docId)).toEqual(['back', 'front']);
});

test.each([
  { why: 'its body', answers: { 'core.undo': new Error('Cause'), 'core.abortTransaction': changeResult(3) }, revision: 3 },
  { why: 'its beginning', answers: { 'core.beginTransaction': new Error('Cause') }, revision: 0 },
  {
    why: 'its end',
    answers: { 'core.endTransaction': new Error('Cause'), 'core.abortTransaction': refused, 'core.history': changeResult(3) },
    revision: 3,
  },
  {
    why: 'a lost document',
    answers: { 'core.undo': new Error('Cause'), 'core.abortTransaction': refused, 'core.history': refused },
    revision: 0,
  },
])('a transaction that fails in $why tells the cause and holds nothing back afterwards', async ({ answers, revision }) => {
  script({ ...answers, 'example.rotate': changeResult(9) });
  await expect(host.ctx.history.run('Fails', () => engine.call('core.undo', { docId: 'front' }))).rejects.toThrow('Cause');
  expect(revisions()).toEqual([0, revision]);
  await change('front');
  expect(revisions()).toEqual([0, 9]);
});

test('listeners that throw do not turn a finished change into a failed one', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const broken = () => {
    throw new Error('A broken listener.');
  };
  onTestFinished(useApp.subscribe(broken));
  onTestFinished(host.ctx.documents.subscribe('changed', broken));
  script({ 'example.rotate': changeResult(1) });
  await expect(change('front')).resolves.toMatchObject({ revision: 1 });
  expect(log).toHaveBeenCalledTimes(2);
  expect(useUI.getState().toast).toBe('A broken listener.');
});
