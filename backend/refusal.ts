import { Code } from '@connectrpc/connect';
import type { Language } from './labels';

/** A call that isn't carried out. Clients show the text to the user as it is. */
export class Refusal extends Error {
  constructor(
    readonly code: Code,
    private readonly texts: Record<Language, string>,
  ) {
    super(texts.zh);
  }

  textIn(language: Language): string {
    return this.texts[language];
  }
}

const refusal = (code: Code) => (zh: string, en: string) => new Refusal(code, { zh, en });

export const invalid = refusal(Code.InvalidArgument);
export const notFound = refusal(Code.NotFound);
export const notAllowed = refusal(Code.PermissionDenied);
export const tooMany = refusal(Code.ResourceExhausted);
export const notNow = refusal(Code.FailedPrecondition);

export const tooManyAttempts = () =>
  tooMany('尝试次数过多，请稍后再试', 'Too many attempts, try again later');

export const sessionOver = () =>
  new Refusal(Code.Unauthenticated, {
    zh: '登录已过期，请重新登录',
    en: 'Login expired, please log in again',
  });

/** Clients log out when they read 禁止使用 in a message of this code, hence the same text in both languages. */
export function shutOut(reason: string): Refusal {
  const text = reason ? `由于${reason}，该账号已被禁止使用` : '该账号由于违反用户条款，已被禁止使用';
  return new Refusal(Code.Unknown, { zh: text, en: text });
}
