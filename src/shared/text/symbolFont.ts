// What the letters of the font Symbol show, which office programs write with codes of their own.
const SYMBOL = /^([A-Z]{6}\+)?Symbol(MT)?(,|$)/;
/** By code, from these on. */
const SIGNS: [from: number, signs: string][] = [
  [0xf021, '!∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼'],
  [0xf0a1, 'ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊⟨®©™∑'],
];

export function signOfSymbol(font: string, letter: string): string | undefined {
  const code = letter.charCodeAt(0);
  if (code < 0xf021 || code > 0xf0ff || !SYMBOL.test(font)) return undefined;
  const [from, signs] = SIGNS.findLast(([first]) => first <= code)!;
  return signs[code - from];
}
