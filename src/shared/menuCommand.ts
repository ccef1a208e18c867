// The menu's commands that are not the id of a registered command.

export const menuCommand = {
  about: 'shell.about',
  closeTab: 'shell.closeTab',
  undo: 'edit.undo',
  redo: 'edit.redo',
  zoomPrefix: 'shell.zoom:',
  modePrefix: 'shell.mode:',
};
