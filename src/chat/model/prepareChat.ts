import type { Services } from '@/app/services';
import { ChatModel, type ChatOptions } from './ChatModel';
import { type ChatKind, personChat } from './chatKinds';

interface PreparedChat {
  chat: ChatModel;
  options: ChatOptions;
  timer: ReturnType<typeof setTimeout>;
}

/** If the page doesn't open within this time after the touch, the touch wasn't a tap. */
const MAX_WAIT_MS = 1000;

let prepared: PreparedChat | undefined;

/** Loads a chat when the user touches it in the list, so that it opens without delay after the tap. */
export function prepareChat(services: Services, channelId: string, kind = personChat): void {
  discard();
  const options: ChatOptions = { channelId, leave() {} };
  const chat = new ChatModel(services, kind, options);
  chat.prepare();
  prepared = { chat, options, timer: setTimeout(discard, MAX_WAIT_MS) };
}

/** Returns the chat for a page that is opening: the prepared one, or else a new one. */
export function openChat(services: Services, kind: ChatKind, options: ChatOptions): ChatModel {
  const chat = takePreparedChat(kind, options) ?? new ChatModel(services, kind, options);
  chat.prepare();
  return chat;
}

function takePreparedChat(kind: ChatKind, options: ChatOptions): ChatModel | undefined {
  if (prepared?.chat.kind !== kind || prepared.options.channelId !== options.channelId) return undefined;
  const { chat, options: preparedOptions, timer } = prepared;
  clearTimeout(timer);
  prepared = undefined;
  // The chat reads the new options only once it has a page.
  Object.assign(preparedOptions, options);
  return chat;
}

function discard(): void {
  clearTimeout(prepared?.timer);
  prepared?.chat.close();
  prepared = undefined;
}
