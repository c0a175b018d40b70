/*
 * Lets the user rename, pin, mute, block, clear or report a chat with one person. The page works
 * directly on the `ChatModel` it was opened with: the switches show observable values from the
 * partner and the channel, and the handlers call the model, whose changes then redraw the page.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { editAlias } from '@/people/alias/editAlias';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { Page } from '@/ui_kit/layout/Page';
import { Row, SwitchRow } from '@/ui_kit/rows/Row';
import type { PersonChat } from '../model/ChatModel';
import styles from './ChatSettingsPage.module.css';
import { confirmBlock } from './confirmBlock';

interface ChatSettingsOptions {
  chat: PersonChat;
}

export default observer(function ChatSettingsPage({ options: { chat } }: { options: ChatSettingsOptions }) {
  const { partner } = chat;
  const { person } = partner;
  const { alias, nickname } = person;
  // With alias 'Bo' and nickname 'Benjamin', the header shows 'Bo' and below it '(Benjamin)'. If
  // the alias is empty or equals the nickname, the nickname stands alone.
  const hasAlias = alias !== '' && alias !== nickname;
  // Only blocking asks for confirmation. If the user cancels, nothing is called, and
  // `person.isBlocking`, which supplies the switch's value, isn't changed here.
  const setBlocked = async (isOn: boolean) => {
    if (!isOn) await partner.unblock();
    else if (await confirmBlock()) await partner.block();
  };
  const rename = async () => {
    // `partner.userId` is read only after `identify` has succeeded, so the editor gets the id that
    // is valid then. Otherwise it doesn't open.
    if (await partner.identify()) await editAlias(partner.userId);
  };
  const clear = async () => {
    if (await showConfirmDialog({ title: t('clearChatQuestion') })) await chat.actions.clearAll();
  };
  return (
    <Page testId="chat_settings">
      <header className={styles.person}>
        <UserAvatar
          avatar={person.avatar}
          userId={person.userId}
          distance={person.distance}
          size={84}
          verifiedBadgeHeight={person.isVerified ? 19 : undefined}
          clickable
        />
        <h1 className={styles.name}>{hasAlias ? alias : nickname}</h1>
        {hasAlias && <p className={styles.nickname}>{`(${nickname})`}</p>}
      </header>
      <div className={styles.rows}>
        <Row title={t('setAlias')} value={hasAlias ? alias : undefined} onClick={() => void rename()} />
        <SwitchRow
          title={t('keepChatOnTop')}
          value={chat.channel?.top}
          onChange={(isOn) => chat.setOption('top', isOn)}
        />
        <SwitchRow
          title={t('muteNotifications')}
          value={chat.channel?.mute}
          onChange={(isOn) => chat.setOption('mute', isOn)}
        />
        <SwitchRow
          title={t('blockHim')}
          value={person.isBlocking}
          onChange={(isOn) => void setBlocked(isOn)}
        />
        <Row title={t('clearChat')} onClick={() => void clear()} />
        <Row title={t('report')} onClick={() => void partner.report()} />
      </div>
    </Page>
  );
});
