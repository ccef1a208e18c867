// The three ways to a signature's picture. Each keeps what was entered while another is shown.
import { Eraser } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef, useState, type ReactNode } from 'react';
import type { RGB } from '../../../../shared/operations/annots';
import { Button } from '../../../kit/Button';
import { rgbToHex } from '../../../kit/colors';
import { errorText } from '../../../kit/errorText';
import { Check, Field } from '../../../kit/forms';
import { Note } from '../../../kit/messages';
import { useObjectUrl } from '../../../kit/useObjectUrl';
import { choosePicture } from '../../../services/annotations/pictures/choosePicture';
import { browserRaster, type RasterImage } from '../../../services/annotations/pictures/raster';
import {
  ARABIC,
  firstUndrawable,
  prepareImage,
  renderStrokes,
  renderTyped,
} from '../../../services/annotations/pictures/renderPictures';
import { loadSignatureFonts, SIGNATURE_FONTS } from '../../../services/annotations/pictures/signatureFonts';
import type { Stroke } from '../../../services/annotations/pictures/strokes';
import { authorName } from '../../../services/annotations/store/changes';
import { untypedName } from '../itemSpecs';
import type { SignKind } from '../placing';
import { PAD, SignaturePad } from './SignaturePad';

interface Way {
  panel: ReactNode;
  isReady: boolean;
  /** Of the item that it makes. */
  name: string;
  makePicture(): Promise<RasterImage>;
}

type TellError = (text: string) => void;

/** The space beside a sample doesn't shrink with it. */
const FITTING = 0.92;
const NO_FONTS = 'The signature fonts could not be loaded. Draw or import a picture instead.';

function initialsOf(name: string): string {
  const firstLetters = name.split(/\s+/).map(([first = '']) => first.toUpperCase());
  return firstLetters.join('').slice(0, 4);
}

export function useTypedWay(kind: SignKind, color: RGB, tellError: TellError): Way {
  const isInitials = kind === 'initials';
  const [typed, setTyped] = useState(() => (isInitials ? initialsOf(authorName()) : authorName()));
  const [chosenId, setChosenId] = useState<string>(SIGNATURE_FONTS[0].id);
  const [hasFonts, setHasFonts] = useState(false);
  useEffect(() => {
    loadSignatureFonts().then(
      () => setHasFonts(true),
      () => tellError(NO_FONTS),
    );
  }, [tellError]);

  const name = typed.trim();
  // Only this font has Arabic letters.
  const fontId = ARABIC.test(name) ? 'ruqaa' : chosenId;
  const { family, weight } = SIGNATURE_FONTS.find(({ id }) => id === fontId)!;
  const panel = (
    <>
      <Field label={isInitials ? 'Initials' : 'Your name'} stacked>
        <input
          autoFocus
          maxLength={80}
          dir="auto"
          placeholder={isInitials ? 'For example AL' : 'Type your name'}
          value={typed}
          onChange={event => setTyped(event.target.value)}
        />
      </Field>
      <div role="group" aria-label="Style" className="pair">
        {SIGNATURE_FONTS.map(font => (
          <Button
            key={font.id}
            className="signature-paper"
            aria-label={font.label}
            aria-pressed={font.id === fontId}
            style={{ fontFamily: `"${font.family}"`, fontWeight: font.weight, color: rgbToHex(color) }}
            onClick={() => setChosenId(font.id)}
          >
            <Sample>{name || font.label}</Sample>
          </Button>
        ))}
      </div>
    </>
  );
  return {
    panel,
    name,
    isReady: hasFonts && name !== '',
    async makePicture() {
      const letter = firstUndrawable(browserRaster, name, `"${family}"`);
      if (letter) throw new Error(`No font on this computer has the letter “${letter}”. Draw or import a picture instead.`);
      return renderTyped(browserRaster, name, { family, weight, size: 96, color });
    },
  };
}

/** Shrinks until it fits its button. */
function Sample({ children }: { children: string }) {
  const ref = useRef<HTMLSpanElement>(null);
  // After each drawing, since the fonts arrive late.
  useLayoutEffect(() => {
    const { style, clientWidth: room } = ref.current!;
    style.fontSize = '';
    const share = room / ref.current!.scrollWidth;
    if (share < 1) style.fontSize = `${FITTING * share}em`;
  });
  return (
    <span ref={ref} className="cut" dir="auto">
      {children}
    </span>
  );
}

export function useDrawnWay(kind: SignKind, color: RGB): Way {
  const [strokes, setStrokes] = useState<Stroke[]>([]);
  const isReady = strokes.length > 0;
  const panel = (
    <>
      <SignaturePad strokes={strokes} onChange={setStrokes} color={color} />
      <div className="inline apart">
        <Note>Draw with a mouse, pen or finger.</Note>
        <Button disabled={!isReady} onClick={() => setStrokes([])}>
          <Eraser />
          Clear
        </Button>
      </div>
    </>
  );
  return {
    panel,
    isReady,
    name: untypedName('Drawn', kind),
    makePicture: () => renderStrokes(browserRaster, strokes, { ...PAD, color, scale: 2 }),
  };
}

export function usePictureWay(kind: SignKind, tellError: TellError): Way {
  const [bytes, setBytes] = useState<Uint8Array>();
  const [removeWhite, setRemoveWhite] = useState(true);
  const [prepared, setPrepared] = useState<RasterImage>();
  const [isPreparing, setPreparing] = useState(false);
  const address = useObjectUrl(prepared?.png as BlobPart | undefined, 'image/png');
  useEffect(() => {
    if (!bytes) return;
    let isLatest = true;
    setPreparing(true);
    void prepareImage(browserRaster, bytes, { removeWhite })
      .then(
        picture => isLatest && setPrepared(picture),
        error => isLatest && tellError(errorText(error)),
      )
      .then(() => isLatest && setPreparing(false));
    return () => void (isLatest = false);
  }, [bytes, removeWhite, tellError]);

  async function choose(): Promise<void> {
    const file = await choosePicture().catch(error => tellError(errorText(error)));
    if (!file) return;
    tellError('');
    setBytes(file.bytes);
  }

  async function makePicture(): Promise<RasterImage> {
    if (!prepared) throw new Error('Choose a picture first.');
    return prepared;
  }

  const panel = (
    <>
      <div className="signature-paper signature-picture">
        {address ? (
          <img src={address} alt={`Imported ${kind}`} />
        ) : (
          <p>A photo or scan of your {kind} on white paper works best.</p>
        )}
      </div>
      <div className="inline apart">
        <Check label="Remove white background" checked={removeWhite} onChange={setRemoveWhite} />
        <Button onClick={choose}>Choose picture</Button>
      </div>
    </>
  );
  return { panel, isReady: prepared !== undefined && !isPreparing, name: untypedName('Picture', kind), makePicture };
}
