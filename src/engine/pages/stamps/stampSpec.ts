// What a stamp's settings must be, and the texts that they give on each page.
import { clamp } from '../../../shared/clamp';
import {
  HEADER_SLOTS,
  type BatesNumbering,
  type HeaderFooterSpec,
  type HeaderSlot,
  type StampColor,
  type StampSpec,
  type StoredStampSpec,
  type WatermarkSpec,
} from '../../../shared/operations/pageStamps';

const TOKEN = /\{(page|pages|label|date|filename|bates)\}/g;

/** A page's place in the run of stamped pages. */
export interface PlaceInRun {
  /** From 0. */
  position: number;
  count: number;
  label: string;
}

const isBetween = (value: number, least: number, most: number) => Number.isFinite(value) && value >= least && value <= most;

function demand(holds: unknown, complaint: string): void {
  if (!holds) throw new Error(complaint);
}

export function validateSpec(spec: StampSpec): void {
  if (spec.kind === 'header-footer') return validateHeaderFooter(spec);
  if (spec.kind === 'watermark') return validateWatermark(spec);
  demand(spec.kind === 'background', 'Choose a header and footer, a watermark or a background.');
  validateColor(spec.color);
  validateOpacity(spec.opacity ?? 1);
}

function validateHeaderFooter(spec: HeaderFooterSpec): void {
  demand(isBetween(spec.size, 4, 96), 'Text size must be between 4 and 96 points.');
  validateColor(spec.color);
  const { left, right, top, bottom } = spec.margins;
  demand(
    [left, right, top, bottom].every(margin => isBetween(margin, 0, 400)),
    'Margins must be between 0 and 400 points.',
  );
  demand(usedSlots(spec).length > 0, 'Type the header or footer text.');
}

function validateWatermark({ text, image, opacity, rotation, size, scale, color }: WatermarkSpec): void {
  demand(text?.trim() || image, 'Type the watermark text or choose an image.');
  validateOpacity(opacity);
  demand(Number.isFinite(rotation), 'Rotation must be a number.');
  demand(size === undefined || isBetween(size, 4, 500), 'Text size must be between 4 and 500 points.');
  demand(scale === undefined || isBetween(scale, 0.05, 1), 'Image size must be between 5% and 100% of the page width.');
  validateColor(color);
}

function validateOpacity(opacity: number): void {
  demand(opacity > 0 && opacity <= 1, 'Opacity must be between 1% and 100%.');
}

function validateColor(color: StampColor | undefined): void {
  if (color === undefined) return;
  demand(
    Array.isArray(color) && color.length === 3 && color.every(part => isBetween(part, 0, 1)),
    'Colour values must be between 0 and 1.',
  );
}

export function usedSlots({ texts }: HeaderFooterSpec): HeaderSlot[] {
  return HEADER_SLOTS.filter(slot => texts[slot]?.trim());
}

/** Other braces stay, and so do tokens inside the values. */
export function expandTokens(template: string, spec: HeaderFooterSpec, { position, count, label }: PlaceInRun): string {
  const start = Math.trunc(spec.startNumber ?? 1);
  const values: Record<string, string | number> = {
    page: start + position,
    pages: start + count - 1,
    label,
    date: spec.dateText ?? '',
    filename: spec.fileName ?? '',
    bates: spec.bates ? batesNumber(spec.bates, position) : '',
  };
  return template.replace(TOKEN, (_, token: string) => String(values[token]));
}

function batesNumber({ prefix = '', start, digits, suffix = '' }: BatesNumbering, position: number): string {
  const length = clamp(Math.trunc(digits || 6), 1, 12);
  return prefix + String(Math.trunc(start) + position).padStart(length, '0') + suffix;
}

/** A Mac sets accents apart in the names of files, and text may bring tabs and narrow blanks along, which few fonts have. */
export const settable = (text: string) => text.normalize('NFC').replace(/\s/g, ' ');

export function storedSpec(spec: StampSpec): StoredStampSpec {
  // The texts may show neither, and every update brings both anew.
  if (spec.kind === 'header-footer') return { ...spec, fileName: undefined, dateText: undefined };
  if (spec.kind !== 'watermark') return spec;
  const { image, ...settings } = spec;
  return image ? { ...settings, hasImage: true } : settings;
}
