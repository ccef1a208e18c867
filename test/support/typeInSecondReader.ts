// Fills in a form as a person would in pdf.js, whose scripts then work out the sums.
import { join } from 'node:path';
import { programFolder } from '../../src/main/programFolder';
import { Queue } from '../../src/shared/Queues';
import type { PDFDocumentProxy } from './secondReader';

interface FieldObject {
  id: string;
  type?: string;
  value?: unknown;
  /** By trigger, its scripts. */
  actions?: Record<string, string[]> | null;
}
interface Sandbox {
  create(data: object): void;
  dispatchEvent(event: object): void;
  nukeSandbox(): void;
}

/** One at a time, since each looks for its browser's window where the others do. */
const starts = new Queue();

/** Types into the fields one after another. Answers, by name, what each field that its scripts wrote into holds then. */
export async function typeInSecondReader(
  document: PDFDocumentProxy,
  typed: [name: string, value: string][],
): Promise<Record<string, string>> {
  const objects = await formObjects(document);
  const names = new Map(Object.entries(objects).flatMap(([name, fields]) => fields.map(({ id }) => [id, name] as const)));
  const values: Record<string, string> = {};
  const sandbox = await starts.run(() => startSandbox(({ id, value }) => (values[names.get(id) ?? id] = String(value))));
  try {
    const docInfo = { baseURL: '', filename: 'a.pdf', numPages: document.numPages, actions: null };
    const calculationOrder = await document.getCalculationOrderIds();
    sandbox.create({ objects, calculationOrder, appInfo: { platform: 'linux', language: 'en' }, docInfo });
    for (const [name, value] of typed) {
      const { id } = objects[name]!.find(field => field.id)!;
      sandbox.dispatchEvent({ id, name: 'Keystroke', value, willCommit: true, commitKey: 1, selStart: 0, selEnd: 0 });
    }
    return values;
  } finally {
    sandbox.nukeSandbox();
  }
}

/** By full name. */
export async function formObjects(document: PDFDocumentProxy): Promise<Record<string, FieldObject[]>> {
  return ((await document.getFieldObjects()) ?? {}) as unknown as Record<string, FieldObject[]>;
}

async function startSandbox(onValue: (change: { id: string; value: unknown }) => void): Promise<Sandbox> {
  const { QuickJSSandbox } = (await import(join(programFolder, 'node_modules/pdfjs-dist/legacy/build/pdf.sandbox.mjs'))) as {
    QuickJSSandbox(): Promise<Sandbox>;
  };
  const hasValue = (detail: object): detail is { id: string; value: unknown } => 'id' in detail && 'value' in detail;
  const browserWindow = Object.assign(Object.create(globalThis), {
    setTimeout: () => 0,
    dispatchEvent: ({ detail }: CustomEvent<object>) => hasValue(detail) && onValue(detail),
  });
  Object.assign(globalThis, { window: browserWindow });
  try {
    return await QuickJSSandbox();
  } finally {
    Reflect.deleteProperty(globalThis, 'window');
  }
}
