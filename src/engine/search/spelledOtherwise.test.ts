import { expect, test } from 'vitest';
import { findText } from './findText';
import { findOtherwise } from './spelledOtherwise';

test.each([
  { text: 'Antonín Dvořák, Dvořákova, Dvorak', query: 'dvorak', found: ['Dvořák', 'Dvořák'] },
  { text: 'Antonín Dvořák, Dvořákova', query: 'DVORAK', found: ['Dvořák', 'Dvořák'] },
  { text: 'Dvorak und Dvorakova', query: 'Dvořák', found: ['Dvorak'] },
  { text: 'Hélène Le\u0300fe\u0300vre\u0300', query: 'HELENE LEFEVRE', found: ['Hélène Le\u0300fe\u0300vre\u0300'] },
  { text: 'Διεύθυνση, ΔΙΕΥΘΥΝΣΗ, διευθύνσεως', query: 'ΔΙΕΥΘΥΝΣΗ', found: ['Διεύθυνση'] },
  { text: 'Müller, Mueller, Muller, MUELLER', query: 'Mueller', found: ['Müller', 'Muller'] },
  { text: 'Noël Łukasz Søren Þóra', query: 'noel lukasz soren thora', found: ['Noël Łukasz Søren Þóra'] },
  { text: 'nhân nhan nhâ\u0323n', query: 'nhận', found: ['nhan', 'nhâ\u0323n'] },
  { text: 'Baur, Jacqus', query: 'Bauer', found: [] },
  { text: 'أحمد وفاطمة', query: 'احمد', found: ['أحمد'] },
  { text: 'پرداخت می\u200cشود', query: 'پرداخت می شود', found: ['پرداخت می\u200cشود'] },
  { text: 'پرداخت می شود', query: 'پرداخت می\u200cشود', found: ['پرداخت می شود'] },
  { text: 'مبلغ ۲۹۰،۰۰۰،۰۰۰ ریال', query: '290000000', found: ['۲۹۰،۰۰۰،۰۰۰'] },
  { text: 'Андрей Андреи', query: 'андреи', found: [] },
  { text: 'é è qué québ', query: 'e', found: [] },
  { text: 'é è qué québ', query: 'que', found: ['qué'] },
  { text: 'Klärung, erklären', query: 'klar', found: [] },
  { text: 'José jose', query: 'Jose', caseSensitive: true, found: ['José'] },
  { text: 'Ticket 7K4 92B 11 and 17K4 92B 11', query: '7k492b11', found: ['7K4 92B 11'] },
  { text: 'IBAN DE89 3704 0044 0532 0130 00', query: 'DE89370400440532013000', found: ['DE89 3704 0044 0532 0130 00'] },
  { text: 'Tel. 0171/234-56.78', query: '01712345678', found: ['0171/234-56.78'] },
  { text: 'Phone (06) 968-3700', query: '069683700', found: ['06) 968-3700'] },
  { text: 'Phone 06 968 3700', query: '(06) 968-3700', found: ['06 968 3700'] },
  { text: 'ID 12345678', query: '1234 5678', found: ['12345678'] },
  { text: 'Tel. +393332021663, ID 33320216630', query: '333 202 1663', found: ['3332021663'] },
  { text: 'Account 0898125000', query: '1,250.00', found: [] },
  { text: 'διαβατήριο ΑΝ123456, А123ВС 77', query: 'an 123456', found: ['ΑΝ123456'] },
  { text: 'ЛIМАРЕНКО АНДРIЙ', query: 'лімаренко андрій', found: ['ЛIМАРЕНКО АНДРIЙ'] },
  { text: 'José “Pepe” García, PULPO ¨A FEIRA¨', query: 'jose pepe garcia', found: ['José “Pepe” García'] },
  { text: 'José “Pepe” García, PULPO ¨A FEIRA¨', query: 'pulpo a feira', found: ['PULPO ¨A FEIRA'] },
  { text: 'Total 1,250.00 of 31,250 or 12.50', query: '1250', found: ['1,250'] },
  { text: 'add 25 μL, 25 µL and 25 \u{1d707}L, not 25 mL or 125 μL', query: '25 uL', found: ['25 μL', '25 µL', '25 \u{1d707}L'] },
  { text: 'pay 12,50 € or 12.50, not 12,505, 112,50, 1,12,50 or 12,50,1', query: '12.50', found: ['12,50'] },
  { text: 'نمره ۰.۳', query: '۰,۳', found: ['۰.۳'] },
  { text: 'on 12.05', query: '12,05,2024', found: [] },
  { text: '100 μg/mL and 5 μ', query: '100ug/ml', found: ['100 μg/mL'] },
  { text: 'Jean-Luc, Jean Luc', query: 'jean luc', found: ['Jean-Luc'] },
  {
    text: 'maps.org/dir/12+Mill+Lane,+Orrin/12%20Mill%20Lane',
    query: '12 mill lane',
    found: ['12+Mill+Lane', '12%20Mill%20Lane'],
  },
  { text: 'tiles.org/Anna_Berg?q=anna+berg', query: 'Anna Berg', found: ['Anna_Berg', 'anna+berg'] },
  { text: 'Dr. Hans-Jürgen Müller', query: 'Dr Hans Jürgen Müller', found: ['Dr. Hans-Jürgen Müller'] },
  { text: 'made by L. Spruyt, J.P. Martin', query: 'l.spruyt', found: ['L. Spruyt'] },
  {
    text: 'on 2022-02-28, 28/2/22, 28 02 2022 or 2/28/2022, not 28.03.2022 or 28.2.1922',
    query: '28.02.2022',
    found: ['2022-02-28', '28/2/22', '28 02 2022', '2/28/2022'],
  },
  { text: '2025年2月3日 and 12.3.2.2025', query: '03.02.2025', found: ['2025年2月3日'] },
  {
    text: '15. Mai 1943; 15 de mayo de 1943; May 15th, 1943; 1943. május 15.; 15 мая 1943; 15. Mai 1944; 16 May 1943',
    query: '15.05.1943',
    found: ['15. Mai 1943', '15 de mayo de 1943', 'May 15th, 1943', '1943. május 15', '15 мая 1943'],
  },
  { text: 'born 15.05.1943', query: '15 May 1943', found: ['15.05.1943'] },
  { text: '3/4/2025, 4/3/2025', query: '2025-04-03', found: ['3/4/2025'] },
  { text: 'ANNSMITH, Annsmithson', query: 'Ann Smith', found: ['ANNSMITH'] },
  { text: 'ANN SMITH, Ann Smithson', query: 'AnnSmith', found: ['ANN SMITH'] },
  { text: 'پایاننامههای پایاننامهدار', query: 'پایان نامه', found: ['پایاننامه'] },
  { text: 'the rapist', query: 'therapist', found: [] },
  { text: 'O’Brien, O BRIEN, Obrien, O’Briens', query: "o'brien", found: ['O BRIEN', 'Obrien'] },
  { text: 'Seán O’Brien, SEAN OBRIEN', query: 'sean o brien', found: ['Seán O’Brien'] },
  { text: 'Silke D’eer, deer', query: 'DEER', found: ['D’eer'] },
  { text: "Дем'янюк", query: 'демянюк', found: ["Дем'янюк"] },
  { text: 'she’ll, l’une', query: 'shell', found: [] },
  { text: 'Marie d’Évry', query: 'evry', wholeWord: true, found: ['Évry'] },
  { text: 'ROSSI MARIO; Müller, Erika; MUELLER/ERIKA MRS', query: 'erika müller', found: ['Müller, Erika', 'MUELLER/ERIKA'] },
  {
    text: 'Erika M. Müller; ERIKA K M. MUELLER; Erika M. Müllers',
    query: 'erika müller',
    found: ['Erika M. Müller', 'ERIKA K M. MUELLER'],
  },
  { text: 'Jan P. van der Berg, Jan van der Berg', query: 'Jan van der Berg', found: ['Jan P. van der Berg'] },
  { text: 'Hanna E. Müller; Erika M. Maier und Müller', query: 'Erika Müller', found: [] },
  { text: 'Juan Arbeláez Castro', query: 'Arbelaez Castro, Juan', found: ['Juan Arbeláez Castro'] },
  { text: 'Anna Rossi, Mario Bianchi', query: 'Mario Rossi', found: [] },
  { text: 'Anna Rossi\nMario Bianchi', query: 'Mario Rossi', found: [] },
  { text: 'as in the Plan. The company', query: 'the plan', found: [] },
  { text: 'the export of data', query: 'data export', found: [] },
  { text: '10.5 and 1 05', query: '105', found: [] },
  { text: 'Mikāʾel, Ḥaggāʿī', query: 'Mikael', found: ['Mikāʾel'] },
  { text: 'Ҳисобварақ', query: 'хисобварак', found: ['Ҳисобварақ'] },
  { text: 'кӯчаи Рӯдакӣ', query: 'кучаи рудаки', found: ['кӯчаи Рӯдакӣ'] },
  { text: 'Wiener Schwar\ufffd, Schwert\ufffd', query: 'Schwarm', found: ['Schwar\ufffd'] },
  { text: 'تومان،ازقرارماهیانهمبلغ', query: 'از قرار ماهیانه', found: ['ازقرارماهیانه'] },
  { text: 'تومان،ازقرارماهیانهمبلغ', query: 'یا نه', found: [] },
  { text: 'amueller@x.org, www.muellerbau.org, Mullerei', query: 'Müller', found: ['mueller', 'mueller'] },
  { text: 'chip КР155, but К155', query: 'KP155', found: ['КР155'] },
  { text: 'take 250 mg, 2500 mg or 1250 mg', query: '250mg', found: ['250 mg'] },
  { text: 'P305 + P351 + P338', query: 'P305+P351+P338', found: ['P305 + P351 + P338'] },
  { text: 'zinc ≥ 0,1 % or > 0,1 % or 1 %', query: '>= 0,1%', found: ['≥ 0,1 %'] },
  { text: 'Huber,Philipp', query: 'Huber Philipp', found: ['Huber,Philipp'] },
  { text: 'store at 2 – 8 ℃, not at 2.8 °C', query: '2-8°C', found: ['2 – 8 ℃'] },
  { text: 'filter 0.45 𝜇m, not 0.45 mm', query: '0.45µm', found: ['0.45 𝜇m'] },
  { text: 'Konfigura\ntion der An\nlage', query: 'Konfiguration', found: ['Konfigura\ntion'] },
  { text: 'Konfigura\ntion der An\nlage', query: 'Anlage', found: [] },
  { text: 'Born in Dvo-\nřák', query: 'dvorak', found: ['Dvo-\nřák'] },
])('$query in $text', ({ text, query, found, ...options }) => {
  const letters = [...text].map(c => ({ c }));
  const others = findOtherwise(letters, query, options, findText(letters, query, options));
  expect(others.map(({ first, last }) => [...text].slice(first, last + 1).join(''))).toEqual(found);
});

test('a name whose parts have a cell each is found in either order', () => {
  const text = 'Rossi\nMario\nBianchi\nAnna';
  const letters = [...text].map((c, at) => ({ c, ...(at === text.indexOf('\n') && { isWithinRow: true as const }) }));
  const others = (query: string) => findOtherwise(letters, query, {}, findText(letters, query, {}));
  expect(others('mario rossi')).toEqual([{ first: 0, last: 10 }]);
  expect(others('bianchi mario')).toEqual([]);
  expect(others('anna bianchi')).toEqual([]);
});
