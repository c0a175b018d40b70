import type { MutationQueue } from '@/app/sync/MutationQueue';
import { ChannelType } from '@/im/client/store/records';
import type { ImController } from './ImController';

/**
 * Stores the user's changes to chats and messages in the phone's database, and undoes them there if the
 * server refuses them.
 */
export function applyMutationsToDatabase(
  mutationQueue: MutationQueue,
  im: Pick<ImController, 'channels' | 'markRead' | 'messages'>,
  reportError: (error: unknown) => void,
): void {
  const { channels, messages } = im;
  // Until the server confirms a recall, the other users can still read the message.
  mutationQueue.onSettled('recall', (messageId, change) => {
    messages.saveMessageExtras([{ messageId, ...change }]).catch(reportError);
  });
  mutationQueue.subscribe('messageDeletion', (_, { clientMsgNo, isDeleted }) => {
    const change = isDeleted
      ? messages.deleteWithClientMsgNo(clientMsgNo)
      : messages.restoreWithClientMsgNo(clientMsgNo);
    change.catch(reportError);
  });
  // While the user blocks someone, the server refuses the user's messages to them. After the block has
  // ended, the user can send these messages again.
  mutationQueue.subscribe('block', (_, { isBlocking, imUid }) => {
    if (isBlocking || !imUid) return;
    messages.reopenRefused({ channelId: imUid, channelType: ChannelType.person }).catch(reportError);
  });
  // Messages from blocked people don't count as unread. Mark them as read on the server, too, because it would
  // count them again after an unblock.
  mutationQueue.onSettled('block', (_, { isBlocking, imUid }) => {
    if (!isBlocking || !imUid) return;
    im.markRead({ channelId: imUid, channelType: ChannelType.person }).catch(reportError);
  });
  for (const name of ['top', 'mute'] as const) {
    mutationQueue.subscribe(name, (channelId, isOn) => {
      const change = { channelId, channelType: ChannelType.person, [name]: isOn };
      channels.saveChannel(change).catch(reportError);
    });
  }
}
