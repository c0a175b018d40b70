/*
 * Opens a sheet over the home map in which the user manages existing pins. `openPinList` loads the
 * pins before it shows anything, and the sheet then works on the pins and the placement of the
 * same `HomeController`, so that its actions affect the map behind it.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { AppCheckbox } from '@/ui_kit/inputs/AppCheckbox';
import type { HomeController } from '../home/HomeController';
import { PinCard } from './PinCard';
import styles from './PinListSheet.module.css';
import { MAX_PINS } from './Pins';

export async function openPinList(home: HomeController): Promise<void> {
  // `ensureLoaded` also refreshes pins that are already loaded. The user may have changed them on another
  // device.
  await home.pins.ensureLoaded();
  // With an empty list, for example if no pin could be loaded, no sheet opens.
  if (home.pins.list.length > 0) await showRoundedBottomSheet(<PinListSheet home={home} />);
}

const PinListSheet = observer(function PinListSheet({ home }: { home: HomeController }) {
  const close = useClose();
  const { pins, pinPlacement } = home;
  // The heading, the cards and the offer below all read this list, so they change together when a
  // pin is switched, removed or added.
  const { list } = pins;
  return (
    <div className={styles.sheet} data-testid="shadow_list">
      <header className={styles.head}>
        <div>
          <h2 className={styles.title}>{t('myQuonPin')}</h2>
          <p className={styles.state}>{t(list.some(({ isOn }) => isOn) ? 'pinIsActive' : 'pinIsOff')}</p>
        </div>
        <AppCheckbox
          checked={pinPlacement.isButtonHidden}
          onChange={(isHidden) => (isHidden ? pinPlacement.hideButton() : pinPlacement.restoreButton())}
          size={14}
        >
          <span className={styles.hide}>{t('hidePinButton')}</span>
        </AppCheckbox>
      </header>
      {list.map((pin) => (
        <PinCard
          key={pin.number}
          pins={pins}
          pin={pin}
          onPlace={() => void pinPlacement.placeAtCenter(pin)}
          onShow={() => {
            // The sheet covers the map, so it closes before the map moves to the pin. Placing a
            // pin, in contrast, leaves the sheet open and uses the current center of the map.
            close();
            void home.showPin(pin);
          }}
        />
      ))}
      {list.length < MAX_PINS && (
        <AppButton
          kind="secondary"
          className={styles.more}
          height={44}
          radius={22}
          labelSize={15}
          labelColor="var(--primary)"
          borderColor="var(--primary)"
          onClick={() => {
            // Closes first, so that the sheet doesn't remain beneath the page that sells pins.
            close();
            void openNamedRoute('/map_shadow_info');
          }}
        >
          {t('pinGetMore')}
        </AppButton>
      )}
    </div>
  );
});
