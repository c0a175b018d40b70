import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { StepSlider } from '@/ui_kit/inputs/StepSlider';
import { Page } from '@/ui_kit/layout/Page';
import { w } from '@/ui_kit/layout/units';
import styles from './ChatFontSizePage.module.css';

/**
 * Font sizes in units of 1/375 of the screen width. The last size is much larger, for people with poor
 * eyesight.
 */
const sizes = [13, 14, 15, 16, 21];
const VIBRATION_MS = 10;
const DEFAULT_STEP = sizes.indexOf(14);

export default observer(function ChatFontSizePage() {
  const { settings } = useServices();
  const close = useClose();
  const [size, setSize] = useState(settings.chatFontSize);
  const stop = sizes.includes(size) ? sizes.indexOf(size) : DEFAULT_STEP;
  const choose = (next: number) => {
    setSize(sizes[next]!);
    const isEnd = next === 0 || next === sizes.length - 1;
    if (isEnd) navigator.vibrate?.(VIBRATION_MS);
  };
  const save = () => {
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
            <SizeLabel at={0} size={12}>
              A
            </SizeLabel>
            <SizeLabel at={DEFAULT_STEP} size={13}>
              {t('defaultSize')}
            </SizeLabel>
            <SizeLabel at={sizes.length - 1} size={24}>
              A
            </SizeLabel>
          </div>
          <StepSlider
            stops={sizes.length}
            value={stop}
            onChange={choose}
            label={t('chatFontSize')}
            valueText={String(size)}
          />
        </section>
      </div>
    </Page>
  );
});

const Preview = observer(function Preview({ size, isMine = false }: { size: number; isMine?: boolean }) {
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

function SizeLabel({ at, size, children }: { at: number; size: number; children: string }) {
  return (
    <span className={styles.size} style={{ left: `${(at / (sizes.length - 1)) * 100}%` }}>
      <span style={{ fontSize: w(size) }}>{children}</span>
    </span>
  );
}
