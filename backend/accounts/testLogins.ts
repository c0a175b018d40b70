import type { Code } from '@connectrpc/connect';
import { expect } from 'vitest';
import { TestBackend } from '../testBackend';

export const phone = '13912340001';
export const otherPhone = '13912340002';

export const errorWith = (code: Code) => expect.objectContaining({ code });

export const wrongCodeFor = (code: string) => (code === '0000' ? '1111' : '0000');

export async function repeat(times: number, action: () => Promise<unknown>): Promise<void> {
  for (let n = 0; n < times; n++) await action();
}

/** A back end for tests in which users log in with SMS codes, WeChat or QQ. */
export class TestLogins extends TestBackend {
  /** Calls one of the simulated vendor SDKs. */
  async callSdk(name: string, body: object): Promise<Record<string, string>> {
    const response = await fetch(`${this.web}/sdk/${name}`, { method: 'POST', body: JSON.stringify(body) });
    return (await response.json()) as Record<string, string>;
  }

  async requestSmsCode(phone: string): Promise<string> {
    await this.callSdk('sms', { phone });
    return this.readSmsCode(phone);
  }

  /** The latest code that was sent to this phone number. */
  async readSmsCode(phone: string): Promise<string> {
    const { code } = await this.callSdk('messages', { phone });
    return code!;
  }
}
