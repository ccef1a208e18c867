// The Layers panel: shows and hides the document's layers.
import { Eye, EyeOff, Layers } from 'lucide-react';
import { classNames } from '../../../kit/classNames';
import { EmptyState } from '../../../kit/messages';
import { queueOf } from '../../../state/engine';
import { toastFailure, useDocumentList, type PanelProps } from '../documentPanel';
import './LayersPanel.css';

export function LayersPanel(panel: PanelProps) {
  const { context, docId } = panel;
  const [layers, setLayers] = useDocumentList(panel, 'layers.list');

  async function setVisible(index: number, visible: boolean): Promise<void> {
    const show = (shown: boolean) =>
      setLayers(now => now?.map(layer => (layer.index === index ? { ...layer, visible: shown } : layer)));
    show(visible);
    try {
      await queueOf(docId).change(() => context.engine.call('layers.setVisible', { docId, index, visible }));
    } catch (error) {
      show(!visible);
      toastFailure(context)(error);
    }
  }

  if (!layers) return null;
  if (layers.length === 0) {
    return <EmptyState icon={Layers}>This document has no layers.</EmptyState>;
  }
  return (
    <>
      <ul aria-label="Layers" className="list panel-list layer-list">
        {layers.map(({ index, name, visible }) => (
          <li key={index}>
            <label className={classNames('row', !visible && 'muted')}>
              <input
                type="checkbox"
                aria-label={`Show ${name}`}
                checked={visible}
                onChange={event => setVisible(index, event.target.checked)}
              />
              {visible ? <Eye /> : <EyeOff />}
              <span className="cut" title={name}>
                {name}
              </span>
            </label>
          </li>
        ))}
      </ul>
      <p className="hint">
        Hidden layers are left out on screen, in printing and in exported images. This is a viewing setting and is not saved in
        the file.
      </p>
    </>
  );
}
