// What the window is told of a page's paragraphs. Glyphs stay behind: copying them would take longer than finding the paragraphs.
import type { PageParagraphs } from '../../shared/operations/text';
import type { ParagraphRun } from '../../shared/text/paragraphs';
import type { TextRun } from '../content/model';
import type { PageState } from './pageState';
import { layoutBasis } from './paragraphs/layoutBasis';
import { fontStyle, letterSpacing } from './paragraphs/runs';

export function describePage({ revision, model, paragraphs }: PageState): PageParagraphs {
  return {
    revision,
    paragraphs: paragraphs.map(paragraph => ({
      ...paragraph,
      lines: paragraph.lines.map(line => ({ ...line, runs: line.runs.map(describeRun) })),
    })),
    fonts: Array.from(model.fonts.values(), font => ({ key: font.key, baseName: font.baseName, ...fontStyle(font) })),
    userToPage: model.userToPage,
    rotate: model.rotate,
    layoutToPage: layoutBasis(model).layoutToPage,
  };
}

function describeRun(run: TextRun): ParagraphRun {
  const { id, fontKey, userSize, userScale, fill, textMatrix, markedContent } = run;
  const charSpacing = letterSpacing(run) === 0 ? 0 : run.charSpacing;
  return { id, fontKey, userSize, userScale, charSpacing, fill, textMatrix, markedContent };
}
