// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { Annotation } from '../store/annotationStore';
import { useHeldText } from './heldEdits';

test('a refused text outlasts its field, until it is taken or the comment has changed', async () => {
  let isTaken = false;
  const open = (contents: string) =>
    renderHook(() => useHeldText({ docId: 'doc', id: 1, contents } as Annotation, 'contents', async () => isTaken));
  const first = open('Old');
  act(() => first.result.current.field.onChange({ target: { value: 'A long remark' } }));
  await act(async () => first.unmount());

  expect(open('Changed elsewhere').result.current.field.value).toBe('Changed elsewhere');
  const second = open('Old');
  expect(second.result.current.field.value).toBe('A long remark');
  isTaken = true;
  await act(async () => second.unmount());
  expect(open('Old').result.current.field.value).toBe('Old');
});
