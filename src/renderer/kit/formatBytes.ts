// A number of bytes as the user reads it: "512 B", "1.5 KB", "12 KB", "2.25 MB".

const KB = 2 ** 10;
const MB = 2 ** 20;

export function formatBytes(bytes: number): string {
  if (bytes < KB) return `${bytes} B`;
  if (bytes < MB) return `${(bytes / KB).toFixed(bytes < 10 * KB ? 1 : 0)} KB`;
  return `${(bytes / MB).toFixed(bytes < 10 * MB ? 2 : 1)} MB`;
}
