import { makeAutoObservable } from 'mobx';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';

const MIN_PASSWORD_LENGTH = 6;
export const MAX_PASSWORD_LENGTH = 20;

/** The state of a password field. */
export class PasswordInput {
  text = '';
  isVisible = false;
  /** The content of the field when it was rejected, in the format of `comparedText`. */
  private rejectedText?: string = undefined;

  /** In a field that repeats a password, `original` is the field that it must match. */
  constructor(private readonly original?: PasswordInput) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isLongEnough(): boolean {
    return this.text.length >= MIN_PASSWORD_LENGTH;
  }

  get isRepeated(): boolean {
    return this.isLongEnough && this.text === this.original?.text;
  }

  /** True after a rejection until the user edits this field or the one that it repeats. */
  get isInvalid(): boolean {
    return this.rejectedText === this.comparedText;
  }

  setText(text: string): void {
    this.text = text;
  }

  toggleVisibility(): void {
    this.isVisible = !this.isVisible;
  }

  markInvalid(): void {
    this.rejectedText = this.comparedText;
  }

  /** Marks the field as invalid and shows the reason. */
  showInvalid(message: TextKey): void {
    this.markInvalid();
    showToast(t(message));
  }

  /** The texts that decide whether this field is valid. */
  private get comparedText(): string {
    return `${this.original?.text}\n${this.text}`;
  }
}
