import { createContextKey, type HandlerContext } from '@connectrpc/connect';
import { type Language, languageOf } from '../formatting';
import { isPosition } from '../places/regions';
import { sessionOver } from './errors';

/** Who makes a call, and from where. */
export interface Caller {
  userId: number;
  token: string;
  language: Language;
  /** Where he is, as far as his device may say it. */
  here?: { lat: number; lng: number };
  /** His device says where he is, or that it may not. One that he has left for another says nothing. */
  isLocated?: boolean;
}

export const callerKey = createContextKey<Caller | undefined>(undefined);

/** The network address that a call comes from. */
export const addressKey = createContextKey('');

/** The signed-in caller. */
export function callerOf(context: Pick<HandlerContext, 'values'>): Caller {
  const caller = context.values.get(callerKey);
  if (!caller) throw sessionOver();
  return caller;
}

/** What the headers of a call say, whether or not somebody is signed in. */
export function readCaller(header: Headers, userOf: (token: string) => number | undefined): Caller {
  const token = header.get('authorization')?.replace(/^Bearer /, '') ?? '';
  const [lat, lng] = ['x-lat', 'x-lng'].map((name) => Number(header.get(name))) as [number, number];
  return {
    userId: (token && userOf(token)) || 0,
    token,
    language: languageOf(header.get('x-language')),
    here: isPosition({ lat, lng }) ? { lat, lng } : undefined,
    isLocated: header.has('x-lat'),
  };
}
