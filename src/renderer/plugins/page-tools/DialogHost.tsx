// Shows the one page tool that was asked for last.
import { useEffect, useEffectEvent, useState, type ComponentType } from 'react';
import { PluginBoundary } from '../../kit/PluginBoundary';
import { PageMenu } from '../../services/pages/list/PageMenu';
import { friendlyError } from '../../services/pages/pageTexts';
import { useToolRequest, type ToolRequest } from '../../services/pages/toolRequest';
import { activeTab, useApp } from '../../state/store';
import { toast } from '../../state/ui';
import { DIALOGS, loadCombineDialog, type DialogLoader } from './dialogs';
import { MORE } from './tools';

export function DialogHost() {
  const request = useToolRequest(state => state.request);
  return request && <RequestedTool key={request.seq} request={request} />;
}

function RequestedTool({ request }: { request: ToolRequest }) {
  const tab = useApp(activeTab);
  const { kind, at, x = 200, y = 120 } = request;

  function close(): void {
    const current = useToolRequest.getState();
    if (current.request === request) current.set(null);
  }

  if (kind === 'more') {
    const entries = MORE.map(entry => ({ ...entry, disabled: !tab }));
    return <PageMenu label="More page tools" x={x} y={y} groups={[entries]} onClose={close} />;
  }
  if (kind === 'combine') return <LoadedDialog load={loadCombineDialog} props={{ tab, close }} />;
  return tab && <LoadedDialog key={tab.info.docId} load={DIALOGS[kind]} props={{ tab, close, at }} />;
}

/** Not through `Suspense`, which would hold the dialog back for a third of a second. */
function LoadedDialog<Props extends { close(): void }>({ load, props }: { load: DialogLoader<Props>; props: Props }) {
  const [Dialog, setDialog] = useState<ComponentType<Props>>();

  function giveUp(sentence: string): void {
    toast(sentence);
    props.close();
  }

  const onLoadFailure = useEffectEvent((error: unknown) => giveUp(friendlyError(error)));
  useEffect(() => void load().then(loaded => setDialog(() => loaded), onLoadFailure), [load]);

  return (
    <PluginBoundary name="This tool" onFailure={giveUp}>
      {Dialog && <Dialog {...props} />}
    </PluginBoundary>
  );
}
