// What the main process and the page agree on about the menu of text fields.
import type { TextMenuData } from './requests';

export const MOST_SUGGESTIONS = 5;

export const NOTHING_KNOWN: TextMenuData = {
  word: '',
  suggestions: [],
  can: { cut: true, copy: true, paste: true, selectAll: true },
};
