import { Code } from '@connectrpc/connect';
import { makeAutoObservable } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { digitsIn, isMainlandMobile } from '../phoneNumber';
import { SmsCode, type SmsCodePurpose, type SmsCodeServices } from './SmsCode';

const CODE_LENGTH = 4;

/** Extracts the verification code from typed or pasted text. */
export const codeDigits = (text: string) => digitsIn(text).slice(0, CODE_LENGTH);

/** The fields of a form with a phone number and the verification code that is sent to it. */
export class PhoneAndCode {
  phone = '';
  code = '';
  /** The field with an error. Reset when the user edits the field. */
  invalidField?: 'phone' | 'code';
  readonly sms: SmsCode;

  constructor(
    services: SmsCodeServices,
    purpose: SmsCodePurpose,
    private readonly invalidPhoneText: TextKey,
  ) {
    this.sms = new SmsCode(services, purpose, (code) => this.setCode(code));
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    return this.sms.ready();
  }

  get isComplete(): boolean {
    return this.phone !== '' && this.isCodeComplete;
  }

  private get isCodeComplete(): boolean {
    return this.code.length === CODE_LENGTH;
  }

  setPhone(text: string): void {
    this.phone = text;
    if (this.invalidField === 'phone') this.invalidField = undefined;
  }

  setCode(text: string): void {
    this.code = text;
    if (this.invalidField === 'code') this.invalidField = undefined;
  }

  /** Returns whether the phone number is valid. Shows an error if it isn't. */
  checkPhone(): boolean {
    const isValid = isMainlandMobile(this.phone);
    if (!isValid) this.showInvalid('phone', this.invalidPhoneText);
    return isValid;
  }

  /** Returns whether the code is complete. Shows an error if it isn't. */
  checkCode(): boolean {
    if (!this.isCodeComplete) this.showInvalid('code', 'wrongCode');
    return this.isCodeComplete;
  }

  async sendCode(): Promise<void> {
    if (this.checkPhone()) await this.sms.send(this.phone);
  }

  markInvalid(field: 'phone' | 'code'): void {
    this.invalidField = field;
  }

  /** Marks the phone number as invalid if another account uses it. Otherwise, marks the code as invalid. */
  markRejected(error: Code): void {
    this.markInvalid(error === Code.FailedPrecondition ? 'phone' : 'code');
  }

  private showInvalid(field: 'phone' | 'code', text: TextKey): void {
    this.markInvalid(field);
    showToast(t(text));
  }
}
