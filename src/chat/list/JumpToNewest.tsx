import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import type { ChatModel } from '../model/ChatModel';
import styles from './JumpToNewest.module.css';

/**
 * Shows how many messages have arrived while the list was scrolled up. A tap scrolls to the newest message.
 */
export const JumpToNewest = observer(function JumpToNewest({ chat }: { chat: ChatModel }) {
  const { newBelowCount } = chat.scrolling;
  if (newBelowCount === 0) return null;
  return (
    <Pressable
      className={styles.pill}
      label={`${t('unread')} ${newBelowCount}`}
      data-testid="missed_messages"
      onClick={() => chat.scrolling.showNewest()}
    >
      {newBelowCount}
      <Icon name="assets/images/button_down_14.svg" width={14} />
    </Pressable>
  );
});
