import { Code } from '@connectrpc/connect';
import type { Language } from '../formatting';

/** A call that isn't carried out. Clients show the text to the user as it is. */
export class ApiError extends Error {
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

const refusal = (code: Code) => (zh: string, en: string) => new ApiError(code, { zh, en });

export const invalidArgument = refusal(Code.InvalidArgument);
export const notFound = refusal(Code.NotFound);
export const permissionDenied = refusal(Code.PermissionDenied);
export const resourceExhausted = refusal(Code.ResourceExhausted);
export const failedPrecondition = refusal(Code.FailedPrecondition);

export const tooManyAttempts = () =>
  resourceExhausted('尝试次数过多，请稍后再试', 'Too many attempts. Try again later');

export const sessionOver = () =>
  new ApiError(Code.Unauthenticated, {
    zh: '登录已过期，请重新登录',
    en: 'Login expired. Please log in again',
  });

/** Clients log out when they read 禁止使用 in a message of this code, hence the same text in both languages. */
export function shutOut(reason: string): ApiError {
  const text = reason ? `由于${reason}，该账号已被禁止使用` : '该账号由于违反用户条款，已被禁止使用';
  return new ApiError(Code.Unknown, { zh: text, en: text });
}
