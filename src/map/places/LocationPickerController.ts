import { makeAutoObservable, runInAction } from 'mobx';
import { TrackOnline } from '@/api/client/track';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { Position } from '@/device/positioning';
import { showToast } from '@/ui_kit/feedback/overlay';
import { makePlaceSearch } from './PlaceSearch';

/** Where the user is, under the name that he chooses for it; nowhere and without a name once he hides it. */
export interface PickedLocation extends Position {
  address: string;
}

/** Names for the place where the user is. */
export class LocationPickerController implements PageController {
  text = '';
  /** Empty until somebody has said which one it is: that of the last post may be far away. */
  city = '';
  readonly search = makePlaceSearch();
  /** Nothing can be picked before it is known. */
  position?: Position;

  constructor(
    private readonly services: Pick<Services, 'location' | 'store'>,
    private readonly signal: AbortSignal,
    private readonly answer: (picked?: PickedLocation) => void,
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
    void this.search.search({ text: this.text, around: this.position });
    void this.findCity(this.position);
  }

  select(address: string): void {
    if (this.position) this.answer({ address, ...this.position });
  }

  /** A point would tell others how far away he is. */
  hideLocation(): void {
    this.answer({ address: '', latitude: 0, longitude: 0 });
  }

  private async start(): Promise<void> {
    this.search.isSearching = true;
    const { location } = this.services;
    await location.checkPermission();
    const position = await location.locate();
    // A phone may look for long.
    if (this.signal.aborted) return;
    if (!position) {
      showToast(t(location.isAllowed ? 'locationNotFound' : 'placeEnableLocation'));
      this.answer();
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
