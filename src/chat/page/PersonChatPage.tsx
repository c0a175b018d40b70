/*
 * Shows a chat with one person. `useOpenPersonChat` supplies one `ChatModel`, which the title, the
 * message list, the input, the bubble menu and the actions in the top bar share. If the partner
 * demands verification, a notice replaces the list, input and menu, while the top bar stays
 * usable. The small components below are observers of their own, so a new unread count or a
 * takeover redraws only the part that reads it.
 */
import { observer } from 'mobx-react-lite';
import { openScreen } from '@/app/navigation/openScreen';
import type { PageProps } from '@/app/navigation/routeTable';
import { useClose } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { OtherDeviceNotice } from '@/im/service/OtherDeviceNotice';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { preloadIcons } from '@/ui_kit/images/assets';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { TopBar } from '@/ui_kit/layout/TopBar';
import { ChatInput } from '../input/ChatInput';
import { JumpToNewest } from '../list/JumpToNewest';
import { MessageList } from '../list/MessageList';
import { BubbleMenu } from '../menu/BubbleMenu';
import type { PersonChat } from '../model/ChatModel';
import { chatScreens } from './chatScreens';
import { PartnerTitle } from './PartnerTitle';
import styles from './PersonChatPage.module.css';
import { useOpenPersonChat } from './useOpenChat';
import { VerificationNotice } from './VerificationNotice';

// Runs once, when this module is loaded and thus before the page first renders, so that the icons
// needn't wait for the first render to be requested.
preloadIcons(
  'assets/images/common_left.svg',
  'assets/images/button_more_horizontal_44.svg',
  'assets/images/convo_report.svg',
  'assets/images/convo_emoji_24.svg',
  'assets/svgs/convo_camera.svg',
  'assets/svgs/convo_album.svg',
);

export default observer(function PersonChatPage(props: PageProps<'/convo_convo_person'>) {
  // Throws if the chat has no partner, so the code below can read `chat.partner` without a check.
  const chat = useOpenPersonChat(props.channelID, props.clientMsgNo);
  const { partner } = chat;
  return (
    <Page bar={false} scrolls={false} testId="chat">
      <div className={styles.chat}>
        <div className={styles.bar}>
          <TopBar
            hasDivider
            start={<BackWithUnread />}
            title={<PartnerTitle chat={chat} />}
            end={<ChatActions chat={chat} />}
          />
        </div>
        <OtherDeviceNotice />
        {partner.wantsVerification ? (
          <VerificationNotice partner={partner} />
        ) : (
          <>
            <MessageList chat={chat} />
            <ChatInput target={chat.composer}>
              <JumpToNewest chat={chat} />
            </ChatInput>
            <BubbleMenu chat={chat} />
          </>
        )}
      </div>
    </Page>
  );
});

/** The back button, and the number of unread messages in other chats. A tap on either closes the chat. */
const BackWithUnread = observer(function BackWithUnread() {
  // Comes from the messaging service rather than from this chat's model, so it changes as messages
  // arrive elsewhere. At 0 the number is left out and only the back button remains.
  const { totalUnread } = useServices().im;
  const close = useClose();
  // Calls `close` without an argument, so that nothing the buttons pass to `onClick` can be taken
  // for the page's result.
  const leave = () => close();
  return (
    <>
      <NavBackButton onClick={leave} />
      {totalUnread > 0 && (
        <Pressable
          className={styles.unread}
          isSmall
          label={`${t('messages')} ${totalUnread}`}
          onClick={leave}
        >
          {totalUnread}
        </Pressable>
      )}
    </>
  );
});

const ChatActions = observer(function ChatActions({ chat }: { chat: PersonChat }) {
  // `takeOver` can be missing, and its `isOn` can be undefined. The button is hidden in both
  // cases, but shown for `false`, when a tap starts the takeover. That is why the condition
  // compares with undefined instead of testing for truth. The settings page receives the
  // `ChatModel` itself, so changes made there act on the same chat.
  const { takeOver } = chat;
  return (
    <>
      {takeOver?.isOn !== undefined && (
        <Pressable className={styles.takeOver} data-on={takeOver.isOn} onClick={() => void takeOver.toggle()}>
          {takeOver.action}
        </Pressable>
      )}
      <Pressable label={t('more')} onClick={() => void openScreen(chatScreens.settings, { chat })}>
        <Icon name="assets/images/button_more_horizontal_44.svg" width={44} color="var(--text)" />
      </Pressable>
    </>
  );
});
