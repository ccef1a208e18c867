// What must hold for every operation. Each file of rows/ exports the `laws` of one namespace.
// Some of them: npm test -- laws -t pages.
import { createHash } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { loadOperations } from '../../src/engine/runtime/loadOperations';
import { destroyAfter } from '../../src/mupdf/destroyAfter';
import { save } from '../../src/mupdf/saving/save';
import { openPdf } from '../../src/mupdf/saving/wholeFiles';
import { isRead, type Args } from '../../src/renderer/engine-client/operationClasses';
import type { EngineCaller } from '../support/engineCaller';
import { startEngineThread } from '../support/engineThread';
import { startTestEngine } from '../support/testEngine';
import type { Law, Subject } from './law';

const rowFiles = readdirSync(new URL('rows', import.meta.url)).map(name => name.replace(/\.ts$/, ''));
const laws: Law[] = (await Promise.all(rowFiles.map(name => import(`./rows/${name}.ts`)))).flatMap(rows => rows.laws);

const rows = laws.map(law => ({ law, name: [law.method, law.why].filter(Boolean).join(': ') }));

/** They make no undo step by design, or are what the laws are tried with. */
// prettier-ignore
const EXEMPT = [
  'core.open', 'core.close', 'core.undo', 'core.redo', 'core.gotoHistory', 'core.clearHistory', 'core.markSaved',
  'core.beginTransaction', 'core.endTransaction', 'core.abortTransaction', 'core.rehearse', 'core.setBlockedPages',
  'core.blockedLike', 'forms.redraw', 'layers.setVisible', 'text.registerFonts', 'security.checkOwnerPassword',
];
const TIME = Date.UTC(2030, 0, 1);
/** Every call that the laws compare gets this seed. */
const SAME_CHANCE = { chance: { seed: 1, time: TIME } };

const digest = (bytes: ArrayBufferLike) => createHash('sha256').update(new Uint8Array(bytes)).digest('hex');

/** One document in one engine, put through a row. */
class Trial {
  private seed = 1;

  private constructor(
    private readonly engine: EngineCaller,
    private readonly law: Law,
    readonly docId: string,
  ) {}

  static async open(engine: EngineCaller, law: Law): Promise<Trial> {
    const { docId } = await engine.open(await law.file(), { readWhole: true });
    const trial = new Trial(engine, law, docId);
    // The first change adds fonts that no page uses, which shifts the saved bytes. An empty one does so, too.
    await engine.call('core.beginTransaction', { docId, label: 'Nothing' }, SAME_CHANCE);
    await engine.call('core.endTransaction', { docId }, SAME_CHANCE);
    await law.prepare?.(await trial.subject());
    return trial;
  }

  /** Calls the operation, and answers whether the window takes it for a read. */
  async act(): Promise<boolean> {
    const { method } = this.law;
    const args = await this.law.args(await this.subject());
    await this.engine.call(method, args, SAME_CHANCE);
    return isRead({ method, args: { ...args } as Args });
  }

  async history() {
    const { revision, journal, dirty } = await this.engine.call('core.history', { docId: this.docId });
    return { revision, journal, dirty };
  }

  travel(method: 'core.undo' | 'core.redo') {
    return this.engine.call(method, { docId: this.docId });
  }

  async savedBytes(): Promise<string> {
    return digest((await this.engine.call('core.save', { docId: this.docId }, SAME_CHANCE)).bytes);
  }

  /** The pixels and the text of every page. */
  async look() {
    const { engine, docId } = this;
    const pixels: string[] = [];
    for (const { id: pageId } of await engine.call('core.pageInfo', { docId })) {
      pixels.push(digest((await engine.call('core.render', { docId, pageId, scale: 1 })).pixels!.buffer));
    }
    return { pixels, texts: await engine.pageTexts(docId) };
  }

  private async subject(): Promise<Subject> {
    const { engine, docId } = this;
    const { pages, revision } = await engine.call('core.history', { docId });
    const call: Subject['call'] = (method, args) => engine.call(method, args, { chance: { seed: ++this.seed, time: TIME } });
    return { call, docId, pageId: pages[0]!.id, pages, revision };
  }
}

test.each(rows)('$name', async ({ law }) => {
  const trial = await Trial.open(await startTestEngine(), law);
  const before = { history: await trial.history(), look: await trial.look(), bytes: await trial.savedBytes() };

  if (await trial.act()) {
    expect(await trial.history(), 'a read leaves the history').toEqual(before.history);
    expect(await trial.savedBytes(), 'a read leaves the saved bytes').toBe(before.bytes);
    return;
  }
  const after = { history: await trial.history(), look: await trial.look(), bytes: await trial.savedBytes() };
  expect(after.history.journal.position, 'a change is one step').toBe(before.history.journal.position + 1);

  await trial.travel('core.undo');
  expect(await trial.look(), 'Undo gives the pages back').toEqual(before.look);
  await trial.travel('core.redo');
  expect(await trial.look(), 'Redo gives the new pages').toEqual(after.look);
  await trial.travel('core.undo');
  await trial.act();
  expect(await trial.look(), 'the call works again after Undo').toEqual(after.look);

  const freshWorker = await startEngineThread();
  onTestFinished(() => freshWorker.stop());
  const twin = await Trial.open(freshWorker, law);
  await twin.act();
  expect(await twin.savedBytes(), 'a fresh worker saves the same bytes').toBe(after.bytes);
});

/** As files have it in which objects were once deleted: most readers find nothing behind a reference of another generation. */
function withGenerations(file: Uint8Array): Uint8Array {
  const text = Buffer.from(destroyAfter(openPdf(file), pdf => save(pdf.asPDF()!, { objstms: false }))).toString('latin1');
  return Buffer.from(text.replace(/\b(\d+) 0 (obj|R)\b/g, '$1 1 $2').replaceAll(' 00000 n', ' 00001 n'), 'latin1');
}

test.each(rows)('$name: every reference keeps its generation', async ({ law }) => {
  const engine = await startTestEngine();
  const trial = await Trial.open(engine, { ...law, file: async () => withGenerations(await law.file()) });
  await trial.act();
  const text = Buffer.from((await engine.call('core.save', { docId: trial.docId, options: '' })).bytes).toString('latin1');
  const objects = new Set([...text.matchAll(/^(\d+ \d+) obj$/gm)].map(([, name]) => name));
  const numbers = new Set([...objects].map(name => name!.split(' ')[0]));
  const lost = [...text.replace(/\bstream\r?\n.*?endstream/gs, '').matchAll(/\b((\d+) \d+) R\b/g)];
  expect(lost.filter(([, name, number]) => numbers.has(number) && !objects.has(name)).map(([all]) => all)).toEqual([]);
});

test('every operation has a row', () => {
  const covered = [...EXEMPT, ...laws.map(law => law.method)];
  expect([...loadOperations().keys()].filter(method => !covered.includes(method))).toEqual([]);
});
