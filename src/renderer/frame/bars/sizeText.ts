// A size in points, as the window shows it.

export function sizeText(width: number, height: number): string {
  return `${Math.round(width)} × ${Math.round(height)} pt`;
}
