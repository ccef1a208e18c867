import { expect, onTestFinished, test, vi } from 'vitest';
import type { SignItem } from '../../../../shared/requests';
import { useUI } from '../../../state/ui';
import { addSignItem, loadStoredImage, removeSignItem } from './signStore';

test('an item beyond the limit lasts for this run, and stops no later saving', async () => {
  let stored = Array.from({ length: 60 }, (_, index) => ({ id: `old-${index}` }) as SignItem);
  async function save(items: SignItem[]) {
    if (items.length > 60) throw new Error('Too many.');
    stored = items;
    return { saved: true };
  }
  vi.stubGlobal('pellix', { signStore: { load: async () => ({ available: true, items: stored }), save } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const picture = { png: Uint8Array.of(1, 2, 250), width: 3, height: 2 };

  const { item, saved } = await addSignItem({ kind: 'stamp', name: 'Seal', ...picture }, true);
  expect(saved).toBe(false);
  expect(useUI.getState().toast).toContain('kept until you close the app');
  expect(await loadStoredImage(item.id)).toEqual(picture);

  expect(await removeSignItem('old-0')).toEqual({ saved: true });
  expect([stored[0]!.id, stored.at(-1)!.id]).toEqual(['old-1', item.id]);
});
