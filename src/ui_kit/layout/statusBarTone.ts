import { makeAutoObservable, observable } from 'mobx';
import { useLayoutEffect } from 'react';

export type StatusBarTone = 'theme' | 'light' | 'dark';

/** The pages in sight each ask for a tone of the phone's own status bar; the newest one gets it. */
class StatusBarTones {
  private asked: StatusBarTone[] = [];

  constructor() {
    makeAutoObservable<this, 'asked'>(this, { asked: observable }, { autoBind: true, deep: false });
  }

  get current(): StatusBarTone {
    return this.asked.at(-1) ?? 'theme';
  }

  ask(tone: StatusBarTone) {
    this.asked.push(tone);
    return () => this.drop(tone);
  }

  private drop(tone: StatusBarTone) {
    this.asked.splice(this.asked.lastIndexOf(tone), 1);
  }
}

export const statusBarTones = new StatusBarTones();

/** A page over a photograph asks for white figures. Without a tone, what lies below decides. */
export function useStatusBarTone(tone: StatusBarTone | undefined) {
  useLayoutEffect(() => tone && statusBarTones.ask(tone), [tone]);
}
