// The viewer's whole page images and tiles, of all documents. It is emptied whenever a tab closes.
import { clamp } from '../../../shared/clamp';
import { BitmapCache, MiB } from './BitmapCache';

/** Where a screen has more pixels to show a page with, so has its image. The page in view and its neighbours must all have room. */
export const pageBitmaps = new BitmapCache(96 * MiB * clamp(devicePixelRatio ** 2, 1, 3));
