// The tool in hand, the style of each tool, which outlasts the run, and the stamp to place.
import { create } from 'zustand';
import type { RGB } from '../../../../shared/operations/annots';
import { readPreference, writePreference } from '../../../kit/preferences';

export interface ToolStyle {
  color: RGB;
  fill: RGB | null;
  width: number;
  opacity: number;
  fontSize: number;
  dashed: boolean;
}
export type StampChoice = { label: string; icon: string; color: RGB } | { label: string; imageId: string };

const STORAGE_KEY = 'pellix.comment.toolStyles.v1';
const RED: RGB = [0.83, 0.13, 0.15];
const PLAIN: ToolStyle = { color: RED, fill: null, width: 1, opacity: 1, fontSize: 12, dashed: false };
const SHAPE: ToolStyle = { ...PLAIN, width: 1.5 };

export const DEFAULT_STYLES = {
  select: SHAPE,
  highlight: { ...PLAIN, color: [1, 0.85, 0.2] },
  underline: { ...PLAIN, color: [0.1, 0.55, 0.22] },
  strike: PLAIN,
  squiggly: { ...PLAIN, color: [0.2, 0.4, 0.9] },
  note: { ...PLAIN, color: [1, 0.82, 0.1] },
  textbox: { ...PLAIN, color: [0, 0, 0], width: 0 },
  callout: { ...PLAIN, fill: [1, 1, 1], fontSize: 11 },
  rect: SHAPE,
  ellipse: SHAPE,
  line: SHAPE,
  arrow: SHAPE,
  polyline: SHAPE,
  polygon: SHAPE,
  cloud: SHAPE,
  ink: { ...PLAIN, color: [0.12, 0.3, 0.85], width: 2 },
  stamp: { ...PLAIN, color: [0.16, 0.35, 0.8] },
} satisfies Record<string, ToolStyle>;

export type ToolId = keyof typeof DEFAULT_STYLES;
type Styles = Record<ToolId, ToolStyle>;

export const BUILTIN_STAMPS: Extract<StampChoice, { icon: string }>[] = [
  { icon: 'Approved', label: 'Approved', color: [0.09, 0.5, 0.2] },
  { icon: 'Draft', label: 'Draft', color: [0.16, 0.35, 0.8] },
  { icon: 'Confidential', label: 'Confidential', color: [0.75, 0.1, 0.12] },
  { icon: 'RECEIVED', label: 'Received', color: [0.16, 0.35, 0.8] },
  { icon: 'ForComment', label: 'For comment', color: [0.7, 0.35, 0.02] },
];

export const useTools = create<{ tool: ToolId; styles: Styles; stamp: StampChoice }>(() => ({
  tool: 'select',
  styles: DEFAULT_STYLES,
  stamp: BUILTIN_STAMPS[0]!,
}));

export function styleOf(tool: ToolId): ToolStyle {
  return useTools.getState().styles[tool];
}

export function setStyle(tool: ToolId, patch: Partial<ToolStyle>): void {
  const styles = { ...useTools.getState().styles, [tool]: { ...styleOf(tool), ...patch } };
  useTools.setState({ styles });
  writePreference(STORAGE_KEY, JSON.stringify(styles));
}

export function loadStyles(): void {
  try {
    useTools.setState({ styles: parseStyles(readPreference(STORAGE_KEY) ?? '{}') });
  } catch {
    useTools.setState({ styles: DEFAULT_STYLES });
  }
}

const isNumberUpTo = (most: number, value: unknown): value is number => typeof value === 'number' && value >= 0 && value <= most;
const isColor = (value: unknown): value is RGB =>
  Array.isArray(value) && value.length === 3 && value.every(part => isNumberUpTo(1, part));

/** A field that makes no sense keeps its default. */
export function parseStyles(text: string): Styles {
  const stored: Partial<Record<ToolId, Record<string, unknown> | null>> | null = JSON.parse(text);
  const styles: Styles = { ...DEFAULT_STYLES };
  for (const [tool, usual] of Object.entries(styles) as [ToolId, ToolStyle][]) {
    const { color, fill, width, opacity, fontSize, dashed } = stored?.[tool] ?? {};
    styles[tool] = {
      color: isColor(color) ? color : usual.color,
      fill: fill === null || isColor(fill) ? fill : usual.fill,
      width: isNumberUpTo(Number.MAX_VALUE, width) ? width : usual.width,
      opacity: isNumberUpTo(1, opacity) ? opacity : usual.opacity,
      fontSize: isNumberUpTo(Number.MAX_VALUE, fontSize) && fontSize > 0 ? fontSize : usual.fontSize,
      dashed: typeof dashed === 'boolean' ? dashed : usual.dashed,
    };
  }
  return styles;
}
