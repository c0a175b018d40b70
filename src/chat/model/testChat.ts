import { afterEach, expect, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import type { MessageRecord } from '@/im/client/store/records';
import type { MessageContent } from '@/im/contents';
import {
  ann,
  ben,
  eventually,
  startWorldForEachTest as startAppWorldForEachTest,
  type TestApp,
  world,
} from '@/test/testWorld';
import { banners } from '@/ui_kit/feedback/banners';
import { overlay } from '@/ui_kit/feedback/overlay';
import type { ChatModel } from './ChatModel';
import { type ChatKind, personChat } from './chatKinds';
import { openChat as openChatOnPage } from './prepareChat';

export { ann, ben, world };

/** Starts a new back end before each test. Afterwards, closes everything that the chats have opened. */
export function startWorldForEachTest(): void {
  startAppWorldForEachTest();
  afterEach(() => {
    for (const layer of navigator.openLayers) navigator.close(layer);
    banners.dismiss('message');
    overlay.closeToast();
    vi.unstubAllGlobals();
  });
}

/** Opens a chat without rendering its page. */
export function openChat(
  { services }: TestApp,
  channelId = ben.uid,
  kind: ChatKind = personChat,
  clientMsgNo?: string,
) {
  const page = { clientMsgNo, close: vi.fn() };
  const { controller: chat, end } = openController(() => openChatOnPage(services, kind, channelId, page));
  chat.visibility.onPageShown(true);
  return Object.assign(chat, { closePage: page.close, end });
}

export async function reopenAndReadTexts(app: TestApp): Promise<(string | undefined)[]> {
  const chat = openChat(app);
  await eventually(() => expect(chat.history.hasLoadedAll).toBe(true));
  return textsOf(chat);
}

export function send({ composer }: ChatModel, text: string): Promise<void> {
  composer.input.reset(text);
  return composer.sendText();
}

/** Waits until the newest message has this `MessageStatus`. */
export const untilNewestHasStatus = (chat: ChatModel, status: number) =>
  eventually(() => expect(chat.messages.newest?.status).toBe(status));

/** Sends a text message from Ben to Ann. Returns the message as soon as Ann's chat shows it. */
export async function receive(chat: ChatModel, text: string): Promise<MessageRecord> {
  world.say(ben, ann, text);
  await eventually(() => expect(textsOf(chat).at(-1)).toBe(text));
  return chat.messages.newest!;
}

/** Lets Ben recall a message that he has sent to Ann. */
export function recallAsBen({ messageId }: MessageRecord): void {
  world.backend.messenger.actions.recall(ben.uid, ann.uid, messageId);
}

export const textOf = (body: MessageContent) => ('text' in body ? body.text : `${body.type}`);

/** The texts of all messages, oldest first. */
export const textsOf = ({ messages }: ChatModel) => messages.all.map(({ body }) => textOf(body));

/** Replaces the global `window`. Call the returned function to simulate that the phone is back online. */
export function stubNetworkEvents(): () => void {
  const window = new EventTarget();
  vi.stubGlobal('window', window);
  return () => void window.dispatchEvent(new Event('online'));
}
