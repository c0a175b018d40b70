import type { Services } from '@/app/services';
import { ChatModel, type ChatPage } from './ChatModel';
import { type ChatKind, personChat } from './chatKinds';

interface PreparedChat {
  chat: ChatModel;
  channelId: string;
  timer: ReturnType<typeof setTimeout>;
}

/**
 * When the user touches a chat in the list, the chat is preloaded. If the chat's page doesn't open within
 * this time, the preloaded chat is discarded.
 */
const MAX_WAIT_MS = 1000;

let prepared: PreparedChat | undefined;

/** Loads a chat with a person as soon as the user touches it in the list, so that it opens without delay. */
export function prepareChat(services: Services, channelId: string): void {
  discard();
  const chat = new ChatModel(services, personChat, channelId);
  chat.prepare();
  prepared = { chat, channelId, timer: setTimeout(discard, MAX_WAIT_MS) };
}

/** Returns the chat that was preloaded for this page, or a new one. */
export function openChat(services: Services, kind: ChatKind, channelId: string, page: ChatPage): ChatModel {
  const chat = takePreparedChat(kind, channelId) ?? new ChatModel(services, kind, channelId);
  chat.page = page;
  chat.prepare();
  return chat;
}

function takePreparedChat(kind: ChatKind, channelId: string): ChatModel | undefined {
  if (prepared?.chat.kind !== kind || prepared.channelId !== channelId) return undefined;
  const { chat, timer } = prepared;
  clearTimeout(timer);
  prepared = undefined;
  return chat;
}

function discard(): void {
  clearTimeout(prepared?.timer);
  prepared?.chat.close();
  prepared = undefined;
}
