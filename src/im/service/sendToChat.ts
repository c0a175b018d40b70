import { type ChannelKey, type MessageRecord, MessageStatus } from '@/im/client/store/records';
import type { MessageContent } from '@/im/contents';
import type { ImController } from './ImController';

/** If the server doesn't answer within this time, the message stays pending and is sent later. */
const MAX_WAIT_MS = 5000;

/**
 * Sends a message without opening its chat. Returns the message's `MessageStatus`, which is still `sending`
 * if no answer arrives in time.
 */
export async function sendToChat(
  im: Pick<ImController, 'events' | 'messages' | 'untilStoreOpen'>,
  content: MessageContent,
  channel: ChannelKey,
): Promise<number> {
  const { messageStored, messageRefreshed } = im.events;
  const key = `to chat ${crypto.randomUUID()}`;
  let sent: MessageRecord | undefined;
  const disposers: (() => void)[] = [];
  await im.untilStoreOpen();
  try {
    const answered = new Promise<number>((resolve) => {
      disposers.push(
        messageStored.add(key, (message) => {
          if (message.body === content) sent = message;
        }),
        messageRefreshed.add(key, ({ clientMsgNo, status }) => {
          if (clientMsgNo === sent?.clientMsgNo && status !== MessageStatus.sending) resolve(status);
        }),
      );
      setTimeout(() => resolve(MessageStatus.sending), MAX_WAIT_MS);
    });
    await im.messages.sendMessage(content, channel);
    return await answered;
  } finally {
    for (const dispose of disposers) dispose();
  }
}
