import { afterEach, beforeEach, expect, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import type { MessageContent } from '@/im/contents';
import { AppWorld, eventually, type Person, type TestApp } from '@/im/service/testWorld';
import { banners } from '@/ui_kit/feedback/banners';
import { overlay } from '@/ui_kit/feedback/overlay';
import { ChatModel } from './ChatModel';
import { type ChatKind, personChat } from './chatKinds';

export let world: AppWorld;
export let ann: Person;
export let ben: Person;

/** Starts a back end with two people before each test of a file, and ends it afterwards. */
export function startWorldForEachTest(): void {
  vi.setConfig({ testTimeout: 30_000 });
  beforeEach(async () => {
    world = await AppWorld.start();
    ann = world.person('安');
    ben = world.person('本');
    world.backend.users.patch(ben.id, { phone: '13900000000', password: 'x:x' });
  });
  afterEach(async () => {
    for (const layer of navigator.openLayers) navigator.close(layer);
    banners.dismiss('message');
    overlay.closeToast();
    vi.restoreAllMocks();
    await world.end();
  });
}

/** Opens a chat as its page does. */
export function openChat(
  { services }: TestApp,
  channelId = ben.uid,
  kind: ChatKind = personChat,
  clientMsgNo?: string,
) {
  const options = { channelId, clientMsgNo, leave: vi.fn() };
  const { controller: chat, end } = openController(() => new ChatModel(services, kind, options));
  chat.readReceipts.onPageShown(true);
  return Object.assign(chat, { leave: options.leave, end });
}

export const send = ({ composer }: ChatModel, text: string) => {
  composer.draft.reset(text);
  return composer.sendText();
};
export const textOf = (body: MessageContent) => ('text' in body ? body.text : `${body.type}`);
export const messagesOf = ({ messages }: ChatModel) =>
  messages.blocks.flatMap(({ clientMsgNos }) =>
    clientMsgNos.map((clientMsgNo) => messages.get(clientMsgNo)!),
  );
/** Opens the chat again, and returns all its texts. */
export const reopenAndReadTexts = async (app: TestApp) => {
  const chat = openChat(app);
  await eventually(() => expect(chat.history.noMore).toBe(true));
  return textsOf(chat);
};
export const textsOf = (chat: ChatModel) => messagesOf(chat).map(({ body }) => textOf(body));
