// The numbering definitions to which list items refer.
import type { ILevelsOptions, INumberingOptions } from 'docx';
import type { ListLevel, ShapedList } from '../structure/lists';
import { twips } from './units';

/** In points. An item's own indents take precedence. */
const LEVEL_INDENT = 18;

export const listReference = (id: number) => `list-${id}`;

export function numbering(lists: ShapedList[]): INumberingOptions {
  return { config: lists.map(({ id, levels }) => ({ reference: listReference(id), levels: levels.map(levelOptions) })) };
}

function levelOptions({ kind, text, format = 'decimal', pattern = '%1.', start }: ListLevel, level: number): ILevelsOptions {
  const paragraph = { indent: { left: twips(LEVEL_INDENT * (level + 1)), hanging: twips(LEVEL_INDENT) } };
  const common = { level, alignment: 'start' } as const;
  if (kind === 'bullet')
    return { ...common, format: 'bullet', text, start: 1, style: { paragraph, run: { font: bulletFont(text) } } };
  return { ...common, format, text: pattern.replace('%1', `%${level + 1}`), start, style: { paragraph } };
}

function bulletFont(sign: string): string {
  if (sign === 'o') return 'Courier New';
  // In other fonts, the round one of Google Docs would be twice as large.
  return /[•◦▪▫■□●○►–\-*·]/.test(sign) ? 'Arial' : 'Segoe UI Symbol';
}
