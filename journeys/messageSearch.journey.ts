/*
 * Tests the message search on a phone, from typing a keyword to opening the chat that was found.
 * `openSearch` expects the chat tab to be open and returns the locators that the tests work with.
 * `openSearchInLongChat` builds on it with a chat of 71 messages. Data must reach the phone before
 * the search opens, so the tests that expect a match first wait for the conversation to appear in
 * the list.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { control, newUser } from './support/backEnd';
import { say } from './support/chatMessages';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { signedInPhone } from './support/signIn';

async function openSearch(page: Page) {
  await page.getByText(zh.search, { exact: true }).tap();
  const search = page.getByTestId('message_search');
  return { search, field: search.getByRole('textbox'), found: page.getByTestId('found_chat') };
}

/** Opens the search of a user who has received "山路在湖的北边", and then "第1句" to "第70句", from 阿泽. */
async function openSearchInLongChat() {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const { page, screenshot } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  const texts = ['山路在湖的北边', ...Array.from({ length: 70 }, (_, index) => `第${index + 1}句`)];
  // Awaiting each message keeps them in order, so the sentence about the lake stays the oldest,
  // with 70 messages after it.
  for (const text of texts) await say(bob, ann, text);
  // The last message in the row shows that the phone has received the chat up to its end.
  await page.getByTestId(`convo_item_quon-${bob.userId}`).getByText('第70句').waitFor(longTimeout);
  return { page, screenshot, ...(await openSearch(page)) };
}

it('tapping a search result opens the chat at the found message, even in a long chat', async () => {
  const { page, field, found, screenshot } = await openSearchInLongChat();
  await field.fill('湖的');
  await found.getByText('湖的').waitFor();
  await found.getByText('阿泽').waitFor();
  await screenshot('search');
  await found.getByText('湖的').tap();
  await expectVisible(page.getByRole('log').getByText('山路在湖的北边'));
});

it('opening an old message from the search doesn’t mark newer messages as read', async () => {
  const { page, field, found } = await openSearchInLongChat();
  await field.fill('第59句');
  await found.getByText('第59句').tap();
  // Eleven messages, 60 to 70, come after the found one. If opening the chat had marked them as
  // read, there would be no button to tap.
  await page.getByTestId('missed_messages').tap();
  await expectVisible(page.getByRole('log').getByText('第70句'));
  await page.getByTestId('missed_messages').waitFor({ state: 'detached' });
});

it('pressing Enter in the search field closes the keyboard', async () => {
  const { page } = await signedInPhone({}, await newUser());
  await page.getByTestId('tab_chat').tap();
  const { field } = await openSearch(page);
  await field.fill('湖的');
  await field.press('Enter');
  // Compares inside the page, because the focused element can't be handed over to the test.
  expect(await field.evaluate((element) => element === document.activeElement)).toBe(false);
});

it('the message search finds groups by name', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  const { id } = await control('group', { name: '周三夜跑', members: [ann.userId, bob.userId] });
  await control('say', { from: bob.userId, to: id, text: '八点老地方' });
  const { page } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  await page.getByTestId('conversations').getByText('周三夜跑').waitFor(longTimeout);
  const { field, found } = await openSearch(page);
  // The last two characters of the group's name are enough, so the search isn't limited to the
  // beginning of a name.
  await field.fill('夜跑');
  await found.getByText('周三夜跑').tap();
  await page.getByRole('log').getByText('八点老地方').waitFor();
});

it('the message search explains why nothing was found', async () => {
  const { page, screenshot } = await signedInPhone({}, await newUser());
  await page.getByTestId('tab_chat').tap();
  const { search, field } = await openSearch(page);
  // The account is new and has no chats, so any keyword would do.
  await field.fill('没有人说过这句话');
  await search.getByText(zh.noSearchResultsOnPhone).waitFor();
  await screenshot('search-nothing');
});
