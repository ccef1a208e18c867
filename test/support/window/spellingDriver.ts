// A spell-checked field in the real window, and which of its lines a screenshot shows as marked.
import type { Locator, Page } from 'playwright-core';

const LINE_HEIGHT = 24;

/** Lies over the window. Put one word on each line. */
export async function addCheckedField(page: Page, tag: 'textarea' | 'div' = 'textarea'): Promise<Locator> {
  await page.evaluate(
    ([tag, lineHeight]) => {
      const field = Object.assign(document.createElement(tag), { spellcheck: true, ariaLabel: `Checked ${tag}` });
      if (tag === 'div') field.contentEditable = 'true';
      field.style.cssText = `position: fixed; z-index: 50; top: 100px; left: ${tag === 'div' ? 400 : 20}px; width: 300px;
        height: 640px; padding: 0 8px; border: 0; outline: 0; background: white; color: black; font: 16px/${lineHeight}px monospace`;
      document.body.append(field);
    },
    [tag, LINE_HEIGHT] as const,
  );
  return page.getByLabel(`Checked ${tag}`);
}

/** The lines of a text area that have red in them. */
export async function markedLines(field: Locator): Promise<string[]> {
  const png = await field.screenshot({ scale: 'css', caret: 'initial' });
  return field.evaluate(
    async (area: HTMLTextAreaElement, [base64, lineHeight]) => {
      const image = await createImageBitmap(new Blob([Uint8Array.from(atob(base64), letter => letter.charCodeAt(0))]));
      const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
      context.drawImage(image, 0, 0);
      return area.value.split('\n').filter((_, line) => {
        const { data } = context.getImageData(0, line * lineHeight + 2, image.width, lineHeight);
        let red = 0;
        for (let at = 0; at < data.length; at += 4) if (data[at]! - Math.max(data[at + 1]!, data[at + 2]!) > 130) red++;
        return red > 10;
      });
    },
    [png.toString('base64'), LINE_HEIGHT] as const,
  );
}

/** Right-clicks the beginning of a line, and answers the menu once it is complete and takes clicks. */
export async function openTextMenu(field: Locator, line: number): Promise<Locator> {
  await field.click({ button: 'right', position: { x: 22, y: (line + 0.5) * LINE_HEIGHT } });
  const menu = field.page().getByTestId('text-menu');
  await menu.and(field.page().locator('[data-ready="true"][data-settled="true"]')).waitFor();
  return menu;
}

export async function chooseFromTextMenu(field: Locator, line: number, name: string): Promise<void> {
  const menu = await openTextMenu(field, line);
  await menu.getByRole('menuitem', { name, exact: true }).click();
}
