/*
 * Posts one message in two languages to a user's chat with a system channel, dated in the past.
 */
import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import type { SystemAccount } from '@/im/client/systemAccounts';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { second } from '../clock';
import type { Language } from '../formatting';

/** Writes what the product told somebody at some moment in the past. */
export function tellEarlier(
  { messenger }: Backend,
  channel: SystemAccount,
  userId: number,
  at: number,
  contents: Record<Language, string | JsonObject>,
): void {
  // A string is wrapped as a text message, while an object is serialized as it is. The cast is
  // needed because `map` loses the length of the pair.
  const [content, english] = [contents.zh, contents.en].map((says) =>
    JSON.stringify(typeof says === 'string' ? { type: 11, text: { content: says } } : says),
  ) as [string, string];
  const time = Math.floor(at / second);
  messenger.chats.post(channel, { to: imUidOf(userId), content, english, clientMsgNo: randomUUID(), time });
}
