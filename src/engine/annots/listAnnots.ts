// Describes a page's comments to the window. What MuPDF cannot read takes a default, and never fails a listing.
import type { PDFAnnotation, PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import type { PageInfo } from '../../shared/documents';
import { isTypewriterIntent, type AnnotationSummary } from '../../shared/operations/annots';
import type { Matrix } from '../base/geometry';
import { parsePdfDate } from '../base/pdfDate';
import { annotationsOf, get, nameOf, subtypeOf, textOf } from '../base/pdfObjects';
import type { Groups } from '../content/hiddenGroups';
import { fillSignKind, FLAG, hasFlag, isComment, isHidden, repliedId, toRGB, withPage } from './annotations';
import { calloutOf, shownRect, unitOf } from './placement';
import { textLookOf } from './textLook';

/** Redaction marks stand among the comments until they are applied. */
const isListed = (subtype: string) => subtype === 'Redact' || isComment(subtype);

type Details = Partial<AnnotationSummary>;

export function listAnnots(pdf: PDFDocument, { id: pageId, index: pageIndex }: PageInfo, layers: Groups): AnnotationSummary[] {
  if (!annotationsOf(pdf.findPage(pageIndex)).some(entry => isListed(subtypeOf(entry)))) return [];
  return withPage(pdf, pageIndex, page => {
    const toShown = page.getTransform();
    const comments = page.getAnnotations().filter(annot => isListed(annot.getType()));
    return comments.map(annot => summaryOf(annot, { pageId, pageIndex }, toShown, layers));
  });
}

function summaryOf(
  annot: PDFAnnotation,
  place: { pageId: number; pageIndex: number },
  toShown: Matrix,
  layers: Groups,
): AnnotationSummary {
  const dictionary = annot.getObject();
  const summary: AnnotationSummary = {
    id: dictionary.asIndirect(),
    ...place,
    type: annot.getType(),
    bounds: annot.getBounds(),
    contents: attempt(() => annot.getContents()) ?? '',
    author: when(annot.hasAuthor(), () => annot.getAuthor()) ?? '',
    subject: when(annot.hasSubject(), () => annot.getSubject()) ?? '',
    created: timeOf(dictionary, 'CreationDate'),
    modified: timeOf(dictionary, 'M'),
    color: toRGB(attempt(() => annot.getColor())),
    interiorColor: toRGB(when(annot.hasInteriorColor(), () => annot.getInteriorColor())),
    opacity: attempt(() => annot.getOpacity()) ?? 1,
    hidden: isHidden(dictionary, layers),
    locked: hasFlag(dictionary, FLAG.locked),
    rect: when(annot.hasRect(), () => shownRect(annot, toShown)),
    ...borderOf(annot, unitOf(toShown)),
    intent: nameOf(get(dictionary, 'IT')) || undefined,
    icon: annot.hasIcon() ? (attempt(() => annot.getIcon()) ?? '') : undefined,
    ...pointsOf(annot),
    ...(annot.getType() === 'FreeText' && textBoxOf(annot, toShown)),
    irt: repliedId(dictionary) || undefined,
    fillSign: fillSignKind(dictionary),
    isOpen: annot.hasOpen() ? (attempt(() => annot.getIsOpen()) ?? false) : undefined,
  };
  return Object.fromEntries(Object.entries(summary).filter(([, value]) => value !== undefined)) as AnnotationSummary;
}

function borderOf(annot: PDFAnnotation, unit: number): Details {
  const borderEffect = annot.hasBorderEffect() ? (attempt(() => annot.getBorderEffect()) ?? 'None') : undefined;
  if (!annot.hasBorder()) return { borderEffect };
  const dashes = attempt(() => annot.getBorderDashPattern());
  return {
    borderWidth: (attempt(() => annot.getBorderWidth()) ?? 1) * unit,
    borderStyle: attempt(() => annot.getBorderStyle()) ?? 'Solid',
    dashes: dashes?.length ? dashes.map(length => length * unit) : undefined,
    borderEffect,
  };
}

function pointsOf(annot: PDFAnnotation): Details {
  return {
    quads: when(annot.hasQuadPoints(), () => annot.getQuadPoints()),
    vertices: when(annot.hasVertices(), () => annot.getVertices()),
    line: when(annot.hasLine(), () => annot.getLine() as Details['line']),
    lineEndings: when(annot.hasLineEndingStyles(), () => annot.getLineEndingStyles()),
    ink: when(annot.hasInkList(), () => annot.getInkList()),
  };
}

function textBoxOf(annot: PDFAnnotation, toShown: Matrix): Details {
  const dictionary = annot.getObject();
  const callout = calloutOf(dictionary, toShown).slice(0, 3);
  const hasCallout = callout.length > 1 && !isTypewriterIntent(nameOf(get(dictionary, 'IT')));
  const look = textLookOf(annot, unitOf(toShown));
  return {
    callout: hasCallout ? callout : undefined,
    font: look.font,
    fontSize: look.size * unitOf(toShown),
    textColor: look.color,
    align: look.align,
  };
}

/** Programs that leave out the zone mostly write what the clock on the wall shows. */
function timeOf(dictionary: PDFObject, key: 'CreationDate' | 'M'): number | undefined {
  const time = Date.parse(parsePdfDate(textOf(get(dictionary, key)), { isLocal: true }) ?? '');
  return time > 0 ? time : undefined;
}

function when<Value>(hasIt: boolean, read: () => Value): Value | undefined {
  return hasIt ? attempt(read) : undefined;
}
