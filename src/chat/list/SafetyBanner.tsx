/*
 * Renders a titled notice with a report button; it keeps no state and has no condition of its own,
 * so the parent decides when it appears.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { AppText } from '@/ui_kit/text/AppText';
import type { ChatModel } from '../model/ChatModel';
import styles from './SafetyBanner.module.css';

/** The community rules. They appear above the messages when a chat is opened for the first time. */
export const SafetyBanner = observer(function SafetyBanner({ chat }: { chat: ChatModel }) {
  // `chat.partner` is read when the button is tapped, not during rendering, so the tap uses the
  // partner of that moment and does nothing if there is none.
  return (
    <aside className={styles.banner} data-testid="safety_banner">
      <div className={styles.head}>
        <AppText size={12} weight="semibold">
          {t('conductNoticeTitle')}
        </AppText>
        <Pressable className={styles.report} onClick={() => void chat.partner?.report()}>
          <Icon name="assets/images/convo_report.svg" width={12} />
          {t('report')}
        </Pressable>
      </div>
      <AppText as="p" size={11} color="var(--secondary)" lineHeight={1.4} maxLines={4}>
        {t('conductNotice')}
      </AppText>
    </aside>
  );
});
