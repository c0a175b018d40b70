import { makeAutoObservable, observable } from 'mobx';
import { useLayoutEffect } from 'react';

export type StatusBarTone = 'theme' | 'light' | 'dark';

/** Each visible page can request a tone for the status bar. The latest request wins. */
class StatusBarTones {
  private requests: StatusBarTone[] = [];

  constructor() {
    makeAutoObservable<this, 'requests'>(this, { requests: observable }, { autoBind: true, deep: false });
  }

  get current(): StatusBarTone {
    return this.requests.at(-1) ?? 'theme';
  }

  /** Returns a function that withdraws the request. */
  request(tone: StatusBarTone) {
    this.requests.push(tone);
    return () => this.remove(tone);
  }

  private remove(tone: StatusBarTone) {
    this.requests.splice(this.requests.lastIndexOf(tone), 1);
  }
}

export const statusBarTones = new StatusBarTones();

/**
 * Sets the color of the status bar's text, for example "light" over a photo. An undefined `tone` changes
 * nothing.
 */
export function useStatusBarTone(tone: StatusBarTone | undefined) {
  useLayoutEffect(() => tone && statusBarTones.request(tone), [tone]);
}
