// The colours of paths as the page shows them. The interpreter can only guess those of inks, profiles and named spaces.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { copier } from '../../mupdf/objects/copier';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { paintedColours } from '../../mupdf/drawing/paintedColours';
import { scratchDocument } from '../../mupdf/objects/scratchDocument';
import { latinBytes } from '../base/latinText';
import { catalogOf, get, isPresent } from '../base/pdfObjects';
import type { PageModel, PathObject, RGB } from './model';
import { getPageDetails, type ObjectDetail } from './pageDetails';

type Paint = 'fill' | 'stroke';

const IS_KNOWN = / (g|G|rg|RG)$/;
const IS_PATTERN = /\/[^ ]* (scn|SCN)$/;
/** In one row of pixels. */
const MOST_COLOURS = 10_000;

/** Answers the colour of a path of the page's own content. */
export function trueColours(pdf: PDFDocument, model: PageModel): (path: PathObject, paint: Paint) => RGB {
  const { sources, objects } = getPageDetails(model);
  const commandOf = ({ before }: ObjectDetail, paint: Paint) => before[`${paint}Command`];
  const commands = new Set<string>();
  for (const object of model.objects) {
    if (object.kind !== 'path') continue;
    for (const paint of ['fill', 'stroke'] as const) {
      const command = commandOf(objects.get(object.id)!, paint);
      if (object.paint[paint] && !IS_KNOWN.test(command) && !IS_PATTERN.test(command)) commands.add(command);
    }
  }
  const asked = [...commands].slice(0, MOST_COLOURS);
  const painted = asked.length > 0 ? attempt(() => paintCommands(pdf, sources[0]!.resources, asked)) : undefined;
  const known = new Map(painted?.map((colour, index) => [asked[index]!, colour]));
  return (path, paint) => known.get(commandOf(objects.get(path.id)!, paint)) ?? path[paint];
}

/** Each command sets a colour, for filling or for drawing lines. */
function paintCommands(pdf: PDFDocument, resources: PDFObject, commands: string[]): RGB[] {
  return destroyAfter(scratchDocument(), scratch => {
    const objects = copier(pdf, scratch, { tolerant: true });
    const isForLines = (command: string) => /[A-Z]$/.test(command);
    const pixel = (x: number, isLine: boolean) => (isLine ? `${x + 0.5} 0 m ${x + 0.5} 1 l S` : `${x} 0 1 1 re f`);
    const content = commands.map((command, x) => `${command} ${pixel(x, isForLines(command))}\n`);
    const page = scratch.addObject({ Type: 'Page', MediaBox: [0, 0, commands.length, 1], Resources: {} });
    page.put('Contents', scratch.addStream(latinBytes(content.join('')), {}));
    const spaces = get(resources, 'ColorSpace');
    if (isPresent(spaces)) page.get('Resources').put('ColorSpace', objects.copy(spaces));
    // Of a file for print, it says what the inks look like.
    const intents = get(catalogOf(pdf), 'OutputIntents');
    if (isPresent(intents)) catalogOf(scratch).put('OutputIntents', objects.copy(intents));
    scratch.insertPage(0, page);
    return destroyAfter(scratch.loadPage(0), loaded =>
      paintedColours(commands.length, device => loaded.runPageContents(device, mupdf.Matrix.identity)),
    );
  });
}
