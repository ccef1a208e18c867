// Greek and Cyrillic letters with the Latin ones that look like them: people type either in the numbers of passports, cars and parts,
// and in names, where banks of Ukraine put a Latin I.
const LATIN = new Map(
  [...'ΑΒΕΖΗΙΚΜΝΟΡΤΥΧАВЕІКМНОРСТУХ'].flatMap((c, at) => {
    const seen = 'ABEZHIKMNOPTYXABEIKMHOPCTYX'[at]!;
    return [[c, seen] as const, [c.toLowerCase(), seen.toLowerCase()] as const];
  }),
);
const MICRO = 'μ';

/** A μm is no mm. */
export const asLatin = (letter: string, next = '') =>
  letter === MICRO && /^[a-z]/i.test(next) ? letter : (LATIN.get(letter) ?? letter);
