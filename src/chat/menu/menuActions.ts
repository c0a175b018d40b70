import { type TextKey, t } from '@/app/texts/texts';
import { copyText } from '@/device/clipboard';
import { serverNow } from '@/device/serverClock';
import { isSpent, type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { ExchangeContent, TextContent } from '@/im/contents';
import { inReadersLanguage } from '@/im/service/inReadersLanguage';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { ChatModel } from '../model/ChatModel';

/** How long, in ms, a message can be taken back. */
const RECALL_TIME = 120_000;

interface MenuAction {
  title: TextKey;
  icon: string;
  run(): void;
}

/** What can be done with a message at this moment. */
export function menuActions(chat: ChatModel, message: MessageRecord, now = serverNow()): MenuAction[] {
  const { status, timestamp } = message;
  const body = inReadersLanguage(message.body);
  const isSent = status === MessageStatus.sent;
  const isSwapped = body.type === ExchangeContent.type && isSpent(message);
  const canRecall =
    isSent && chat.authors.isMine(message) && !isSwapped && now - timestamp * 1000 < RECALL_TIME;
  const copy = async (text: string) => {
    await copyText(text);
    showToast(t('copied'));
  };
  const action = (title: TextKey, icon: string, run: () => unknown): MenuAction => ({
    title,
    icon: `assets/images/convo_bubble_${icon}_22.svg`,
    run: () => void run(),
  });
  return [
    ...(body.type === TextContent.type ? [action('copy', 'copy', () => copy(body.text))] : []),
    ...(isSent && chat.kind.hasPartner
      ? [action('quote', 'reply', () => chat.composer.quoteMessage(message))]
      : []),
    action('deleteIt', 'delete', () => chat.actions.delete(message)),
    ...(canRecall ? [action('recall', 'revoke', () => chat.actions.recall(message))] : []),
  ];
}
