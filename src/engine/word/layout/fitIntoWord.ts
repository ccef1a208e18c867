// Scales a page down that is larger than a page of Word can be: posters, and photos of a point for each pixel.
import type { Border, Box, PageLayout, Span, WordBlock, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';

/** Of a page in Word: 22 inches. */
const LONGEST_SIDE = 1584;

export function fitIntoWord(page: PageLayout): PageLayout {
  const scale = LONGEST_SIDE / Math.max(page.width, page.height);
  return scale < 1 ? scaled(page, scale) : page;
}

function scaled(page: PageLayout, scale: number): PageLayout {
  const boxOf = (box: Box) => box.map(edge => edge * scale) as Box;
  const spanOf = (span: Span) => span.map(edge => edge * scale) as Span;
  const all = (values: readonly number[]) => values.map(value => value * scale);
  const pictureOf = (picture: WordPicture): WordPicture => ({ ...picture, bbox: boxOf(picture.bbox) });
  const borderOf = ({ width, color }: Border): Border => ({ width: width * scale, color });

  function paragraphOf(paragraph: WordParagraph): WordParagraph {
    const { bbox, lines, leading, size, numberStop, rule, ground, marker, tabs, hang } = paragraph;
    return {
      ...paragraph,
      bbox: boxOf(bbox),
      leading: leading * scale,
      size: size * scale,
      lines: lines.map(line => ({
        ...line,
        bbox: boxOf(line.bbox),
        baseline: line.baseline * scale,
        runs: line.runs.map(run => ({
          ...run,
          size: run.size * scale,
          x0: run.x0 * scale,
          x1: run.x1 * scale,
          ...(run.xs && { xs: all(run.xs) }),
          ...(run.pitch && { pitch: run.pitch * scale }),
          ...(run.shows && { shows: { picture: pictureOf(run.shows.picture), below: run.shows.below * scale } }),
        })),
      })),
      ...(numberStop !== undefined && { numberStop: numberStop * scale }),
      ...(hang !== undefined && { hang: hang * scale }),
      ...(rule && { rule: borderOf(rule) }),
      ...(ground && { ground: { ...ground, bbox: boxOf(ground.bbox) } }),
      ...(marker && { marker: { ...marker, x: marker.x * scale, textX: marker.textX * scale } }),
      ...(tabs && { tabs: tabs.map(tab => ({ ...tab, x: tab.x * scale })) }),
    };
  }
  function blockOf(block: WordBlock): WordBlock {
    if (block.type === 'paragraph') return paragraphOf(block);
    if (block.type === 'picture') return pictureOf(block);
    const cells = block.cells.map(cell => ({ ...cell, bbox: boxOf(cell.bbox), blocks: cell.blocks.map(blockOf) }));
    return { ...block, bbox: boxOf(block.bbox), xs: all(block.xs), ys: all(block.ys), cells };
  }

  const { ground, overlays, frame } = page;
  return {
    ...page,
    width: page.width * scale,
    height: page.height * scale,
    bands: page.bands.map(band => ({
      ...band,
      columns: band.columns.map(spanOf),
      blocks: band.blocks.map(blockOf),
      top: band.top * scale,
      bottom: band.bottom * scale,
    })),
    ...(ground && { ground: ground.map(pictureOf) }),
    ...(overlays && { overlays: overlays.map(pictureOf) }),
    ...(frame && { frame: { rect: boxOf(frame.rect), border: borderOf(frame.border) } }),
  };
}
