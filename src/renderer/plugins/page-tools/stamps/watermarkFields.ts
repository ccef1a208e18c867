// What the watermark dialog holds: its first values, and the stamp that they describe.
import type { WatermarkSpec } from '../../../../shared/operations/pageStamps';
import type { FileToInsert } from '../../../services/pages/commands/sourceFiles';
import { isBetween, LEAST_TEXT_SIZE, storedOr, storedPercent, storedTextStyle, textStyleSpec, type TextStyle } from './textStyle';

/** In fractions of the page from its lower left corner. */
export const POSITIONS = [
  { label: 'Top left', x: 0.25, y: 0.8 },
  { label: 'Top', x: 0.5, y: 0.8 },
  { label: 'Top right', x: 0.75, y: 0.8 },
  { label: 'Left', x: 0.25, y: 0.5 },
  { label: 'Centre', x: 0.5, y: 0.5 },
  { label: 'Right', x: 0.75, y: 0.5 },
  { label: 'Bottom left', x: 0.25, y: 0.2 },
  { label: 'Bottom', x: 0.5, y: 0.2 },
  { label: 'Bottom right', x: 0.75, y: 0.2 },
] as const;
export type Position = (typeof POSITIONS)[number];

export const MOST_WATERMARK_SIZE = 500;

export interface WatermarkFields extends TextStyle {
  source: 'text' | 'image';
  text: string;
  picture?: FileToInsert;
  /** In per cent of the page's width. */
  pictureWidth: number;
  /** In per cent. */
  opacity: number;
  /** In degrees, as typed. */
  rotation: string;
  position: Position;
  behind: boolean;
}

export const INITIAL_WATERMARK: WatermarkFields = {
  source: 'text',
  text: 'CONFIDENTIAL',
  font: 'Helvetica',
  size: '64',
  bold: true,
  color: '#c0392b',
  pictureWidth: 50,
  opacity: 25,
  rotation: '45',
  position: POSITIONS[4],
  behind: false,
};

/** Null while the fields describe no watermark. */
export function watermarkSpec(fields: WatermarkFields): WatermarkSpec | null {
  const { source, text, picture, size, position } = fields;
  const rotation = Number(fields.rotation);
  const hasContent = source === 'text' ? text.trim() && isBetween(size, LEAST_TEXT_SIZE, MOST_WATERMARK_SIZE) : picture;
  if (!hasContent || !Number.isFinite(rotation)) return null;
  return {
    kind: 'watermark',
    ...(source === 'text' ? { text } : { image: picture?.bytes }),
    ...textStyleSpec(fields),
    opacity: fields.opacity / 100,
    rotation,
    scale: fields.pictureWidth / 100,
    position: { x: position.x, y: position.y },
    behind: fields.behind,
  };
}

/** A picture is not stored with the settings, so the dialog of a picture watermark waits for one to be chosen. */
export function storedWatermark(stored: Partial<WatermarkSpec> & { hasImage?: boolean }): WatermarkFields {
  const initial = INITIAL_WATERMARK;
  const isNear = (place: Position, axis: 'x' | 'y') => Math.abs(place[axis] - storedOr(stored.position?.[axis], 0.5)) <= 0.01;
  return {
    ...storedTextStyle(stored, initial),
    source: stored.hasImage ? 'image' : 'text',
    text: storedOr(stored.text, '') || initial.text,
    pictureWidth: storedPercent(stored.scale, initial.pictureWidth),
    opacity: storedPercent(stored.opacity, initial.opacity),
    rotation: String(storedOr(stored.rotation, Number(initial.rotation))),
    position: POSITIONS.find(place => isNear(place, 'x') && isNear(place, 'y')) ?? initial.position,
    behind: storedOr(stored.behind, initial.behind),
  };
}
