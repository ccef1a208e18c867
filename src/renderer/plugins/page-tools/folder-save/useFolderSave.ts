// The saving into a folder that belongs to one dialog.
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { FolderSave } from './FolderSave';

/** `action` is the label of the dialog's button that starts it. */
export function useFolderSave() {
  const [save] = useState(() => new FolderSave());
  const { step, folder, asking, error } = useStore(save.store);
  useEffect(() => () => save.stop(), [save]);
  return { save, isShown: step !== null, asking, error, action: folder ? 'Continue' : 'Choose folder…' };
}
