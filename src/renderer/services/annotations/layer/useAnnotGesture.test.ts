// @vitest-environment happy-dom
import { renderHook } from '@testing-library/react';
import type { PointerEvent } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { resetWindow } from '../../../../../test/support/fakeWindow';
import type { PageGeometry } from '../../../host/types';
import { useApp } from '../../../state/store';
import { useAnnots, type Annotation } from '../store/annotationStore';
import { useAnnotGesture } from './useAnnotGesture';

vi.mock('../../../engine-client/createEngineClient', () => import('../../../../../test/support/fakeEngineClient'));

beforeEach(resetWindow);

test.each([
  { why: 'opens the inspector a moment later', goesOn: false },
  { why: 'opens none in the mode to which somebody has gone on', goesOn: true },
])('a click on a comment $why', ({ goesOn }) => {
  vi.useFakeTimers();
  const comment = { docId: 'a', pageId: 1, id: 7, type: 'Highlight' } as Annotation;
  useAnnots.setState({ docId: 'a', items: [comment], selected: null });
  const { result, unmount } = renderHook(() => useAnnotGesture({} as PageGeometry, () => [0, 0]));
  const currentTarget = Object.assign(document.createElement('div'), { setPointerCapture() {} });
  const press = { button: 0, preventDefault() {}, stopPropagation() {}, currentTarget };
  result.current.begin(press as unknown as PointerEvent, comment);
  result.current.end();
  expect(useApp.getState().inspector).toBe(false);
  if (goesOn) unmount();
  vi.runAllTimers();
  expect(useApp.getState().inspector).toBe(!goesOn);
  vi.useRealTimers();
});
