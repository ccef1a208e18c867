// The first half of the start: everything that must happen before the browser runs. It loads little, so that the browser starts early.
import type { Desktop } from '../desktop/types';
import { complaintsAbout, pathsFromArgv, smokeArguments } from './commandLine';
import type { Shell } from './createShell';
import { messageOf } from '../shared/errorCodes';
import { lockDownNetwork } from './lockDownNetwork';
import { APP_NAME } from './product';
import { startSpelling } from './spelling/startSpelling';
import { windowOptions } from './window/windowOptions';

/** Resolves when the window's page has loaded, or when the program has been told to end. */
export async function startUp(desktop: Desktop, argv: string[]): Promise<Shell | undefined> {
  const { app } = desktop;
  const smoke = smokeArguments(argv);
  const records = lockDownNetwork(desktop.network);

  // Files can arrive at any moment from here on. They wait until there is somebody to take them.
  const earlyPaths = smoke ? [] : pathsFromArgv(argv);
  let openPaths = (paths: string[]): void => void earlyPaths.push(...paths);
  app.on('second-instance', laterArgv => openPaths(pathsFromArgv(laterArgv)));
  if (!smoke) app.on('open-file', path => openPaths([path]));
  if (!smoke) void complaintsAbout(argv).then(lines => lines.forEach(line => console.error(line)));

  try {
    const instance = await app.requestSingleInstance(argv, computer => mayTakeFrom(computer, desktop));
    if (instance === 'second, on another screen') await tellOfOtherScreen(desktop);
    if (instance !== 'first') return void app.exit(0);
    // Only from here on is the browser's profile ours to change, and only until `ready`.
    const spelling = await startSpelling(desktop, records.networkAttempts);
    const options = windowOptions(app.platform, { show: !smoke });
    const [{ createShell }] = await Promise.all([import('./createShell'), app.ready(options)]);
    const shell = createShell(desktop, { records, smoke, spelling, windowOptions: options, paths: earlyPaths });
    openPaths = shell.openPaths;
    await shell.start();
    return shell;
  } catch (error) {
    console.error(messageOf(error));
    if (smoke) await (await import('./smoke/writeSmokeFailure')).writeSmokeFailure(smoke.output, error);
    else await tellFailure(desktop, error);
    return void app.exit(1);
  }
}

async function tellOfOtherScreen({ dialogs }: Desktop): Promise<void> {
  const message = `${APP_NAME} is already open on another screen.`;
  const detail = 'It runs once for each user, and opens your files there. Close it there to use it on this screen.';
  await dialogs.message({ type: 'info', message, detail, buttons: ['OK'] }).catch(() => {});
}

/** Each of two computers would take the other's open documents for what a crash has left. */
async function mayTakeFrom(computer: string, { dialogs }: Desktop): Promise<boolean> {
  const answer = await dialogs.message({
    type: 'warning',
    message: `${APP_NAME} seems to be open on the computer "${computer}".`,
    detail: 'It uses the same data folder. Close it there before you start it here, or unsaved work there may be lost.',
    buttons: ['Start here', 'Cancel'],
    defaultId: 1,
  });
  return answer === 0;
}

/** Who starts the program from a menu sees no terminal. */
async function tellFailure({ dialogs }: Desktop, error: unknown): Promise<void> {
  const message = `${APP_NAME} could not be started.`;
  await dialogs.message({ type: 'error', message, detail: messageOf(error), buttons: ['OK'] }).catch(() => {}); // no screen
}
