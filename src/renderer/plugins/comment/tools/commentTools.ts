// The tools of the Comment mode, in the order of its toolbar.
import {
  ArrowUpRight,
  Circle,
  Cloud,
  Highlighter,
  MessageSquareQuote,
  Minus,
  MousePointer2,
  PenLine,
  Pentagon,
  Spline,
  Square,
  Stamp,
  StickyNote,
  Strikethrough,
  Type,
  Underline,
  Waves,
  type LucideIcon,
} from 'lucide-react';
import type { AnnotationSummary, AnnotationType } from '../../../../shared/operations/annots';
import { isArrow, isCallout, isCloud } from '../../../services/annotations/store/descriptions';
import type { ToolId } from './toolStore';

/** What can be chosen before anything is drawn, beside the colour and the opacity. */
type StyleOption = 'fontSize' | 'fill' | 'width';

interface CommentTool {
  title: string;
  icon: LucideIcon;
  cursor: string;
  makes: AnnotationType | null;
  /** Nothing for a tool without any style. */
  options: StyleOption[] | null;
}

export const COMMENT_TOOLS: Record<ToolId, CommentTool> = {
  select: { title: 'Select', icon: MousePointer2, cursor: 'default', makes: null, options: null },
  highlight: { title: 'Highlight text', icon: Highlighter, cursor: 'text', makes: 'Highlight', options: [] },
  underline: { title: 'Underline text', icon: Underline, cursor: 'text', makes: 'Underline', options: [] },
  strike: { title: 'Strike through text', icon: Strikethrough, cursor: 'text', makes: 'StrikeOut', options: [] },
  squiggly: { title: 'Squiggly underline', icon: Waves, cursor: 'text', makes: 'Squiggly', options: [] },
  note: { title: 'Sticky note', icon: StickyNote, cursor: 'crosshair', makes: 'Text', options: [] },
  textbox: { title: 'Add text', icon: Type, cursor: 'text', makes: 'FreeText', options: ['fontSize'] },
  callout: {
    title: 'Callout',
    icon: MessageSquareQuote,
    cursor: 'crosshair',
    makes: 'FreeText',
    options: ['fontSize', 'fill', 'width'],
  },
  rect: { title: 'Rectangle', icon: Square, cursor: 'crosshair', makes: 'Square', options: ['fill', 'width'] },
  ellipse: { title: 'Ellipse', icon: Circle, cursor: 'crosshair', makes: 'Circle', options: ['fill', 'width'] },
  line: { title: 'Line', icon: Minus, cursor: 'crosshair', makes: 'Line', options: ['width'] },
  arrow: { title: 'Arrow', icon: ArrowUpRight, cursor: 'crosshair', makes: 'Line', options: ['width'] },
  polyline: { title: 'Polyline', icon: Spline, cursor: 'crosshair', makes: 'PolyLine', options: ['width'] },
  polygon: { title: 'Polygon', icon: Pentagon, cursor: 'crosshair', makes: 'Polygon', options: ['fill', 'width'] },
  cloud: { title: 'Cloud', icon: Cloud, cursor: 'crosshair', makes: 'Polygon', options: ['fill', 'width'] },
  ink: { title: 'Draw', icon: PenLine, cursor: 'crosshair', makes: 'Ink', options: ['width'] },
  stamp: { title: 'Stamp', icon: Stamp, cursor: 'copy', makes: 'Stamp', options: null },
};

/** The tool that makes such an annotation. */
export function toolFor(item: AnnotationSummary): ToolId | undefined {
  if (isArrow(item)) return 'arrow';
  if (isCloud(item)) return 'cloud';
  if (isCallout(item)) return 'callout';
  return (Object.keys(COMMENT_TOOLS) as ToolId[]).find(tool => COMMENT_TOOLS[tool].makes === item.type);
}
