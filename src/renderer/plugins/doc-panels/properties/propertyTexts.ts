// A document's properties in words.
import type { EncryptionMethod } from '../../../../shared/documents';
import type { DocumentProperties } from '../../../../shared/operations/metadata';
import type { SecurityStatus } from '../../../../shared/operations/security';
import { PAPER, type PaperName } from '../../../../shared/paperSizes';
import { PERMISSION_KEYS, PERMISSION_LABELS } from '../../../../shared/permissions';
import { formatBytes } from '../../../kit/formatBytes';
import { formatMoment } from '../../../kit/formatDate';
import type { DocumentTab } from '../../../state/types';

const NOT_RECORDED = 'Not recorded';

const NAMED_SIZES: PaperName[] = ['A3', 'A4', 'A5', 'Letter', 'Legal'];
/** In points. */
const SIZE_TOLERANCE = 2.5;

const METHOD_NAMES: Record<EncryptionMethod, string> = {
  'aes-256': 'AES 256-bit',
  'aes-128': 'AES 128-bit',
  'rc4-128': 'RC4 128-bit (old)',
  'rc4-40': 'RC4 40-bit (old)',
};

/** The terms and values of the section "Document". */
export function documentFacts(tab: DocumentTab, properties: DocumentProperties, status: SecurityStatus): [string, string][] {
  const { width, height, mixed } = properties.pageSize;
  return [
    ['File', tab.file.name],
    ['File size', fileSizeText(tab)],
    ['Pages', String(properties.pageCount)],
    ['Page size', pageSizeText(width, height) + (mixed ? `, page ${tab.page + 1}. Page sizes vary.` : '')],
    ['PDF version', properties.version],
    ['Created', when(properties.created)],
    ['Modified', when(properties.modified)],
    ['Application', properties.creator || NOT_RECORDED],
    ['PDF producer', properties.producer || NOT_RECORDED],
    ['Security', securityText(status)],
  ];
}

export function pageSizeText(width: number, height: number): string {
  const millimetres = (points: number) => Math.round((points * 25.4) / 72);
  const isNear = (a: number, b: number) => Math.abs(a - b) <= SIZE_TOLERANCE;
  const size = `${millimetres(width)} × ${millimetres(height)} mm`;
  const paper = NAMED_SIZES.find(name => {
    const [short, long] = PAPER[name];
    return isNear(short, Math.min(width, height)) && isNear(long, Math.max(width, height));
  });
  return paper ? `${size} (${paper}${width > height ? ', landscape' : ''})` : size;
}

export function securityText({
  encrypted,
  method,
  permissions,
}: Pick<SecurityStatus, 'encrypted' | 'method' | 'permissions'>): string {
  if (!encrypted) return 'No password';
  const denied = PERMISSION_KEYS.filter(key => !permissions[key]).map(key => PERMISSION_LABELS[key].toLowerCase());
  const restrictions = denied.length > 0 ? `Not allowed: ${denied.join(', ')}.` : 'No restrictions.';
  return `Password protected, ${METHOD_NAMES[method ?? 'rc4-40']}. ${restrictions}`;
}

function fileSizeText({ file, info }: DocumentTab): string {
  if (!file.handle) return 'Not saved yet';
  return formatBytes(file.size) + (info.dirty ? ' (before unsaved changes)' : '');
}

function when(value: string | null): string {
  return value ? formatMoment(value) : NOT_RECORDED;
}
