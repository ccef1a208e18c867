// One reading of one page: what the walks through its content and through its forms gather together.
import type { PDFDocument, PDFObject } from 'mupdf';
import { IDENTITY, transformRect, type Rect } from '../base/geometry';
import { resolveFont } from '../fonts/resolveFont';
import type { ResolvedFont } from '../fonts/types';
import type { PageModel } from './model';
import type { PageBudget } from './PageBudget';
import { placeOf, type ContentSource, type ObjectDetail } from './pageDetails';

export interface ReadingOptions {
  /** A form finds what its own resources lack in those of the content that draws it. */
  formsBorrow?: boolean;
  /** The form of a soft mask becomes a source where it is set, and what it draws is among the details. */
  entersMasks?: boolean;
  /** Answers the font by which text is cut into glyphs and measured. */
  adjustFont?: (font: ResolvedFont, ref: PDFObject) => ResolvedFont;
  /** Gets a generous box around a run, on the page as shown. A run that it refuses has no glyphs, which saves most of the time. */
  needsGlyphs?: (box: Rect) => boolean;
  /** Gets the box around a path, on the page as shown. One that it refuses is left out, unless a pattern paints it. */
  needsPath?: (box: Rect) => boolean;
  /** Leaves out the content that sets a clip again. Only who writes objects anew needs that, and a page may have clips of many points. */
  withoutClips?: boolean;
}

export class PageReading {
  readonly sources: ContentSource[] = [];
  /** In paint order. */
  readonly details: ObjectDetail[] = [];
  private readonly warned = new Set<string>();
  private lastScope = 0;

  /** `pageKey` tells the page from the document's others, wherever it is moved. */
  constructor(
    private readonly doc: PDFDocument,
    private readonly pageKey: string,
    readonly model: PageModel,
    readonly budget: PageBudget,
    readonly maxFormDepth: number,
    readonly options: ReadingOptions = {},
  ) {}

  /** The crop box, which a file may state by any two opposite corners. */
  get wholePage(): Rect {
    return transformRect(this.model.cropBox, IDENTITY);
  }

  nextScope(): number {
    return ++this.lastScope;
  }

  /** Once for each text. */
  warn(text: string): void {
    if (this.warned.has(text)) return;
    this.warned.add(text);
    this.addWarning(text);
  }

  enter(source: ContentSource): void {
    this.sources.push(source);
    for (const warning of source.parsed.warnings) this.addWarning(`${source.tag}: ${warning}`);
  }

  /** Resolves a font of a source's resources, and lists it in the model. */
  useFont(ref: PDFObject, resName: string, source: ContentSource): ResolvedFont {
    const font = resolveFont(this.doc, ref, resName, `${this.pageKey}/${placeOf(source, resName)}`);
    if (!this.model.fonts.has(font.info.key)) {
      this.budget.spend('fontEntries', font.entryCount);
      this.budget.spend('bytes', font.info.key.length);
      this.model.fonts.set(font.info.key, font.info);
    }
    return this.options.adjustFont?.(font, ref) ?? font;
  }

  private addWarning(text: string): void {
    this.budget.spend('warnings');
    this.budget.spend('bytes', text.length);
    this.model.warnings.push(text);
  }
}
