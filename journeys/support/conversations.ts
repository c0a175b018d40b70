import type { Page } from 'playwright-core';
import type { Phone } from './phone';

/** Opens the Messages tab, and returns its conversations. */
export async function openMessages({ page }: Phone) {
  await page.getByTestId('tab_chat').tap();
  return page.getByTestId(/^convo_item_/);
}

/** The conversation with this person. */
export const rowOf = (page: Page, { userId }: { userId: number }) =>
  page.getByTestId(`convo_item_quon-${userId}`);
