import { makeAutoObservable } from 'mobx';
import type { ReactNode } from 'react';

export interface Banner {
  content: ReactNode;
  /** In milliseconds. */
  duration: number;
}

type BannerKind = 'message' | 'fresher';

/** Cards that slide in over whatever page is open, at most one of each kind. */
class Banners {
  message?: Banner;
  fresher?: Banner;
  private readonly timers = new Map<BannerKind, ReturnType<typeof setTimeout>>();

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  show(kind: BannerKind, banner: Banner): void {
    this.dismiss(kind);
    this[kind] = banner;
    const timer = setTimeout(() => this.dismiss(kind), banner.duration);
    this.timers.set(kind, timer);
  }

  dismiss(kind: BannerKind): void {
    clearTimeout(this.timers.get(kind));
    this[kind] = undefined;
  }
}

export const banners = new Banners();
