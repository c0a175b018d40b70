import { makeAutoObservable } from 'mobx';

const MIN_PASSWORD_LENGTH = 6;
export const MAX_PASSWORD_LENGTH = 20;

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
    return this.text.length >= MIN_PASSWORD_LENGTH;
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
