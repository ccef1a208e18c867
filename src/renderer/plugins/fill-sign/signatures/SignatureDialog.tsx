// Makes a new signature or new initials: typed, drawn, or from a picture.
import { useState } from 'react';
import type { RGB } from '../../../../shared/operations/annots';
import type { SignItem } from '../../../../shared/requests';
import { Button } from '../../../kit/Button';
import { rgbToHex } from '../../../kit/colors';
import { DialogForm } from '../../../kit/dialogs/DialogForm';
import { useAttempt } from '../../../kit/dialogs/useAttempt';
import { Check } from '../../../kit/forms';
import { Tabs } from '../../../kit/groups';
import { Swatch } from '../../../kit/inputs';
import { Notice } from '../../../kit/messages';
import { addSignItem, useSignStore } from '../../../services/annotations/pictures/signStore';
import { toast } from '../../../state/ui';
import type { SignKind } from '../placing';
import { useDrawnWay, usePictureWay, useTypedWay } from './ways';

const COLOURS: Record<'Black' | 'Blue', RGB> = { Black: [0, 0, 0], Blue: [0.07, 0.2, 0.62] };
const WAYS = ['Type', 'Draw', 'Image'] as const;

export function SignatureDialog({ kind, close, onDone }: { kind: SignKind; close(): void; onDone(item: SignItem): void }) {
  const [wayName, setWayName] = useState<(typeof WAYS)[number]>('Type');
  const [color, setColor] = useState(COLOURS.Black);
  const [remember, setRemember] = useState(true);
  const { persistent, reason } = useSignStore();
  const { busy, error, setError, attempt } = useAttempt(toast);
  const ways = { Type: useTypedWay(kind, color, setError), Draw: useDrawnWay(kind, color), Image: usePictureWay(kind, setError) };
  const way = ways[wayName];

  async function finish(): Promise<void> {
    const { item } = await addSignItem({ kind, name: way.name, ...(await way.makePicture()) }, remember && persistent);
    onDone(item);
    close();
  }

  function switchTo(name: typeof wayName): void {
    setWayName(name);
    setError('');
  }

  return (
    <DialogForm
      action={busy ? 'Preparing…' : 'Use'}
      disabled={busy || !way.isReady}
      error={error}
      onAction={() => attempt(finish)}
      onClose={close}
    >
      <Tabs aria-label={`How to create your ${kind}`}>
        {WAYS.map(name => (
          <Button key={name} role="tab" aria-selected={name === wayName} onClick={() => switchTo(name)}>
            {name}
          </Button>
        ))}
      </Tabs>
      <div role="tabpanel" aria-label={wayName} className="signature-way stack">
        {way.panel}
      </div>
      <div className="inline apart">
        <div role="group" aria-label="Ink colour" className="swatches ink-colours">
          {wayName !== 'Image' && <InkColours chosen={color} onChoose={setColor} />}
        </div>
        <Check
          label={`Save ${kind} for next time`}
          checked={remember && persistent}
          disabled={!persistent}
          onChange={setRemember}
        />
      </div>
      {!persistent && (
        <Notice>{reason ?? 'Saved signatures are not available on this computer.'} It is kept until the program ends.</Notice>
      )}
      {persistent && reason && <Notice>{reason}</Notice>}
    </DialogForm>
  );
}

function InkColours({ chosen, onChoose }: { chosen: RGB; onChoose(color: RGB): void }) {
  return Object.entries(COLOURS).map(([label, color]) => (
    <Swatch key={label} label={label} color={rgbToHex(color)} chosen={color === chosen} onClick={() => onChoose(color)} />
  ));
}
