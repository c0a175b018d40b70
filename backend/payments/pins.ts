import type { Clock } from '../clock';
import type { Collection, Index, Store } from '../storage/store';

/**
 * An extra position on the map that a user has bought, where others see the user as well. The API calls it a
 * shadow. A new pin has the coordinates 0, 0 until the user places it.
 */
export interface Pin {
  number: number;
  owner: number;
  valid: boolean;
  createdAt: number;
  updatedAt: number;
  lat: number;
  lng: number;
}

export const MAX_PINS = 5;

export class Pins {
  private readonly pins: Collection<Pin>;
  private readonly byOwner: Index<Pin>;

  constructor(
    private readonly store: Store,
    private readonly now: Clock,
  ) {
    this.pins = store.collection('pins');
    this.byOwner = this.pins.indexBy((pin) => pin.owner);
  }

  /** The owner's pins, in the order in which they were bought. */
  of(owner: number): Pin[] {
    return this.byOwner.of(owner).sort((a, b) => a.number - b.number);
  }

  countOf(owner: number): number {
    return this.byOwner.count(owner);
  }

  add(owner: number): Pin {
    const number = this.store.nextNumber('pin', 701);
    const at = this.now();
    return this.pins.put(number, {
      number,
      owner,
      valid: false,
      createdAt: at,
      updatedAt: at,
      lat: 0,
      lng: 0,
    });
  }

  /** Returns false if the pin belongs to another user. */
  change(owner: number, number: number, changes: Partial<Pick<Pin, 'valid' | 'lat' | 'lng'>>): boolean {
    if (this.pins.get(number)?.owner !== owner) return false;
    this.pins.patch(number, { ...changes, updatedAt: this.now() });
    return true;
  }
}
