/*
 * Holds the current banner of each kind as observable state and removes it when its time is up.
 */
import { makeAutoObservable } from 'mobx';
import type { ReactNode } from 'react';

export interface Banner {
  content: ReactNode;
  durationMs: number;
}

type BannerKind = 'message' | 'fresher';

/** Notifications that slide in above all pages, at most one of each kind. */
class Banners {
  message?: Banner;
  fresher?: Banner;
  private readonly timers = new Map<BannerKind, ReturnType<typeof setTimeout>>();

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  show(kind: BannerKind, banner: Banner): void {
    // Also cancels the previous banner's timer, which would otherwise remove the new banner too
    // early.
    this.dismiss(kind);
    this[kind] = banner;
    const timer = setTimeout(() => this.dismiss(kind), banner.durationMs);
    this.timers.set(kind, timer);
  }

  dismiss(kind: BannerKind): void {
    clearTimeout(this.timers.get(kind));
    // The old timer id stays in the map, which is harmless: clearing a finished timer does
    // nothing.
    this[kind] = undefined;
  }
}

export const banners = new Banners();
