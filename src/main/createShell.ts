// The second half of the start, once the browser runs: puts the stores, the requests, the menu and the window together.
import { join } from 'node:path';
import type { Desktop, WindowOptions } from '../desktop/types';
import type { SmokeArguments } from './commandLine';
import { createHandle } from './handle';
import { FontStore } from './fonts/FontStore';
import { serveFonts } from './fonts/serveFonts';
import { installProtocol } from './installProtocol';
import type { NetworkRecords } from './lockDownNetwork';
import { installMenu } from './menus/installMenu';
import { openExternal } from './openExternal';
import { PrintJobs } from './printing/PrintJobs';
import { registerPrintRequests } from './printing/registerPrintRequests';
import { programFolder } from './programFolder';
import { registerFileRequests } from './registerFileRequests';
import { registerSmokeRequests, SmokeRun } from './smoke/SmokeRun';
import { registerSpellingIpc } from './spelling/registerSpellingIpc';
import type { Spelling } from './spelling/Spelling';
import { Deliveries } from './window/Deliveries';
import { MainWindow } from './window/MainWindow';
import { registerWindowRequests } from './window/registerWindowRequests';
import { reopenAfterCrash } from './window/reopenAfterCrash';

export interface ShellOptions {
  records: NetworkRecords;
  smoke: SmokeArguments | undefined;
  spelling: Spelling;
  windowOptions: WindowOptions;
  /** The files that have arrived so far. */
  paths: string[];
}

export interface Shell {
  /** Opens the window, and resolves when its page has loaded. */
  start(): Promise<void>;
  openPaths(paths: string[]): void;
  /** Resolves when the window has written a recovery copy of every unsaved document. */
  keepUnsavedWork(): Promise<void>;
}

export function createShell(desktop: Desktop, { records, smoke, spelling, windowOptions, paths }: ShellOptions): Shell {
  const { app } = desktop;
  const mainWindow = new MainWindow(desktop, windowOptions);
  const handle = createHandle(desktop.requests, () => mainWindow.current?.pageId);
  const fonts = new FontStore(app.platform);
  const stores = registerFileRequests(handle, desktop, fonts);
  const deliveries = new Deliveries(mainWindow, stores, paths);
  const printJobs = new PrintJobs(desktop.printer);
  const smokeRun = smoke && new SmokeRun(smoke, app, stores);

  const keepCode = installProtocol(desktop.scheme, join(programFolder, 'dist/renderer'), url => serveFonts(fonts, url));
  installMenu(handle, desktop, command => deliveries.sendMenuCommand(command));
  registerWindowRequests(handle, mainWindow);
  registerPrintRequests(handle, printJobs, desktop.printer);
  registerSpellingIpc(handle, spelling, mainWindow);
  registerSmokeRequests(handle, smokeRun);
  handle('startup', async () => ({
    files: await deliveries.takeAtStartup(smokeRun ? [await smokeRun.input()] : []),
    smoke: smokeRun !== undefined,
    platform: reportedPlatform(app.packaged, process.env, app.platform),
  }));
  handle('open-external', url => openExternal(desktop, url));
  handle('app-info', () => ({ packaged: app.packaged, version: app.version }));
  handle('diagnostics-network-attempts', () => [...records.networkAttempts]);
  handle('diagnostics-all-requests', () => [...records.allRequests]);

  mainWindow.on('created', window => {
    stores.files.setOwner(window.pageId);
    stores.openFiles.report([]);
    window.on('closed', () => printJobs.cancelAll());
  });
  if (smokeRun) mainWindow.on('crashed', () => smokeRun.giveUp('The window crashed.'));
  else reopenAfterCrash(mainWindow, app);

  return {
    async start() {
      await mainWindow.start();
      keepCode().catch(console.error);
    },
    openPaths: later => deliveries.openPaths(later),
    keepUnsavedWork: () => mainWindow.announceEnd(),
  };
}

/** So that the interface of another system can be tried on this one. */
function reportedPlatform(packaged: boolean, { PELLIX_TEST_PLATFORM = '' }: NodeJS.ProcessEnv, actual: string): string {
  return !packaged && ['darwin', 'win32', 'linux'].includes(PELLIX_TEST_PLATFORM) ? PELLIX_TEST_PLATFORM : actual;
}
