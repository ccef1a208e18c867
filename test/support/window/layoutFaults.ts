// What a person would see go wrong in the layout, whatever the window's size.
import type { Locator } from 'playwright-core';

/** Names each text that is cut off or sticks out, each control that something covers, what scrolls sideways, and lists without room. */
export function layoutFaults(region: Locator): Promise<string[]> {
  return region.evaluate(root => {
    const NEAR = 1.5;
    const ROW = 24;
    const CONTROLS = 'button, input, select, textarea, a, [role="option"], [role="treeitem"]';
    const faults: string[] = [];
    const tell = (fault: string, { outerHTML, textContent }: Element) =>
      faults.push(`${fault}: ${outerHTML.slice(0, outerHTML.indexOf('>') + 1)}${textContent.slice(0, 60)}`);

    /** What the element's scroller and those around that leave of its place. */
    function isInView(element: Element, x: number, y: number): boolean {
      for (let around = element.parentElement; around; around = around.parentElement) {
        if (getComputedStyle(around).overflowX === 'visible') continue;
        const { left, top, right, bottom } = around.getBoundingClientRect();
        if (x < left + 1 || x > right - 1 || y < top + 1 || y > bottom - 1) return false;
      }
      return true;
    }

    const frame = root.getBoundingClientRect();
    if (frame.left < 0 || frame.top < 0 || frame.right > innerWidth + NEAR || frame.bottom > innerHeight + NEAR)
      tell('Outside the window', root);
    if (document.documentElement.scrollWidth > innerWidth) tell('The window scrolls sideways', root);

    for (const element of [root, ...root.querySelectorAll<HTMLElement>('*')]) {
      if (!element.checkVisibility({ visibilityProperty: true }) || element.closest('.spoken, .page-box, canvas, svg, option'))
        continue;
      const { overflowX, overflowY, textOverflow, clipPath } = getComputedStyle(element);
      if (clipPath !== 'none') continue; // words for a screen reader
      const isField = element.matches('input, select, textarea');
      const isTooWide = !isField && element.scrollWidth > element.clientWidth + NEAR;
      if (isTooWide && (overflowX === 'auto' || overflowX === 'scroll')) tell('Scrolls sideways', element);

      const isTooLow = !isField && element.clientHeight < ROW && element.scrollHeight > element.clientHeight + NEAR;
      if (isTooLow && overflowY === 'auto') tell('Shows no row', element);

      const hasText = [...element.childNodes].some(node => node.nodeType === Node.TEXT_NODE && node.textContent!.trim());
      if (hasText && isTooWide && overflowX === 'hidden') {
        if (textOverflow !== 'ellipsis') tell('Cut off', element);
        else if (!element.closest('[title]')) tell('Cut off without a tooltip', element);
      }
      if (hasText && overflowX === 'visible' && !isField) {
        const range = document.createRange();
        range.selectNodeContents(element);
        const [text, box] = [
          range.getBoundingClientRect(),
          (element.closest('button, td, th') ?? element.parentElement!).getBoundingClientRect(),
        ];
        if (text.right > box.right + NEAR || text.left < box.left - NEAR) tell('Sticks out', element);
      }

      if (!element.matches(CONTROLS)) continue;
      const { left, top, width, height } = element.getBoundingClientRect();
      const [x, y] = [left + width / 2, top + height / 2];
      if (!isInView(element, x, y)) continue;
      const hit = document.elementFromPoint(x, y);
      if (hit && !element.contains(hit) && !hit.contains(element) && !element.closest('label')?.contains(hit))
        tell(`Under ${hit.className || hit.tagName}`, element);
    }
    return faults;
  });
}
