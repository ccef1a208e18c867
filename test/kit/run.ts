// npm run kit: shows every piece of the kit in all its states, in both themes. With "-- OUT.png" it writes a picture instead.
import { openGallery } from './openGallery';

const [picture] = process.argv.slice(2);
const { page, close } = await openGallery({ visible: !picture });
try {
  if (picture) {
    await page.waitForLoadState('networkidle');
    // Frames outside the view are not drawn, so the view grows to hold the whole page.
    await page.setViewportSize(await page.evaluate(() => ({ width: innerWidth, height: document.body.scrollHeight })));
    await page.screenshot({ path: picture, animations: 'disabled' });
  } else {
    await page.waitForEvent('close', { timeout: 0 });
  }
} finally {
  await close();
}
