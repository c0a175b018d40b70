/*
 * Tests the notices of a system channel from the backend's messenger to the open list: language,
 * paging, recovery from a failed read, and the unread count. Tests that depend on a count first
 * wait until the messages have reached the phone, and then open the page.
 */
import { describe, expect, it, vi } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { texts } from '@/app/texts/texts';
import { previewText } from '@/im/service/previews';
import { ann, eventually, waitForUnwantedEffects, world } from '@/test/testWorld';
import { SystemNotices } from './SystemNotices';
import { app, openPage, startAppForEachTest, unreadIn, untilUnreadIs } from './testNotices';

startAppForEachTest();

/**
 * Tests that don't care about the language pass one text for both.
 */
const receiveSystemMessage = (zh: string, en = zh) =>
  world.backend.messenger.sendSystemMessage(systemAccounts.admin, ann.id, { zh, en });

describe('system notices', () => {
  const { admin } = systemAccounts;

  it('are shown in the language of the app', async () => {
    receiveSystemMessage('欢迎', 'Welcome');
    const { list } = openPage(() => new SystemNotices(app.services, admin)).controller;
    await eventually(() => expect(list.items).toHaveLength(1));
    await texts.use('en');
    // The list isn't reloaded in between: the same record gives a different text, so the language
    // is chosen on reading.
    expect(previewText(list.items[0]!.body)).toBe('Welcome');
    await texts.use('zh');
    expect(previewText(list.items[0]!.body)).toBe('欢迎');
  });

  it('load page by page, and new notices appear on top', async () => {
    for (let number = 1; number <= 45; number++) receiveSystemMessage(`${number}`);
    await untilUnreadIs(admin, 45);
    const { list } = openPage(() => new SystemNotices(app.services, admin)).controller;
    const shownTexts = () => list.items.map(({ body }) => ('text' in body ? body.text : ''));
    // 45 notices make pages of 20, 20 and 5, so two more loads reach the end. The expected texts
    // run from `45 - 0` down to `45 - 44`.
    await eventually(() => expect(shownTexts()).toHaveLength(20));
    await list.loadMore();
    await list.loadMore();
    expect(shownTexts()).toEqual(Array.from({ length: 45 }, (_, index) => `${45 - index}`));
    expect(list.more).toBe('ended');

    receiveSystemMessage('46');
    await eventually(() => expect(shownTexts()[0]).toBe('46'));
    await untilUnreadIs(admin, 0);
  });

  it('can be loaded again after the phone’s database couldn’t be read', async () => {
    receiveSystemMessage('欢迎');
    await untilUnreadIs(admin, 1);
    // Rejects one call only, so the refresh below reads the real database.
    vi.spyOn(app.im.messages, 'syncChannelMessages').mockRejectedValueOnce(new Error('The disk is damaged'));
    const { list } = openPage(() => new SystemNotices(app.services, admin)).controller;
    await eventually(() => expect(list.failed).toBe(true));
    await list.refresh();
    expect(list.items).toHaveLength(1);
  });

  it('stay unread if the user closes the page while the notices are loading', async () => {
    receiveSystemMessage('欢迎');
    await untilUnreadIs(admin, 1);
    const { controller: notices, end } = openPage(() => new SystemNotices(app.services, admin));
    // Leaves before the first page has arrived. The load still finishes and fills the list, but
    // must not mark anything as read.
    end();
    await eventually(() => expect(notices.list.items).toHaveLength(1));
    // The count is 1 already, so checking it at once would miss a late change.
    await waitForUnwantedEffects();
    expect(await unreadIn(admin)).toBe(1);
  });
});
