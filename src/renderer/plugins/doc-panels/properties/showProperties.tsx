// Opens the dialog of the active document's properties.
import type { PluginContext } from '../../../host/types';
import { openDialog } from '../../../kit/dialogs/openDialog';
import { queueOf } from '../../../state/engine';
import { activeTab, useApp } from '../../../state/store';
import { PropertiesForm } from './PropertiesForm';

export async function showProperties(context: PluginContext): Promise<void> {
  const { activeId } = useApp.getState();
  // Saving writes every field as the dialog has read it, so an undo that is under way comes first.
  if (!activeId || !(await queueOf(activeId).ask(() => true))) return;
  const tab = activeTab();
  if (tab?.info.docId !== activeId) return;
  await openDialog('Document properties', close => <PropertiesForm context={context} tab={tab} close={close} />, { wide: true });
}
