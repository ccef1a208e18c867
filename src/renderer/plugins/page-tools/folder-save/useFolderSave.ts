// The saving into a folder that belongs to one dialog.
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/shallow';
import { FolderSave, type FolderSaveState } from './FolderSave';

/** `action` is the label of the dialog's button that starts it. */
export function useFolderSave() {
  const [save] = useState(() => new FolderSave());
  const { step, folder, asking, error } = useSaveState(save);
  useEffect(() => () => save.stop(), [save]);
  return { save, isShown: step !== null, asking, error, action: folder ? 'Continue' : 'Choose folder…' };
}

/** All but the progress: that changes with every file, and long lists drawn so often would keep "Cancel" waiting. */
export function useSaveState(save: FolderSave): Omit<FolderSaveState, 'progress'> {
  return useStore(
    save.store,
    useShallow(({ progress: _, ...state }) => state),
  );
}
