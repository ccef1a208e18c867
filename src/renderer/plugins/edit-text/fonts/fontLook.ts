// Bold and italic in the words of a style sheet.
export function fontLook({ bold, italic }: { bold: boolean; italic: boolean }) {
  return { weight: bold ? '700' : '400', style: italic ? 'italic' : 'normal' };
}
