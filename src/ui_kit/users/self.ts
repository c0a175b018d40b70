import { makeAutoObservable } from 'mobx';

export interface Self {
  userId: number;
  nickname: string;
  avatar: string;
}

/** The signed-in user as the whole app shows him: his own pictures and names are always the newest. */
class CurrentSelf {
  private source: () => Self = () => ({ userId: 0, nickname: '', avatar: '' });

  constructor() {
    makeAutoObservable(this);
  }

  get current(): Self {
    return this.source();
  }

  /** The account tells at start-up where the newest profile stands. */
  follow(source: () => Self) {
    this.source = source;
  }
}

export const self = new CurrentSelf();
