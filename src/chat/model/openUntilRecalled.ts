import { when } from 'mobx';
import { navigator } from '@/app/navigation/Navigator';
import type { ChatMessages } from './ChatMessages';

/** Opens a page for a message, such as a map, and closes it if the message is recalled or deleted. */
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
