import { makeAutoObservable } from 'mobx';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';

const MIN_PASSWORD_LENGTH = 6;
export const MAX_PASSWORD_LENGTH = 20;

/** A password while it is typed. */
export class PasswordInput {
  text = '';
  visible = false;
  /** What was typed when it was found at fault. */
  private refused?: string = undefined;

  /** Where a password is typed twice, the second field knows the `first`. */
  constructor(private readonly first?: PasswordInput) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isLongEnough(): boolean {
    return this.text.length >= MIN_PASSWORD_LENGTH;
  }

  get isRepeated(): boolean {
    return this.isLongEnough && this.text === this.first?.text;
  }

  /** At fault, until it changes, or what it repeats. */
  get wrong(): boolean {
    return this.refused === this.typed;
  }

  setText(text: string): void {
    this.text = text;
  }

  toggle(): void {
    this.visible = !this.visible;
  }

  markWrong(): void {
    this.refused = this.typed;
  }

  /** The same where its user has yet to hear why. */
  refuse(message: TextKey): void {
    this.markWrong();
    showToast(t(message));
  }

  private get typed(): string {
    return `${this.first?.text}\n${this.text}`;
  }
}
