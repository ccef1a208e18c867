// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { openTab, resetWindow } from '../../../../../test/support/fakeWindow';
import { unsentChanges } from '../../../state/openEditors';
import { hasUnsavedMark } from '../../../state/unsavedWork';
import type { Annotation } from '../store/annotationStore';
import { Replies } from './Replies';

vi.mock('../../../engine-client/createEngineClient', () => import('../../../../../test/support/fakeEngineClient'));

beforeEach(resetWindow);

test('a reply that was not sent counts as unsaved work also when its field has gone, so that a crash loses none of it', async () => {
  const docId = openTab('a.pdf');
  const parent = { docId, pageId: 1, id: 1 } as Annotation;
  const { unmount } = render(<Replies parent={parent} label="Reply" placeholder="" />);
  const type = (value: string) => fireEvent.change(screen.getByLabelText('Reply'), { target: { value } });
  type('A thou');
  type('A thought');
  unmount();
  expect([hasUnsavedMark(docId), await unsentChanges(docId)]).toMatchObject([true, [{ method: 'annots.reply' }]]);

  render(<Replies parent={parent} label="Reply" placeholder="" />);
  type('');
  expect([hasUnsavedMark(docId), await unsentChanges(docId)]).toEqual([false, []]);
});
