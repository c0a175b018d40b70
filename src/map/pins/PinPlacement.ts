import { makeAutoObservable, runInAction } from 'mobx';
import { isWithinPastWeek } from '@/app/dates';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { hideLoading, showLoading } from '@/ui_kit/feedback/overlay';
import { roundToMeter } from '../distances';
import type { HomeMap } from '../home/HomeMap';
import type { Pin, Pins } from './Pins';

const BUTTON_HIDDEN_KEY = 'hide_shadow_button_time';
const PIN_ZOOM = 15;

/**
 * Places pins (extra positions of the user) at the center of the home map, and controls the button for
 * placing them.
 */
export class PinPlacement {
  /** Whether the user has opened the map to choose a place for a pin. */
  private isChoosingPlace = false;

  constructor(
    private readonly services: Pick<Services, 'currentUser' | 'store'>,
    private readonly pins: Pins,
    private readonly map: HomeMap,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isButtonShown(): boolean {
    const isNeeded = this.isChoosingPlace && this.pins.unplaced !== undefined;
    return isNeeded || (this.map.tracker.isAway && !this.isButtonHidden);
  }

  /**
   * Whether the user has hidden the button for placing pins. The button returns in the next calendar week,
   * unless the user has pins.
   */
  get isButtonHidden(): boolean {
    const { store, currentUser } = this.services;
    const hiddenSince = store.getInt(BUTTON_HIDDEN_KEY);
    return hiddenSince !== 0 && (currentUser.pinCount > 0 || isWithinPastWeek(hiddenSince));
  }

  hideButton(): void {
    this.isChoosingPlace = false;
    void this.services.store.setInt(BUTTON_HIDDEN_KEY, Date.now());
  }

  restoreButton(): void {
    void this.services.store.remove(BUTTON_HIDDEN_KEY);
  }

  async placeAtCenter(pin: Pin): Promise<void> {
    const position = roundToMeter(this.map.camera.position);
    if (this.pins.hasPinNear(position)) return showTipDialog(t('pinTooClose'));
    showLoading();
    const isAccepted = await this.pins.place(pin, position).finally(hideLoading);
    runInAction(() => {
      if (isAccepted) this.isChoosingPlace = false;
    });
  }

  /** Moves the map to a pin. If the pin isn't on the map yet, shows the button for placing it instead. */
  async show({ position }: Pin): Promise<void> {
    this.isChoosingPlace = !position;
    if (position) await this.map.flyTo(position, PIN_ZOOM);
  }
}
