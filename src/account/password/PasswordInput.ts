import { makeAutoObservable } from 'mobx';

const SHORTEST_PASSWORD = 6;
export const LONGEST_PASSWORD = 20;

/** A password while it is typed. */
export class PasswordInput {
  text = '';
  visible = false;
  /** At fault, until it changes. */
  wrong = false;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isLongEnough(): boolean {
    return this.text.length >= SHORTEST_PASSWORD;
  }

  setText(text: string): void {
    this.text = text;
    this.wrong = false;
  }

  toggle(): void {
    this.visible = !this.visible;
  }

  markWrong(): void {
    this.wrong = true;
  }
}
