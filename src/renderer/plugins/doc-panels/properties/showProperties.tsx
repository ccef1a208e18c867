// Opens the dialog of the active document's properties.
import type { PluginContext } from '../../../host/types';
import { openDialog } from '../../../kit/dialogs/openDialog';
import { activeTab } from '../../../state/store';
import { PropertiesForm } from './PropertiesForm';

export async function showProperties(context: PluginContext): Promise<void> {
  const tab = activeTab();
  if (!tab) return;
  await openDialog('Document properties', close => <PropertiesForm context={context} tab={tab} close={close} />, { wide: true });
}
