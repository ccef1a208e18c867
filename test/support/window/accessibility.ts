// What the window offers to someone who has no pointer or doesn't see the screen.
import type { Page } from 'playwright-core';

const CONTROL_ROLES =
  /^(button|checkbox|ColorWell|combobox|dialog|link|listbox|menu|menuitem|option|progressbar|radio|searchbox|slider|spinbutton|switch|tab|textbox|tree|treeitem)$/;

/** The markup of each control to which the browser's accessibility tree gives no name. */
export async function namelessControls(page: Page): Promise<string[]> {
  const session = await page.context().newCDPSession(page);
  const { nodes } = await session.send('Accessibility.getFullAXTree');
  const nameless = nodes.filter(({ ignored, role, name }) => !ignored && CONTROL_ROLES.test(role?.value) && !name?.value.trim());
  const markups = await Promise.all(
    nameless.map(node => session.send('DOM.getOuterHTML', { backendNodeId: node.backendDOMNodeId })),
  );
  await session.detach();
  return markups.map(({ outerHTML }) => outerHTML.slice(0, 200));
}
