import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { type ChannelKey, ChannelType } from '@/im/client/store/records';
import { systemAccounts } from '@/im/client/systemAccounts';
import { systemChannelOf } from './systemChannels';

/** Another chat may lie on top: it makes way. */
const anew = { replaceCurrent: true };

/** Opens the page of a conversation, whichever kind it is. A chat can begin at one of its messages. */
export async function openChannel(
  { channelId, channelType }: ChannelKey,
  clientMsgNo?: string,
): Promise<void> {
  const system = systemChannelOf(channelId);
  if (channelType === ChannelType.group) {
    await openNamedRoute('/convo_convo_group', { channelID: channelId, clientMsgNo }, anew);
  } else if (channelId === systemAccounts.support) {
    await openNamedRoute('/convo_message_service', { clientMsgNo });
  } else if (system) {
    await openNamedRoute(system.route);
  } else {
    await openNamedRoute('/convo_convo_person', { channelID: channelId, clientMsgNo }, anew);
  }
}
