// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { takeText } from '../../../state/openEditors';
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

test.each([
  { why: 'typed back', texts: ['New', 'Old'], first: true },
  { why: 'mended', texts: ['Refused', 'Mended'], first: false },
])('a text that is $why and saved again while the one before is on its way takes its place', async ({ why, texts, first }) => {
  const sent: [text: string, answer: (isTaken: boolean) => void][] = [];
  const send = (text: string) => new Promise<boolean>(resolve => sent.push([text, resolve]));
  const { result } = renderHook(() => useHeldText({ docId: why, id: 1, contents: 'Old' } as Annotation, 'contents', send));
  for (const value of texts) {
    act(() => result.current.field.onChange({ target: { value } }));
    void takeText(why);
  }
  await act(async () => sent[0]![1](first));
  await act(async () => sent[1]?.[1](true));
  void takeText(why);
  expect(sent.map(([text]) => text)).toEqual(texts);
});
