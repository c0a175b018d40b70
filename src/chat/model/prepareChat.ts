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

/** The chat of a page that opens: the prepared one, if it is that. */
export function openChat(services: Services, kind: ChatKind, options: ChatOptions): ChatModel {
  if (prepared?.chat.kind !== kind || prepared.options.channelId !== options.channelId) {
    const chat = new ChatModel(services, kind, options);
    // The database answers while the page is drawn.
    chat.prepare();
    return chat;
  }
  const { chat, timer } = prepared;
  clearTimeout(timer);
  Object.assign(prepared.options, options);
  prepared = undefined;
  return chat;
}

function forget(): void {
  clearTimeout(prepared?.timer);
  prepared?.chat.close();
  prepared = undefined;
}
