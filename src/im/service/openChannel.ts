import { systemAccounts } from '@/api/client/systemAccounts';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { type ChannelKey, ChannelType } from '@/im/client/store/records';
import { systemChannelOf } from './systemChannels';

/** If the user is already in a chat, the new chat replaces it. */
const options = { replaceCurrent: true };

/** Opens the page of a conversation. With `clientMsgNo`, a chat opens at this message. */
export async function openChannel(
  { channelId, channelType }: ChannelKey,
  clientMsgNo?: string,
): Promise<void> {
  const system = systemChannelOf(channelId);
  if (channelType === ChannelType.group) {
    await openNamedRoute('/convo_convo_group', { channelID: channelId, clientMsgNo }, options);
  } else if (channelId === systemAccounts.support) {
    await openNamedRoute('/convo_message_service', { clientMsgNo });
  } else if (system) {
    await openNamedRoute(system.route);
  } else {
    await openNamedRoute('/convo_convo_person', { channelID: channelId, clientMsgNo }, options);
  }
}
