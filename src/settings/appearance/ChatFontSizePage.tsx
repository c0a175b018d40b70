/*
 * Lets the user choose the font size of chats on a slider with a few fixed stops and see the
 * effect at once in two sample messages. The chosen size is local state, which the slider changes
 * and the previews read. The settings are written only on saving, so leaving the page in another
 * way discards the choice.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { DEFAULT_CHAT_FONT_SIZE } from '@/app/settings/AppSettingsService';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { StepSlider } from '@/ui_kit/inputs/StepSlider';
import { Page } from '@/ui_kit/layout/Page';
import { w } from '@/ui_kit/layout/units';
import styles from './ChatFontSizePage.module.css';

/** The font size at each stop of the slider. The last one is much larger, for people with poor eyesight. */
const sizes = [13, DEFAULT_CHAT_FONT_SIZE, 15, 16, 21];
/**
 * The list above contains the default itself, so this is never -1, whatever the default is changed
 * to.
 */
const DEFAULT_STOP = sizes.indexOf(DEFAULT_CHAT_FONT_SIZE);
const VIBRATION_MS = 10;

export default observer(function ChatFontSizePage() {
  const { settings } = useServices();
  const close = useClose();
  const [size, setSize] = useState(settings.chatFontSize);
  // A saved size that isn't in the list, such as 30, puts the slider at the default stop. The
  // previews still show 30, and saving keeps it, until the user moves the slider.
  const stop = sizes.includes(size) ? sizes.indexOf(size) : DEFAULT_STOP;
  const chooseStop = (newStop: number) => {
    setSize(sizes[newStop]!);
    // A short vibration tells the finger that the slider has reached its first or last stop. This
    // `navigator` is the browser's, and not every browser has `vibrate`.
    const isEnd = newStop === 0 || newStop === sizes.length - 1;
    if (isEnd) navigator.vibrate?.(VIBRATION_MS);
  };
  const save = () => {
    // The page closes without waiting for the setting to be saved.
    void settings.setChatFontSize(size);
    close();
  };
  return (
    <Page
      title={t('chatFontSize')}
      scrolls={false}
      testId="setting_font"
      end={
        <AppButton className={styles.save} width={52} height={26} radius={13} labelSize={11.5} onClick={save}>
          {t('save')}
        </AppButton>
      }
    >
      <div className={styles.page}>
        <p className={styles.hint}>{t('chatFontSizeHint')}</p>
        <div className={styles.previews}>
          <Preview size={size} isMine />
          <Preview size={size} />
        </div>
        <section className={styles.panel}>
          <div className={styles.sizes} aria-hidden>
            <SizeLabel stop={0} size={12}>
              A
            </SizeLabel>
            <SizeLabel stop={DEFAULT_STOP} size={13}>
              {t('defaultSize')}
            </SizeLabel>
            <SizeLabel stop={sizes.length - 1} size={24}>
              A
            </SizeLabel>
          </div>
          <StepSlider
            stops={sizes.length}
            value={stop}
            onChange={chooseStop}
            label={t('chatFontSize')}
            valueText={String(size)}
          />
        </section>
      </div>
    </Page>
  );
});

const Preview = observer(function Preview({ size, isMine = false }: { size: number; isMine?: boolean }) {
  // Both sample messages show the user's own avatar. `isMine` only affects the styling and the
  // "seen" mark.
  const { avatar, userId, isVerified } = useServices().currentUser.profile;
  return (
    <div className={styles.line} data-mine={isMine}>
      <UserAvatar
        avatar={avatar}
        userId={userId}
        size={32}
        verifiedBadgeHeight={isVerified ? 10 : undefined}
      />
      <div>
        <p className={styles.bubble} style={{ fontSize: w(size) }}>
          {t('chatFontPreview')}
        </p>
        {isMine && <p className={styles.seen}>{t('seen')}</p>}
      </div>
    </div>
  );
});

/** A label above a stop of the slider. */
function SizeLabel({ stop, size, children }: { stop: number; size: number; children: string }) {
  // Stops are spread evenly from 0% to 100%: with five sizes, stop 1 is at 25% and stop 4 at 100%.
  // This needs at least two sizes, or it would divide by zero.
  return (
    <span className={styles.size} style={{ left: `${(stop / (sizes.length - 1)) * 100}%` }}>
      <span style={{ fontSize: w(size) }}>{children}</span>
    </span>
  );
}
