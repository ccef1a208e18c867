// Edit mode's tools for pictures, paths, forms and shadings.
import { Crop, ImagePlus, MousePointer2, Replace, SlidersHorizontal } from 'lucide-react';
import { lazy, Suspense } from 'react';
import { definePlugin } from '../../host/definePlugin';
import { openInspector } from '../../app/panels';
import type { CommandSpec, Dispose, PluginContext } from '../../host/types';
import { anyDialogOpen } from '../../kit/dialogs/Dialog';
import { host } from '../../state/host';
import { useApp } from '../../state/store';
import { isTextField } from '../../text-menu/textEntries';
import { selectNeighbour } from '../../viewer/edit-overlay/selectByKey';
import { isPicture, kinds, type ObjectItem } from './objectItems';
import { objectProvider } from './objectProvider';
import { ObjectsController } from './ObjectsController';
import { addPicture, beginCrop, cancelCrop, disarmPaste, firstPicture, pastePicture, replacePicture } from './pictureActions';

const SELECTION_KEYS = [
  { id: 'objects.selectNext', title: 'Select next object', shortcut: 'Ctrl+E', step: 1 },
  { id: 'objects.selectPrevious', title: 'Select previous object', shortcut: 'Ctrl+Shift+E', step: -1 },
] as const;

const ObjectInspector = lazy(async () => ({ default: (await import('./inspector/ObjectInspector')).ObjectInspector }));

export default definePlugin({
  id: 'edit-objects',
  name: 'Edit objects and images',
  version: '1.0.0',
  activate(context) {
    const controller = new ObjectsController(context);
    const stopFollowing = followWindow(controller);
    context.edit.registerProvider(objectProvider(controller));

    const Inspector = () => (
      <Suspense>
        <ObjectInspector controller={controller} />
      </Suspense>
    );
    for (const kind of kinds) context.inspector.register(kind, Inspector);

    for (const command of commands(controller)) {
      context.commands.register(command);
      context.toolbar.addItem('Edit', { id: command.id, command: command.id });
    }
    registerSelectionKeys(context);
    const stopListening = listenToWindow(controller);
    return () => {
      stopFollowing();
      stopListening();
    };
  },
});

function commands(controller: ObjectsController): CommandSpec[] {
  const { documents, ui } = controller.context;
  function onOnePicture(capability: 'replace' | 'crop'): Pick<CommandSpec, 'enabled' | 'whyDisabled'> {
    const isOne = (items: ObjectItem[]) => items.length === 1 && items.every(isPicture);
    const whyDisabled = () => (isOne(controller.own()) ? controller.reason(capability) : 'Select one image first.');
    return { enabled: () => !whyDisabled(), whyDisabled };
  }
  return [
    {
      id: 'objects.add',
      title: 'Add image',
      icon: ImagePlus,
      enabled: () => documents.active() !== null && !controller.state.crop,
      whyDisabled: () => 'Apply or cancel the crop first.',
      run: () => addPicture(controller),
    },
    {
      id: 'objects.replace',
      title: 'Replace image',
      icon: Replace,
      ...onOnePicture('replace'),
      run: () => replacePicture(controller),
    },
    {
      id: 'objects.crop',
      title: 'Crop image',
      icon: Crop,
      ...onOnePicture('crop'),
      run: () => controller.run(() => beginCrop(controller)),
    },
    {
      id: 'objects.actions',
      title: 'Object actions',
      icon: SlidersHorizontal,
      enabled: () => controller.own().length > 0,
      whyDisabled: () => 'Select an object first.',
      async run() {
        const { ObjectActionsDialog } = await import('./inspector/ObjectActions');
        await ui.dialog(<ObjectActionsDialog controller={controller} />, 'Object actions');
      },
    },
  ];
}

function registerSelectionKeys({ commands, documents, keybindings }: PluginContext): void {
  for (const { step, ...command } of SELECTION_KEYS) {
    commands.register({
      ...command,
      icon: MousePointer2,
      enabled: () => documents.active() !== null && useApp.getState().mode === 'Edit',
      whyDisabled: () => 'Text and objects are selected in Edit mode.',
      run: () => selectNeighbour(step),
    });
    keybindings.register(command.shortcut, command.id);
  }
}

function followWindow(controller: ObjectsController): Dispose {
  const { selection, documents } = controller.context;
  selection.subscribe(() => controller.emit());
  documents.subscribe('changed', ({ docId }) => {
    controller.invalidate(docId);
    // The picture that was being cropped may be gone, and has another id in any case.
    if (controller.state.crop?.page.docId === docId) cancelCrop(controller);
    return controller.reconcile(docId);
  });
  documents.subscribe('closed', ({ docId }) => {
    controller.invalidate(docId);
    cancelCrop(controller);
  });
  return useApp.subscribe((now, before) => {
    const leftEditMode = before.mode === 'Edit' && now.mode !== 'Edit';
    // It comes with the mode: at "Fit width" the page would otherwise shrink under the first click on an object.
    if (now.mode === 'Edit' && before.mode !== 'Edit') openInspector();
    if (!leftEditMode && now.activeId === before.activeId) return;
    cancelCrop(controller);
    disarmPaste(controller);
  });
}

function listenToWindow(controller: ObjectsController): Dispose {
  function onPaste(event: ClipboardEvent): void {
    const picture = firstPicture(event.clipboardData);
    const isForDialog = anyDialogOpen() && !controller.state.pasteTarget;
    if (!picture || useApp.getState().mode !== 'Edit' || isTextField(event.target) || isForDialog) return;
    event.preventDefault();
    event.stopPropagation();
    void pastePicture(controller, picture);
  }

  function onKey(event: KeyboardEvent): void {
    if (event.key === 'Escape') disarmPaste(controller);
    if (event.altKey === controller.state.alt) return;
    controller.set({ alt: event.altKey });
    // The overlays then ask again what may be selected.
    if (useApp.getState().mode === 'Edit') host.emit();
  }

  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  window.addEventListener('paste', onPaste, options);
  window.addEventListener('keydown', onKey, options);
  window.addEventListener('keyup', onKey, options);
  return () => listening.abort();
}
