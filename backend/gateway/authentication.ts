import { createContextKey, type HandlerContext } from '@connectrpc/connect';
import { type Language, languageOf } from '../formatting';
import { isPosition, type Position } from '../places/regions';
import { sessionExpired } from './errors';

/** The user who sends a request, and the data that their device sends with each request. */
export interface Caller {
  userId: number;
  token: string;
  language: Language;
  /**
   * The last known position, which may be hours old. Undefined if the device doesn't know or share its
   * position.
   */
  position?: Position;
  /** False if the user has switched to another device: only the device in use sends its position. */
  sendsPosition?: boolean;
}

export const callerKey = createContextKey<Caller | undefined>(undefined);

/** The IP address that a call comes from. */
export const addressKey = createContextKey('');

/** The signed-in caller. Throws an error if nobody is signed in. */
export function callerOf(context: Pick<HandlerContext, 'values'>): Caller {
  const caller = context.values.get(callerKey);
  if (!caller) throw sessionExpired();
  return caller;
}

/** Reads the caller from the headers of a call. Undefined without a valid token. */
export function readCaller(
  header: Headers,
  userOf: (token: string) => number | undefined,
): Caller | undefined {
  const token = header.get('authorization')?.replace(/^Bearer /, '') ?? '';
  const userId = token && userOf(token);
  if (!userId) return undefined;
  const lat = Number(header.get('x-lat'));
  const lng = Number(header.get('x-lng'));
  return {
    userId,
    token,
    language: languageOf(header.get('x-language')),
    position: isPosition({ lat, lng }) ? { lat, lng } : undefined,
    sendsPosition: header.has('x-lat'),
  };
}
