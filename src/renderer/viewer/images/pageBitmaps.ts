// The viewer's whole page images and tiles, of all documents. It is emptied whenever a tab closes.
import { BitmapCache } from './BitmapCache';

export const pageBitmaps = new BitmapCache();
