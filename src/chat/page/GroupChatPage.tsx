/*
 * Shows a group chat by handing the route's channel and optional message number to `PlainChat`.
 */
import type { PageProps } from '@/app/navigation/routeTable';
import { groupChat } from '../model/chatKinds';
import { PlainChat } from './PlainChat';

export default function GroupChatPage({ channelID, clientMsgNo }: PageProps<'/convo_convo_group'>) {
  return <PlainChat kind={groupChat} channelId={channelID} clientMsgNo={clientMsgNo} />;
}
