import { Code } from '@connectrpc/connect';
import { makeAutoObservable } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { digitsIn, isMainlandMobile } from '../phoneNumber';
import { SmsCode, type SmsCodePurpose } from './SmsCode';

const CODE_LENGTH = 4;

/** The code in what was typed or pasted. */
export const codeDigits = (text: string) => digitsIn(text).slice(0, CODE_LENGTH);

/** A phone number, and the code that was sent there to prove that it is the user's. */
export class PhoneAndCode {
  phone = '';
  code = '';
  /** The field at fault, until it changes. */
  wrong?: 'phone' | 'code';
  readonly sms: SmsCode;

  constructor(
    services: ConstructorParameters<typeof SmsCode>[0],
    purpose: SmsCodePurpose,
    private readonly badPhone: TextKey,
  ) {
    this.sms = new SmsCode(services, purpose, (code) => this.setCode(code));
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    return this.sms.ready();
  }

  get isComplete(): boolean {
    return this.phone !== '' && this.code.length === CODE_LENGTH;
  }

  setPhone(text: string): void {
    this.phone = text;
    if (this.wrong === 'phone') this.wrong = undefined;
  }

  setCode(text: string): void {
    this.code = text;
    if (this.wrong === 'code') this.wrong = undefined;
  }

  /** Whether it can be a number; if not, the user is told. */
  checkPhone(): boolean {
    return isMainlandMobile(this.phone) || this.refuse('phone', this.badPhone);
  }

  checkCode(): boolean {
    return this.code.length === CODE_LENGTH || this.refuse('code', 'wrongCode');
  }

  async sendCode(): Promise<void> {
    if (this.checkPhone()) await this.sms.send(this.phone);
  }

  markWrong(field: 'phone' | 'code'): void {
    this.wrong = field;
  }

  /** The server said no. A code that is right may come with a number that somebody else has. */
  markRefused(why: Code): void {
    this.markWrong(why === Code.FailedPrecondition ? 'phone' : 'code');
  }

  private refuse(field: 'phone' | 'code', text: TextKey): false {
    this.markWrong(field);
    showToast(t(text));
    return false;
  }
}
