// The requests by which the interface prints.
import type { Printer } from '../../desktop/types';
import type { Handle } from '../handle';
import type { PrintJobs } from './PrintJobs';

export function registerPrintRequests(handle: Handle, jobs: PrintJobs, printer: Printer): void {
  handle('print', request => jobs.printPages(request));
  handle('print-begin', async options => {
    await printer.checkSetUp(); // before any page is drawn
    return jobs.beginPrint(options);
  });
  handle('print-add-page', ({ id, page }) => jobs.addPrintPage(id, page));
  handle('print-finish', id => jobs.finishPrint(id));
  handle('print-cancel', id => jobs.cancelPrint(id));
}
