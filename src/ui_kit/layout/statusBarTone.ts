import { makeAutoObservable } from 'mobx';
import { useLayoutEffect } from 'react';

export type StatusBarTone = 'theme' | 'light' | 'dark';

interface ToneRequest {
  tone: StatusBarTone;
}

/** Each visible page can request a tone for the status bar. The latest request wins. */
class StatusBarTones {
  private requests: readonly ToneRequest[] = [];

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get current(): StatusBarTone {
    return this.requests.at(-1)?.tone ?? 'theme';
  }

  /** Returns a function that withdraws the request. */
  request(tone: StatusBarTone): () => void {
    const request = { tone };
    this.requests = [...this.requests, request];
    return () => this.withdraw(request);
  }

  private withdraw(request: ToneRequest): void {
    this.requests = this.requests.filter((other) => other !== request);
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
