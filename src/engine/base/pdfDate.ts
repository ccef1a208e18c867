// Dates as PDF files write them: "D:20240305141500+01'00'".

const PDF_DATE = /^(?:D:)?(\d{4})(\d\d)?(\d\d)?(\d\d)?(\d\d)?(\d\d)?([Zz+-])?(\d\d)?[':]?(\d\d)?/;
/** Some programs write "2024-03-05T14:15:00+01:00". */
const ISO_TIME = /^(?:D:)?(\d{4})-(\d\d)-(\d\d)(?:[T ](\d\d):(\d\d)(?::(\d\d)(?:\.\d+)?)?)?/;

/** In UTC, to the second. */
export function pdfDate(date: Date): string {
  return `D:${date.toISOString().slice(0, 19).replace(/\D/g, '')}Z`;
}

/** The time as ISO 8601 in UTC; null for a text that is no date. A date without a zone is taken as UTC, or as local time. */
export function parsePdfDate(text: string, { isLocal = false } = {}): string | null {
  const match = PDF_DATE.exec(text.replace(ISO_TIME, '$1$2$3$4$5$6'));
  if (!match) return null;
  const [
    ,
    year,
    month = '01',
    day = '01',
    hour = '00',
    minute = '00',
    second = '00',
    sign,
    zoneHours = '00',
    zoneMinutes = '00',
  ] = match;
  const zone = sign === '+' || sign === '-' ? `${sign}${zoneHours}:${zoneMinutes}` : sign || !isLocal ? 'Z' : '';
  const time = new Date(`${year}-${month}-${day}T${hour}:${minute}:${second}${zone}`);
  // `Date` takes the 30th of February for a day in March.
  const dayExists = new Date(`${year}-${month}-${day}`).getUTCDate() === Number(day);
  return dayExists && !Number.isNaN(time.getTime()) ? time.toISOString() : null;
}
