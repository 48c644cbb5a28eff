import type { Page } from 'playwright-core';

/** Types as soon as the keyboard stands in a field: what a click has opened may still be on its way. */
export async function typeInField(page: Page, text: string): Promise<void> {
  await page.waitForFunction("document.activeElement.matches('input, textarea')");
  await page.keyboard.type(text);
}
