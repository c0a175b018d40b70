import { systemAccounts } from '@/api/client/systemAccounts';
import type { PageProps } from '@/app/navigation/routeTable';
import { supportChat } from '../model/chatKinds';
import { PlainChat } from './PlainChat';

/** The chat with customer service. A bot answers, unless an employee takes over. */
export default function SupportChatPage({ clientMsgNo }: PageProps<'/convo_message_service'>) {
  return <PlainChat kind={supportChat} channelId={systemAccounts.support} clientMsgNo={clientMsgNo} />;
}
