import { when } from 'mobx';
import { navigator } from '@/app/navigation/Navigator';
import type { ChatMessages } from './ChatMessages';

/** Opens what a message holds, as the map of a place: a page that closes once the message is taken back. */
export async function openUntilRecalled(
  messages: ChatMessages,
  clientMsgNo: string,
  open: () => Promise<unknown>,
): Promise<void> {
  const closed = open();
  const { top } = navigator;
  const stopWaiting = when(
    () => messages.isGone(clientMsgNo),
    () => navigator.close(top),
  );
  await closed.finally(stopWaiting);
}
