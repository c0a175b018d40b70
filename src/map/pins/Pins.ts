import { compareStructural, makeAutoObservable, observable, reaction, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import { Product } from '@/api/client/product';
import type { ShadowInfo } from '@/api/schema/gen/product/v1/product_pb';
import type { Services } from '@/app/services';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { MUTATION_DEBOUNCE_MS, type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import type { Position } from '@/device/positioning';
import { hideLoading, showLoading } from '@/ui_kit/feedback/overlay';
import { distanceBetween } from '../distances';

export const MAX_PINS = 5;
const MIN_DISTANCE_M = 500;
/** The server stores this position for pins that aren't on the map. */
const NOT_ON_MAP = { latitude: 0, longitude: 0 };

/**
 * A place on the map where others see the user in addition to their real position. Users buy pins, which the
 * server calls shadows.
 */
export interface Pin {
  readonly number: number;
  /** Undefined while the pin isn't on the map. */
  position?: Position;
  city: string;
  /** Whether other people see the user at this position. */
  isOn: boolean;
}

/** The signed-in user's pins, in the order in which they were bought. */
export class Pins {
  list: readonly Pin[] = [];
  /** Whether the latest request for the pins has failed. */
  hasFailed = false;
  /** When `list` was requested. Responses to earlier requests are ignored. */
  private requestedAt = FROM_CACHE;
  private readonly mutationQueue: MutationQueue;

  constructor(private readonly services: Services) {
    this.mutationQueue = mutationQueueOf(services);
    this.mutationQueue.subscribe('pinPlace', (number, place) =>
      this.patch(number, { position: toPosition(place) }),
    );
    this.mutationQueue.subscribe('pinPower', (number, isOn) => this.patch(number, { isOn }));
    // Reloads the pins after one was placed, because only the server knows the city of the new place.
    this.mutationQueue.onSettled('pinPlace', () => this.load());
    // The server may have accepted an earlier attempt, whose answer was lost.
    this.mutationQueue.onRefused('pinPower', () => this.load());
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get unplaced(): Pin | undefined {
    return this.list.find((pin) => !pin.position);
  }

  /**
   * Loads the pins now, and again after a purchase or a reconnect, because the user may have changed them on
   * another device. Returns a disposer.
   */
  keepUpdated(): () => void {
    const { currentUser, im } = this.services;
    return reaction(() => [currentUser.pinCount, im.syncCount], this.load, {
      equals: compareStructural,
      fireImmediately: true,
    });
  }

  /** Shows the cached pins until the server responds. */
  async load(): Promise<void> {
    const { currentUser } = this.services;
    if (currentUser.pinCount === 0) return;
    this.hasFailed = false;
    const requestedAt = nextTimestamp();
    const loading = Product.getShadowList();
    const cached = await cachedReply(Product.getShadowList);
    if (cached) this.merge(cached.list, FROM_CACHE);
    const reply = await loading;
    runInAction(() => {
      this.hasFailed = !reply;
    });
    if (reply) this.merge(reply.list, requestedAt);
  }

  /** Refreshes the pins. Waits for the server only if some pins are missing. */
  async ensureLoaded(): Promise<void> {
    const loading = this.load();
    if (this.list.length >= this.services.currentUser.pinCount) return;
    showLoading();
    await loading.finally(hideLoading);
  }

  hasPinNear(position: Position): boolean {
    return this.list.some((pin) => pin.position && distanceBetween(pin.position, position) <= MIN_DISTANCE_M);
  }

  setOn({ number, isOn: wasOn }: Pin, isOn: boolean, { debounceMs = MUTATION_DEBOUNCE_MS } = {}): void {
    void this.mutationQueue.mutate('pinPower', number, { from: wasOn, to: isOn, debounceMs });
  }

  /** Puts a pin on the map and turns it on. Resolves to false if the server refuses. */
  async place(pin: Pin, { latitude, longitude }: Position): Promise<boolean> {
    const isAccepted = await this.moveTo(pin, { latitude, longitude });
    if (isAccepted) this.setOn(pin, true, { debounceMs: 0 });
    return isAccepted;
  }

  /**
   * Removes a pin from the map. The user can place it again. Resolves to false if the server refuses. Even
   * then, the pin is turned off, so that others no longer see the user there.
   */
  remove(pin: Pin): Promise<boolean> {
    const removing = this.moveTo(pin, NOT_ON_MAP);
    this.setOn(pin, false);
    return removing;
  }

  private moveTo({ number, position = NOT_ON_MAP }: Pin, newPosition: Position): Promise<boolean> {
    return this.mutationQueue.mutate('pinPlace', number, { from: position, to: newPosition });
  }

  private patch(number: number, changes: Partial<Pin>): void {
    const pin = this.list.find((known) => known.number === number);
    if (pin) runInAction(() => Object.assign(pin, changes));
  }

  private merge(infos: readonly ShadowInfo[], requestedAt: number): void {
    if (requestedAt < this.requestedAt) return;
    this.requestedAt = requestedAt;
    runInAction(() => {
      this.list = infos.map((info) => this.mergePin(info, requestedAt));
    });
  }

  /** Updates the known pin with this number, or creates a new one. */
  private mergePin({ shadowNumber: number, valid, city, ...place }: ShadowInfo, requestedAt: number): Pin {
    const pin =
      this.list.find((known) => known.number === number) ??
      observable<Pin>({ number, city: '', isOn: false }, {}, { deep: false });
    const userPlace = this.mutationQueue.userValue('pinPlace', number, { since: requestedAt });
    const isOn = this.mutationQueue.userValue('pinPower', number, { since: requestedAt }) ?? valid;
    return Object.assign(pin, { position: toPosition(userPlace ?? place), isOn, city });
  }
}

/** Returns undefined for `NOT_ON_MAP`. */
const toPosition = ({ latitude, longitude }: Position) =>
  latitude && longitude ? { latitude, longitude } : undefined;
