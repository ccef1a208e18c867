// The person's signatures, initials and stamps: those that the main process remembers, and those for this run only.
import { create } from 'zustand';
import type { SignItem } from '../../../../shared/requests';
import { MOST_PNG_CHARACTERS, MOST_SIGN_ITEMS } from '../../../../shared/signItemLimits';
import { bridge } from '../../../bridge';
import { errorText } from '../../../kit/errorText';
import { toast } from '../../../state/ui';
import { browserRaster, type RasterImage } from './raster';
import { prepareImage } from './renderPictures';

interface SignState {
  loaded: boolean;
  persistent: boolean;
  /** Why nothing can be remembered, or why the stored list could not be read. */
  reason?: string;
  items: SignItem[];
  /** Made without being remembered: they serve until the program ends. */
  ofThisRun: SignItem[];
}
interface Saved {
  saved: boolean;
  reason?: string;
}

export const useSignStore = create<SignState>(() => ({ loaded: false, persistent: false, items: [], ofThisRun: [] }));

let loading: Promise<void> | undefined;

/** Loads once, and never fails. */
export function loadSignStore(): Promise<void> {
  return (loading ??= bridge.signStore.load().then(
    ({ available, reason, items }) => useSignStore.setState({ loaded: true, persistent: available, reason, items }),
    error => useSignStore.setState({ loaded: true, reason: errorText(error) }),
  ));
}

/** When an item can't be remembered although others can, a toast says so. */
export async function addSignItem(
  { kind, name, ...picture }: RasterImage & Pick<SignItem, 'kind' | 'name'>,
  remember: boolean,
): Promise<Saved & { item: SignItem }> {
  await loadSignStore();
  const item = { id: newId(), kind, name: name.slice(0, 120), ...(await storable(picture)), created: Date.now() };
  if (!remember) {
    useSignStore.setState(({ ofThisRun }) => ({ ofThisRun: [...ofThisRun, item] }));
    return { item, saved: false };
  }
  const { items, persistent } = useSignStore.getState();
  let outcome = await persist([...items, item]);
  if (outcome.saved && items.length >= MOST_SIGN_ITEMS) {
    outcome = { saved: false, reason: `No more than ${MOST_SIGN_ITEMS} signatures and stamps can be saved.` };
  }
  if (persistent && !outcome.saved) toast(`${outcome.reason} This one is kept until you close the app.`);
  return { item, ...outcome };
}

export async function removeSignItem(id: string): Promise<Saved> {
  const { items, ofThisRun, persistent } = useSignStore.getState();
  useSignStore.setState({ ofThisRun: ofThisRun.filter(item => item.id !== id) });
  const outcome = await persist(items.filter(item => item.id !== id));
  if (persistent && !outcome.saved) toast(`${outcome.reason} It will be back at the next start.`);
  return outcome;
}

/** All that can be used now. */
export const usableItems = ({ items, ofThisRun }: SignState): SignItem[] => [...items, ...ofThisRun];

export async function loadStoredImage(id: string): Promise<RasterImage | null> {
  await loadSignStore();
  const item = usableItems(useSignStore.getState()).find(candidate => candidate.id === id);
  return item ? { png: base64ToBytes(item.png), width: item.width, height: item.height } : null;
}

export function pictureUrl(item: SignItem): string {
  return `data:image/png;base64,${item.png}`;
}

export function base64ToBytes(text: string): Uint8Array {
  return Uint8Array.from(atob(text), character => character.charCodeAt(0));
}

function bytesToBase64(bytes: Uint8Array): string {
  return btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''));
}

async function persist(items: SignItem[]): Promise<Saved> {
  useSignStore.setState({ items });
  const { persistent, reason } = useSignStore.getState();
  if (!persistent) return { saved: false, reason };
  return bridge.signStore.save(items.slice(0, MOST_SIGN_ITEMS)).catch(error => ({ saved: false, reason: errorText(error) }));
}

/** One picture that is too large would have the whole list refused, so it is made smaller until it fits. */
async function storable({ png, width, height }: RasterImage): Promise<Pick<SignItem, 'png' | 'width' | 'height'>> {
  const whole = (pixels: number) => Math.max(1, Math.round(pixels));
  if (Math.ceil(png.length / 3) * 4 <= MOST_PNG_CHARACTERS)
    return { png: bytesToBase64(png), width: whole(width), height: whole(height) };
  return storable(await prepareImage(browserRaster, png, { removeWhite: false, maxSide: 0.75 * Math.max(width, height) }));
}

function newId(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(12)), byte => byte.toString(16).padStart(2, '0')).join('');
}
