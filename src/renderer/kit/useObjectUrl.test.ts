// @vitest-environment happy-dom
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useObjectUrl } from './useObjectUrl';

test('an address lasts as long as its bytes are shown', () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL');
  const { result, rerender } = renderHook((bytes?: ArrayBuffer) => useObjectUrl(bytes, 'image/png'));
  rerender(new ArrayBuffer(4));
  const url = result.current;
  expect(url).toMatch(/^blob:/);
  rerender(undefined);
  expect([result.current, revoke.mock.calls]).toEqual([undefined, [[url]]]);
});
