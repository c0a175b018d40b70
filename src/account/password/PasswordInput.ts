import { makeAutoObservable } from 'mobx';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';

const MIN_PASSWORD_LENGTH = 6;
export const MAX_PASSWORD_LENGTH = 20;

export class PasswordInput {
  text = '';
  isVisible = false;
  /**
   * The text of this field and of `original` when the server or the app rejected them. The error disappears
   * when the user edits either field.
   */
  private rejected?: { text: string; original?: string } = undefined;

  /**
   * `original` is the first password field. Set only for the second field, in which the user repeats the
   * password.
   */
  constructor(private readonly original?: PasswordInput) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isLongEnough(): boolean {
    return this.text.length >= MIN_PASSWORD_LENGTH;
  }

  get isRepeated(): boolean {
    return this.isLongEnough && this.text === this.original?.text;
  }

  get isInvalid(): boolean {
    return this.rejected?.text === this.text && this.rejected.original === this.original?.text;
  }

  setText(text: string): void {
    this.text = text;
  }

  toggleVisibility(): void {
    this.isVisible = !this.isVisible;
  }

  markInvalid(): void {
    this.rejected = { text: this.text, original: this.original?.text };
  }

  showInvalid(message: TextKey): void {
    this.markInvalid();
    showToast(t(message));
  }
}
