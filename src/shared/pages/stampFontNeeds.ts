// In which font, and in which letters, a stamp may come to be written.
import type { StampFamily, StampSpec } from '../operations/pageStamps';

export interface FontNeeds {
  family: StampFamily;
  bold: boolean;
  italic: boolean;
  /** Everything that may be written. */
  text: string;
}

/** `labels` are those of the stamped pages. */
export function stampFontNeeds(spec: StampSpec, labels: string[]): FontNeeds {
  if (spec.kind === 'background') return { family: 'Helvetica', bold: false, italic: false, text: '' };
  const { font = 'Helvetica', bold = false } = spec;
  if (spec.kind === 'watermark') return { family: font, bold, italic: false, text: spec.text ?? '' };
  const { fileName, dateText, bates, italic = false } = spec;
  const templates = Object.values(spec.texts).join(' ');
  const whenUsed = (token: string, ...values: (string | undefined)[]) => (templates.includes(token) ? values : []);
  const values = [
    ...whenUsed('{filename}', fileName),
    ...whenUsed('{date}', dateText),
    ...whenUsed('{bates}', bates?.prefix, bates?.suffix),
    ...whenUsed('{label}', ...labels),
  ];
  return { family: font, bold, italic, text: [templates, ...values].join(' ') };
}
