import type { Locator, Page } from 'playwright-core';
import { openLink } from './openLink';

/** Opens the chat with a user from a link, and returns its list of messages. */
export async function openChat(page: Page, { userId }: { userId: number }): Promise<Locator> {
  await page.getByTestId('main').waitFor({ state: 'attached' });
  await openLink(page, `quonapp://convo/chat?imid=quon-${userId}&type=1`);
  // Take the last list, because the previous chat may still be visible while it closes.
  const list = page.getByRole('log').last();
  await list.waitFor();
  return list;
}
