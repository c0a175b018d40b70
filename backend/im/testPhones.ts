import type { JsonObject } from '@bufbuild/protobuf';
import type { Client } from '@connectrpc/connect';
import { expect } from 'vitest';
import { Channel, Conversation, Message, User } from '@/api/schema/gen/im/v1/im_pb';
import { PacketType } from '@/im/client/wire/packets';
import { SendReason } from './rules';
import { TestChats } from './testChats';
import { commandsOf, type Login, type TestClient } from './testClient';
import { textContent } from './textContent';

/** A user with a connected phone, and clients for the gateway's services. */
export interface PhoneUser extends Login {
  id: number;
  phone: TestClient;
  message: Client<typeof Message>;
  conversation: Client<typeof Conversation>;
  channel: Client<typeof Channel>;
  user: Client<typeof User>;
}

/** A back end for tests in which users chat with connected phones. */
export class TestPhones extends TestChats {
  async connectUser(): Promise<PhoneUser> {
    const person = this.createUser();
    return {
      ...person,
      phone: await this.join(person),
      message: this.client(Message, person.session),
      conversation: this.client(Conversation, person.session),
      channel: this.client(Channel, person.session),
      user: this.client(User, person.session),
    };
  }
}

export async function send(from: PhoneUser, to: PhoneUser, content: string | JsonObject): Promise<string> {
  from.phone.send(to.uid, typeof content === 'string' ? textContent(content) : content);
  const { messageId, reasonCode } = await from.phone.next(PacketType.sendack);
  expect(reasonCode).toBe(SendReason.accepted);
  return messageId;
}

export async function sendTexts(from: PhoneUser, to: PhoneUser, ...texts: string[]): Promise<string[]> {
  const ids = [];
  for (const text of texts) ids.push(await send(from, to, text));
  return ids;
}

/** The commands that a user's phone has received since the last call. */
export const newCommandsFor = async ({ phone }: PhoneUser) => commandsOf((await phone.settled()).splice(0));

export const historyOf = async (reader: PhoneUser, channelId: string, range = {}) =>
  (await reader.channel.syncMsg({ channelId, limit: 20, ...range })).messages;

/** The newest message in the chat of two users, as one of them, the reader, sees it. */
export async function latestContent(chat: { reader: PhoneUser; partner: PhoneUser }): Promise<JsonObject> {
  const messages = await historyOf(chat.reader, chat.partner.uid);
  return JSON.parse(messages.at(-1)!.payloadJson);
}
