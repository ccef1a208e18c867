// Arguments and results of the operations on page stamps: headers and footers, watermarks, backgrounds.
// Lengths are points of the page as shown.
import { ARABIC_FAMILY } from '../text/fontNames';
import type { OnDocument, OnPage } from './core';
import type { OnPages, OnPagesOrAll, PageOpResult } from './onPages';

/** Measured inward from the edges of the page as shown. */
export interface Margins {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export const HEADER_SLOTS = ['topLeft', 'topCenter', 'topRight', 'bottomLeft', 'bottomCenter', 'bottomRight'] as const;
export type HeaderSlot = (typeof HEADER_SLOTS)[number];

export const STAMP_FAMILIES = ['Helvetica', 'Times', 'Courier', ARABIC_FAMILY] as const;
export type StampFamily = (typeof STAMP_FAMILIES)[number];

/** Each from 0 to 1. */
export type StampColor = [red: number, green: number, blue: number];

export interface BatesNumbering {
  prefix?: string;
  start: number;
  /** From 1 to 12; 6 by default. */
  digits?: number;
  suffix?: string;
}

interface AnyStampSpec {
  /** No page was spared. Those that have come since are meant, too, when the stamp is updated. */
  everyPage?: boolean;
}

export interface HeaderFooterSpec extends AnyStampSpec {
  kind: 'header-footer';
  /** With the tokens {page}, {pages}, {label}, {date}, {filename} and {bates}. */
  texts: Partial<Record<HeaderSlot, string>>;
  font: StampFamily;
  size: number;
  bold?: boolean;
  italic?: boolean;
  color?: StampColor;
  margins: Margins;
  /** The number of the first stamped page. */
  startNumber?: number;
  dateText?: string;
  /** The window's name for the way in which that date is written, for when the stamp is updated. */
  dateFormat?: string;
  fileName?: string;
  bates?: BatesNumbering;
  direction?: 'auto' | 'ltr' | 'rtl';
}

export interface WatermarkSpec extends AnyStampSpec {
  kind: 'watermark';
  text?: string;
  /** A PNG or JPEG file. */
  image?: ArrayBuffer | Uint8Array;
  font?: StampFamily;
  bold?: boolean;
  size?: number;
  color?: StampColor;
  opacity: number;
  /** In degrees, counter-clockwise. */
  rotation: number;
  /** The centre, in fractions of the page's width and height from its lower left corner. */
  position?: { x: number; y: number };
  /** The picture's width as a share of the page's. */
  scale?: number;
  behind?: boolean;
}

export interface BackgroundSpec extends AnyStampSpec {
  kind: 'background';
  color?: StampColor;
  opacity?: number;
}

export type StampSpec = HeaderFooterSpec | WatermarkSpec | BackgroundSpec;
export type StampKind = StampSpec['kind'];

/** What the document keeps of a stamp's settings: everything but a watermark's picture, and a header's file name and date. */
export type StoredStampSpec = HeaderFooterSpec | (Omit<WatermarkSpec, 'image'> & { hasImage?: boolean }) | BackgroundSpec;

export interface StampInfo {
  id: string;
  kind: StampKind;
  /** Only the kind, when what was stored cannot be read. */
  spec: StoredStampSpec | { kind: StampKind };
  /** The pages that carry it, in their order. */
  pageIds: number[];
}

export interface StampPreviewArgs extends OnPage {
  spec: StampSpec;
  /** Pixels a point, up to 4. */
  scale: number;
  replaceId?: string;
  /** The page's place, from 0, in a run of `count` stamped pages. */
  position?: number;
  count?: number;
}

export interface StampOperations {
  /** The stamp `replaceId` leaves every page first. */
  'pages.stamp'(args: OnPagesOrAll & { spec: StampSpec; replaceId?: string }): PageOpResult & { stampId: string };
  /** Fails with NOTHING_TO_REMOVE when no page carries such a stamp. */
  'pages.removeStamps'(args: OnPagesOrAll & { ids?: string[]; kind?: StampKind }): PageOpResult & { removedFrom: number };
  'pages.listStamps'(args: OnDocument): StampInfo[];
  /** The ids of those pages that paint most of their sheet, so that a background hardly shows. */
  'pages.hidingBackground'(args: OnPages): number[];
  /** The ids of those pages on which this header or footer lies on something else, or on a ground of nearly its own colour. */
  'pages.overprinted'(args: OnPages & { stampId: string }): number[];
  /** Opaque RGBA. */
  'pages.stampPreview'(args: StampPreviewArgs): { pixels: Uint8ClampedArray<ArrayBuffer>; width: number; height: number };
}
