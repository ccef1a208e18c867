// Compiles the repaired binary that the build wrote.
import type { CompiledMuPDF } from '../library';

declare const MUPDF_REPAIRS: CompiledMuPDF['repairs']; // filled in by the build
declare const MUPDF_BUILD: string; // a digest of the binary

const CACHE = 'mupdf';

export async function compileMuPDF({ mayKeep }: { mayKeep: boolean }): Promise<CompiledMuPDF> {
  const url = `/mupdf.wasm?${MUPDF_BUILD}`;
  if (!mayKeep) return { module: await WebAssembly.compileStreaming(fetch(url)), repairs: MUPDF_REPAIRS };
  // On a full disk the browser can keep nothing, and what it has kept may be damaged. Documents must open all the same.
  const module = await compileKept(url).catch(async () => {
    await caches.delete(CACHE).catch(() => {});
    return WebAssembly.compileStreaming(fetch(url));
  });
  return { module, repairs: MUPDF_REPAIRS };
}

/** The browser keeps the binary, though no machine code; asking the main process for 10 MB takes 0.4 s. */
async function compileKept(url: string): Promise<WebAssembly.Module> {
  const cache = await caches.open(CACHE);
  let kept = await cache.match(url);
  if (!kept) {
    for (const old of await cache.keys()) await cache.delete(old);
    await cache.put(url, await fetch(url));
    kept = (await cache.match(url))!;
  }
  return WebAssembly.compileStreaming(kept);
}
