// The operators of content streams, and the abbreviations of inline images.

const words = (text: string) => text.split(' ');

const GRAPHICS_STATE = words('q Q cm w J j M d ri i gs');
const COLOUR = words('g G rg RG k K cs CS sc SC scn SCN');
const BUILDING = words('m l c v y h re');
export const PATH_CONSTRUCTION = [...BUILDING, ...words('W W*')];
export const PATH_PAINTING = words('S s f F f* B B* b b* n');
const TEXT_STATE = words('BT ET Tf Tm Td TD T* Tc Tw Tz TL Ts Tr');
const TEXT_SHOWING = words(`Tj TJ ' "`);
const PLACING = words('Do BI sh');
const MARKING = words('BMC BDC EMC MP DP BX EX d0 d1');

export const BUILDS_PATH: ReadonlySet<string> = new Set(BUILDING);

/** What may stand between a path's first operator and its painting without the path being refused for editing. */
export const PATH_OPERATORS: ReadonlySet<string> = new Set([
  ...PATH_CONSTRUCTION,
  ...PATH_PAINTING,
  ...GRAPHICS_STATE,
  ...COLOUR,
]);

/** Where an object may be recorded. */
export const OBJECT_OPERATORS: ReadonlySet<string> = new Set([...TEXT_SHOWING, ...PATH_PAINTING, ...PLACING]);

/** What the interpreter handles. Content with any other operator is not edited. */
export const understood: ReadonlySet<string> = new Set([...PATH_OPERATORS, ...OBJECT_OPERATORS, ...TEXT_STATE, ...MARKING]);

/** The parser consumes ID and EI as parts of an inline image. */
export const knownOps: ReadonlySet<string> = new Set([...understood, 'ID', 'EI']);

/** By their number of operands, the operators that have a fixed one. */
const TAKING = {
  1: `w J j M ri i gs g G cs CS Tc Tw Tz TL Ts Tr Tj TJ ' Do sh BMC MP`,
  2: 'd m l Tf Td TD BDC DP d0',
  3: 'rg RG "',
  4: 'k K v y re',
  6: 'cm c Tm d1',
};

export const operandCounts: ReadonlyMap<string, number> = new Map(
  Object.entries(TAKING).flatMap(([count, operators]) => words(operators).map(operator => [operator, Number(count)] as const)),
);

/** For the keys, colour spaces and filters of inline images alike. */
const inlineNames: ReadonlyMap<string, string> = new Map(
  Object.entries({
    BPC: 'BitsPerComponent',
    CS: 'ColorSpace',
    D: 'Decode',
    DP: 'DecodeParms',
    F: 'Filter',
    H: 'Height',
    IM: 'ImageMask',
    I: 'Interpolate',
    W: 'Width',
    L: 'Length',
    G: 'DeviceGray',
    RGB: 'DeviceRGB',
    CMYK: 'DeviceCMYK',
    AHx: 'ASCIIHexDecode',
    A85: 'ASCII85Decode',
    LZW: 'LZWDecode',
    Fl: 'FlateDecode',
    RL: 'RunLengthDecode',
    CCF: 'CCITTFaxDecode',
    DCT: 'DCTDecode',
    JPX: 'JPXDecode',
  }),
);

export function fullInlineName(name: string): string {
  return inlineNames.get(name) ?? name;
}

/** The properties in which marked content, or a tag, says in words what it shows. Headers and page numbers use Contents,
 * and under AF hangs a formula's source. */
export const DESCRIPTION_KEYS = ['ActualText', 'Alt', 'E', 'Contents', 'AF'];
