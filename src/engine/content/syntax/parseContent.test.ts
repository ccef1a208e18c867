import { deflateSync } from 'node:zlib';
import { describe, expect, test } from 'vitest';
import { latinBytes, latinText } from '../../base/latinText';
import { parseContent, serializeContent } from './parseContent';

const parse = (content: string) => parseContent(latinBytes(content));

describe('operations', () => {
  const content = '% head\nq 1 %inner\n 0g ] (x)Tj bogus  2 3 ';

  test('know their operands and their bytes', () => {
    const { operations, tailStart, warnings } = parse(content);
    expect(
      operations.map(({ operator, operands, start, end }) => [operator, operands.length, content.slice(start, end)]),
    ).toEqual([
      ['q', 0, 'q'],
      ['g', 2, '1 %inner\n 0g'],
      ['Tj', 1, '(x)Tj'],
      ['bogus', 0, 'bogus'],
    ]);
    expect(content.slice(tailStart)).toBe('  2 3 ');
    expect(warnings).toEqual(['Unexpected closing delimiter at byte 23', 'Trailing operands at byte 37']);
  });

  test('are written back as they were, but for their replacements', () => {
    const parsed = parse(content);
    expect(latinText(serializeContent(parsed))).toBe(content);
    parsed.operations[1]!.replacement = latinBytes('');
    parsed.operations[3]!.replacement = latinBytes('Q');
    expect(latinText(serializeContent(parsed))).toBe('% head\nq  ] (x)Tj Q  2 3 ');
  });

  test.each([{ start: 0 }, { end: 8 }, { end: 999 }])('are not written with the range %j', range => {
    const parsed = parse(content);
    Object.assign(parsed.operations[1]!, range);
    expect(() => serializeContent(parsed)).toThrow('Overlapping content operation ranges');
  });

  test('any bytes parse, and come back unchanged', () => {
    const pieces = [...'()<>[]/%\\ \r#.-1q\xff', 'BI', ' ID ', ' EI ', '/F/Fl', '/F/CCF', '/F/DCT', '/F/LZW', '/L 2', '<<', '>>'];
    let seed = 1;
    const next = () => pieces[(seed = (seed * 48271) % 2147483647) % pieces.length];
    for (let round = 0; round < 3000; round++) {
      const noise = Array.from({ length: 25 }, next).join('');
      expect(latinText(serializeContent(parse(noise)))).toBe(noise);
    }
  });
});

/** Literal codes only, which fill the table and widen the codes all the same. */
function lzwOfLiterals(count: number, early: 0 | 1): string {
  const codes = [256, ...Array.from({ length: count }, (_, index) => index % 256), 257];
  const widthAt = (index: number) => Math.min(12, Math.max(9, (256 + index + early).toString(2).length));
  const bits = codes.map((code, index) => code.toString(2).padStart(widthAt(index), '0')).join('');
  return bits.replace(/.{1,8}/g, byte => String.fromCharCode(parseInt(byte.padEnd(8, '0'), 2)));
}

describe('inline images', () => {
  const TRAP = ' EI Q q ';
  const deflated = (bytes: Uint8Array, level?: number) => deflateSync(bytes, { level }).toString('latin1');
  const jpeg = `\xff\xd8\xff\xe1\x00\x04\xff\xd9\xff\xff\xda\x00\x02${TRAP}\xff\x00\xff\xd0x\xff\xd9`;

  test.each([
    ['/W 10/H 10/CS/RGB/BPC 8', TRAP.padEnd(300, 'x')],
    ['/Width 4/Height 2/ColorSpace[/I/RGB 1<000000ffffff>]', TRAP],
    ['/W 9/H 4/IM true', TRAP],
    ['/W 1/H 2/CS/CMYK', TRAP],
    ['/L 8/F/CCF', TRAP],
    ['/F/AHx', '41 42>'],
    ['/F[/A85/Fl]', `a>~b${TRAP}~>`],
    ['/F/RL', `\x07${TRAP}\xfe\x80\x80`],
    ['/F/DCT', jpeg],
    ['/F/Fl', deflated(latinBytes(TRAP), 0)],
    ['/F/FlateDecode', deflated(new Uint8Array(100_000))],
    ['/F/LZW', '\x80\x0b\x60\x50\x22\x0c\x0c\x85\x01'],
    ['/F/LZW/W 1', lzwOfLiterals(5000, 1)],
    ['/F/LZW/DP<</EarlyChange 0>>', lzwOfLiterals(5000, 0)],
  ])('%s ends exactly', (entries, data) => {
    const { operations, warnings } = parse(`BI ${entries} ID\r\n${data}\n EI/X Do`);
    expect(warnings).toEqual([]);
    expect(operations.map(operation => operation.operator)).toEqual(['BI', 'Do']);
    expect(operations[0]!.inlineImage).toMatchObject({ data: latinBytes(data), boundary: 'exact', editable: true });
  });

  test.each([
    ['against the data', '/W 9/H 4/IM true', TRAP],
    ['behind a colour space of the resources', '/W 1/H 2/CS/Own', 'rgbrgb'],
  ])('an EI %s is the end', (_, entries, data) => {
    const { operations, warnings } = parse(`BI ${entries} ID ${data}EI\n/X Do`);
    expect(warnings).toEqual([]);
    expect(operations.map(operation => operation.operator)).toEqual(['BI', 'Do']);
    expect(operations[0]!.inlineImage).toMatchObject({ data: latinBytes(data), boundary: 'exact' });
  });

  test('keys are written in full, values stay, and what is no key is dropped', () => {
    const { operations, warnings } = parse('BI /W 1 5 /H 1 /CS G ID(\nEI');
    expect([...operations[0]!.inlineImage!.dict]).toEqual([
      ['Width', 1],
      ['Height', 1],
      ['ColorSpace', { type: 'name', value: 'G' }],
    ]);
    expect(warnings).toEqual(['Invalid inline image key at byte 9', 'Missing whitespace after inline ID at byte 23']);
  });

  test.each(['Q', '0 0 1 1 re f', ''])('without a rule for the filter, the EI before %j is taken', rest => {
    const { operations, warnings } = parse(`BI /F/CCF ID ab EI junk\nEI\n${rest}`);
    const reason = 'Unknown inline image filter CCITTFaxDecode';
    expect(operations[0]).toMatchObject({
      end: 26,
      inlineImage: { data: latinBytes('ab EI junk'), boundary: 'heuristic', editable: false, reason },
    });
    expect(warnings).toEqual([`${reason} at byte 13`]);
  });

  test('behind more data than the picture has, the content goes on', () => {
    const { operations } = parse('BI /W 1/H 1/CS/G/BPC 8 ID xyz\nEI Q (Name) Tj');
    expect(operations.map(operation => operation.operator)).toEqual(['BI', 'Q', 'Tj']);
  });

  const unavailable = (start: number) => `Inline image boundary unavailable at byte ${start}`;
  test.each([
    ['no EI behind the data', '/L 1 ID x Q', ['Truncated inline image at byte 11']],
    ['a colour space of the resources', '/W 1/H 1/CS/Own ID xyzuv EI Q', [unavailable(22)]],
    ['a broken zlib stream', '/F/Fl ID nonsense EI Q', [unavailable(12)]],
    ['a zlib stream cut short', `/F/Fl ID ${deflated(latinBytes(TRAP)).slice(0, -3)}`, [unavailable(12)]],
    ['more than 64 MiB', `/F/Fl ID ${deflated(new Uint8Array(2 ** 26 + 1))} EI Q`, [unavailable(12)]],
    ['a JPEG without an end', `/F/DCT ID ${jpeg.slice(0, -2)} EI Q`, [unavailable(13)]],
    ['an LZW code from nowhere', '/F/LZW ID \xff\xff\x80\x80 EI Q', [unavailable(13)]],
    ['no EI before content', '/F/JPX ID x EI junk', ['Truncated inline image at byte 13']],
  ])('%s: the image takes the rest', (_, image, expected) => {
    const { operations, warnings, bytes } = parse(`BI ${image}`);
    expect(warnings).toEqual(expected);
    expect(operations).toMatchObject([{ end: bytes.length, inlineImage: { boundary: 'truncated', editable: false } }]);
  });
});
