// Every dialog, panel, menu and tool state in the real window: the rules that hold for all of them.
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../support/temporaryFolder';
import { namelessControls } from '../support/window/accessibility';
import { layoutFaults } from '../support/window/layoutFaults';
import { closeSurface, openSurface, putDocuments, showAt, showDocument, SURFACES, type Stage } from '../support/window/surfaces';
import { button, startForTest } from '../support/window/windowDriver';

const LARGE = { width: 1280, height: 800 };
/** The second is the large one on a screen that shows everything at 150 %, less the bars of the desktop. */
const SIZES = [{ width: 820, height: 600 }, { width: 853, height: 480 }, LARGE];

/** Answers the name of the button that Enter presses, without its doing anything. */
async function pressedByEnter(dialog: Locator): Promise<string> {
  await dialog.evaluate(element => {
    const onClick = (event: Event) => {
      event.preventDefault();
      event.stopImmediatePropagation();
      element.dataset.pressed ||= (event.target as Element).closest('button')!.textContent;
    };
    element.dataset.pressed = '';
    window.addEventListener('click', onClick, { capture: true });
    window.addEventListener('keyup', () => window.removeEventListener('click', onClick, { capture: true }), {
      once: true,
      capture: true,
    });
  });
  await dialog.page().keyboard.press('Enter');
  return dialog.evaluate(element => element.dataset.pressed!);
}

test.each(Object.entries(SURFACES))('%s', { timeout: 240_000 }, async (_, { region, states }) => {
  const folder = temporaryFolder();
  const application = await startForTest({ args: await putDocuments(folder), env: { PELLIX_ALLOW_BASIC_TEXT_KEYRING: '1' } });
  const stage: Stage = { application, page: application.page, system: application.system, folder };
  await stage.page.setViewportSize(LARGE);
  await showDocument(stage);
  const faults: Record<string, unknown> = {};

  for (const [name, open] of Object.entries(states)) {
    let surface = await openSurface(stage, region, open);
    const found: string[] = [];
    for (const size of SIZES) {
      surface = await showAt(size, stage, region, open);
      found.push(...(await layoutFaults(surface)).map(fault => `${size.width}: ${fault}`));
    }
    found.push(...(await namelessControls(stage.page)).map(control => `No name: ${control}`));
    if (region === '.dialog') found.push(...(await keyFaults(surface)));
    if (region === '[role="menu"]') found.push(...(await faintEntry(stage.page)));
    if (region === 'body') found.push(...(await faintChoices(stage.page)));
    if (found.length) faults[name] = found;
    await closeSurface(stage);
  }
  expect(faults).toEqual({});
});

async function keyFaults(dialog: Locator): Promise<string[]> {
  const faults: string[] = [];
  const holdsFocus = () => dialog.evaluate(element => element.contains(document.activeElement));
  if (!(await holdsFocus())) faults.push('The focus is outside.');
  const finishing = dialog.locator('footer .primary:enabled');
  const isOnButton = await dialog.evaluate(() =>
    document.activeElement!.matches('button:not([aria-pressed="true"], [aria-selected="true"]), textarea, [type="color"]'),
  );
  if (!isOnButton && (await finishing.count())) {
    const [pressed, expected] = [await pressedByEnter(dialog), await finishing.textContent()];
    if (pressed !== expected) faults.push(`Enter presses "${pressed}".`);
  }
  await button(dialog, 'Close dialog').press('Shift+Tab');
  if (!(await holdsFocus())) faults.push('Tab leaves it.');
  return faults;
}

/** Not everyone sees the soft ground behind the entry that Enter would take. */
async function faintEntry(page: Page): Promise<string[]> {
  await page.keyboard.press('ArrowDown');
  const outline = await page.evaluate(() => getComputedStyle(document.activeElement!).outlineStyle);
  return outline === 'none' ? ['No outline follows the keys.'] : [];
}

/** Who asks the desktop for more contrast sees a line around what is chosen. */
async function faintChoices(page: Page): Promise<string[]> {
  await page.emulateMedia({ contrast: 'more' });
  const faults = await page
    .locator('button:is([aria-pressed="true"], [aria-selected="true"])')
    .evaluateAll(chosen =>
      chosen
        .filter(button => !getComputedStyle(button).boxShadow.includes('inset'))
        .map(button => `Faint: ${button.ariaLabel || button.textContent}`),
    );
  await page.emulateMedia({ contrast: null });
  return faults;
}
