import type { Page } from 'playwright-core';
import type { TestServers } from '../scripts/testServers';

/** The user ids of the two demo accounts. */
export const ANN = 1001;
export const BEN = 1002;

/**
 * The maximum number of messages that a connected phone receives at once. The phone fetches further messages
 * with its next sync.
 */
const BATCH = 5000;

/**
 * Sends messages from Ann to Ben, whose phone shows the list
 * of chats. Returns once the phone has stored them.
 */
export async function receiveMessages(servers: TestServers, bensPage: Page, total: number): Promise<void> {
  for (let count = BATCH; count <= total; count += BATCH) {
    await servers.control('more-messages', { from: ANN, to: BEN, count: BATCH });
    const text = `${count} messages`;
    await servers.control('say', { from: ANN, to: BEN, text });
    await bensPage.getByTestId(`convo_item_quon-${ANN}`).getByText(text).waitFor({ timeout: 300_000 });
  }
}
