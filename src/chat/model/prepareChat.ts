import type { Services } from '@/app/services';
import { ChatModel, type ChatOptions } from './ChatModel';
import { type ChatKind, personChat } from './chatKinds';

interface PreparedChat {
  chat: ChatModel;
  options: ChatOptions;
  timer: ReturnType<typeof setTimeout>;
}

/** A finger that hasn't opened the chat by then does something else. */
const FINGER_LEAVES = 1000;

let prepared: PreparedChat | undefined;

/** A finger is about to open this chat: its messages are read while the finger is still down. */
export function prepareChat(services: Services, channelId: string, kind = personChat): void {
  forget();
  const options: ChatOptions = { channelId, leave() {} };
  const chat = new ChatModel(services, kind, options);
  chat.prepare();
  prepared = { chat, options, timer: setTimeout(forget, FINGER_LEAVES) };
}

/** The chat of a page that opens. One that no finger has announced is read while its page is drawn. */
export function openChat(services: Services, kind: ChatKind, options: ChatOptions): ChatModel {
  const isThere = prepared?.chat.kind === kind && prepared.options.channelId === options.channelId;
  if (!isThere) prepareChat(services, options.channelId, kind);
  const { chat, options: unknown, timer } = prepared!;
  clearTimeout(timer);
  prepared = undefined;
  Object.assign(unknown, options);
  return chat;
}

function forget(): void {
  clearTimeout(prepared?.timer);
  prepared?.chat.close();
  prepared = undefined;
}
