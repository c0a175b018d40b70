/*
 * Draws the card of a single pin, both on the page with all pins and in the sheet over the map.
 * The card holds no state of its own: `position` decides between the switch with its show and
 * remove buttons and the single button for placing the pin, while `title` decides between the two
 * layouts. Changes go through `pins`, and navigation is left to the two callbacks, because the
 * callers have different layers to close first.
 */
import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { regionName } from '@/regions/regionName';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { AppImage } from '@/ui_kit/images/AppImage';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import { formatDistanceFromMe, roundToMeter } from '../distances';
import styles from './PinCard.module.css';
import type { Pin, Pins } from './Pins';

interface PinCardProps {
  pins: Pins;
  pin: Pin;
  /** Only set on the page with all pins, which has room for a title. */
  title?: string;
  /**
   * Called by the main button, which exists only while the pin has no position.
   */
  onPlace: () => void;
  /**
   * Called only for a pin that has a position.
   */
  onShow: () => void;
}

/**
 * Shows where a pin (an extra position of the user on the map) is, and whether others see it. Its buttons
 * place, show or remove the pin.
 */
export const PinCard = observer(function PinCard({ pins, pin, title, onPlace, onShow }: PinCardProps) {
  const { position, isOn } = pin;
  const isOnPage = title !== undefined;
  // Nothing changes unless the user confirms. The card doesn't wait for the result, since it
  // redraws from the pin itself.
  const remove = async () => {
    if (await showConfirmDialog({ content: t('pinRemoveQuestion') })) await pins.remove(pin);
  };
  return (
    <section
      className={styles.card}
      data-background={isOnPage ? 'surface' : 'fill'}
      data-testid="shadow_card"
    >
      {isOnPage && (
        <header className={styles.head}>
          <h2 className={styles.title}>{title}</h2>
          <p className={styles.second}>{t(isOn ? 'pinIsActive' : 'pinIsOff')}</p>
        </header>
      )}
      <div className={styles.top}>
        <PinPicture />
        <PinPlace pin={pin} />
        {position ? (
          <AppSwitch value={isOn} onChange={(next) => pins.setOn(pin, next)} label={t('myQuonPin')} />
        ) : (
          <span className={styles.off}>{t('pinIsOff')}</span>
        )}
      </div>
      <footer className={styles.actions}>
        {position ? (
          <>
            <PinButton onClick={onShow}>{t('pinShowOnMap')}</PinButton>
            <PinButton onClick={() => void remove()}>{t('pinRemove')}</PinButton>
          </>
        ) : (
          <PinButton isMain onClick={onPlace}>
            {t(isOnPage ? 'pinSetUpNow' : 'pinAdd')}
          </PinButton>
        )}
      </footer>
    </section>
  );
});

/**
 * Also used without a pin, next to the offer of another one, so it depends on nothing but the
 * theme.
 */
export const PinPicture = observer(function PinPicture() {
  const theme = useServices().settings.isDark ? 'dark' : 'light';
  return <AppImage source="asset" path={`assets/source/shadow_map_${theme}.svg`} width={56} height={54} />;
});

const PinPlace = observer(function PinPlace({ pin: { position, city } }: { pin: Pin }) {
  const { location } = useServices();
  // An unplaced pin still gets the empty element, so the row keeps its three parts: picture, place
  // and switch.
  if (!position) return <div className={styles.place} />;
  // The same rounding is applied when a pin is placed, so the text matches the position that was
  // sent.
  const { latitude, longitude } = roundToMeter(position);
  // Without a distance, the paragraph below stays empty, but the city and the coordinates still
  // appear.
  const distance = formatDistanceFromMe(location, latitude, longitude, { showFar: true });
  return (
    <div className={styles.place}>
      <p className={styles.distance}>{distance && t('pinDistance', { x: distance })}</p>
      <p className={styles.second}>{regionName(city)}</p>
      <p className={styles.second}>
        {longitude.toFixed(5)},{latitude.toFixed(5)}
      </p>
    </div>
  );
});

interface PinButtonProps {
  isMain?: boolean;
  onClick: () => void;
  children: string;
}

/**
 * The main button keeps the default colors of `AppButton`. For other buttons the spread adds two
 * color props; for the main one it spreads `false`, which adds nothing.
 */
const PinButton = ({ isMain = false, onClick, children }: PinButtonProps) => (
  <AppButton
    className={styles.action}
    height={32}
    radius={8}
    labelSize={10.5}
    {...(!isMain && { labelColor: 'var(--text)', background: 'var(--button)' })}
    onClick={onClick}
  >
    {children}
  </AppButton>
);
