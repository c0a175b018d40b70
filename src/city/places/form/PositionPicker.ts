import { makeAutoObservable } from 'mobx';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { explainPermission } from '@/ui_kit/permissions/ensurePermission';
import type { PlaceForm } from './PlaceForm';

/**
 * Lets the user select the position of a place on a map. The address of the selected point replaces an address
 * that came from the map, but not one that the user has typed or that is already published.
 */
export class PositionPicker {
  /** The last address that came from the map, not from the user. */
  foundAddress = '';
  /** Whether the map has no address for the selected point, so that the user must enter one. */
  isAddressUnknown = false;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    private readonly form: PlaceForm,
  ) {
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async pick(): Promise<void> {
    const { hasPosition, place } = this.form;
    if (!hasPosition && !(await this.canOpenMap())) return showToast(t('placeEnableLocation'));
    // Without a start position, the map shows the user's surroundings.
    const start = hasPosition ? { latCode: place.lat, lngCode: place.lng } : {};
    const chosen = await openNamedRoute('/other_common_map_choose', start);
    if (!chosen?.latitude || !chosen.longitude) return;
    this.setPosition(chosen.latitude, chosen.longitude, chosen.address || chosen.name);
  }

  restore(foundAddress: string): void {
    this.foundAddress = foundAddress;
  }

  /** `address` is empty if the map doesn't know the address of the point. */
  private setPosition(lat: number, lng: number, address: string): void {
    const { place } = this.form;
    const isSamePoint = lat === place.lat && lng === place.lng;
    // The search for the address has failed, but the previous address still applies.
    if (!address && isSamePoint) return;
    const keepsAddress = place.locationAddress !== '' && place.locationAddress !== this.foundAddress;
    this.form.change({ lat, lng, locationAddress: keepsAddress ? place.locationAddress : address });
    this.foundAddress = address;
    this.isAddressUnknown = !address;
  }

  /**
   * Whether the user shares their position. The position itself may still be unknown, because the map can
   * move to it later.
   */
  private async canOpenMap(): Promise<boolean> {
    const { location } = this.services;
    if (location.position) return true;
    if (!(await explainPermission(this.services, 'nearbySpots'))) return false;
    await this.action.run(() => location.locateWithTimeout());
    return location.isRequestingPermission || location.isAllowed !== false;
  }
}
