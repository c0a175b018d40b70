/*
 * Tests the first synchronization of messages after a login, when the app has no chats stored yet,
 * under bad conditions: a missing server address, a killed page, repeated restarts and servers
 * that are down. Each test prepares the login itself and interferes with the WebSocket connections
 * from outside the app. Interceptions are installed before a reload or restart, because they don't
 * reach sockets that are already open.
 */
import type { Page } from 'playwright-core';
import { expect, inject, it, onTestFinished } from 'vitest';
import zh from '@/app/texts/zh.json';
import { demoAccounts } from '../backend/seed/demoAccounts';
import { startTestServers } from '../scripts/testServers';
import { newUser } from './support/backEnd';
import { say, textsOf } from './support/chatMessages';
import { rowOf } from './support/conversations';
import { killPage } from './support/killPage';
import { longTimeout } from './support/longTimeout';
import { openChat } from './support/openChat';
import { newPhone } from './support/phone';
import { parseRpcRequest } from './support/rpc';
import { loggedInPreferences, signedInPhone, storeLogin } from './support/signIn';

/** Hides the address of the IM server from the app. Without it, the app can't open its message database. */
const hideImServer = (page: Page) =>
  page.routeWebSocket('**/rpc', (app) => {
    // Once `onMessage` is set, Playwright no longer forwards the app's messages by itself, so each
    // one has to be sent on here. Replies from the server still pass unchanged. The one request
    // that is held back gets no answer at all, rather than an error.
    const host = app.connectToServer();
    app.onMessage((data) => {
      if (parseRpcRequest(data)?.path !== '/im.v1.User/GetConnInfoNew') host.send(data);
    });
  });

it('messages sent right after a login arrive once and in order, even if the app is killed', async () => {
  const texts = Array.from({ length: 10 }, (_, index) => `text ${index + 1}`);
  // 'text 10' is found in one message only, whereas 'text 1' would also match the last one.
  const lastText = texts.at(-1)!;
  const [ann, ben] = await Promise.all([newUser({ nickname: 'Ann' }), newUser({ nickname: 'Ben' })]);
  const { page } = await newPhone();
  await storeLogin(page, inject('gatewayAddress'), ann);
  await hideImServer(page);
  await page.reload();

  await openChat(page, ben);
  await page.getByTestId('chat_text').tap();
  for (const text of texts) {
    await page.keyboard.insertText(text);
    await page.keyboard.press('Enter');
  }
  await page.getByRole('log').getByText(lastText).waitFor();
  expect(await textsOf(page)).toEqual(texts);
  // Ben's phone signs in only after this, so the delivery can't depend on Ann's page running any
  // longer.
  await killPage(page);

  const bensPhone = await signedInPhone({}, ben);
  await bensPhone.page.getByTestId('tab_chat').tap();
  const annsRow = bensPhone.page.getByTestId(`convo_item_quon-${ann.userId}`);
  await annsRow.getByText(lastText).waitFor(longTimeout);
  await annsRow.tap();
  // Comparing the whole list catches lost, repeated and reordered messages alike.
  await expect.poll(() => textsOf(bensPhone.page)).toEqual(texts);
});

it('a new phone downloads all chats only once, even if the app is closed several times', async () => {
  const account = { ...demoAccounts[0]!, userId: 1001 };
  // Uses servers of its own, so that the 800 chats with 10 messages each, 8000 in all, don't end
  // up in the accounts of other tests.
  const servers = await startTestServers();
  onTestFinished(() => servers.stop());
  await servers.control('more-chats', { to: account.userId, count: 800, messages: 10 });
  const { page, restart } = await newPhone({ address: servers.app });
  await storeLogin(page, servers.gateway, account);
  let receivedBytes = 0;
  page.on('websocket', (socket) => {
    socket.on('framereceived', ({ payload }) => {
      receivedBytes += payload.length;
    });
  });
  /** Starts the app, and returns how many bytes it receives until the chat list is visible. */
  const startApp = async () => {
    // Reset before the restart, so that the traffic of the new connections is counted from their
    // first frame.
    receivedBytes = 0;
    await restart();
    await page.getByTestId('tab_chat').tap();
    await page
      .getByTestId(/^convo_item_/)
      .first()
      .waitFor(longTimeout);
    return receivedBytes;
  };

  const bytesOfFirstSync = await startApp();
  // Each later start must stay below a fifth of the first: if that took 10 MB, 2 MB would already
  // be too much.
  for (let count = 1; count <= 3; count++) expect(await startApp()).toBeLessThan(bytesOfFirstSync / 5);

  // Finding an early message by search shows that the download included old messages, not just the
  // latest of each chat.
  const oldestText = '第1条';
  await page.getByText(zh.search, { exact: true }).tap();
  await page.getByTestId('message_search').getByRole('textbox').fill(oldestText);
  await expect.poll(() => page.getByTestId('found_chat').count(), longTimeout).toBeGreaterThan(0);
});

it('the Messages tab recovers from a failed first sync when the servers are back', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  await say(bob, ann, '今晚一起吃饭吗？');
  const { page, restart } = await newPhone({
    preferences: await loggedInPreferences(inject('gatewayAddress'), ann),
  });
  let isDown = true;
  // Covers both kinds of connection, so neither can deliver the chats while `isDown` is true.
  await page.routeWebSocket(/\/(rpc|tcp)/, (socket) => {
    if (isDown) socket.close();
    else socket.connectToServer();
  });
  await restart();
  await page.getByTestId('tab_chat').tap();
  await page.getByTestId('message_main').getByText(zh.loadFailed).waitFor();
  // Changed only when the error is visible, so the message below must come from a recovery without
  // a tap or a restart.
  isDown = false;
  await rowOf(page, bob).getByText('今晚一起吃饭吗？').waitFor();
});
