/*
 * Renders a card with a safety tip and a report button; it receives the chat but no message, so
 * the parent must pick the message it belongs to.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { AppText } from '@/ui_kit/text/AppText';
import type { ChatModel } from '../model/ChatModel';
import styles from './ScamWarning.module.css';

/** Appears below a received message that sounds like a scam. */
export const ScamWarning = observer(function ScamWarning({ chat }: { chat: ChatModel }) {
  // The tap calls `report()` on the chat's partner without naming the message above the card.
  // `void` discards the result, so the card looks the same afterwards.
  return (
    <aside className={styles.card} data-testid="scam_warning">
      <div className={styles.head}>
        <Icon name="assets/images/share_icon_report_32.svg" width={20} color="var(--accent)" />
        <AppText size={11} weight="semibold">
          {t('safetyTips')}
        </AppText>
        <Pressable className={styles.report} onClick={() => void chat.partner?.report()}>
          {t('report')}
        </Pressable>
      </div>
      <AppText as="p" size={11} lineHeight={1.3} maxLines={3}>
        {t('scamWarning')}
      </AppText>
    </aside>
  );
});
