import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import type { MessagesController } from './MessagesController';
import styles from './SettingsPanel.module.css';

/** Drops down over the conversations, which wait behind a veil. */
export const SettingsPanel = observer(function SettingsPanel({ messages }: { messages: MessagesController }) {
  const { isPanelOpen, acceptsOnlyVerified, readsSecretly } = messages;
  useBackHandler(isPanelOpen ? messages.togglePanel : undefined);
  return (
    <div className={styles.over} data-open={isPanelOpen} inert={!isPanelOpen}>
      <div className={styles.veil} onClick={messages.togglePanel} aria-hidden data-testid="panel_veil" />
      <section className={styles.panel} data-testid="setting">
        <Pressable className={styles.row} press="row" onClick={() => messages.ignoreAllUnread()}>
          <RowStart icon="message_clean_40" text={t('ignoreAllUnread')} />
          <Icon className={styles.arrow} name="assets/svgs/arrow_right.svg" width={12} />
        </Pressable>
        <div className={styles.row}>
          <RowStart icon="message_verify_40" text={t('onlyVerifiedCanMessage')} />
          <AppSwitch
            label={t('onlyVerifiedCanMessage')}
            value={acceptsOnlyVerified}
            onChange={(isOn) => messages.turnOnlyVerified(isOn)}
          />
        </div>
        <div className={styles.row}>
          <RowStart icon="message_invisible_40" text={t('incognitoRead')}>
            <AppImage
              source="asset"
              path="assets/images/icon_mark_vip.svg"
              width={20}
              height={13}
              alt="VIP"
            />
          </RowStart>
          <AppSwitch
            label={t('incognitoRead')}
            value={readsSecretly}
            onChange={(isOn) => messages.turnSecretReading(isOn)}
          />
        </div>
      </section>
    </div>
  );
});

function RowStart({ icon, text, children }: { icon: string; text: string; children?: ReactNode }) {
  return (
    <>
      <AppImage source="asset" path={`assets/images/${icon}.svg`} width={40} />
      <span className={styles.text}>
        {text}
        {children}
      </span>
    </>
  );
}
