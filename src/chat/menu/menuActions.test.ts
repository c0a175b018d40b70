import { expect, it } from 'vitest';
import { emptyMessage } from '@/im/client/store/messageFromServer';
import type { MessageRecord } from '@/im/client/store/records';
import { ImageContent, TextContent } from '@/im/contents';
import type { ChatModel } from '../model/ChatModel';
import { personChat } from '../model/chatKinds';
import { menuActions } from './menuActions';

const SENT = 1_800_000_000;
const chat = {
  kind: personChat,
  authors: { isMine: ({ fromUid }: MessageRecord) => fromUid === 'me' },
} as ChatModel;
const text = TextContent.create({ text: 'hello' });
const photo = ImageContent.create();

it.each<[string, Partial<MessageRecord>, secondsLater: number, expected: string]>([
  ['received text', { body: text }, 5, 'copy reply delete'],
  ["user's photo, less than 2 minutes old,", { body: photo, fromUid: 'me' }, 119, 'reply delete revoke'],
  ["user's photo, 2 minutes old,", { body: photo, fromUid: 'me' }, 120, 'reply delete'],
  ['text that is still being sent', { body: text, fromUid: 'me', status: 0 }, 1, 'copy delete'],
])('the menu of a %s offers the right actions', (_, known, secondsLater, expected) => {
  const message = { ...emptyMessage, status: 1, timestamp: SENT, ...known };
  const actions = menuActions(chat, message, (SENT + secondsLater) * 1000);
  expect(actions.map(({ icon }) => icon.match(/bubble_(\w+)_22/)?.[1]).join(' ')).toBe(expected);
});
