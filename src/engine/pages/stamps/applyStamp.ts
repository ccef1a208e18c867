// Puts a stamp on pages: a form for each, drawn by a stream that is kept apart from the page's own.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import type { StampKind, StampSpec } from '../../../shared/operations/pageStamps';
import { ownResourceList } from '../../base/dictionaries';
import { randomHex } from '../../base/random';
import { TooDamagedError } from '../../content/changing/enclose';
import { STAMP_JSON_KEY, STAMP_KEY, STAMP_PREFIX, STAMP_SPEC_KEY } from '../../content/changing/ownMarks';
import { ContentsEditor, stampIdOf } from '../../content/changing/stampedContents';
import { matrixString } from '../../content/syntax/numberText';
import { serializeNumber } from '../../content/syntax/operands';
import { imageHeaders } from '../../images/imageHeader';
import { imageOf, uprightMatrix } from '../../images/openImage';
import { addImageSafe, resourceFingerprint } from '../../resources/undoSafe';
import { LineWriter } from '../../annots/drawing/LineWriter';
import { cropBox, mediaBox, pageRotation, userUnit, visualSizeInPoints, visualToPage } from '../geometry/pageBoxes';
import type { FontBook } from './FontBook';
import { KIND_NAME, stampsOn } from './placedStamps';
import {
  backgroundBody,
  headerFooterBody,
  watermarkBody,
  type StampBody,
  type StampedPage,
  type StampImage,
} from './stampBodies';
import { storedSpec, type PlaceInRun } from './stampSpec';

export interface StampContext {
  /** By page index. */
  labels: string[];
  fonts: FontBook;
  /** For previews: where in a longer run the first of the pages stands. */
  numbering?: Omit<PlaceInRun, 'label'>;
}

export function newStampId(): string {
  return Date.now().toString(36) + (parseInt(randomHex(8), 16) % 1_000_000).toString(36);
}

/** `spec` has been validated. Pages that can't be stamped are named all at once, so that they can be left out. */
export function applyStamp(pdf: PDFDocument, indices: number[], spec: StampSpec, context: StampContext, id: string): void {
  const { labels, fonts, numbering: { position, count } = { position: 0, count: indices.length } } = context;
  const description = pdf.addObject({ [STAMP_JSON_KEY]: pdf.newString(JSON.stringify(storedSpec(spec))) });
  const image = spec.kind === 'watermark' && spec.image ? addImage(pdf, new Uint8Array(spec.image)) : undefined;
  const editor = new ContentsEditor(pdf);

  function bodyOn(page: StampedPage, place: PlaceInRun): StampBody {
    if (spec.kind === 'header-footer') return headerFooterBody(spec, page, place);
    return spec.kind === 'watermark' ? watermarkBody(spec, page, image) : backgroundBody(spec, page);
  }

  function stampPage(index: number, offset: number): void {
    const page = pdf.findPage(index);
    const writer = new LineWriter();
    const body = bodyOn(
      { size: visualSizeInPoints(page), fonts, writer },
      { position: position + offset, count, label: labels[index]! },
    );
    const fontList = pdf.newDictionary();
    writer.enterFonts(fontList, fonts);
    const form = pdf.addStream(`q ${fromPoints(page)}\n${body.content}Q\n`, {
      Type: 'XObject',
      Subtype: 'Form',
      BBox: mediaBox(page),
      Resources: { ...body.resources, Font: fontList },
      [STAMP_KEY]: { Kind: KIND_NAME[spec.kind], Id: pdf.newString(id), [STAMP_SPEC_KEY]: description },
    });
    ownResourceList(pdf, page, 'XObject').put(STAMP_PREFIX + id, form);
    drawOnPage(editor, page, id, spec.kind, body.artifact);
  }

  const tooDamaged: number[] = [];
  indices.forEach((index, offset) => {
    try {
      stampPage(index, offset);
    } catch (error) {
      if (!(error instanceof TooDamagedError)) throw error;
      tooDamaged.push(...error.pageNumbers);
    }
  });
  if (tooDamaged.length > 0) throw new TooDamagedError(tooDamaged);
}

/** The operations after which one draws in points of the page as shown. */
function fromPoints(page: PDFObject): string {
  const turn = `${matrixString(visualToPage(pageRotation(page), cropBox(page)))} cm`;
  // Three decimals are too few for a large unit.
  const scale = serializeNumber(Number((1 / userUnit(page)).toPrecision(6)));
  return userUnit(page) === 1 ? turn : `${turn} ${scale} 0 0 ${scale} 0 0 cm`;
}

function drawOnPage(editor: ContentsEditor, page: PDFObject, id: string, kind: StampKind, artifact: string): void {
  const role = kind === 'background' ? 'Behind' : 'Front';
  const stream = editor.stream(`q /Artifact ${artifact} BDC /${STAMP_PREFIX}${id} Do EMC Q\n`, role, id);
  const contents = editor.read(page);
  if (role === 'Behind') contents.behind.splice(backgroundsBelow(page, contents.behind), 0, stream);
  else contents.front.push(stream);
  editor.write(page, contents);
}

/** How many backgrounds are drawn first. A new one goes upon them, and beneath earlier watermarks, which it would hide. */
function backgroundsBelow(page: PDFObject, behind: PDFObject[]): number {
  const backgrounds = new Set(stampsOn(page).flatMap(stamp => (stamp.kind === 'background' ? stamp.id : [])));
  const first = behind.findIndex(stream => !backgrounds.has(stampIdOf(stream)));
  return first < 0 ? behind.length : first;
}

function addImage(pdf: PDFDocument, bytes: Uint8Array): StampImage {
  const upright = uprightMatrix(imageHeaders(bytes)[0]?.orientation ?? 1);
  const image = attempt(() => imageOf(bytes));
  if (!image) throw new Error('This file cannot be used as a watermark. Choose a PNG or JPEG image.');
  return destroyAfter(image, () => {
    const stored = image.getHeight() / image.getWidth();
    return {
      object: addImageSafe(pdf, image, resourceFingerprint(bytes)),
      upright,
      aspect: upright[0] === 0 ? 1 / stored : stored,
    };
  });
}
