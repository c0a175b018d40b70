import { makeAutoObservable, runInAction } from 'mobx';
import { keptReply } from '@/api/client/callApi';
import { Product } from '@/api/client/product';
import type { ShadowInfo } from '@/api/schema/gen/product/v1/product_pb';
import { DebouncedSwitch } from '@/app/commits/DebouncedSwitch';
import type { Services } from '@/app/services';
import type { Position } from '@/device/positioning';
import { distanceBetween } from '../distances';

export const MAX_PINS = 5;
/** In metres. */
const APART = 500;

/** A second place on the map that the user has bought. */
export class Pin {
  /** Missing while it isn't on the map. */
  position?: Position;
  city = '';
  private readonly power: DebouncedSwitch;

  constructor(readonly number: number) {
    this.power = new DebouncedSwitch((isOn) => Product.updateShadowValid(number, isOn));
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isOn(): boolean {
    return this.power.isOn;
  }

  turn(isOn: boolean): void {
    this.power.turn(isOn);
  }

  /** What the server has. */
  settle({ valid, latitude, longitude, city }: ShadowInfo): void {
    this.power.settle(valid);
    this.position = latitude && longitude ? { latitude, longitude } : undefined;
    this.city = city;
  }

  /** A switch that still waits goes first, or it would undo what comes after it. */
  flush(): Promise<void> {
    return this.power.flush();
  }
}

/** The signed-in user's pins, in the order in which he bought them. */
export class Pins {
  list: readonly Pin[] = [];

  constructor(private readonly services: Pick<Services, 'cache' | 'currentUser'>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** The account leaves: what was switched last still counts. */
  end(): Promise<void> {
    return this.flush();
  }

  async flush(): Promise<void> {
    await Promise.all(this.list.map((pin) => pin.flush()));
  }

  get spare(): Pin | undefined {
    return this.list.find((pin) => !pin.position);
  }

  /** Shows what was there last, then what the server has. */
  async load(): Promise<void> {
    const { currentUser } = this.services;
    if (currentUser.profile.shadowCount === 0) return;
    const loading = Product.getShadowList();
    const kept = await keptReply(Product.getShadowList);
    if (kept && this.list.length === 0) this.show(kept.list);
    const reply = await loading;
    if (reply) this.show(reply.list);
  }

  isTaken(position: Position): boolean {
    return this.list.some((pin) => pin.position && distanceBetween(pin.position, position) <= APART);
  }

  /** Puts a pin on the map and turns it on. False when the server refused; the user has been told. */
  async place(pin: Pin, { latitude, longitude }: Position): Promise<boolean> {
    await pin.flush();
    const { number } = pin;
    const isPlaced =
      (await Product.updateShadowLocation(number, latitude, longitude)) &&
      (await Product.updateShadowValid(number, true));
    await this.load();
    return isPlaced;
  }

  /** Takes it off the map; it can be placed again. */
  async remove(pin: Pin): Promise<boolean> {
    await pin.flush();
    const isRemoved = await Product.updateShadowLocation(pin.number, 0, 0);
    if (isRemoved && pin.isOn) await Product.updateShadowValid(pin.number, false);
    await this.load();
    return isRemoved;
  }

  private show(infos: readonly ShadowInfo[]): void {
    runInAction(() => {
      this.list = infos.map((info) => {
        const pin =
          this.list.find(({ number }) => number === info.shadowNumber) ?? new Pin(info.shadowNumber);
        pin.settle(info);
        return pin;
      });
    });
  }
}
