import { makeAutoObservable, runInAction } from 'mobx';
import { TrackOnline } from '@/api/client/track';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { Position } from '@/device/positioning';
import { showToast } from '@/ui_kit/feedback/overlay';
import { hiddenLocation, type PickedLocation } from './PickedLocation';
import { makePlaceSearch } from './PlaceSearch';

/** Lets the user choose a name for their position: the city or a place nearby. */
export class LocationPickerController implements PageController {
  text = '';
  /**
   * Empty until the server responds. The stored city isn't shown until then, because the user may have
   * traveled since.
   */
  city = '';
  readonly search = makePlaceSearch();
  /** Undefined while the phone is being located. */
  position?: Position;

  constructor(
    private readonly services: Pick<Services, 'location' | 'store'>,
    /** Aborted when the user closes the sheet. */
    private readonly signal: AbortSignal,
    /** Closes the sheet and returns the picked location, or none if the phone can't be located. */
    private readonly finish: (picked?: PickedLocation) => void,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    void this.start();
  }

  close(): void {
    this.search.stop();
  }

  changeText(text: string): void {
    this.text = text;
    if (this.position) void this.search.searchDebounced({ text, around: this.position });
  }

  submit(): void {
    if (!this.position) return;
    void this.search.searchNow({ text: this.text, around: this.position });
    void this.findCity(this.position);
  }

  select(address: string): void {
    if (this.position) this.finish({ address, ...this.position });
  }

  hideLocation(): void {
    this.finish(hiddenLocation);
  }

  private async start(): Promise<void> {
    const { location } = this.services;
    await location.checkPermission();
    const position = await location.locate();
    if (this.signal.aborted) return;
    if (!position) {
      showToast(t(location.isAllowed ? 'locationNotFound' : 'placeEnableLocation'));
      this.finish();
      return;
    }
    runInAction(() => {
      this.position = position;
    });
    this.submit();
  }

  private async findCity({ latitude, longitude }: Position): Promise<void> {
    const reply = await TrackOnline.getCityByGeo(latitude, longitude);
    runInAction(() => {
      this.city = reply?.cityName || this.services.store.getString('location_city');
    });
  }
}
