// Sends the engine the computer's fonts for the letters of a stamp that those of the app lack.
import type { StampSpec } from '../../../../shared/operations/pageStamps';
import { stampFontNeeds } from '../../../../shared/pages/stampFontNeeds';
import { OUTSIDE_OUR_FONTS } from '../../../../shared/standardLetters';
import { systemFontsOf } from '../../../services/fonts/SystemFonts';
import { pageContext } from '../../../services/pages/pageContext';
import type { DocumentTab } from '../../../state/types';

/** Where it fails, the engine tells which letter it can't draw. */
export async function sendFonts({ info: { docId, pages } }: DocumentTab, spec: StampSpec): Promise<void> {
  const { text, ...font } = stampFontNeeds(
    spec,
    pages.map(page => page.label),
  );
  if (!OUTSIDE_OUR_FONTS.test(text)) return;
  await systemFontsOf(pageContext().engine)
    .registerFor(docId, text, [font])
    .catch(() => {});
}
