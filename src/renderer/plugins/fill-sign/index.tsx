// Fill & Sign mode: signatures, text, dates and marks, over a form that stays fillable.
import { follow } from '../../app/follow';
import { definePlugin } from '../../host/definePlugin';
import type { PluginContext } from '../../host/types';
import { mountDialogRoot } from '../../kit/dialogs/sharedDialogs';
import { loadedAhead } from '../../kit/loadedAhead';
import { installAnnotKeys } from '../../services/annotations/layer/installAnnotKeys';
import { connectAnnotStore, useAnnots } from '../../services/annotations/store/annotationStore';
import { connectForms } from '../../services/forms/formsStore';
import { commands } from './commands';
import { finishPlacing, isModeOn, MODE, usePlacing } from './placing';
import './toolbar.css';

const SELECT = 'fillsign.select';
const PLACE = 'fillsign.place';

const overlay = loadedAhead(async () => (await import('./overlays')).FillSignOverlay);

export default definePlugin({
  id: 'fill-sign',
  name: 'Fill & Sign',
  version: '1.0.0',
  activate(context) {
    const { tools } = context;
    tools.register({ id: SELECT, cursor: 'default', overlay: overlay.Component });
    tools.register({ id: PLACE, cursor: 'copy', overlay: overlay.Component });
    for (const command of commands(context)) {
      context.commands.register({
        enabled: () => context.documents.active() !== null,
        ...command,
        async run() {
          await overlay.prepare();
          return command.run();
        },
      });
      context.toolbar.addItem(MODE, { id: command.id, command: command.id });
    }

    const takeTool = () => isModeOn() && tools.activate(usePlacing.getState().placement ? PLACE : SELECT);
    const stops = [
      connectAnnotStore(context),
      connectForms(context),
      mountDialogRoot(),
      usePlacing.subscribe(takeTool),
      follow(
        ({ mode }) => mode,
        (_, before) => (before === MODE ? leave(context) : takeTool()),
      ),
      installAnnotKeys({ active: isModeOn, allow: item => Boolean(item.fillSign), onEscape: finishPlacing }),
    ];
    return () => {
      for (const stop of stops.toReversed()) stop();
      leave(context);
    };
  },
});

/** A text that is being typed is written as its editor closes. */
function leave({ tools }: PluginContext): void {
  finishPlacing();
  if (tools.active() === SELECT || tools.active() === PLACE) tools.activate(null);
  useAnnots.setState({ draft: null, editing: null });
}
