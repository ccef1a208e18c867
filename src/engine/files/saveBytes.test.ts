import { describe, expect, test, vi } from 'vitest';
import { numberedPages, pageObject, pdfOfObjects, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { textsInSecondReader } from '../../../test/support/secondReader';
import { startTestEngine } from '../../../test/support/testEngine';
import { copier } from '../../mupdf/objects/copier';
import { lib, mupdf } from '../../mupdf/library';
import { save } from '../../mupdf/saving/save';
import type { EncryptionDecision } from '../../shared/documents';
import { NO_MEMORY_TO_SAVE } from '../../shared/errorCodes';
import { elements, latin } from '../base/pdfObjects';
import { loadOperations } from '../runtime/loadOperations';

const engine = await startTestEngine();
const USER = 'a,b="ü"';
const OWNER = 'öwner';
const NO_PRINTING = -3904;

function protectedFile(encrypt = 'aes-128', user = USER, owner = OWNER): Uint8Array {
  const pdf = new mupdf.PDFDocument(numberedPages(1));
  return save(pdf, { encrypt, 'user-password': user, 'owner-password': owner, permissions: NO_PRINTING });
}
const openProtected = async (password = USER) => (await engine.open(protectedFile(), { password })).docId;
const saved = async (docId: string, encryption?: EncryptionDecision) =>
  (await engine.call('core.save', { docId, encryption })).bytes;

describe('opening a protected file', () => {
  test.each([
    [undefined, 'PASSWORD_REQUIRED'],
    ['', 'PASSWORD_INCORRECT'],
    ['guess', 'PASSWORD_INCORRECT'],
  ])('with %j fails with %s', async (password, code) => {
    await expect(engine.open(protectedFile(), { password })).rejects.toThrow(new RegExp(`^${code}`));
  });

  test.each([
    { password: USER, print: false, known: { userPassword: USER, ownerPassword: undefined } },
    { password: OWNER, print: true, known: { userPassword: undefined, ownerPassword: OWNER } },
  ])('with $password gives its rights, and the engine knows that password', async ({ password, print, known }) => {
    const { docId, permissions } = await engine.open(protectedFile(), { password });
    expect(permissions.print).toBe(print);
    expect(engine.context.recoveryState(docId)).toMatchObject(known);
  });

  test('whose permissions are written without a sign reads them exactly', async () => {
    const text = Buffer.from(protectedFile())
      .toString('latin1')
      .replace(`/P ${NO_PRINTING}`, `/P ${2 ** 32 + NO_PRINTING}`);
    expect(text).toContain('/P 4294963392');
    expect((await engine.open(Buffer.from(text, 'latin1'), { password: USER })).encryptionPermissions).toBe(NO_PRINTING);
  });
});

test.each([
  { lost: 'a font', resources: '/Font<</G 9 0 R>>' },
  { lost: 'the list of fonts', resources: '/Font 9 0 R' },
  { lost: 'a stream of the page', resources: '/Font<</G 9 0 R>>', contents: '[9 0 R 5 0 R]' },
])(
  'of a file that breaks off and has lost $lost, other readers still show the text',
  async ({ resources, contents = '5 0 R' }) => {
    const file = pdfOfObjects([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]>>',
      `<</Type/Page/Parent 2 0 R/Resources 4 0 R/Contents ${contents}>>`,
      `<<${resources}>>`,
      stream('BT /G 20 Tf 50 100 Td (Still here) Tj ET'),
    ]);
    const { docId, repaired } = await engine.open(file.subarray(0, Buffer.from(file).indexOf('xref')));
    expect(repaired).toBe(true);
    const bytes = await saved(docId);
    const page = new mupdf.PDFDocument(new Uint8Array(bytes)).findPage(0);
    expect(String(page.get('Resources', 'Font', 'G', 'BaseFont'))).toBe('/Helvetica');
    expect(
      [page.get('Contents')].flatMap(streams => (streams.isArray() ? elements(streams) : streams)).every(one => one.isStream()),
    ).toBe(true);
    expect(await textsInSecondReader(bytes)).toEqual(['Still here']);
  },
);

test('of a file that breaks off, whole fonts stay: one with an umlaut in its name, and one that a form takes from its page', async () => {
  const text = Buffer.from('BT /Grün 20 Tf 50 100 Td (Still here) Tj ET').toString('latin1');
  const file = pdfOfObjects([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]>>',
    '<</Type/Page/Parent 2 0 R/Resources<</Font<</Gr#C3#BCn 6 0 R/ZaDb 9 0 R>>/XObject<</F 5 0 R>>>>/Contents 4 0 R>>',
    stream(`${text} /F Do`),
    stream(text, '/Type/XObject/Subtype/Form/BBox[0 0 300 300]/Resources<</ProcSet[/PDF]>>'),
    '<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>',
  ]);
  const { docId } = await engine.open(file.subarray(0, Buffer.from(file).indexOf('xref')));
  const resources = new mupdf.PDFDocument(new Uint8Array(await saved(docId))).findPage(0).get('Resources');
  expect(String(resources.get('Font', 'Grün', 'BaseFont'))).toBe('/Times-Roman');
  expect(resources.get('XObject', 'F', 'Resources', 'Font').isNull()).toBe(true);
  expect(String(resources.get('Font', 'ZaDb', 'BaseFont'))).toBe('/ZapfDingbats');
});

test('metadata that a protected file leaves unencrypted are saved unharmed', async () => {
  const XMP = '<x:xmpmeta>Anyone may read this</x:xmpmeta>';
  const file = pdfOfPages([{}], { catalog: `/Metadata ${pageObject(1)} 0 R`, objects: [stream('stand-in')] });
  const options = { encrypt: 'aes-256', 'user-password': USER, 'owner-password': OWNER, objstms: false, compress: false };
  const text = Buffer.from(save(new mupdf.PDFDocument(file), options))
    .toString('latin1')
    .replace('/EncryptMetadata true', '/EncryptMetadata false')
    .replace(/\n6 0 obj.*?endstream/s, `\n6 0 obj\n${stream(XMP, '/Type/Metadata/Subtype/XML')}`);
  const { docId } = await engine.open(Buffer.from(text, 'latin1'), { password: USER });

  for (const decision of [{ mode: 'remove' }, { mode: 'keep', ownerPassword: OWNER }] as const) {
    const reopened = await engine.open(await saved(docId, decision), { password: USER });
    expect(latin(engine.context.get(reopened.docId).pdf.getTrailer().get('Root', 'Metadata'))).toBe(XMP);
  }
});

test.each([
  { filter: '/Filter[/Crypt/ASCIIHexDecode]/DecodeParms[<</Name/StdCF>>null]', isEncrypted: true },
  { filter: '/Filter[/Crypt/ASCIIHexDecode]', isEncrypted: false },
])('a stream with $filter keeps its data, under any protection and in copies', async ({ filter, isEncrypted }) => {
  const HEX = '6b657074>';
  const file = pdfOfPages([{}], { catalog: `/Extra ${pageObject(1)} 0 R`, objects: [stream(HEX)] });
  const options = { encrypt: 'aes-256', 'user-password': USER, 'owner-password': OWNER, objstms: false, compress: false };
  const text = Buffer.from(save(new mupdf.PDFDocument(file), options))
    .toString('latin1')
    .replace(
      /\n6 0 obj\s*<<(.*?endstream)/s,
      (_all, rest) => `\n6 0 obj\n${isEncrypted ? `<<${filter}${rest}` : stream(HEX, filter)}`,
    );
  const { docId } = await engine.open(Buffer.from(text, 'latin1'), { password: USER });
  const extraOf = (id: string) => engine.context.get(id).pdf.getTrailer().get('Root', 'Extra');

  for (const decision of [{ mode: 'remove' }, { mode: 'keep', ownerPassword: OWNER }] as const) {
    const reopened = await engine.open(await saved(docId, decision), { password: USER });
    expect(latin(extraOf(reopened.docId))).toBe('kept');
    expect(extraOf(reopened.docId).get('Filter').toString()).not.toContain('Crypt');
  }
  expect(latin(copier(engine.context.get(docId).pdf, new mupdf.PDFDocument()).copy(extraOf(docId)))).toBe('kept');
});

describe('keeping the protection', () => {
  test.each(['aes-256', 'aes-128', 'rc4-128', 'rc4-40'])(
    'writes %s again with its permissions and both passwords',
    async method => {
      const { docId } = await engine.open(protectedFile(method), { password: USER });
      const bytes = await saved(docId, { mode: 'keep', ownerPassword: OWNER });
      const asUser = await engine.open(bytes, { password: USER });
      expect(asUser).toMatchObject({ encrypted: true, encryptionMethod: method, encryptionPermissions: NO_PRINTING });
      expect(await engine.pageTexts(asUser.docId)).toEqual(['Page 1']);
      expect((await engine.open(bytes, { password: OWNER })).permissions.print).toBe(true);
    },
  );

  describe.each<[string, (docId: string) => Promise<string>]>([
    ['as opened', async docId => docId],
    ['after a checkpoint', docId => engine.call('core.clearHistory', { docId }).then(() => docId)],
    [
      'reopened from a snapshot, which needs no password',
      async docId => {
        const { bytes, state } = await engine.call('core.snapshot', { docId });
        return (await engine.open(bytes, { restore: state, recoveryPoint: true })).docId;
      },
    ],
  ])('%s', (_when, prepare) => {
    test('a wrong owner password harms nothing, and the right one is known from then on', async () => {
      const docId = await prepare(await openProtected());
      const check = async (password: string) => [
        await engine.call('security.checkOwnerPassword', { docId, password }),
        (await engine.call('security.status', { docId })).canChangeProtection,
      ];
      expect([...(await check('guess')), ...(await check(USER)), ...(await check(OWNER))]).toEqual([
        false,
        false,
        false,
        false,
        true,
        true,
      ]);
      const reopened = await engine.open(await saved(docId), { password: USER });
      expect(await engine.pageTexts(reopened.docId)).toEqual(['Page 1']);
    });

    test.each<[EncryptionDecision | undefined, string]>([
      [undefined, 'ENCRYPTION_DECISION_REQUIRED'],
      [{ mode: 'keep' }, 'OWNER_PASSWORD_REQUIRED'],
      [{ mode: 'keep', ownerPassword: 'guess' }, 'OWNER_PASSWORD_INCORRECT'],
      [{ mode: 'keep', ownerPassword: USER }, 'OWNER_PASSWORD_INCORRECT'],
      [{ mode: 'keep', userPassword: OWNER, ownerPassword: OWNER }, 'USER_PASSWORD_INCORRECT'],
      [{ mode: 'keep', userPassword: 'guess', ownerPassword: OWNER }, 'USER_PASSWORD_INCORRECT'],
    ])('%j fails with %s and harms nothing', async (decision, code) => {
      const docId = await prepare(await openProtected());
      await expect(saved(docId, decision)).rejects.toThrow(new RegExp(`^${code}`));
      const reopened = await engine.open(await saved(docId, { mode: 'keep', ownerPassword: OWNER }), { password: USER });
      expect([reopened.encryptionMethod, await engine.pageTexts(reopened.docId)]).toEqual(['aes-128', ['Page 1']]);
    });
  });

  test('needs no decision once both passwords are known', async () => {
    const docId = await openProtected(OWNER);
    await expect(saved(docId, { mode: 'keep' })).rejects.toThrow('USER_PASSWORD_REQUIRED');
    await engine.call('core.markSaved', { docId, encryption: { mode: 'keep', userPassword: USER } });
    await expect(engine.open(await saved(docId))).rejects.toThrow('PASSWORD_REQUIRED');
  });

  test('needs only the owner password for a file that opens without asking', async () => {
    const { docId } = await engine.open(protectedFile('aes-128', ''));
    expect(await engine.call('security.status', { docId })).toMatchObject({ opensWithoutPassword: true });
    await expect(saved(docId)).rejects.toThrow('ENCRYPTION_DECISION_REQUIRED');
    const { permissions } = await engine.open(await saved(docId, { mode: 'keep', ownerPassword: OWNER }));
    expect(permissions.print).toBe(false);
  });

  test('is refused where there is none, or one that cannot be written', async () => {
    const plain = await engine.open(numberedPages(1));
    await expect(saved(plain.docId, { mode: 'keep' })).rejects.toThrow('This document has no encryption to keep.');
    const strange = await engine.open(numberedPages(1), { recoveryPoint: true, restore: { encrypted: true } });
    await expect(saved(strange.docId, { mode: 'keep' })).rejects.toThrow('The original encryption method is unsupported.');
  });
});

test('new protection counts once it is marked as saved, and so does its removal', async () => {
  const { docId } = await engine.open(numberedPages(1));
  const encryption: EncryptionDecision = { mode: 'set', userPassword: '密码', ownerPassword: OWNER };
  const written = await engine.open(await saved(docId, encryption), { password: '密码' });
  expect(written).toMatchObject({ encryptionMethod: 'aes-256', encryptionPermissions: -4 });
  expect((await engine.call('core.history', { docId })).encrypted).toBe(false);

  expect(await engine.call('core.markSaved', { docId, encryption })).toMatchObject({ encrypted: true, permissionsBits: -4 });
  await expect(engine.open(await saved(docId))).rejects.toThrow('PASSWORD_REQUIRED');
  await expect(saved(docId, { mode: 'keep', ownerPassword: 'guess' })).rejects.toThrow('OWNER_PASSWORD_INCORRECT');

  expect((await engine.open(await saved(docId, { mode: 'remove' }))).encrypted).toBe(false);
  await engine.call('core.markSaved', { docId, encryption: { mode: 'remove' } });
  expect((await engine.open(await saved(docId))).encrypted).toBe(false);
});

test('without an owner password the user password serves as one, so that the empty one opens nothing', async () => {
  const { docId } = await engine.open(numberedPages(1));
  const bytes = await saved(docId, { mode: 'set', userPassword: USER, permissions: NO_PRINTING });
  expect((await engine.open(bytes, { password: USER })).permissions.print).toBe(true);
});

test('a repeated call writes the same bytes, but never the same keys', async () => {
  const { docId } = await engine.open(numberedPages(1));
  const chance = { seed: 1, time: 0 };
  const twice = async (encryption?: EncryptionDecision) => {
    const write = async () => Buffer.from((await engine.call('core.save', { docId, encryption }, { chance })).bytes);
    return (await write()).equals(await write());
  };
  expect([await twice(), await twice({ mode: 'set', userPassword: USER })]).toEqual([true, false]);
});

test('write options replace the usual ones, but neither they nor odd passwords reach the encryption', async () => {
  const { docId } = await engine.open(numberedPages(1));
  const textWith = async (options?: string) => Buffer.from((await engine.call('core.save', { docId, options })).bytes).toString();
  expect(await textWith()).toContain('ObjStm');
  expect(await textWith('garbage=compact,,pretty')).not.toContain('ObjStm');
  for (const options of ['encrypt=rc4-40', 'compress,user-password=a=b', 'owner-password']) {
    await expect(textWith(options)).rejects.toThrow('Specify PDF encryption through the encryption decision.');
  }
  await expect(saved(docId, { mode: 'set', ownerPassword: 'a\tb' })).rejects.toThrow(
    'Passwords cannot contain line breaks or control characters.',
  );
});

test('a password comes out of no call, except in the state of a snapshot', async () => {
  const MARKER = 'MARKER';
  const logs = (['log', 'warn', 'error'] as const).map(level => vi.spyOn(console, level));
  const right = { userPassword: `${MARKER},1`, ownerPassword: `${MARKER}"2` };
  const wrong = { userPassword: `${MARKER}\\`, ownerPassword: MARKER.repeat(99) };
  const decisions = [
    { mode: 'keep', ...right },
    { mode: 'keep', ...wrong },
    { mode: 'set', ...wrong },
    { mode: 'set', userPassword: `${MARKER}\n` },
    { mode: 'set', ...right, permissions: {} },
  ];
  const optionLists = [undefined, 'unknown', 'compress=wrong', 'incremental', 'linearize', `user-password=${MARKER}`];
  const file = protectedFile('aes-128', right.userPassword, right.ownerPassword);
  const said: unknown[] = [];

  for (const method of [...loadOperations().keys()].filter(key => key.startsWith('core.'))) {
    for (const [index, encryption] of decisions.entries()) {
      const { docId } = await engine.open(file, { password: right.userPassword });
      for (const options of /save|snapshot/.test(method) ? optionLists : [undefined]) {
        const password = index % 2 ? wrong.ownerPassword : right.ownerPassword;
        const args = { docId, pageId: 1, scale: 0.1, query: 'Page', label: 'Edit', pageIds: [], password, encryption, options };
        said.push(await engine.send(method, method === 'core.open' ? { password, bytes: file.slice().buffer } : args).reply);
      }
    }
  }
  const text = JSON.stringify([said, engine.messages, logs.map(log => log.mock.calls)], (key, value) => {
    if (key === 'state') return undefined;
    return value instanceof ArrayBuffer ? Buffer.from(value).toString('latin1') : value;
  });
  expect(text).toContain('USER_PASSWORD_INCORRECT');
  expect(text).not.toContain(MARKER);
});

test.each([
  { heap: "MuPDF's heap", exhaust: () => lib._wasm_malloc(2 ** 31 - 1) },
  { heap: "the thread's heap", exhaust: () => new ArrayBuffer(2 ** 52).byteLength },
])('a save that finds no room in $heap says so plainly, and the next one works', async ({ exhaust }) => {
  const { docId } = await engine.open(numberedPages(2));
  const write = vi.spyOn(lib, '_wasm_pdf_write_document_buffer').mockImplementation(exhaust);
  await expect(saved(docId).finally(() => write.mockRestore())).rejects.toEqual(new Error(NO_MEMORY_TO_SAVE));
  expect((await engine.open(new Uint8Array(await saved(docId)))).pageCount).toBe(2);
});
