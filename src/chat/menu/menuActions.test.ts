/*
 * Checks which titles menuActions returns, and in which order, for messages that differ in status,
 * body, sender and age. Each row overrides a few fields of emptyMessage and gives its own age, and
 * the resulting time is passed in as an argument, so no result depends on the real clock.
 */
import { expect, it } from 'vitest';
import type { TextKey } from '@/app/texts/texts';
import { emptyMessage } from '@/im/client/store/messageFromServer';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { ImageContent, TextContent } from '@/im/contents';
import type { ChatModel } from '../model/ChatModel';
import { personChat } from '../model/chatKinds';
import { menuActions } from './menuActions';

const SENT_AT = 1_800_000_000;
/**
 * Only what menuActions reads while it builds the list is stubbed. The run callbacks would need
 * the composer and the chat's actions, so the test must not call them.
 */
const chat = {
  kind: personChat,
  authors: { isMine: ({ fromUid }: MessageRecord) => fromUid === 'me' },
} as ChatModel;
const text = TextContent.create({ text: 'hello' });
const photo = ImageContent.create();

const { sending, sent } = MessageStatus;

it.each<[name: string, titles: TextKey[], { message: Partial<MessageRecord>; ageSeconds: number }]>([
  [
    'a received text',
    ['copy', 'quote', 'deleteIt'],
    { message: { status: sent, body: text }, ageSeconds: 5 },
  ],
  [
    'a photo sent less than 2 minutes ago',
    ['quote', 'deleteIt', 'recall'],
    { message: { status: sent, body: photo, fromUid: 'me' }, ageSeconds: 119 },
  ],
  [
    'a photo sent 2 minutes ago',
    ['quote', 'deleteIt'],
    { message: { status: sent, body: photo, fromUid: 'me' }, ageSeconds: 120 },
  ],
  [
    'a text that is still being sent',
    ['copy', 'deleteIt'],
    { message: { status: sending, body: text, fromUid: 'me' }, ageSeconds: 1 },
  ],
])('the menu of %s offers %s', (_, titles, { message, ageSeconds }) => {
  // An age of 119 gives a difference of 119,000 ms, just inside the recall limit. An age of 120
  // gives exactly 120,000 ms, which is no longer less than the limit.
  const now = (SENT_AT + ageSeconds) * 1000;
  const actions = menuActions(chat, { ...emptyMessage, timestamp: SENT_AT, ...message }, now);
  expect(actions.map(({ title }) => title)).toEqual(titles);
});
