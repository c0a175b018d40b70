import type { Page } from 'playwright-core';
import { expect, inject, it, onTestFinished } from 'vitest';
import { demoAccounts } from '../backend/seed/demoAccounts';
import { startTestServers } from '../scripts/testServers';
import { newUser } from './support/backEnd';
import { killPage } from './support/killPage';
import { longTimeout } from './support/longTimeout';
import { openChat } from './support/openChat';
import { newPhone } from './support/phone';
import { parseRpcRequest } from './support/rpc';
import { signedInPhone, storeLogin } from './support/signIn';

/** The first demo account. */
const USER_ID = 1001;

const textsIn = async (page: Page) => {
  const messages = await page.getByRole('log').locator('article').allInnerTexts();
  return messages.map((text) => text.split('\n')[0]);
};

it('texts that are sent right after a login arrive once and in order, although the app is killed', async () => {
  const [ann, ben] = await Promise.all([newUser({ nickname: '安' }), newUser({ nickname: '本' })]);
  const { page } = await newPhone();
  await storeLogin(page, inject('gatewayAddress'), ann);
  // As long as the phone doesn't know the IM server, it can't open the message database.
  await page.routeWebSocket('**/rpc', (app) => {
    const host = app.connectToServer();
    app.onMessage((data) => {
      if (parseRpcRequest(data)?.path !== '/im.v1.User/GetConnInfoNew') host.send(data);
    });
  });
  await page.reload();
  await openChat(page, ben);
  const texts = Array.from({ length: 10 }, (_, index) => `第${index + 1}句`);
  await page.getByTestId('chat_text').tap();
  for (const text of texts) {
    await page.keyboard.insertText(text);
    await page.keyboard.press('Enter');
  }
  await page.getByRole('log').getByText('第10句').waitFor();
  expect(await textsIn(page)).toEqual(texts);
  await killPage(page);

  const bensPhone = await signedInPhone({}, ben);
  await bensPhone.page.getByTestId('tab_chat').tap();
  await bensPhone.page.getByTestId(`convo_item_quon-${ann.userId}`).getByText('第10句').waitFor(longTimeout);
  await bensPhone.page.getByTestId(`convo_item_quon-${ann.userId}`).tap();
  await expect.poll(() => textsIn(bensPhone.page)).toEqual(texts);
});

it('a new phone with 800 chats loads no message twice, however often the app is closed', async () => {
  const servers = await startTestServers();
  onTestFinished(() => servers.stop());
  const moreChats = { to: USER_ID, count: 800, messages: 10 };
  await fetch(`${servers.store}/control/more-chats`, { method: 'POST', body: JSON.stringify(moreChats) });
  const { page, restart } = await newPhone({ address: servers.app });
  await storeLogin(page, servers.gateway, demoAccounts[0]!);
  let received = 0;
  page.on('websocket', (socket) => {
    socket.on('framereceived', ({ payload }) => {
      received += payload.length;
    });
  });
  const rows = page.getByTestId(/^convo_item_/);
  const start = async () => {
    received = 0;
    await restart();
    await page.getByTestId('tab_chat').tap();
    await rows.first().waitFor(longTimeout);
    return received;
  };
  const first = await start();
  for (let count = 1; count <= 3; count++) expect(await start()).toBeLessThan(first / 5);
  await page.getByText('搜索', { exact: true }).tap();
  await page.getByTestId('message_search').getByRole('textbox').fill('第1条');
  await expect.poll(() => page.getByTestId('found_chat').count(), longTimeout).toBeGreaterThan(0);
});
