// The images that pages draw: where, how large, and to how many pixels each may come down.
import type { PDFDocument } from 'mupdf';
import type { ImagePath } from '../../shared/operations/optimize';
import type { ReduceSettings } from '../../shared/reduceSettings';
import { n } from '../base/pdfObjects';
import { interpretPage } from '../content/interpretPage';
import { flattenObjects, type ImageObject } from '../content/model';

const MOST_PATHS = 64;

export interface PixelSize {
  width: number;
  height: number;
}

/** In points: the largest at which any of its drawings shows an image. */
interface DrawnSize {
  drawnWidth: number;
  drawnHeight: number;
}

export interface ImageUsage extends PixelSize, DrawnSize, Pick<ImageObject, 'objNum' | 'filter' | 'bpc' | 'hasSMask' | 'isMask'> {
  paths: ImagePath[];
}

/** Adds to `usages`, which go by object number. */
export function collectPageImages(pdf: PDFDocument, pageIndex: number, usages: Map<number, ImageUsage>): void {
  const unit = n(pdf.findPage(pageIndex).get('UserUnit'), 1);
  for (const object of flattenObjects(interpretPage(pdf, pageIndex, { fallback: false }).objects)) {
    if (object.kind !== 'image') continue;
    const { objNum, width, height, filter, bpc, hasSMask, isMask, ctm, formPath, resName } = object;
    const usage = usages.get(objNum) ?? {
      objNum,
      width,
      height,
      filter,
      bpc,
      hasSMask,
      isMask,
      drawnWidth: 0,
      drawnHeight: 0,
      paths: [],
    };
    usage.drawnWidth = Math.max(usage.drawnWidth, unit * Math.hypot(ctm[0], ctm[1]));
    usage.drawnHeight = Math.max(usage.drawnHeight, unit * Math.hypot(ctm[2], ctm[3]));
    if (usage.paths.length < MOST_PATHS) usage.paths.push({ pageIndex, formPath, resName });
    usages.set(objNum, usage);
  }
}

function effectiveDpi({ width, height, drawnWidth, drawnHeight }: PixelSize & DrawnSize): number {
  return Math.min(width / (drawnWidth / 72), height / (drawnHeight / 72));
}

/** None for an image that keeps its pixels. */
export function downsampleSize(
  image: PixelSize & DrawnSize,
  { thresholdDpi, targetDpi }: Pick<ReduceSettings, 'thresholdDpi' | 'targetDpi'>,
): PixelSize | undefined {
  const resolution = effectiveDpi(image);
  if (!Number.isFinite(resolution) || resolution <= thresholdDpi) return undefined;
  const scaled = (pixels: number) => Math.max(1, Math.round((pixels * targetDpi) / resolution));
  const [width, height] = [scaled(image.width), scaled(image.height)];
  return width < image.width && height < image.height ? { width, height } : undefined;
}
