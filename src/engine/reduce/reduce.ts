// Encodes a document's images anew, and measures the file that they would give. The document stays as it is.
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { copyDocument, save } from '../../mupdf/saving/save';
import { CANCELLED } from '../../shared/errorCodes';
import type { ImageReplacement, ReduceArgs, ReduceProgress, ReduceResult } from '../../shared/operations/optimize';
import { settingsProblem, type ReduceSettings } from '../../shared/reduceSettings';
import { prepareForChanges } from '../document/changes';
import type { DocumentRecord, EngineContext } from '../document/context';
import type { OperationRequest } from '../document/operations';
import { applyAll } from './applyAll';
import { cutOwnFonts } from './cutOwnFonts';
import { collectPageImages, type ImageUsage } from './imageUsage';
import { reencode } from './reencode';

export async function reduce(context: EngineContext, args: ReduceArgs, request: OperationRequest): Promise<ReduceResult> {
  const { docId, settings, baselineSize, returnBytes } = args;
  const problem = settingsProblem(settings);
  if (problem) throw new Error(problem);
  const record = context.get(docId);
  const { pdf } = record;

  async function goOn(phase: ReduceProgress['phase'], done: number, total: number): Promise<void> {
    request.progress({ type: 'reduceProgress', phase, done, total } satisfies ReduceProgress);
    await request.yield();
    if (request.cancelled()) throw new Error(CANCELLED);
  }

  const usages = new Map<number, ImageUsage>();
  for (let index = 0, count = pdf.countPages(); index < count; index++) {
    if (!context.skipBlocked(docId, index)) attempt(() => collectPageImages(pdf, index, usages));
    await goOn('Checking pages', index + 1, count);
  }
  const replacements: ImageReplacement[] = [];
  for (const [index, usage] of [...usages.values()].entries()) {
    const replacement = reencode(pdf, usage, settings);
    if (replacement) replacements.push(replacement);
    await goOn('Compressing images', index + 1, usages.size);
  }

  await goOn('Measuring the result', 0, 1);
  const bytes = destroyAfter(copyDocument(pdf), copy => {
    if (record.baseObjects === undefined) prepareForChanges(copy);
    applyAll(copy, runnableSettings(record, settings), replacements);
    return save(copy, {}, cutOwnFonts);
  });
  const found = { beforeSize: baselineSize, imagesFound: usages.size };
  if (bytes.length >= baselineSize) return { ...found, kept: true, afterSize: baselineSize, imagesReplaced: 0, replacements: [] };
  const measured = { afterSize: bytes.length, ...(returnBytes && { bytes: bytes.buffer }) };
  return { ...found, ...measured, kept: false, imagesReplaced: replacements.length, replacements };
}

/** Cutting fonts down runs every page, and no page that was given up on may be run. */
export function runnableSettings({ blocked }: DocumentRecord, settings: ReduceSettings): ReduceSettings {
  return blocked.size ? { ...settings, subsetFonts: false } : settings;
}
