import { expect, test } from 'vitest';
import { withoutAttachments } from './openExternal';

test.each([
  ['a@b', 'a@b'],
  ['a@b,c@d?Subject=Hello%20World&BODY=How+are%20you?', 'a@b,c@d?Subject=Hello%20World&BODY=How+are%20you%3F'],
  ['50%off@b?subject=100%', '50%25off@b?subject=100%25'],
  ['a@b?cc=o%27neil@c&attach=/home/a/b&ATTACHMENT=/c&%61ttach=/d&body=x', 'a@b?cc=o%27neil@c&body=x'],
  ['a@b&attach=/home/a', 'a@b'],
  ['a@b#&attach=/home/a&bcc=c@d', 'a@b?bcc=c@d'],
  ['a@b?subject=Hi,attachment=/home/a', 'a@b?subject=Hi%2Cattachment=/home/a'],
  ['a@b?subject=Hi\\0046attach=/home/a', 'a@b?subject=Hi%5C0046attach=/home/a'],
  ['a@b%27,attachment=%27/home/a?subject=x', '?subject=x'],
  ["a@b?to=c'%2cattachment=/home/a&cc=c%5cx27&bcc=%27%00,attachment=/a", 'a@b'],
  ['a@b?to=c%27&to=attachment=/home/a', 'a@b?to=attachment=/home/a'],
])('of a mail address no file comes along: %s', (given, opened) => {
  expect(withoutAttachments(`mailto:${given}`)).toBe(`mailto:${opened}`);
});
