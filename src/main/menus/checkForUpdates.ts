// The program never looks for updates: it offers to open the page that shows the newest version.
import type { Desktop } from '../../desktop/types';
import { APP_NAME, DOWNLOAD_PAGE, STORE_PAGE } from '../product';

interface UpdateQuestion {
  url: string;
  message: string;
  detail: string;
  buttons: string[];
}

const PAGES = { download: DOWNLOAD_PAGE, store: STORE_PAGE };

const FROM_STORE =
  'This copy came from the Microsoft Store, which keeps it up to date for you. Its page in the Store shows the newest version.';
const FROM_WEBSITE =
  `The download page of the ${APP_NAME} web site shows the newest version. ` +
  `${APP_NAME} never goes online by itself: this opens the page in your browser, and nothing about you or your files is sent.`;

function updateQuestion({ version, fromStore }: { version: string; fromStore: boolean }, pages = PAGES): UpdateQuestion {
  const message = 'Check for updates';
  const youHave = `You have ${APP_NAME} ${version}.`;
  const url = fromStore ? pages.store : pages.download;
  if (!url) return { url, message, detail: youHave, buttons: ['OK'] };
  return fromStore
    ? { url, message, detail: `${youHave}\n\n${FROM_STORE}`, buttons: ['Open the Microsoft Store', 'Cancel'] }
    : { url, message, detail: `${youHave}\n\n${FROM_WEBSITE}`, buttons: ['Open the download page', 'Cancel'] };
}

/** Answers whether the page was opened. */
export async function checkForUpdates({ app, dialogs, system }: Desktop, pages = PAGES): Promise<boolean> {
  const { url, ...question } = updateQuestion(app, pages);
  const answer = await dialogs.message({ type: 'question', ...question, defaultId: 0, cancelId: question.buttons.length - 1 });
  if (!url || answer !== 0) return false;
  await system.openLink(url);
  return true;
}
