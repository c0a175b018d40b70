/*
 * Checks that a page opened through `openUntilRecalled` closes when its message is replaced by a
 * recalled one.
 */
import { expect, it } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { emptyMessage } from '@/im/client/store/messageFromServer';
import { ChatMessages } from './ChatMessages';
import { openUntilRecalled } from './openUntilRecalled';

it('a page that the user opened from a chat message closes when the message is recalled', async () => {
  const messages = new ChatMessages();
  const place = { ...emptyMessage, clientMsgNo: 'place' };
  messages.addHistory([place]);
  const open = () => navigator.openLayer({ kind: 'page', view: () => null });
  // This first layer stands for the chat. The second call of `open` puts the page on top, and
  // closing it must reveal this layer again.
  void open();
  const { top: chat } = navigator;
  const closed = openUntilRecalled(messages, 'place', open);
  expect(navigator.top).not.toBe(chat);
  messages.replace({ ...place, extra: { ...place.extra, revoke: true } });
  await closed;
  expect(navigator.top).toBe(chat);
});
