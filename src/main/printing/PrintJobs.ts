// Print jobs: each is begun, gets its pages as pictures, one request at a time, and is then finished or cancelled.
import { randomUUID } from 'node:crypto';
import type { Printer } from '../../desktop/types';
import { MOST_PRINTED_PAGES } from '../../shared/limits';
import type { Payload, PrintOutcome } from '../../shared/requests';
import { beginsWith, PNG_SIGNATURE } from '../files/bytes';
import { APP_NAME } from '../product';
import { placeOnSheet } from './placeOnSheet';
import { readPng, type Picture } from './readPng';
import { sheetsToPdf } from './sheetsToPdf';

type PrintOptions = NonNullable<Payload<'print-begin'>>;
type PrintPage = Payload<'print-add-page'>['page'];

interface DrawnPage {
  picture: Picture;
  /** In points. */
  size: [width: number, height: number];
}

interface PrintJob {
  options: PrintOptions;
  /** In the order in which they were added, however long each takes to read. */
  pages: Promise<DrawnPage>[];
  ended: AbortController;
  printing?: Promise<PrintOutcome>;
}

export class PrintJobs {
  private readonly jobs = new Map<string, PrintJob>();

  constructor(private readonly printer: Printer) {}

  /** Answers the job's token. */
  beginPrint(options: PrintOptions = {}): string {
    const token = randomUUID();
    this.jobs.set(token, { options, pages: [], ended: new AbortController() });
    return token;
  }

  async addPrintPage(token: string, { png: bytes, width, height }: PrintPage): Promise<void> {
    const { options, pages } = this.job(token);
    const png = new Uint8Array(bytes);
    if (pages.length >= MOST_PRINTED_PAGES) throw new Error(`Print job is limited to ${MOST_PRINTED_PAGES} pages.`);
    if (!beginsWith(png, PNG_SIGNATURE)) throw new Error('Print page is not a PNG image.');
    if (![width, height].every(length => Number.isFinite(length) && length > 0)) throw new Error('Invalid PDF page dimensions.');
    const page = readPng(png, options.grayscale ?? false).then(
      (picture): DrawnPage => ({ picture, size: [width, height] }),
      (cause: unknown) => Promise.reject(new Error('Print image failed to load.', { cause })),
    );
    pages.push(page);
    await page;
  }

  async finishPrint(token: string): Promise<PrintOutcome> {
    const job = this.job(token);
    if (!job.pages.length) throw new Error('Choose at least one page to print.');
    job.printing ??= this.print(job).finally(() => this.cancelPrint(token));
    return job.printing;
  }

  cancelPrint(token: string): void {
    this.jobs.get(token)?.ended.abort();
    this.jobs.delete(token);
  }

  cancelAll(): void {
    for (const token of this.jobs.keys()) this.cancelPrint(token);
  }

  async printPages({ pages, ...options }: Payload<'print'>): Promise<PrintOutcome> {
    const token = this.beginPrint(options);
    try {
      for (const page of pages) await this.addPrintPage(token, page);
      return await this.finishPrint(token);
    } finally {
      this.cancelPrint(token);
    }
  }

  private async print({ options, pages, ended }: PrintJob): Promise<PrintOutcome> {
    const drawn = await Promise.all(pages);
    const fitToPaper = options.sizing === 'fit';
    const outcome = await this.printer.print({
      title: options.name || APP_NAME,
      pages: drawn.map(({ size }) => size),
      write(chosen, { scale, landscape }) {
        const look = { scale, liesAcross: fitToPaper && (landscape || (options.landscape ?? false)) };
        return sheetsToPdf(
          chosen.map(index => ({ picture: drawn[index]!.picture, placement: placeOnSheet(drawn[index]!.size, look) })),
        );
      },
      copies: options.copies ?? 1,
      fitToPaper,
      signal: ended.signal,
    });
    if (!outcome) throw new Error('Print was cancelled.');
    return outcome;
  }

  private job(token: string): PrintJob {
    const job = this.jobs.get(token);
    if (!job) throw new Error('Print job is no longer available.');
    return job;
  }
}
