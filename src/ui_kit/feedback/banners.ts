import { makeAutoObservable, observableRef } from 'mobx';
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
  private readonly endings = new Map<BannerKind, () => void>();

  constructor() {
    makeAutoObservable(this, { message: observableRef, fresher: observableRef });
  }

  /** Resolves once the banner has gone: by itself, by a swipe, or because it was tapped. */
  show(kind: BannerKind, banner: Banner): Promise<void> {
    this.dismiss(kind);
    this[kind] = banner;
    this.timers.set(
      kind,
      setTimeout(() => this.dismiss(kind), banner.duration),
    );
    return new Promise((resolve) => this.endings.set(kind, resolve));
  }

  dismiss(kind: BannerKind) {
    clearTimeout(this.timers.get(kind));
    this[kind] = undefined;
    this.endings.get(kind)?.();
    this.endings.delete(kind);
  }
}

export const banners = new Banners();
