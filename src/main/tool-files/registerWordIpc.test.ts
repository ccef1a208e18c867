/*
 * Drives the Word export requests from choosing a place, through writing, to showing the file in
 * its folder. The dialogs take their answers from queues that the tests fill beforehand, and
 * record what they were shown. Every test gets a new folder and a new program, so no token or file
 * carries over. The archives are built by hand with just the fields that the check reads, and the
 * broken ones are mostly cut from the same good one.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { bufferOf, startFileRequests } from '../../../test/support/fileRequests';
import { temporaryFolder } from '../../../test/support/temporaryFolder';

/** An archive of empty entries, each with a comment in the directory, and one at its end. */
function zipOf(...names: string[]): Buffer {
  const entries = names.map(name => {
    const header = Buffer.alloc(46);
    header.write('PK\x01\x02');
    // Characters are counted as bytes here, which holds as long as the entry names are plain
    // ASCII.
    header.writeUInt16LE(name.length, 28);
    header.writeUInt16LE('note'.length, 32);
    return Buffer.concat([header, Buffer.from(`${name}note`)]);
  });
  const end = Buffer.alloc(22);
  end.write('PK\x05\x06');
  end.writeUInt16LE(names.length, 10);
  // The directory starts at 4, right behind the four bytes of the opening signature, since the
  // entries have no content.
  end.writeUInt32LE(4, 16);
  return Buffer.concat([Buffer.from('PK\x03\x04'), ...entries, end, Buffer.from('comment')]);
}
const DOCX = zipOf('[Content_Types].xml', 'word/styles.xml', 'word/document.xml');
const AGAIN = 'Choose where to save the Word file again.';

let folder: string;
let program: ReturnType<typeof startFileRequests>;
beforeEach(() => {
  folder = temporaryFolder();
  program = startFileRequests(temporaryFolder());
});

/**
 * Each name answers one save dialog. Pass several when the dialog is expected to come back after a
 * refused name.
 */
async function choose(...names: string[]) {
  program.dialogs.answers.save.push(...names.map(name => join(folder, name)));
  return (await program.ask('word-choose', { suggestedName: '' }))!;
}
const write = (token: string, bytes = DOCX) => program.ask('word-write', { token, bytes: bufferOf(bytes) });

test('the name ends in .docx, and the user is asked when that makes it the name of a file', async () => {
  for (const name of ['taken.docx', 'LOUD.DOCX']) writeFileSync(join(folder, name), '');
  // `LOUD.DOCX` uses up neither answer, as its ending already fits in capitals. The first `taken`
  // is replaced; the second is turned down, which opens the fourth save dialog, `save[3]`.
  program.dialogs.answers.message.push('Replace', 'Choose another name');
  expect((await choose('LOUD.DOCX')).name).toBe('LOUD.DOCX');
  expect((await choose('taken')).name).toBe('taken.docx');
  expect((await choose('taken', 'v1.2')).name).toBe('v1.2.docx');
  const { save, message } = program.dialogs.shown;
  expect([save[0]!.defaultPath, save[3]!.defaultPath]).toEqual([join(homedir(), 'Document.docx'), join(folder, 'taken.docx')]);
  expect(message[0]).toMatchObject({ message: 'taken.docx already exists.', defaultId: 1, cancelId: 1 });
});

test('a place serves one write within half an hour, and is shown for an hour after it', async () => {
  // Only the clock is faked. Real timers keep running, so the file work behind the requests can
  // finish.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const pass = (minutes: number) => vi.setSystemTime(Date.now() + minutes * 60_000);
  const [{ token }, late] = [await choose('a'), await choose('late')];
  const reveal = () => program.ask('word-reveal', { token });

  // Nothing has been written yet, so this must show nothing. The single entry in `revealed` at the
  // end proves it.
  await reveal();
  pass(29);
  expect(await write(token)).toEqual({ name: 'a.docx' });
  await expect(write(token)).rejects.toThrow(AGAIN);
  pass(2);
  await expect(write(late.token)).rejects.toThrow(AGAIN);
  // This is minute 88. The write at minute 29 moved the limit to minute 89, so the file is still
  // shown now, but no longer at minute 90.
  pass(57);
  await reveal();
  pass(2);
  await reveal();
  expect([program.revealed, readdirSync(folder)]).toEqual([[join(folder, 'a.docx')], ['a.docx']]);
});

test.each([
  { bytes: zipOf('[Content_Types].xml'), reason: 'word/document.xml is missing' },
  { bytes: DOCX.subarray(1), reason: 'not a zip archive' },
  { bytes: DOCX.subarray(0, -10), reason: 'the archive is cut short' },
  { bytes: Buffer.concat([DOCX.subarray(0, 60), DOCX.subarray(61)]), reason: 'the archive is damaged' },
])('a file is not kept when $reason', async ({ bytes, reason }) => {
  const { token } = await choose('a');
  await expect(write(token, bytes)).rejects.toMatchObject({
    cause: { message: 'The Word file could not be written.', cause: { message: reason } },
  });
  // A good file is refused too: the failed attempt has used up the choice.
  await expect(write(token)).rejects.toThrow(AGAIN);
  expect(readdirSync(folder)).toEqual([]);
});
