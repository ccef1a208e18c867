// Turns a shaped document into the bytes of a Word file.
import type { IStylesOptions } from 'docx';
import type { WordFile } from '../../../shared/operations/word';
import { BLACK } from '../../base/colours';
import { stretches } from '../../base/groups';
import type { LetterWidths } from '../fit/LetterWidths';
import { noteParagraphsOf, paragraphsOf } from '../measures/blocks';
import { headerEnd } from '../structure/runningLines';
import type { ShapedDocument } from '../structure/shapeDocument';
import { Body } from './Body';
import { Hyphens } from './Hyphens';
import { addFootnotes } from './footnotes';
import { numbering } from './numbering';
import { geometryOf } from './pageGeometry';
import { sectionOptions } from './sections';
import { halfPoints, hex, xmlSafe } from './units';
import type { Writer } from './writer';

export interface WriteOptions {
  title: string;
  widths: LetterWidths;
  /** Awaited after each page. Its failure ends the writing. */
  step?(done: number, total: number): Promise<void>;
}

const AUTHOR = 'Pellix PDF';

export async function writeDocx(shaped: ShapedDocument, { title, widths, step }: WriteOptions): Promise<WordFile> {
  const { pages } = shaped;
  const docx = await import('docx');
  const writer: Writer = {
    docx,
    widths,
    hyphens: new Hyphens(pages.flatMap(page => [...paragraphsOf(page), ...noteParagraphsOf(page)])),
    footnotes: new Map(),
    counts: { pictures: 0, tables: 0, headings: 0 },
  };

  const body = new Body(writer);
  const groups = stretches(
    pages,
    (page, [first]) => Math.abs(page.width - first!.width) < 1 && Math.abs(page.height - first!.height) < 1,
  );
  let done = 0;
  for (const group of groups) {
    const geometry = geometryOf(group, headerEnd(shaped));
    for (const page of group) {
      body.addPage(page, geometry);
      await step?.(++done, pages.length);
    }
  }

  const document = new docx.Document({
    creator: AUTHOR,
    lastModifiedBy: AUTHOR,
    title: xmlSafe(title),
    description: '',
    styles: stylesOf(shaped),
    numbering: numbering(shaped.lists),
    ...(shaped.even && { evenAndOddHeaderAndFooters: true }),
    sections: body.sections.map(section => sectionOptions(writer, section, shaped)),
  });
  addFootnotes(document, writer);
  return { bytes: await docx.Packer.toArrayBuffer(document), ...writer.counts };
}

function stylesOf({ body, headings }: ShapedDocument): IStylesOptions {
  function heading(outlineLevel: number, usualScale: number) {
    const { font, size, bold, color } = headings[outlineLevel] ?? {
      ...body,
      size: body.size * usualScale,
      bold: true,
      color: BLACK,
    };
    return {
      run: { font: xmlSafe(font), size: halfPoints(size), bold, color: hex(color) },
      paragraph: { spacing: { before: 0, after: 0 }, keepNext: true, keepLines: true, outlineLevel },
    };
  }
  const document = {
    run: { font: xmlSafe(body.font), size: halfPoints(body.size) },
    paragraph: { spacing: { before: 0, after: 0, line: 240, lineRule: 'auto' as const } },
  };
  return { default: { document, heading1: heading(0, 1.6), heading2: heading(1, 1.4), heading3: heading(2, 1.2) } };
}
