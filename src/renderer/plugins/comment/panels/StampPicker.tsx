// Chooses a built-in stamp or one of the person's own pictures, and imports new ones.
import { ImagePlus, Trash2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button, IconButton } from '../../../kit/Button';
import { rgbToHex } from '../../../kit/colors';
import { errorText } from '../../../kit/errorText';
import { ErrorText, Note, Notice } from '../../../kit/messages';
import { choosePicture } from '../../../services/annotations/pictures/choosePicture';
import { browserRaster } from '../../../services/annotations/pictures/raster';
import { prepareImage } from '../../../services/annotations/pictures/renderPictures';
import {
  addSignItem,
  loadSignStore,
  pictureUrl,
  removeSignItem,
  useSignStore,
} from '../../../services/annotations/pictures/signStore';
import { BUILTIN_STAMPS, type StampChoice } from '../tools/toolStore';
import './panels.css';

async function importStamp(): Promise<StampChoice | null> {
  const file = await choosePicture();
  if (!file) return null;
  const picture = await prepareImage(browserRaster, file.bytes, { removeWhite: false, maxSide: 1200 });
  const name = file.name.replace(/\.[^.]*$/, '').slice(0, 60) || 'Stamp';
  const { item } = await addSignItem({ kind: 'stamp', name, ...picture }, true);
  return { label: name, imageId: item.id };
}

export function StampPicker({ onPick, close }: { onPick(choice: StampChoice): void; close(): void }) {
  const { loaded, persistent, reason, items } = useSignStore();
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const custom = items.filter(item => item.kind === 'stamp');
  useEffect(() => void loadSignStore(), []);

  function pick(choice: StampChoice | null): void {
    if (!choice) return;
    onPick(choice);
    close();
  }
  async function runImport(): Promise<void> {
    setBusy(true);
    setError('');
    await importStamp().then(pick, failure => setError(errorText(failure)));
    setBusy(false);
  }

  return (
    <>
      <div className="body">
        <div role="group" aria-label="Standard stamps" className="stamp-list">
          {BUILTIN_STAMPS.map(stamp => (
            <Button key={stamp.icon} className="stamp" style={{ color: rgbToHex(stamp.color) }} onClick={() => pick(stamp)}>
              {stamp.label.toUpperCase()}
            </Button>
          ))}
        </div>
        <h3 className="panel-title">Custom stamps</h3>
        {custom.length === 0 && <Note>Use a picture of your company stamp or seal (PNG or JPEG).</Note>}
        {custom.length > 0 && (
          <div role="group" aria-label="Custom stamps" className="stamp-list">
            {custom.map(item => (
              <div key={item.id}>
                <Button className="stamp" title={item.name} onClick={() => pick({ label: item.name, imageId: item.id })}>
                  <img src={pictureUrl(item)} alt={item.name} />
                </Button>
                <IconButton
                  label={`Delete stamp ${item.name}`}
                  title="Delete stamp"
                  className="small"
                  onClick={() => removeSignItem(item.id)}
                >
                  <Trash2 />
                </IconButton>
              </div>
            ))}
          </div>
        )}
        {loaded && !persistent && (
          <Notice>
            {reason ?? 'Custom stamps cannot be stored on this computer.'} Imported stamps are kept until you close the app.
          </Notice>
        )}
        {persistent && reason && <Notice>{reason}</Notice>}
      </div>
      <footer>
        <ErrorText>{error}</ErrorText>
        <Button onClick={close}>Cancel</Button>
        <Button disabled={isBusy} onClick={runImport}>
          <ImagePlus />
          {isBusy ? 'Importing…' : 'Import picture'}
        </Button>
      </footer>
    </>
  );
}
