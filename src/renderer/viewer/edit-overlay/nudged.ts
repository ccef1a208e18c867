// What the arrow keys are moving, as the page shows it already. The document and the selection follow a moment later.
import { create } from 'zustand';
import type { SelectionItem } from '../../host/types';

export const useNudged = create<{ items?: SelectionItem[] }>(() => ({}));
