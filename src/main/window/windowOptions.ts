// The window's size, colour and title bar.
import type { WindowChrome, WindowOptions } from '../../desktop/types';
import { APP_NAME } from '../product';

const BACKGROUND = '#f7f8fa';
const TITLE_BAR_HEIGHT = 42;
const BUTTON_SIZE = 14;
/**
 * `y` is (42 - 14) / 2 = 14, which centres the buttons in the title bar and equals their distance
 * from the left.
 */
const TRAFFIC_LIGHTS = { x: 14, y: (TITLE_BAR_HEIGHT - BUTTON_SIZE) / 2 };

export function windowOptions(platform: string, { show }: { show: boolean }): WindowOptions {
  return {
    title: APP_NAME,
    width: 1440,
    height: 900,
    minWidth: 820,
    minHeight: 600,
    background: BACKGROUND,
    show,
    chrome: windowChrome(platform),
  };
}

/**
 * The system's title bar is hidden everywhere; the platforms differ in who provides the buttons.
 * The last case, without a frame, also covers unknown platforms.
 */
function windowChrome(platform: string): WindowChrome {
  if (platform === 'darwin') return { titleBar: 'hidden', buttonsAt: TRAFFIC_LIGHTS };
  if (platform === 'win32') return { titleBar: 'hidden', overlay: { color: BACKGROUND, symbolColor: '#273448', height: 46 } };
  return { titleBar: 'hidden', frame: false };
}
