/*
 * Renders the explanatory part below the pins or below the introduction: a card with four benefits
 * and a link to the questions and answers, followed by a notice. The card depends on the number of
 * pins in the user's profile, not on the pins that have loaded.
 */
import { observer } from 'mobx-react-lite';
import { navigator } from '@/app/navigation/Navigator';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { PinFaqPage } from './PinFaqPage';
import styles from './PinInfo.module.css';
import { MAX_PINS } from './Pins';

/**
 * `picture` is both the React key and a part of the file name, so it must be unique and have a
 * matching asset: `map` leads to `shadow_info_map.svg`. `as const` keeps the text keys as
 * literals, which lets `t` check them.
 */
const perks = [
  { picture: 'map', title: 'pinPerkMorePins', hint: 'pinPerkMorePinsHint' },
  { picture: 'city', title: 'pinPerkActive', hint: 'pinPerkActiveHint' },
  { picture: 'nearby', title: 'pinPerkCloser', hint: 'pinPerkCloserHint' },
  { picture: 'fire', title: 'pinPerkNotice', hint: 'pinPerkNoticeHint' },
] as const;

/**
 * Explains the benefits of pins (extra positions on the map) to users who can still buy one. Also warns all
 * users about fraud.
 */
export const PinInfo = observer(function PinInfo() {
  // Once the count reaches `MAX_PINS`, the card disappears and the notice is all that remains.
  const { pinCount } = useServices().currentUser;
  return (
    <>
      {pinCount < MAX_PINS && (
        <section className={styles.card}>
          <header className={styles.head}>
            <h2 className={styles.title}>{t('pinWhatIsIt')}</h2>
            <Pressable
              className={styles.more}
              onClick={() => void navigator.openLayer({ kind: 'page', view: PinFaqPage })}
            >
              {t('learnMore')}
              <Icon name="assets/images/button_right_9.svg" width={9} />
            </Pressable>
          </header>
          <div className={styles.perks}>
            {perks.map(({ picture, title, hint }) => (
              <div key={picture} className={styles.perk}>
                <AppImage source="asset" path={`assets/images/shadow_info_${picture}.svg`} width={37} />
                <p className={styles.hint}>
                  <b className={styles.name}>{t(title)}</b>
                  {t(hint)}
                </p>
              </div>
            ))}
          </div>
        </section>
      )}
      <p className={styles.notice}>{t('pinResponsibility')}</p>
    </>
  );
});
