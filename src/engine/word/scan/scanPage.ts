// Reads a page's text, fields, links and drawing, and lends out the tools that turn parts of it into pictures.
import type { DisplayList, PDFDocument, PDFPage } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { recordPage } from '../../../mupdf/drawing/draw';
import { links } from '../../../mupdf/objects/navigation';
import type { Box, WordPicture } from '../../../shared/word/pageLayout';
import { sharedArea } from '../../base/boxes';
import { area, concat, intersect, invert, transformRect, union, type Matrix } from '../../base/geometry';
import { interpretPage } from '../../content/interpretPage';
import type { ContentObject, PageModel } from '../../content/model';
import { getPageDetails, keepPageDetails } from '../../content/pageDetails';
import { isMostlyUnread } from '../../letters/unknownSigns';
import { readUntoldLetters, takeEmptyLetters } from '../../letters/untoldLetters';
import { detectParagraphs } from '../../paragraphs/detectParagraphs';
import { layoutBasis, shareBasis } from '../../paragraphs/layoutBasis';
import { INVISIBLE_MODE, textRuns } from '../../paragraphs/runs';
import { softEnds } from '../../paragraphs/softEnds';
import { trueTextColours } from '../../paragraphs/trueTextColours';
import { trueType3Sizes } from '../../paragraphs/trueType3Sizes';
import { MANY_ROWS } from '../../sight/hiddenWords';
import { unreadRows } from '../../sight/unreadInk';
import { readDrawnStyles } from '../../text/shaping/drawnStyles';
import { blackoutsToText } from './blackouts';
import { blanksToText } from './blanks';
import { drawnButtons, drawnComments, markerStrokes } from './drawnComments';
import { takeDrawnSigns } from './drawnSigns';
import { takeFormulas, type Formula } from './formulas';
import { coloursBehind, renderForm, renderGround } from './ground';
import { forgetLettersOfIcons, ICON, takeIcons } from './icons';
import { takeLineNumbers } from './lineNumbers';
import { linesAsRead, textAsRead } from './linesAsRead';
import { raiseLowQuotes } from './lowQuotes';
import { withOverlines } from './overlines';
import type { LayoutTools, Link, PagePrimitives } from './primitives';
import { countFields, framedBoxes, readFields } from './readFields';
import { readParagraph } from './readParagraph';
import { readTextBoxes } from './readTextBoxes';
import { takeLooksOfShapes } from './redrawnLetters';
import { FORMULA_SCALE, isBlank, render, renderTurned, type Encoded } from './renders';
import { scanDrawing, type ScannedDrawing } from './scanDrawing';
import { takeSeenColours } from './seeThroughText';
import { keepShownText } from './shownText';
import { joinStackedSigns } from './stackedSigns';
import { straighten } from './straighten';
import { tickBoxesToText } from './tickBoxes';
import { markTypewriters } from './typewriters';
import { takeUnseenLetters } from './unseenLetters';
import { takeWatermarks } from './watermarks';
import { writeWingdings } from './wingdings';

/** Two boxes that share so much of what they cover are one. */
const MOST = 0.6;

/** The tools work until `use` returns. */
export function scanPage<Result>(
  pdf: PDFDocument,
  index: number,
  use: (primitives: PagePrimitives, tools: LayoutTools) => Result,
): Result {
  const model = interpretPage(pdf, index);
  trueTextColours(pdf, index, model);
  trueType3Sizes(model);
  takeEmptyLetters(pdf, model);
  readDrawnStyles(pdf, model);
  markTypewriters(model);

  return withRecording(pdf, index, (page, recorded) => {
    const drawnGlyphs = textRuns(model).flatMap(({ glyphs }) => glyphs);
    keepShownText(pdf, page, model);
    const letterShapes = takeLooksOfShapes(model);
    const blackedOut = takeUnseenLetters(model, page, recorded);
    const shownGlyphs = new Set(textRuns(model).flatMap(({ glyphs }) => glyphs));
    const { isUnread: isUntold, lettersInOrder } = readUntoldLetters(pdf, model);
    joinStackedSigns(model);
    raiseLowQuotes(model);
    straighten(model);
    const { userToLayout, width, height } = layoutBasis(model);
    const pageToLayout = concat(invert(model.userToPage), userToLayout);
    const visible: Box = [0, 0, width, height];
    let lastId = 0;
    const nextId = () => ++lastId;

    const setting = { fonts: model.fonts, userToLayout, visible };
    const images = model.objects
      .filter(object => object.kind === 'image')
      .map(object => ({ object, bbox: transformRect(object.bbox, userToLayout) }));
    const drawing = withoutEmojis(scanDrawing(pdf, page, { pageToLayout, visible, images, nextId }), model);
    const watermarks = takeWatermarks(page, model, pageToLayout);
    let colourAt: LayoutTools['colourBehind'] | undefined;
    const colourBehind = (box: Box) => (colourAt ??= coloursBehind(recorded(), pageToLayout, visible))(box);
    takeSeenColours(model, box => colourBehind(transformRect(box, userToLayout)));
    const textAsPictures = [...takeLineNumbers(model, drawing, visible), ...takeDrawnSigns(model, visible)];
    const unprinted = writeWingdings(model, readFields(pdf, page, pageToLayout, nextId, visible));
    forgetLettersOfIcons(pdf, model);
    const isUnread =
      isUntold ||
      isMostlyUnread(
        textRuns(model)
          .map(({ text }) => text)
          .join(''),
      );
    const { fields, tickBoxes } = tickBoxesToText(model, drawing, unprinted, framedBoxes(page, pageToLayout));
    blanksToText(
      model,
      drawing,
      unprinted.map(({ bbox }) => bbox),
    );
    blackoutsToText(
      model,
      drawing,
      blackedOut.map(box => transformRect(box, userToLayout)),
    );
    const formulas = isUnread ? [] : takeFormulas(page, model, drawing, pageToLayout);
    const picture = (bbox: Box, encoded: Encoded): WordPicture => ({ type: 'picture', id: nextId(), bbox, ...encoded });
    const sharp = (box: Box, leftOut?: Box[]) =>
      picture(box, render(recorded(), pageToLayout, box, 'png', leftOut, FORMULA_SCALE));
    const icons = isUnread ? [] : takeIcons(page, model, drawing, pageToLayout, sharp);
    const detected = apartFromHidden(model).flatMap(layer => {
      const found = detectParagraphs(layer);
      return found.flatMap(one => readParagraph(one, softEnds(layer, one, found), setting, nextId()) ?? []);
    });
    const paragraphs = withOverlines(detected, drawing);
    const inText: PagePrimitives['formulasInText'] = new Map();
    const primitives: PagePrimitives = {
      width,
      height,
      paragraphs,
      ...drawing,
      watermarks,
      letterShapes: letterShapes.map(({ bbox }) => transformRect(bbox, userToLayout)),
      isUnreadable: isUnread,
      lettersByShape: lettersInOrder,
      formulasInText: inText,
      fieldCount: countFields(page),
      comments: drawnComments(page, pageToLayout, nextId, visible),
      strokes: markerStrokes(page, pageToLayout),
      tickBoxes,
      links: readLinks(page, pageToLayout),
      fields: [...fields, ...readTextBoxes(page, pageToLayout, nextId, visible)],
    };

    const pictureOf = ({ bbox, numbers, strangers }: Formula): WordPicture => ({
      ...sharp(bbox, strangers),
      formula: { numbers },
    });
    primitives.pictures = [
      ...primitives.pictures.flatMap(one => {
        const covers = drawing.hiding.get(one);
        return covers ? (asCovered(one, covers, recorded(), pageToLayout) ?? []) : one;
      }),
      ...formulas.filter(({ letter }) => !letter).map(pictureOf),
      ...textAsPictures.map(box => ({ ...picture(box, render(recorded(), pageToLayout, box, 'png')), drawing: true })),
    ];
    if (icons.length) inText.set(ICON, icons);
    for (const formula of formulas) {
      const { letter } = formula;
      if (letter) inText.set(letter, [...(inText.get(letter) ?? []), pictureOf(formula)]);
    }
    return use(primitives, {
      nextId,
      render: (box, leftOut) => picture(box, render(recorded(), pageToLayout, box, 'png', leftOut)),
      renderGround: (box, isGround) => picture(box, renderGround(recorded(), pageToLayout, box, isGround, tickBoxes)),
      renderForm: isDrawn => picture(visible, renderForm(recorded(), pageToLayout, visible, isDrawn)),
      colourBehind,
      textAsRead: () => textAsRead(page),
      linesAsRead: () =>
        linesAsRead(
          pdf,
          index,
          page,
          pageToLayout,
          visible,
          drawnGlyphs.filter(glyph => !shownGlyphs.has(glyph)).map(({ bbox }) => transformRect(bbox, userToLayout)),
        ),
      renderButtons: () => drawnButtons(page, pageToLayout, nextId, visible),
      hasWordsInInk: typed => unreadRows(recorded(), []).length >= MANY_ROWS + typed,
      renderPage: () => picture(visible, render(recorded(), pageToLayout, visible, 'jpg')),
      renderTurned: box => ({ ...picture(box, renderTurned(recorded(), pageToLayout, box)), behind: true, turned: true }),
    });
  });
}

/** With what hides a part of it, which could be moved away in Word. Nothing when no more is seen of it. */
function asCovered(picture: WordPicture, covers: Box[], page: DisplayList, pageToLayout: Matrix): WordPicture | undefined {
  const { bbox } = picture;
  // What lies on a cover in its turn comes by itself.
  const isSeen = (box: Box) => [bbox, ...covers].some(part => sharedArea(part, box) > MOST * area(union(part, box)));
  const seen = renderGround(page, pageToLayout, bbox, box => isSeen(intersect(box, bbox)));
  return isBlank(seen) ? undefined : { ...picture, crop: undefined, hasHoles: undefined, ...seen };
}

/** Some programs draw them as pictures over letters without ink. */
function withoutEmojis(drawing: ScannedDrawing, model: PageModel): ScannedDrawing {
  const { userToLayout } = layoutBasis(model);
  const emojis = textRuns(model)
    .filter(({ renderMode }) => renderMode !== INVISIBLE_MODE)
    .flatMap(({ glyphs }) => glyphs)
    .filter(({ unicode }) => /\p{Extended_Pictographic}/u.test(unicode))
    .map(({ bbox }) => transformRect(bbox, userToLayout));
  const isEmoji = ({ bbox }: WordPicture) => emojis.some(emoji => sharedArea(emoji, bbox) > MOST * area(union(emoji, bbox)));
  return emojis.length ? { ...drawing, pictures: drawing.pictures.filter(picture => !isEmoji(picture)) } : drawing;
}

/** The page is recorded when it is first drawn. */
function withRecording<Result>(
  pdf: PDFDocument,
  index: number,
  work: (page: PDFPage, recorded: () => DisplayList) => Result,
): Result {
  let recording: DisplayList | undefined;
  return destroyAfter(pdf.loadPage(index), page => {
    try {
      return work(page, () => (recording ??= recordPage(page, {})));
    } finally {
      recording?.destroy();
    }
  });
}

/** The text layer of a scan would mix with what was stamped across it. */
function apartFromHidden(model: PageModel): PageModel[] {
  const isHidden = (object: ContentObject) => object.kind === 'text' && object.renderMode === INVISIBLE_MODE;
  const [hidden, shown] = [true, false].map(side => model.objects.filter(object => isHidden(object) === side));
  if (!hidden!.length) return [model];
  const layers = [shown!, hidden!].map(objects => ({ ...model, objects }));
  for (const layer of layers) {
    shareBasis(model, layer);
    keepPageDetails(layer, getPageDetails(model));
  }
  return layers;
}

function readLinks(page: PDFPage, pageToLayout: Matrix): Link[] {
  return (attempt(() => links(page)) ?? [])
    .filter(({ external, uri }) => external && /^(https?|mailto):/i.test(uri))
    .map(({ bounds, uri }) => ({ rect: transformRect(bounds, pageToLayout), uri }));
}
