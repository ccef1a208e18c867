import { expect, test } from 'vitest';
import { findOnPage, type PageChar } from './findOnPage';

/** Each letter is one point wide and each line ten high. */
function charsOf(text: string): PageChar[] {
  return text.split('\n').flatMap((letters, line): PageChar[] => {
    const [top, bottom] = [line * 10, line * 10 + 10];
    const chars = [...letters].map((c, x): PageChar => ({ c, line, quad: [x, top, x + 1, top, x, bottom, x + 1, bottom] }));
    return [...chars, { c: '\n', line }];
  });
}

test.each([
  { text: 'مبلغ ۲۹۰،۰۰۰ ریال', query: '290,000', found: ['۲۹۰،۰۰۰'] },
  { text: 'Straße STRASSE ẞ', query: 'strasse', found: ['Straße', 'STRASSE'] },
  { text: 'ΟΔΟΣ οδός', query: 'οδος', found: ['ΟΔΟΣ'] },
  { text: 'é e\u0301 e', query: 'e', found: ['e'] },
  { text: 'é e\u0301 e', query: 'é', found: ['é', 'e\u0301'] },
  { text: 'GARCÍA GARCIA Garcia', query: 'García', found: ['GARCÍA', 'GARCIA'] },
  { text: 'Émile Emile emile JOSE', query: 'émile', found: ['Émile', 'Emile'] },
  { text: 'ΓΕΩΡΓΙΟΣ NGUYEN', query: 'Γεώργιος', found: ['ΓΕΩΡΓΙΟΣ'] },
  { text: 'ΓΕΩΡΓΙΟΣ NGUYEN', query: 'Nguyễn', found: ['NGUYEN'] },
  { text: 'Фёдоров Федоров', query: 'федоров', found: ['Фёдоров', 'Федоров'] },
  { text: 'كتابي کتابی', query: 'کتابی', found: ['كتابي', 'کتابی'] },
  { text: 'کوھنوردی', query: 'کوهنوردی', found: ['کوھنوردی'] },
  { text: 'Анна\u2011Мария', query: 'анна-мария', found: ['Анна\u2011Мария'] },
  { text: 'Keller–Frey, 2019–2020', query: 'keller-frey', found: ['Keller–Frey'] },
  { text: 'محمّد محمدٌ أ', query: 'محمد', found: ['محمّد', 'محمدٌ'] },
  { text: 'أحمد احمد', query: 'احمد', found: ['احمد'] },
  { text: 'שָׁלוֹם', query: 'שלום', found: ['שָׁלוֹם'] },
  { text: 'W A R E N É  N R. 7', query: 'warené', found: ['W A R E N É'] },
  { text: 'J o h n   D o e', query: 'John Doe', found: ['J o h n   D o e'] },
  { text: 'a b c', query: 'abc', found: [] },
  { text: 'ﬁne', query: 'fi', found: ['ﬁ'] },
  { text: 'ﬁne', query: 'f', found: [] },
  { text: 'ﬁne', query: 'ine', found: [] },
  { text: 'İ', query: 'i', found: ['İ'] },
  { text: '😀a😀', query: 'a😀', found: ['a😀'] },
  { text: 'aaaa', query: 'aa', found: ['aa', 'aa'] },
  { text: 'a b', query: '  ', found: [] },
  { text: 'a \u00a0 b', query: ' a  b ', found: ['a \u00a0 b'] },
  { text: 'end of\nline two', query: 'of line', found: ['of|line'] },
  { text: 'end of\nline two', query: 'ofline', found: [] },
  { text: '２０２６年 ＡＢＣ ﾀﾞﾝｽ', query: '2026年 abc ダンス', found: ['２０２６年 ＡＢＣ ﾀﾞﾝｽ'] },
  { text: '日本\n語 日本 語', query: '日本語', found: ['日本|語', '日本 語'] },
  { text: '王　伟 王伟', query: '王伟', found: ['王　伟', '王伟'] },
  { text: '縦\n書\nき', query: '縦書き', found: ['縦|書|き'] },
  { text: '日本\n語', query: '日本 語', found: ['日本|語'] },
  { text: '第2018年 日本', query: '第 2018 年', found: ['第2018年'] },
  { text: '김 민수 김민수 독김 민수', query: '김민수', found: ['김 민수', '김민수'] },
  { text: '10월11일', query: '10월 11일', found: ['10월11일'] },
  { text: '독고영재', query: '독고 영재', found: ['독고영재'] },
  { text: '이 사회의 이사회', query: '이사회', found: ['이사회'] },
  { text: '업무 위탁', query: '업무위탁', found: [] },
  { text: 'concentra- \ntions', query: 'concentrations', found: ['concentra- |tions'] },
  { text: 'well-\nknown', query: 'well-known', found: ['well-|known'] },
  { text: 'well-\nknown', query: 'well- known', found: ['well-|known'] },
  { text: 'well-known, a -\nb', query: 'wellknown', found: [] },
  { text: 'don’t “so”', query: 'don\'t "so"', caseSensitive: true, found: ['don’t “so”'] },
  { text: "don't", query: 'don’t', found: ["don't"] },
  { text: 'ארה"ב', query: 'ארה״ב', found: ['ארה"ב'] },
  { text: 'Timişoara', query: 'Timișoara', found: ['Timişoara'] },
  { text: '5 m² CO₂', query: 'CO2', found: ['CO₂'] },
  { text: 'at 2–8 ℃, 350º or 0.45 𝜇m', query: '2-8 °c', found: ['2–8 ℃'] },
  { text: 'at 2–8 ℃, 350º or 0.45 𝜇m', query: '350°', found: ['350º'] },
  { text: 'at 2–8 ℃, 350º or 0.45 𝜇m', query: '0.45 µm', found: ['0.45 𝜇m'] },
  // As TeX and Word write them.
  { text: 'by ∆T = 100 ◦C', query: 'ΔT = 100 °C', found: ['∆T = 100 ◦C'] },
  { text: '∆T and ΔT', query: 'Δ', caseSensitive: true, found: ['∆', 'Δ'] },
  { text: '£4·00', query: '4.00', found: ['4·00'] },
  { text: '≥ 3 × ½ …', query: '>= 3 x 1/2 ...', found: ['≥ 3 × ½ …'] },
  { text: '۱۳۹۹/۱۱/۲۶', query: '1399/11/26', found: ['۱۳۹۹/۱۱/۲۶'] },
  { text: '१९४७ ๑๙๔๗ 1947', query: '۱۹۴۷', found: ['१९४७', '๑๙๔๗', '1947'] },
  { text: 'x.org/a/\nb?c=\nd yes/no /\nso', query: 'x.org/a/b?c=d', found: ['x.org/a/|b?c=|d'] },
  { text: 'this / \nthat', query: '/that', found: [] },
  // So many blanks that may count or not would take for ever.
  { text: '中 '.repeat(90), query: '中 '.repeat(80) + '国', found: [] },
  { text: 'x.org/˜ann x.org/∼ann', query: '/~ann', found: ['/˜ann', '/∼ann'] },
  { text: 'Cat cat', query: 'Cat', caseSensitive: true, found: ['Cat'] },
  { text: 'é e', query: 'e', caseSensitive: true, found: ['e'] },
  { text: 'Cat. (CAT) concatenate cat_1 cat2\ncat', query: 'cat', wholeWord: true, found: ['Cat', 'CAT', 'cat'] },
])('$query in $text', ({ text, query, found, ...options }) => {
  const lines = text.split('\n').map(line => [...line]);
  const hits = findOnPage(charsOf(text), query, options);
  expect(hits.map(quads => quads.map(([left, top, right]) => lines[top / 10]!.slice(left, right).join('')).join('|'))).toEqual(
    found,
  );
});

test('a hit in slanted text runs from the corners of its first letter to those of its last', () => {
  const chars = [0, 1].map((at): PageChar => ({
    c: 'a',
    line: 0,
    quad: [at, at, at + 1, at + 1, at - 2, at + 2, at - 1, at + 3],
  }));
  expect(findOnPage(chars, 'aa')).toEqual([[[0, 0, 2, 2, -2, 2, 0, 4]]]);
});
