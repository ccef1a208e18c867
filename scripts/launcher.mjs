// npm run launcher [-- --remove]: lets this user's desktop start the program and hand it files. It makes it nobody's default.
import { spawnSync } from 'node:child_process';
import { copyFileSync, existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { root } from './prepare.mjs';

/** The desktop knows a window as the entry's by its class, which is the entry's file name under X11. */
const NAME = 'pellix-pdf';
/** Chromium makes it of the address with which it starts, and of its profile's name. */
const CLASS_UNDER_WAYLAND = `chrome-_text_html;${NAME}-Default`;
/** With Ubuntu's Chromium, a snap, GNOME heeds only entries whose names begin with the snap's. The window is an X11 one there. */
const NAME_FOR_SNAP = `chromium_chromium.${NAME}`;
const isSnap = existsSync('/snap/bin/chromium') && process.env.XDG_CURRENT_DESKTOP?.includes('GNOME');
const FILE_TYPES = ['application/pdf', 'image/png', 'image/jpeg', 'image/webp', 'image/tiff'];

const dataFolder = process.env.XDG_DATA_HOME || join(homedir(), '.local/share');
const entryFileOf = name => join(dataFolder, 'applications', `${name}.desktop`);
const entryFile = entryFileOf(isSnap ? NAME_FOR_SNAP : NAME);
const iconFile = join(dataFolder, 'icons/hicolor/scalable/apps', `${NAME}.svg`);

/** An entry's command is unescaped twice: once as any value, and once as arguments. */
function quoted(argument) {
  const asArgument = argument.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%');
  return `"${asArgument.replaceAll('\\', '\\\\').replaceAll('\n', '\\n')}"`;
}

const entry = `[Desktop Entry]
Type=Application
Name=Pellix PDF
GenericName=PDF editor
Comment=Read, fill in, sign and edit PDF files, offline
Exec=${quoted(process.execPath)} ${quoted(join(root, 'scripts/start.mjs'))} %F
Icon=${NAME}
Terminal=false
Categories=Office;Viewer;
MimeType=${FILE_TYPES.join(';')};
StartupWMClass=${isSnap ? NAME : CLASS_UNDER_WAYLAND}
`;

// Also the one that was made for another browser.
for (const name of [NAME, NAME_FOR_SNAP]) rmSync(entryFileOf(name), { force: true });
if (process.argv.includes('--remove')) {
  rmSync(iconFile, { force: true });
  console.log('Pellix PDF is no longer among your applications.');
} else {
  for (const file of [entryFile, iconFile]) mkdirSync(dirname(file), { recursive: true });
  copyFileSync(join(root, 'src/renderer/icon.svg'), iconFile);
  writeFileSync(entryFile, entry);
  console.log('Pellix PDF is now among your applications, and under "Open with". Run this again after moving its folder.');
}
// Where that program is missing, the desktop reads the folder by itself.
spawnSync('update-desktop-database', [dirname(entryFile)], { stdio: 'ignore' });
