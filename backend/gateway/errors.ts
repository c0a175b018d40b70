import { Code } from '@connectrpc/connect';
import type { Language } from '../formatting';

/** An error whose message the app shows to the user. */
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

const errorWithCode = (code: Code) => (zh: string, en: string) => new ApiError(code, { zh, en });

export const invalidArgument = errorWithCode(Code.InvalidArgument);
export const notFound = errorWithCode(Code.NotFound);
export const permissionDenied = errorWithCode(Code.PermissionDenied);
export const resourceExhausted = errorWithCode(Code.ResourceExhausted);
export const failedPrecondition = errorWithCode(Code.FailedPrecondition);

export const tooManyAttempts = () =>
  resourceExhausted('尝试次数过多，请稍后再试', 'Too many attempts. Try again later');

export const sessionExpired = () =>
  new ApiError(Code.Unauthenticated, {
    zh: '登录已过期，请重新登录',
    en: 'Login expired. Please log in again',
  });

/** Both languages have the same Chinese text, because the app logs out when an error contains 禁止使用. */
export function accountBanned(reason: string): ApiError {
  const text = reason ? `由于${reason}，该账号已被禁止使用` : '该账号由于违反用户条款，已被禁止使用';
  return new ApiError(Code.Unknown, { zh: text, en: text });
}
