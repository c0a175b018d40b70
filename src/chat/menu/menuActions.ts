/*
 * Builds the list of actions for a message's menu, in the order in which they are shown. The
 * conditions are evaluated once, when the list is built, and each callback keeps the chat and
 * message from that moment. Deleting is added without a condition, so the list is never empty.
 */
import { type TextKey, t } from '@/app/texts/texts';
import { serverNow } from '@/device/serverClock';
import { isOpened, type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { ExchangeContent, TextContent } from '@/im/contents';
import { localizeContent } from '@/im/service/localizeContent';
import { copyWithToast } from '@/ui_kit/text/copyWithToast';
import type { ChatModel } from '../model/ChatModel';

/** Older messages can't be recalled. */
const MAX_RECALL_AGE_MS = 120_000;

interface MenuAction {
  title: TextKey;
  icon: string;
  run(): void;
}

export function menuActions(chat: ChatModel, message: MessageRecord, now = serverNow()): MenuAction[] {
  const { status, timestamp } = message;
  const body = localizeContent(message.body);
  const isSent = status === MessageStatus.sent;
  // An exchange message that has been opened can't be recalled, however recent it is.
  const isSwapped = body.type === ExchangeContent.type && isOpened(message);
  // The timestamp is in seconds, but the clock is in milliseconds.
  const isRecent = now - timestamp * 1000 < MAX_RECALL_AGE_MS;
  const canRecall = isSent && isRecent && !isSwapped && chat.authors.isMine(message);
  const actions: MenuAction[] = [];
  // The result of the action is discarded, so callers can't wait for an asynchronous action to
  // finish.
  const add = (title: TextKey, icon: string, run: () => unknown) =>
    actions.push({ title, icon: `assets/images/convo_bubble_${icon}_22.svg`, run: () => void run() });
  if (body.type === TextContent.type) add('copy', 'copy', () => copyWithToast(body.text, t('copied')));
  if (isSent && chat.kind.hasPartner) add('quote', 'reply', () => chat.composer.quoteMessage(message));
  add('deleteIt', 'delete', () => chat.actions.delete(message));
  if (canRecall) add('recall', 'revoke', () => chat.actions.recall(message));
  return actions;
}
