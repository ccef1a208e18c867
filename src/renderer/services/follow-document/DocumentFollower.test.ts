import { expect, onTestFinished, test } from 'vitest';
import type { PluginContext } from '../../host/types';
import { useApp } from '../../state/store';
import type { DocumentTab } from '../../state/types';
import { DocumentFollower, type Listed } from './DocumentFollower';

const tab = (docId: string) => ({ info: { docId, revision: 0 } }) as DocumentTab;

test('a listing that outlives a switch of tabs is dropped, and all that was asked meanwhile is one more', async () => {
  let held: Listed & { listing?: string } = { docId: null, revision: -1 };
  const asked: string[] = [];
  const follower = new DocumentFollower({
    notReady: 'Not ready.',
    held: () => held,
    empty: () => (held = { docId: null, revision: -1 }),
    take: (listing: string, from) => (held = { ...from, listing }),
    async list(_, docId) {
      asked.push(docId);
      useApp.setState({ activeId: 'b' });
      void follower.refresh(true);
      return `of ${docId}`;
    },
  });
  useApp.setState({ tabs: [tab('a'), tab('b')], activeId: 'a' });
  onTestFinished(follower.connect({} as PluginContext));

  await follower.refresh();
  expect({ asked, held }).toEqual({ asked: ['a', 'b'], held: { docId: 'b', revision: 0, listing: 'of b' } });

  useApp.setState({ tabs: [], activeId: null });
  await follower.refresh();
  expect(held.docId).toBeNull();
});
