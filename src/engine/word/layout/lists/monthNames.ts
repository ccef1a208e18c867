// The names of the months, before which a number is part of a date.

const LANGUAGES = 'en de fr es it pt nl da sv nb fi pl cs sk sl hr hu ro tr el ru uk bg sr ca et lv lt'.split(' ');

let names: Set<string> | undefined;

export function isMonth(word: string): boolean {
  return (names ??= new Set(LANGUAGES.flatMap(monthsIn))).has(word.toLowerCase().replace(/\.$/, ''));
}

/** As they stand in a date, in full and cut short. */
function monthsIn(language: string): string[] {
  return (['long', 'short'] as const).flatMap(month => {
    const format = new Intl.DateTimeFormat(language, { day: 'numeric', month, timeZone: 'UTC' });
    return Array.from({ length: 12 }, (_, index) => {
      const name = format.formatToParts(Date.UTC(2000, index, 1)).find(({ type }) => type === 'month')!.value;
      return name.toLowerCase().replace(/\.$/, '');
    });
  });
}
