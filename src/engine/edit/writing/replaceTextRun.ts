// Rewrites one run of text in its own font. The glyphs that stay, and all other text on the page, keep their places exactly.
import type { PDFDocument } from 'mupdf';
import { concat, distance, translate } from '../../base/geometry';
import { flattenObjects, type Glyph, type PageModel, type TextRun } from '../../content/model';
import { serializeValue } from '../../content/operands';
import type { ObjectDetail } from '../../content/pageDetails';
import { encodeText, measureCodes, type EncodedText } from '../../fonts/encodeText';
import type { ResolvedFont } from '../../fonts/types';
import { number } from '../contentText';
import { ContentEditError, GlyphPositionError } from '../errors';
import { offsetInLine, quotePrefix, textWrapper } from '../rewriteForms';
import { detailOf, EditSession, type ContentEditOptions, type ContentEditResult } from '../session/EditSession';

export interface TextRunRefusal {
  ok: false;
  reason: 'invisible-text' | 'actual-text-span' | 'shaping-required' | 'missing-glyphs' | 'uneditable' | 'non-bijective-unicode';
  /** For "missing-glyphs": the characters that the font can't write. */
  missing: string[];
}

/** How many glyphs at the start and at the end of the run stay. */
interface KeptEnds {
  prefix: number;
  suffix: number;
}

const NEEDS_SHAPING = /[\p{M}\u0590-\u08ff\u0900-\u109f\u1780-\u17ff\ufb1d-\ufeff]/u;
/** In points. */
const TOLERANCE = 0.01;

export function replaceTextRun(
  doc: PDFDocument,
  pageIndex: number,
  id: string,
  text: string,
  options: ContentEditOptions = {},
): (ContentEditResult & { ok: true }) | TextRunRefusal {
  const session = new EditSession(doc, pageIndex, [id], undefined, options.model);
  const detail = session.targets[0]!;
  const { object: run, before } = detail;
  if (run.kind !== 'text' || !before.font) throw new ContentEditError('Expected a text run');
  const encoded = encodeText(doc, before.font.info, text);
  const reason = refusalOf(run, before.font, text, encoded, options);
  if (reason) return { ok: false, reason, missing: reason === 'missing-glyphs' ? encoded.missing : [] };
  if (text === run.text) return { ok: true, ...session.finish() };

  const kept = keptEnds(run.glyphs, encoded.codes);
  const entries = showEntries(doc, detail, run, encoded.codes, kept);
  session.replace(detail, textWrapper(detail, `${quotePrefix(detail)}[${entries.join(' ')}] TJ\n`));
  const result = session.finish();
  if (!positionsHold(session.model, result, run, kept)) throw new GlyphPositionError();
  return { ok: true, ...result };
}

function refusalOf(
  run: TextRun,
  font: ResolvedFont,
  text: string,
  { codes, missing }: EncodedText,
  { allowInvisible }: ContentEditOptions,
): TextRunRefusal['reason'] | undefined {
  if (run.renderMode === 3 && !allowInvisible) return 'invisible-text';
  if (run.actualTextSpan !== undefined) return 'actual-text-span';
  if (NEEDS_SHAPING.test(run.text + text)) return 'shaping-required';
  if (missing.length > 0) return 'missing-glyphs';
  if (!run.editable || !run.editability.replace) return 'uneditable';
  const allCodes = [...run.glyphs.map(({ code }) => code), ...codes];
  return allCodes.every(code => font.oneToOne(code)) ? undefined : 'non-bijective-unicode';
}

function keptEnds(glyphs: Glyph[], codes: number[]): KeptEnds {
  const most = Math.min(glyphs.length, codes.length);
  let prefix = 0;
  while (prefix < most && glyphs[prefix]!.code === codes[prefix]) prefix++;
  let suffix = 0;
  while (prefix + suffix < most && glyphs.at(-1 - suffix)!.code === codes.at(-1 - suffix)) suffix++;
  return { prefix, suffix };
}

/** The elements of the TJ array: the codes, and before each kept glyph the number that leads to its old place. */
function showEntries(doc: PDFDocument, { after }: ObjectDetail, run: TextRun, codes: number[], kept: KeptEnds): string[] {
  const font = after.font!;
  const keptAt = (index: number) => {
    if (index < kept.prefix) return run.glyphs[index];
    return index >= codes.length - kept.suffix ? run.glyphs.at(index - codes.length) : undefined;
  };
  const entries: string[] = [];
  let cursor = run.textMatrix;
  codes.forEach((code, index) => {
    const target = keptAt(index)?.textMatrix ?? cursor;
    const { along, scale } = offsetInLine({ ...after, tm: target, lm: cursor });
    const adjustment = scale === 0 ? '0' : number((-along / scale) * 1000);
    if (Math.abs(Number(adjustment)) > 1e-7) entries.push(adjustment);
    entries.push(serializeValue({ type: 'string', bytes: font.codeBytes(code) }));
    cursor = concat(advanceOf(doc, font, run, code), target);
  });
  return entries;
}

function advanceOf(doc: PDFDocument, font: ResolvedFont, { size, charSpacing, wordSpacing, hScale }: TextRun, code: number) {
  if (font.info.wmode === 0) return translate(measureCodes(doc, font.info, [code], size, charSpacing, wordSpacing, hScale), 0);
  const isSpace = code === 32 && font.codeBytes(code).length === 1;
  return translate(0, (font.vertical(code).advance / 1000) * size + charSpacing + (isSpace ? wordSpacing : 0));
}

function positionsHold(before: PageModel, { model, newIds }: ContentEditResult, run: TextRun, kept: KeptEnds): boolean {
  const glyphsNow = ({ id }: TextRun) => {
    const [newId] = newIds.get(id) ?? [];
    const object = newId === undefined ? undefined : detailOf(model, newId).object;
    return object?.kind === 'text' ? object.glyphs : undefined;
  };
  const keptOf = (glyphs: Glyph[]) => [...glyphs.slice(0, kept.prefix), ...glyphs.slice(glyphs.length - kept.suffix)];
  // A run that has lost all of its text has no counterpart.
  if (!standAlike(keptOf(run.glyphs), keptOf(glyphsNow(run) ?? []))) return false;
  return flattenObjects(before.objects).every(
    other => other === run || other.kind !== 'text' || standAlike(other.glyphs, glyphsNow(other)),
  );
}

function standAlike(old: Glyph[], now: Glyph[] | undefined): boolean {
  return now?.length === old.length && old.every(({ origin }, index) => distance(origin, now[index]!.origin) <= TOLERANCE);
}
