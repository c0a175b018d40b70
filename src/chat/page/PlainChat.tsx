/*
 * Lays out a chat whose top bar needs only a title and a back button. The caller's `kind` and
 * `channelId` select the `ChatModel`, which then feeds the message list, the input and the bubble
 * menu. It shares its style sheet with the page for chats with one person, so a change there
 * affects both.
 */
import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { OtherDeviceNotice } from '@/im/service/OtherDeviceNotice';
import { Page } from '@/ui_kit/layout/Page';
import { TopBar } from '@/ui_kit/layout/TopBar';
import { ChatInput } from '../input/ChatInput';
import { JumpToNewest } from '../list/JumpToNewest';
import { MessageList } from '../list/MessageList';
import { BubbleMenu } from '../menu/BubbleMenu';
import type { ChatKind } from '../model/chatKinds';
import styles from './PersonChatPage.module.css';
import { useOpenChat } from './useOpenChat';

interface PlainChatProps {
  kind: ChatKind;
  channelId: string;
  clientMsgNo?: string;
}

/** The page of group and support chats. */
export const PlainChat = observer(function PlainChat({ kind, channelId, clientMsgNo }: PlainChatProps) {
  // Uses the general hook, because `useOpenPersonChat` would throw for a chat without a partner.
  const chat = useOpenChat(kind, channelId, clientMsgNo);
  const close = useClose();
  return (
    <Page bar={false} scrolls={false} testId="chat">
      <div className={styles.chat}>
        <div className={styles.bar}>
          <TopBar hasDivider title={chat.title} onBack={() => close()} />
        </div>
        <OtherDeviceNotice />
        <MessageList chat={chat} />
        <ChatInput target={chat.composer}>
          <JumpToNewest chat={chat} />
        </ChatInput>
        <BubbleMenu chat={chat} />
      </div>
    </Page>
  );
});
