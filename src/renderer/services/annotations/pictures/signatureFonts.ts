// The script fonts of typed signatures, which are loaded when they are first needed.
import arefRuqaa from '@expo-google-fonts/aref-ruqaa/400Regular/ArefRuqaa_400Regular.ttf';
import dancingMedium from '@expo-google-fonts/dancing-script/500Medium/DancingScript_500Medium.ttf';
import dancingBold from '@expo-google-fonts/dancing-script/700Bold/DancingScript_700Bold.ttf';
import greatVibes from '@expo-google-fonts/great-vibes/400Regular/GreatVibes_400Regular.ttf';

export const SIGNATURE_FONTS = [
  { id: 'great-vibes', label: 'Great Vibes', family: 'Pellix Great Vibes', weight: 400, address: greatVibes },
  { id: 'dancing', label: 'Dancing Script', family: 'Pellix Dancing Script', weight: 500, address: dancingMedium },
  { id: 'dancing-bold', label: 'Dancing Script Bold', family: 'Pellix Dancing Script', weight: 700, address: dancingBold },
  { id: 'ruqaa', label: 'Aref Ruqaa', family: 'Pellix Aref Ruqaa', weight: 400, address: arefRuqaa },
] as const;

let loading: Promise<unknown> | undefined;

/** After a failure the next call tries again. */
export async function loadSignatureFonts(): Promise<void> {
  loading ??= Promise.all(SIGNATURE_FONTS.map(loadFace)).catch(error => {
    loading = undefined;
    throw error;
  });
  await loading;
}

async function loadFace({ family, weight, address }: (typeof SIGNATURE_FONTS)[number]): Promise<void> {
  const source = `url("${new URL(address, import.meta.url)}")`;
  document.fonts.add(await new FontFace(family, source, { weight: String(weight) }).load());
}
