// Reads the lines of a page's structured text.
import type { StructuredText } from 'mupdf';
import { lib, textAt } from './library';

/** Lines and characters, read from MuPDF's memory (StructuredText.walk is 15 times slower and breaks characters above U+FFFF). */
export function lines(st: StructuredText) {
  const F: Float32Array = lib.HEAPF32,
    result = [],
    fonts = new Map<number, string>(); // nothing below allocates, so F stays valid
  const at = (p: number, n: number) => Array.from(F.subarray(p >> 2, (p >> 2) + n));
  for (let b = lib._wasm_stext_page_get_first_block(st.pointer); b; b = lib._wasm_stext_block_get_next(b)) {
    if (lib._wasm_stext_block_get_type(b) !== 0) continue;
    for (let l = lib._wasm_stext_block_get_first_line(b); l; l = lib._wasm_stext_line_get_next(l)) {
      const line = {
        text: '',
        bbox: at(lib._wasm_stext_line_get_bbox(l), 4),
        direction: at(lib._wasm_stext_line_get_dir(l), 2),
        chars: [] as { c: string; origin: number[]; quad: number[]; font: string; size: number; bidi: number }[],
      };
      for (let c = lib._wasm_stext_line_get_first_char(l); c; c = lib._wasm_stext_char_get_next(c)) {
        const f = lib._wasm_stext_char_get_font(c),
          s = String.fromCodePoint(lib._wasm_stext_char_get_c(c));
        let font = fonts.get(f);
        if (font === undefined) fonts.set(f, (font = textAt(lib._wasm_font_get_name(f))));
        line.text += s;
        line.chars.push({
          c: s,
          origin: at(lib._wasm_stext_char_get_origin(c), 2),
          quad: at(lib._wasm_stext_char_get_quad(c), 8),
          font,
          size: lib._wasm_stext_char_get_size(c),
          bidi: lib._wasm_stext_char_get_bidi(c),
        });
      }
      result.push(line);
    }
  }
  return result;
}
