// The self-test of a built program: draws, changes, saves and reopens the input document, and reports what held.
import type { DocumentInfo, PageInfo } from '../../shared/documents';
import type { RenderResult } from '../../shared/operations/core';
import { bridge } from '../bridge';
import { engine } from '../state/engine';
import { CSS_DPI } from '../viewer/layout/rows';

const CYCLES = 50;
const HEAP_LIMIT_BYTES = 1.2 * 1024 ** 3;
const TIMED_RENDERS = 10;
/** A colour sample below this is ink. */
const PAPER = 240;

interface Findings {
  checks: Record<string, boolean>;
  timings: Record<string, number>;
}

/** Ends with one report to the main process, whatever fails. */
export async function smoke(info: DocumentInfo): Promise<void> {
  const findings: Findings = { checks: { open: info.pageCount > 0 }, timings: {} };
  let error: string | undefined;
  try {
    await checkDrawing(info, findings);
    await checkChangeAndSave(info, findings);
    await checkCycles(info, findings);
    await timeRenders(info, findings);
    findings.checks.offline = (await bridge.diagnostics.networkAttempts()).length === 0;
    if (Object.values(findings.checks).includes(false)) throw new Error('One or more smoke assertions failed');
  } catch (failure) {
    error = String(failure);
  }
  await bridge.smoke.complete({ ...findings, error });
}

async function checkDrawing({ docId, pages }: DocumentInfo, { checks, timings }: Findings): Promise<void> {
  const from = performance.now();
  const image = await engine.call('core.render', { docId, pageId: pages[0]!.id, scale: 1, dpr: 1 });
  timings.renderMs = performance.now() - from;
  checks.render = pixelsOf(image).some((sample, index) => index % 4 !== 3 && sample < PAPER);
}

async function checkChangeAndSave({ docId, pages, pageCount }: DocumentInfo, { checks }: Findings): Promise<void> {
  const first = rotationOf(pages);
  const turned = (first + 90) % 360;
  checks.rotate = rotationOf((await turnFirstPage(docId, pages)).pages) === turned;
  checks.undo = rotationOf((await engine.call('core.undo', { docId })).pages) === first;
  checks.redo = rotationOf((await engine.call('core.redo', { docId })).pages) === turned;

  const saved = await engine.call('core.save', { docId });
  const file = await bridge.smoke.save(saved.bytes, saved.pageCount);
  checks.save = file.size > 0;
  const copy = await lookAtCopy(await bridge.readFile(file.handle));
  checks.reopen = copy.pageCount === pageCount && !copy.repaired && rotationOf(copy.pages) === turned;
  checks.undoAfterSave = await undoesAfterSave(docId, saved.revision, first);
}

async function checkCycles({ docId, pageCount }: DocumentInfo, { checks, timings }: Findings): Promise<void> {
  let peakHeap = 0;
  for (let cycle = 0; cycle < CYCLES; cycle++) {
    const pages = await engine.call('core.pageInfo', { docId });
    await turnFirstPage(docId, pages);
    const saved = await engine.call('core.save', { docId });
    const copy = await lookAtCopy(saved.bytes);
    if (copy.repaired || copy.pageCount !== pageCount) throw new Error(`Cycle ${cycle} reopen failed`);
    if (!(await undoesAfterSave(docId, saved.revision, rotationOf(pages)))) throw new Error(`Cycle ${cycle} undo failed`);
    peakHeap = Math.max(peakHeap, (await engine.call('core.memory', { docId })).engineHeapBytes ?? 0);
  }
  checks.fiftySaveUndoCycles = true;
  checks.workerMemory = peakHeap > 0 && peakHeap < HEAP_LIMIT_BYTES;
  timings.peakWorkerWasmBytes = peakHeap;
}

async function timeRenders({ docId, pages }: DocumentInfo, { timings }: Findings): Promise<void> {
  for (const zoom of [1, 2]) {
    const times: number[] = [];
    while (times.length < TIMED_RENDERS) {
      const image = await engine.call('core.render', {
        docId,
        pageId: pages[0]!.id,
        scale: zoom * CSS_DPI,
        dpr: 1,
        cache: false,
      });
      image.bitmap?.close();
      times.push(image.elapsedMs);
    }
    times.sort((a, b) => a - b);
    timings[`render${zoom * 100}p50Ms`] = times[TIMED_RENDERS / 2 - 1]!;
    timings[`render${zoom * 100}p95Ms`] = times.at(-1)!;
  }
}

function turnFirstPage(docId: string, pages: PageInfo[]) {
  return engine.call('example.rotate', { docId, pageId: pages[0]!.id, degrees: 90 });
}

async function lookAtCopy(bytes: ArrayBuffer): Promise<DocumentInfo> {
  const copy = await engine.call('core.open', { bytes });
  await engine.call('core.close', { docId: copy.docId });
  return copy;
}

async function undoesAfterSave(docId: string, revision: number, rotationBefore: number): Promise<boolean> {
  await engine.call('core.markSaved', { docId, revision });
  const { dirty, pages } = await engine.call('core.undo', { docId });
  return dirty && rotationOf(pages) === rotationBefore;
}

function rotationOf(pages: PageInfo[]): number {
  return pages[0]!.rotation;
}

function pixelsOf({ pixels, bitmap, width, height }: RenderResult): Uint8ClampedArray {
  if (pixels) return pixels;
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(bitmap!, 0, 0);
  bitmap!.close();
  return context.getImageData(0, 0, width, height).data;
}
