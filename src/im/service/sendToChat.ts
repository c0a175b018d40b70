import { type ChannelKey, type MessageRecord, MessageStatus } from '@/im/client/store/records';
import type { MessageContent } from '@/im/contents';
import type { ImController } from './ImController';

/** Without an answer by then the message waits for the network, and goes by itself. */
const SEND_TIMEOUT = 5000;

/**
 * Sends a message from outside of its chat and answers with its status: `sent`, why the server refused it, or
 * `sending` when nobody answered yet.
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
      setTimeout(() => resolve(MessageStatus.sending), SEND_TIMEOUT);
    });
    await im.messages.sendMessage(content, channel);
    return await answered;
  } finally {
    for (const end of disposers) end();
  }
}
