// The requests by which the interface prints.
import type { Handle } from '../handle';
import type { PrintJobs } from './PrintJobs';

export function registerPrintRequests(handle: Handle, jobs: PrintJobs): void {
  handle('print', request => jobs.printPages(request));
  handle('print-begin', options => jobs.beginPrint(options));
  handle('print-add-page', ({ id, page }) => jobs.addPrintPage(id, page));
  handle('print-finish', id => jobs.finishPrint(id));
  handle('print-cancel', id => jobs.cancelPrint(id));
}
