import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { HomeController } from '../home/HomeController';
import { openPinList } from './PinListSheet';
import { PinOfferDialog } from './PinOfferDialog';
import { MAX_PINS } from './Pins';

/**
 * Places an unused pin (an extra position of the user) at the center of the map. If the user has none, offers
 * to buy one.
 */
export async function addPin(home: HomeController): Promise<void> {
  const { pins, pinCount } = home;
  await pins.ensureLoaded();
  if (pins.unplaced) return home.pinPlacement.placeAtCenter(pins.unplaced);
  if (pinCount === 0) {
    await navigator.openLayer({ kind: 'dialog', view: () => <PinOfferDialog home={home} /> });
    return;
  }
  const hasFailedToLoad = pins.list.length < pinCount;
  if (hasFailedToLoad) return;
  showToast(t(pinCount < MAX_PINS ? 'pinsUsedUpGetMore' : 'pinsUsedUp'));
  await openPinList(home);
}
