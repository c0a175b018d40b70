import { expect, it } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { emptyMessage } from '@/im/client/store/incoming';
import { ChatMessages } from './ChatMessages';
import { openUntilRecalled } from './openUntilRecalled';

it('what was opened of a message closes once that is recalled, and nothing else', async () => {
  const messages = new ChatMessages();
  const place = { ...emptyMessage, clientMsgNo: 'place' };
  messages.add([place]);
  const open = () => navigator.openLayer({ kind: 'page', view: () => null });
  void open();
  const { top: chat } = navigator;
  const closed = openUntilRecalled(messages, 'place', open);
  expect(navigator.top).not.toBe(chat);
  messages.replace({ ...place, extra: { ...place.extra, revoke: true } });
  await closed;
  expect(navigator.top).toBe(chat);
});
