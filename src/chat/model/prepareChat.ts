import type { Services } from '@/app/services';
import { ChatModel, type ChatOptions } from './ChatModel';
import { type ChatKind, personChat } from './chatKinds';

interface PreparedChat {
  chat: ChatModel;
  options: ChatOptions;
  timer: ReturnType<typeof setTimeout>;
}

/** If the chat isn't open by then, the touch wasn't a tap, and the prepared chat is discarded. */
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

/** Returns the chat for a page that is opening: the prepared one or, after a link for example, a new one. */
export function openChat(services: Services, kind: ChatKind, options: ChatOptions): ChatModel {
  const isPrepared = prepared?.chat.kind === kind && prepared.options.channelId === options.channelId;
  if (!isPrepared) prepareChat(services, options.channelId, kind);
  const { chat, options: preparedOptions, timer } = prepared!;
  clearTimeout(timer);
  prepared = undefined;
  Object.assign(preparedOptions, options);
  return chat;
}

function discard(): void {
  clearTimeout(prepared?.timer);
  prepared?.chat.close();
  prepared = undefined;
}
