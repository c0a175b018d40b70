import { expect, it } from 'vitest';
import { emptyMessage } from '@/im/client/store/incoming';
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

it.each<[string, Partial<MessageRecord>, secondsLater: number, expected: string]>([
  ['a received text', { body: text }, 5, 'copy reply delete'],
  ['an own picture just sent', { body: ImageContent.create(), fromUid: 'me' }, 119, 'reply delete revoke'],
  ['one sent two minutes ago', { body: ImageContent.create(), fromUid: 'me' }, 120, 'reply delete'],
  ['a text on its way', { body: text, fromUid: 'me', status: 0 }, 1, 'copy delete'],
])('the menu of %s', (_, known, secondsLater, expected) => {
  const message = { ...emptyMessage, status: 1, timestamp: SENT, ...known };
  const actions = menuActions(chat, message, (SENT + secondsLater) * 1000);
  expect(actions.map(({ icon }) => icon.match(/bubble_(\w+)_22/)?.[1]).join(' ')).toBe(expected);
});
