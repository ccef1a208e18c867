import { expect, test } from 'vitest';
import { viewOf } from '../../shared/text/buildFont';
import { FontStore } from './FontStore';
import { serveFonts } from './serveFonts';

const ask = async (fonts: FontStore, address: string) => (await serveFonts(fonts, new URL(`app://renderer/${address}`)))!;
const find = async (fonts: FontStore, name: string, text: string) => {
  const { body } = await ask(fonts, `system-fonts?${new URLSearchParams({ name, text })}`);
  return JSON.parse(String(body)) as { named: string[]; others: string[] };
};

test('finds the font of a name, and others that have the letters', async () => {
  const fonts = new FontStore('linux');
  const { named, others } = await find(fonts, 'ABCDEF+DejaVuSans-Bold', 'שלום');
  expect([named.length, others]).toEqual([1, []]);
  const { status, body } = await ask(fonts, named[0]!);
  expect([status, viewOf(body).getUint32(0)]).toEqual([200, 0x10000]);
  expect((await find(fonts, 'David', 'שלום')).others).toHaveLength(1);
  expect(await find(fonts, 'DejaVuSans', 'কখ')).toEqual({ named: [], others: [] });
  expect(await ask(fonts, 'system-fonts/..%2Fsecret')).toMatchObject({ status: 404 });
});
