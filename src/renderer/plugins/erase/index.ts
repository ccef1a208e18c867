// The eraser for logos and stamps.
import { Eraser } from 'lucide-react';
import { addDocumentCommand } from '../../host/addDocumentCommand';
import { definePlugin } from '../../host/definePlugin';
import { registerBoxTool } from '../../services/box-tool/registerBoxTool';
import { useApp } from '../../state/store';

const ERASE_TOOL = 'erase.area';
const TITLE = 'Remove logo or stamp';

export default definePlugin({
  id: 'erase',
  name: TITLE,
  version: '1.0.0',
  activate(context) {
    const eraser = registerBoxTool(context, {
      id: ERASE_TOOL,
      texts: { on: 'Drag a box around the logo or stamp. Press Escape to stop.', off: 'Remove logo or stamp is off.' },
      keepsBox: true,
      use: async (page, rect) => (await import('./erase')).erase(context, page, rect),
    });
    addDocumentCommand(context, 'Edit', {
      id: ERASE_TOOL,
      title: TITLE,
      icon: Eraser,
      pressed: eraser.isOn,
      run() {
        // First, since a change of mode stops the tool.
        if (!eraser.isOn()) useApp.setState({ mode: 'Edit' });
        eraser.toggle();
      },
    });
    return eraser.dispose;
  },
});
