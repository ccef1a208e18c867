// What the three panels share: each shows the active document, and reads its list again after every change.
import { useEffect, useState, type ComponentType } from 'react';
import type { ResultOf } from '../../../shared/engineOperations';
import type { PluginContext } from '../../host/types';
import { errorText } from '../../kit/errorText';
import { useApp, useRevision } from '../../state/store';

export interface PanelProps {
  context: PluginContext;
  docId: string;
}

/** The panel starts afresh for each document, and shows nothing without one. */
export function forActiveDocument(context: PluginContext, Panel: ComponentType<PanelProps>): ComponentType {
  return function ActiveDocumentPanel() {
    const docId = useApp(state => state.activeId);
    return docId !== null && <Panel key={docId} context={context} docId={docId} />;
  };
}

export const toastFailure = (context: PluginContext) => (error: unknown) => context.ui.toast(errorText(error));

/** The list as last read, none before the first answer; and the function that changes it until the next one. */
export function useDocumentList<M extends 'attachments.list' | 'layers.list'>({ context, docId }: PanelProps, method: M) {
  const [list, setList] = useState<ResultOf<M>>();
  const revision = useRevision(docId);
  useEffect(() => {
    let isCurrent = true;
    context.engine.call<'attachments.list' | 'layers.list'>(method, { docId }).then(
      answer => isCurrent && setList(answer as ResultOf<M>),
      error => isCurrent && toastFailure(context)(error),
    );
    return () => void (isCurrent = false);
  }, [context, docId, method, revision]);
  return [list, setList] as const;
}
