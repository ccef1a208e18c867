// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pagesWithIds } from '../../../../test/support/fakeEngineClient';
import { openTab, operations, resetWindow } from '../../../../test/support/fakeWindow';
import { useFrame } from '../../app/frameStore';
import { useApp } from '../../state/store';
import { FindBar } from './FindBar';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

beforeEach(resetWindow);
afterEach(cleanup);

const settled = () => act(() => new Promise(resolve => setTimeout(resolve)));

test('pages with words that are no text are looked for and told once a search has ended; letterheads only where it found nothing', async () => {
  openTab('a.pdf', { pages: pagesWithIds([7, 8, 9]), pageCount: 3 });
  const kinds: Record<number, string> = { 7: 'few', 9: 'many' };
  operations['core.hiddenWords'].mockImplementation(({ pageId }) => kinds[pageId as number]);
  useApp.setState({ findOpen: true, query: 'bold' });
  useFrame.setState({ searching: true });
  render(<FindBar />);
  await settled();
  expect(operations['core.hiddenWords']).not.toHaveBeenCalled();

  act(() => useFrame.setState({ searching: false }));
  await settled();
  screen.getByText('Words on pages 1, 3 are pictures or shapes, which no search finds');
  act(() => useApp.setState({ hits: [{ pageId: 8, pageIndex: 1, quads: [] }] }));
  screen.getByText('Words on page 3 are pictures or shapes, which no search finds');
});
