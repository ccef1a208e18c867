// Signs that a page draws as small forms instead of letters, each named after its font and its glyph. Matplotlib does so with all that
// its fonts have beyond the first 256 codes: without them, the -5 at an axis would read as a 5, and 10⁻³ as 10³.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import type { DrawnSign } from '../../mupdf/text/letters/drawnSigns';
import { concat, point } from '../base/geometry';
import { entries, get, objectId, rectOf, subtypeOf } from '../base/pdfObjects';
import { flattenObjects, type FormObject, type PageModel } from '../content/model';
import { glyphUnicode, namedCharacters } from '../fonts/glyphNames';

/** As in "DejaVuSans-Oblique-theta". */
const NAMED_SIGN = /^.+-([A-Za-z][\dA-Za-z]{2,})$/;
const LAST_OF_FONT = 0xff;
/** What such a form has for the size of a letter. */
const EM = 1000;
/** In the letters' size. */
const WIDEST = 2;
/** Its own plots lie in the papers of others. */
const MOST_LEVELS = 3;

const MORE_SIGNS = new Map([
  ...namedCharacters(
    'epsilon zeta eta theta iota kappa lambda nu xi pi rho sigma tau upsilon phi chi psi omega',
    'εζηθικλνξπρστυφχψω',
  ),
  ...namedCharacters('Gamma Theta Lambda Xi Pi Sigma Phi Psi', 'ΓΘΛΞΠΣΦΨ'),
  ...namedCharacters('approxequal partialdiff gradient proportional radical similar element', '≈∂∇∝√∼∈'),
]);

/** The form has the box of its whole font, which goes below the line: a "Logo-theta" is no letter. */
function signOf(resourceName: string, form: PDFObject): string {
  const name = NAMED_SIGN.exec(resourceName)?.[1] ?? '';
  const sign = name && (MORE_SIGNS.get(name) ?? glyphUnicode(name));
  if ([...sign].length !== 1 || sign.codePointAt(0)! <= LAST_OF_FONT) return '';
  const [, foot, , top] = rectOf(get(form, 'BBox')) ?? [0, 0, 0, 0];
  return foot < 0 && top - foot > EM / 2 ? sign : '';
}

/** None for a page that can't be read. `content` is asked for only where the page may have some. */
export const drawnSigns = (pdf: PDFDocument, index: number, content: () => PageModel): DrawnSign[] =>
  attempt(() => (mayDrawSigns(pdf.findPage(index).getInheritable('Resources')) ? signsIn(pdf, content()) : [])) ?? [];

function mayDrawSigns(resources: PDFObject, levels = MOST_LEVELS, seen = new Set<number>()): boolean {
  const named = entries(get(resources, 'XObject'));
  if (named.some(([name, form]) => signOf(name, form))) return true;
  return (
    levels > 1 &&
    named.some(([, form]) => {
      const id = objectId(form);
      if (id === null || seen.has(id) || subtypeOf(form) !== 'Form') return false;
      seen.add(id);
      return mayDrawSigns(get(form, 'Resources'), levels - 1, seen);
    })
  );
}

function signsIn(pdf: PDFDocument, model: PageModel): DrawnSign[] {
  return flattenObjects(model.objects).flatMap(object => {
    const text = object.kind === 'form' ? signOf(object.resName, pdf.newIndirect(object.objNum)) : '';
    return text && (object as FormObject).children.length ? placedSign(text, object as FormObject, model) : [];
  });
}

function placedSign(text: string, { ctm, children }: FormObject, { userToPage }: PageModel): DrawnSign | [] {
  const toPage = concat(ctm, userToPage);
  const [origin, along] = [point([0, 0], toPage), point([EM, 0], toPage)];
  const [dx, dy] = [along[0] - origin[0], along[1] - origin[1]];
  const size = Math.hypot(dx, dy);
  if (!size) return [];
  const direction: DrawnSign['direction'] = [dx / size, dy / size];
  const edges = children.flatMap(({ pageBBox: [x0, y0, x1, y1] }) =>
    [[x0, y0] as const, [x1, y1] as const].map(([x, y]) => (x - origin[0]) * direction[0] + (y - origin[1]) * direction[1]),
  );
  // As much room is left behind the ink as before it.
  const advance = Math.min(...edges) + Math.max(...edges);
  return advance > 0 && advance < WIDEST * size ? { text, origin, direction, size, advance } : [];
}
