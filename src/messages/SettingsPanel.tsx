/*
 * Draws the drop-down panel with the message settings: a row that ignores all unread messages, and
 * two rows with switches. Everything shown comes from one `MessageSettings` object, and each click
 * or switch calls a method of that object, so the components keep no state of their own.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import { DropdownPanel, DropdownPanelRow } from '@/ui_kit/panels/DropdownPanel';
import type { MessageSettings } from './MessageSettings';
import styles from './SettingsPanel.module.css';

interface SettingsProps {
  settings: MessageSettings;
}

export const SettingsPanel = observer(function SettingsPanel({ settings }: SettingsProps) {
  // The page header opens the panel with this same function, so `onClose` is meant to be called
  // only while the panel is open.
  const { isPanelOpen, togglePanel } = settings;
  return (
    <DropdownPanel isOpen={isPanelOpen} onClose={togglePanel} height={135} testId="setting">
      <Settings settings={settings} />
    </DropdownPanel>
  );
});

const Settings = observer(function Settings({ settings }: SettingsProps) {
  // Reading the values during rendering subscribes this component to them. Because it is an
  // observer of its own, flipping a switch doesn't re-render the panel around it.
  const { acceptsOnlyVerified, hidesReadReceipts } = settings;
  const membersMark = (
    <AppImage source="asset" path="assets/images/icon_mark_vip.svg" width={20} height={13} alt="VIP" />
  );
  return (
    <>
      <DropdownPanelRow
        icon="message_clean_40"
        text={t('ignoreAllUnread')}
        onClick={() => settings.ignoreAllUnread()}
      >
        <Icon className={styles.arrow} name="assets/svgs/arrow_right.svg" width={12} />
      </DropdownPanelRow>
      <DropdownPanelRow icon="message_verify_40" text={t('onlyVerifiedCanMessage')}>
        <AppSwitch
          label={t('onlyVerifiedCanMessage')}
          value={acceptsOnlyVerified}
          onChange={(isOn) => settings.setAcceptsOnlyVerified(isOn)}
        />
      </DropdownPanelRow>
      <DropdownPanelRow icon="message_invisible_40" text={t('incognitoRead')} mark={membersMark}>
        <AppSwitch
          label={t('incognitoRead')}
          value={hidesReadReceipts}
          onChange={(isOn) => settings.setHidesReadReceipts(isOn)}
        />
      </DropdownPanelRow>
    </>
  );
});
