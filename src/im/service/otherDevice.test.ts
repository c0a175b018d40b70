import { beforeEach, describe, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { MessageStatus } from '@/im/client/store/records';
import { TextContent } from '@/im/contents';
import { conversationsOf } from '@/messages/conversations/ConversationList';
import {
  type AppWorld,
  ann,
  ben,
  chatWith,
  eventually,
  loseNetwork,
  neverSync,
  PhoneStorage,
  startWorldForEachTest,
  type TestApp,
  untilConnected,
  waitForUnwantedEffects,
  world,
} from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { sendWithErrorToast } from './sendWithErrorToast';

startWorldForEachTest();

const text = (words: string) => TextContent.create({ text: words });

describe('when a login on a second device disconnects the first phone', () => {
  let app: TestApp;
  let other: Awaited<ReturnType<AppWorld['connectOtherDevice']>>;

  beforeEach(async () => {
    app = await world.startApp(ann);
    world.say(ben, ann, 'before the login');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    other = await world.connectOtherDevice(ann);
    await eventually(() => expect(navigator.top?.props.title).toBe(t('loggedInElsewhere')));
    await eventually(() => expect(app.im.isStoreOpen()).toBe(true));
  });

  async function takeAccountBack(): Promise<void> {
    (navigator.top!.props.onConfirm as () => void)();
    await eventually(() => expect(navigator.top).toBeUndefined());
    await untilConnected(app);
  }

  it('the first phone stays offline instead of logging out the second device', async () => {
    navigator.close(navigator.top!);
    app.im.onAppPaused({ keepConnection: true });
    app.im.onAppResumed();
    expect(await app.im.ensureStarted()).toBe(true);
    await app.im.messages.sendMessage(text('hi'), chatWith(ben));
    await waitForUnwantedEffects();
    expect(app.im.isUsedOnOtherDevice).toBe(true);
    expect(app.im.connection.isSessionReady()).toBe(false);
    expect(other.isClosed).toBe(false);
  });

  it('the user can decline to reconnect the first phone, and still do so later', async () => {
    navigator.close(navigator.top!);
    void app.im.offerToReclaimSession();
    await takeAccountBack();
    expect(app.im.isUsedOnOtherDevice).toBe(false);
    await other.closed();
  });

  it('the first phone sends no message and shows no error if the user is logged out instead', async () => {
    overlay.closeToast();
    const card = sendWithErrorToast(app.services, { userId: ben.id, imUid: ben.uid }, text('hi'));
    await app.services.currentUser.logout({ message: 'expired' });
    expect(await card).toBe(false);
    expect(overlay.toast).toBeUndefined();
  });

  it('the first phone loads missed messages and profile changes when it reconnects', async () => {
    const refreshPages = vi.fn();
    app.services.device.lifecycle.refreshWhenOutdated(refreshPages);
    world.say(ben, ann, 'after the login');
    world.backend.users.patchProfile(ann.id, { nickname: 'Anna' });
    expect(refreshPages).not.toHaveBeenCalled();
    await takeAccountBack();
    await eventually(() => expect(app.im.totalUnread).toBe(2));
    await eventually(() => expect(app.services.currentUser.profile.nickname).toBe('Anna'));
    expect(refreshPages).toHaveBeenCalledOnce();
  });

  it('the first phone also clears a chat that the user cleared on the second device', async () => {
    const chat = { onNewMessages: vi.fn(), onHistoryCleared: vi.fn() };
    app.im.openChats.add(chatWith(ben), chat);
    world.backend.messenger.conversations.clearHistory(ann.uid, ben.uid, 1);
    await takeAccountBack();
    await eventually(() => expect(chat.onHistoryCleared).toHaveBeenCalledOnce());
  });
});

it('a phone that comes back online doesn’t log out a device with a newer login', async () => {
  const app = await world.startApp(ann);
  await loseNetwork(app);
  const other = await world.connectOtherDevice(ann);
  app.phone.network = ['wifi'];
  await eventually(() => expect(app.im.isUsedOnOtherDevice).toBe(true));
  expect(other.isClosed).toBe(false);
});

it('an empty chat list doesn’t look as if it were loading while another device uses the account', async () => {
  const app = await world.connectApp(ann, { interceptors: [neverSync] });
  await world.connectOtherDevice(ann);
  await eventually(() => expect(app.im.isUsedOnOtherDevice).toBe(true));
  expect(conversationsOf(app.services).state).toBe('failed');
  await app.im.tryAgain();
  expect(conversationsOf(app.services).state).toBe('failed');
});

it('an unsent message is sent at the next start, even after a login on another device', async () => {
  const phoneStorage = new PhoneStorage();
  const before = await world.startApp(ann, { phoneStorage });
  await loseNetwork(before);
  await before.im.messages.sendMessage(text('hi'), chatWith(ben));
  await before.im.connection.disconnect();
  const other = await world.startApp(ann);
  await other.im.connection.disconnect();

  const { im } = await world.startApp(ann, { phoneStorage });
  const status = async () => (await im.conversations.getConversation(chatWith(ben)))?.lastMessage?.status;
  await eventually(async () => expect(await status()).toBe(MessageStatus.sent));
  expect(navigator.top).toBeUndefined();
});
