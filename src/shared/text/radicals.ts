// Chinese and Japanese letters that are also parts of others have a second code, as such a part. Both look alike, and some programs
// write the second one: cairo, Qt, and print systems that know only a font's glyphs.

const PARTS = /[\u2e80-\u2fd5]/g;
/** Those that Unicode doesn't call compatible with their letter. The last one also stands for the Japanese 戸 and the traditional 戶. */
const LETTERS = Object.fromEntries(
  '⺠民⻁虎⻄西⻅见⻆角⻉贝⻋车⻑長⻓长⻔门⻘青⻙韦⻚页⻛风⻜飞⻝食⻢马⻣骨⻤鬼⻥鱼⻦鸟⻧卤⻨麦⻩黄⻪黾⻫斉⻬齐⻭歯⻮齿⻯竜⻰龙⻱龜⻲亀⼾户'
    .match(/../g)!
    .map(([part, letter]) => [part, letter]),
);

/** With the codes that a person types. */
export function withoutRadicals(text: string): string {
  return text.replace(PARTS, part => LETTERS[part] ?? part.normalize('NFKC'));
}
