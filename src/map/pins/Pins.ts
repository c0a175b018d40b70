import { makeAutoObservable, observable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import { Product } from '@/api/client/product';
import type { ShadowInfo } from '@/api/schema/gen/product/v1/product_pb';
import type { Services } from '@/app/services';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { MUTATION_DEBOUNCE_MS, type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import type { Position } from '@/device/positioning';
import { hideLoading, showLoading } from '@/ui_kit/feedback/overlay';
import { distanceBetween } from '../distances';

export const MAX_PINS = 5;
/** In metres. */
const APART = 500;

/** A second place on the map that the user has bought. */
export interface Pin {
  readonly number: number;
  /** Missing while it isn't on the map. */
  position?: Position;
  city: string;
  isOn: boolean;
}

/** The signed-in user's pins, in the order in which he bought them. */
export class Pins {
  list: readonly Pin[] = [];
  private readonly mutationQueue: MutationQueue;

  constructor(private readonly services: Services) {
    this.mutationQueue = mutationQueueOf(services);
    this.mutationQueue.subscribe('pinPlace', (number, place) =>
      this.patch(number, { position: positionAt(place) }),
    );
    this.mutationQueue.subscribe('pinPower', (number, isOn) => this.patch(number, { isOn }));
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    // The server says in which city it stands.
    this.mutationQueue.onSettled('pinPlace', this.load);
  }

  get unplaced(): Pin | undefined {
    return this.list.find((pin) => !pin.position);
  }

  /** Shows what was there last, then what the server has. */
  async load(): Promise<void> {
    const { currentUser } = this.services;
    if (currentUser.profile.shadowCount === 0) return;
    const requestedAt = nextTimestamp();
    const loading = Product.getShadowList();
    const cached = await cachedReply(Product.getShadowList);
    if (cached && this.list.length === 0) this.merge(cached.list, FROM_CACHE);
    const reply = await loading;
    if (reply) this.merge(reply.list, requestedAt);
  }

  /** For a tap that may come before they do: the app waits for them then, and a second tap does nothing. */
  async ensureLoaded(): Promise<void> {
    const loading = this.load();
    if (this.list.length >= this.services.currentUser.profile.shadowCount) return;
    showLoading();
    await loading.finally(hideLoading);
  }

  hasPinNear(position: Position): boolean {
    return this.list.some((pin) => pin.position && distanceBetween(pin.position, position) <= APART);
  }

  setOn({ number }: Pin, isOn: boolean): void {
    void this.mutationQueue.mutate('pinPower', number, isOn, !isOn, MUTATION_DEBOUNCE_MS);
  }

  /** Puts a pin on the map and turns it on. False when the server refused; the user has been told. */
  place(pin: Pin, { latitude, longitude }: Position): Promise<boolean> {
    return this.put(pin, { latitude, longitude }, true);
  }

  /** Takes it off the map; it can be placed again. */
  remove(pin: Pin): Promise<boolean> {
    return this.put(pin, NOWHERE, false);
  }

  /** The user waits for one answer: whether it may stand there. */
  private put({ number, position = NOWHERE, isOn }: Pin, place: Position, turnsOn: boolean) {
    const answer = this.mutationQueue.mutate('pinPlace', number, place, position);
    void this.mutationQueue.mutate('pinPower', number, turnsOn, isOn);
    return answer;
  }

  private patch(number: number, changes: Partial<Pin>): void {
    const pin = this.list.find((one) => one.number === number);
    runInAction(() => pin && Object.assign(pin, changes));
  }

  private merge(infos: readonly ShadowInfo[], requestedAt: number): void {
    runInAction(() => {
      this.list = infos.map(({ shadowNumber: number, valid, city, ...place }) => {
        const pin =
          this.list.find((one) => one.number === number) ??
          observable<Pin>({ number, city: '', isOn: false }, {}, SHALLOW);
        const position = positionAt(this.mutationQueue.reconcile('pinPlace', number, place, requestedAt));
        const isOn = this.mutationQueue.reconcile('pinPower', number, valid, requestedAt);
        return Object.assign(pin, { position, isOn, city });
      });
    });
  }
}

const SHALLOW = { deep: false };
const NOWHERE = { latitude: 0, longitude: 0 };

const positionAt = ({ latitude, longitude }: Position) =>
  latitude && longitude ? { latitude, longitude } : undefined;
