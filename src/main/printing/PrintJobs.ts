// Print jobs: each is begun, gets its pages as pictures, one request at a time, and is then finished or cancelled.
import { randomUUID } from 'node:crypto';
import type { Printer } from '../../desktop/types';
import { MOST_PRINTED_PAGES } from '../../shared/limits';
import type { Payload } from '../../shared/requests';
import { beginsWith, PNG_SIGNATURE } from '../files/bytes';
import { APP_NAME } from '../product';
import { placeOnSheet } from './placeOnSheet';
import { readPng } from './readPng';
import { sheetsToPdf, type Sheet } from './sheetsToPdf';

type PrintOptions = NonNullable<Payload<'print-begin'>>;
type PrintPage = Payload<'print-add-page'>['page'];

interface PrintJob {
  options: PrintOptions;
  /** In the order in which they were added, however long each takes to read. */
  sheets: Promise<Sheet>[];
  ended: AbortController;
  printing?: Promise<void>;
}

export class PrintJobs {
  private readonly jobs = new Map<string, PrintJob>();

  constructor(private readonly printer: Printer) {}

  /** Answers the job's token. */
  beginPrint(options: PrintOptions = {}): string {
    const token = randomUUID();
    this.jobs.set(token, { options, sheets: [], ended: new AbortController() });
    return token;
  }

  async addPrintPage(token: string, page: PrintPage): Promise<void> {
    const { options, sheets } = this.job(token);
    const png = new Uint8Array(page.png);
    if (sheets.length >= MOST_PRINTED_PAGES) throw new Error(`Print job is limited to ${MOST_PRINTED_PAGES} pages.`);
    if (!beginsWith(png, PNG_SIGNATURE)) throw new Error('Print page is not a PNG image.');
    const placement = placeOnSheet(page.width, page.height, options);
    const sheet = readPng(png, options.grayscale ?? false).then(
      picture => ({ picture, placement }),
      (cause: unknown) => Promise.reject(new Error('Print image failed to load.', { cause })),
    );
    sheets.push(sheet);
    await sheet;
  }

  async finishPrint(token: string): Promise<void> {
    const job = this.job(token);
    if (!job.sheets.length) throw new Error('Choose at least one page to print.');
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

  async printPages({ pages, ...options }: Payload<'print'>): Promise<void> {
    const token = this.beginPrint(options);
    try {
      for (const page of pages) await this.addPrintPage(token, page);
      await this.finishPrint(token);
    } finally {
      this.cancelPrint(token);
    }
  }

  private async print({ options, sheets, ended }: PrintJob): Promise<void> {
    const pages = await Promise.all(sheets);
    const wasPrinted = await this.printer.print({
      title: APP_NAME,
      pdf: sheetsToPdf(pages),
      pageCount: pages.length,
      copies: options.copies ?? 1,
      fitToPaper: options.sizing === 'fit',
      signal: ended.signal,
    });
    if (!wasPrinted) throw new Error('Print was cancelled.');
  }

  private job(token: string): PrintJob {
    const job = this.jobs.get(token);
    if (!job) throw new Error('Print job is no longer available.');
    return job;
  }
}
