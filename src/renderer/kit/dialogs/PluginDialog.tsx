// A dialog whose content a plugin draws. When the content fails, the dialog can still be closed.
import type { ComponentProps, ReactNode } from 'react';
import { PluginBoundary } from '../PluginBoundary';
import { Dialog } from './Dialog';

export function PluginDialog({ render, ...dialog }: Omit<ComponentProps<typeof Dialog>, 'children'> & { render(): ReactNode }) {
  return (
    <Dialog {...dialog}>
      <PluginBoundary name="This dialog">
        <Content render={render} />
      </PluginBoundary>
    </Dialog>
  );
}

/** Calls `render` below the boundary, where its failure is caught. */
function Content({ render }: { render(): ReactNode }) {
  return render();
}
