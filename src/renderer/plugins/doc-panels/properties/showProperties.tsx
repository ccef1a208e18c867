// Opens the dialog of the active document's properties.
import { mayOpenDialog } from '../../../app/mayOpenDialog';
import type { PluginContext } from '../../../host/types';
import { openDialog } from '../../../kit/dialogs/openDialog';
import { activeTab, useApp } from '../../../state/store';
import { PropertiesForm } from './PropertiesForm';

export async function showProperties(context: PluginContext): Promise<void> {
  const { activeId } = useApp.getState();
  // Saving writes every field as the dialog has read it, so an undo that is under way comes first.
  if (!activeId || !(await mayOpenDialog(activeId))) return;
  const tab = activeTab()!;
  await openDialog('Document properties', close => <PropertiesForm context={context} tab={tab} close={close} />, { wide: true });
}
