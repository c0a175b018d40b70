/*
 * Sends messages to a test server and checks the reason code in its acknowledgement. The tests go
 * through `reasonFor`, which connects as the sender, sends one content, waits for the answer and
 * disconnects. Blocks, bans, follows and privacy settings are put directly into the server's
 * backend, so that a test controls which condition of `refusalReason` decides. That function stops
 * at the first condition that applies, so a case must pass the earlier ones to reach its own.
 */
import type { JsonObject } from '@bufbuild/protobuf';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { PacketType } from '@/im/client/wire/packets';
import { CmdContent, ExchangeContent, OperationContent, SysTextContent } from '@/im/contents';
import { SendReason } from './rules';
import { type ChatUser, TestChats } from './testChats';
import type { Login } from './testClient';
import { textContent } from './textContent';

let server: TestChats;
let anna: ChatUser;
let ben: ChatUser;

beforeEach(async () => {
  server = await TestChats.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

const { accepted, againstPolicy, refusedByReceiver, strangerLimitReached } = SendReason;

/** Sends a message, and returns the reason code of the server's answer. */
async function reasonFor(
  content: JsonObject,
  to: string,
  from: Login = anna,
  clientMsgNo?: string,
): Promise<number> {
  // A new connection for each message means that the acknowledgement read below can't belong to an
  // earlier one.
  const client = await server.join(from);
  client.send(to, content, clientMsgNo);
  const acknowledgement = await client.next(PacketType.sendack);
  // A refused message gets no id or sequence number. Checking it here covers all the refusals that
  // the tests expect.
  if (acknowledgement.reasonCode !== accepted)
    expect(acknowledgement).toMatchObject({ messageId: '0', messageSeq: 0 });
  client.socket.destroy();
  return acknowledgement.reasonCode;
}
const hello = textContent('hello');

/**
 * The given settings are spread last and override the defaults. The others stay off, so they can't
 * cause a refusal themselves.
 */
const withPrivacy = (privacy: { onlyAcceptVerifiedUserMsg?: boolean; onlyOneMsgFromStranger?: boolean }) =>
  server.createUser({
    privacy: {
      onlyAcceptVerifiedUserMsg: false,
      onlyOneMsgFromStranger: false,
      disableReadReceiptForStranger: false,
      StealthMode: false,
      ...privacy,
    },
  });

describe('the chat server rejects', () => {
  // The long text has 40,000 characters, more than the limit of 32 * 1024 = 32,768. The empty list
  // isn't a `JsonObject`, hence the wider type here and the cast below.
  test.each<[string, JsonObject | []]>([
    ['an operation card', { type: OperationContent.type }],
    ['a system text', { type: SysTextContent.type }],
    ['a command', { type: CmdContent.type, cmd: 'Block' }],
    [
      'a text that says something else in another language',
      { ...textContent('hi'), english: textContent('bye') },
    ],
    ['content without a type', { text: 'no type' }],
    ['content that isn’t an object', []],
    ['a text that is longer than the app allows', textContent('a'.repeat(40_000))],
  ])('%s', async (_, content) => {
    expect(await reasonFor(content as JsonObject, ben.uid)).toBe(againstPolicy);
  });

  test('a message whose client-generated id is too long', async () => {
    expect(await reasonFor(hello, ben.uid, anna, '1'.repeat(60_000))).toBe(againstPolicy);
  });
});

describe('the chat server', () => {
  test('accepts a text of a thousand Chinese characters', async () => {
    // The limit applies to the string's length, where such a character counts as one, although it
    // takes three bytes in UTF-8.
    expect(await reasonFor(textContent('字'.repeat(1000)), ben.uid)).toBe(accepted);
  });

  test('accepts messages to the support account, but not to other system accounts', async () => {
    expect(await reasonFor(hello, systemAccounts.support)).toBe(accepted);
    // Messages to support are let through before the receiver is looked up. Other system accounts
    // get as far as that lookup.
    expect(await reasonFor(hello, systemAccounts.admin)).toBe(refusedByReceiver);
  });

  // The rules don't look inside a swap, so this data reaches `PhotoSwaps`, which decodes it and
  // must cope with ids that aren't strings.
  test.each<[string, JsonObject]>([
    ['an object as id', { id: { toString: 1 } }],
    ['a list as id', { exchange: { id: [null] } }],
    ['no data', { exchange: null }],
  ])('accepts a photo swap with malformed data without crashing: %s', async (_, content) => {
    expect(await reasonFor({ type: ExchangeContent.type, ...content }, ben.uid)).toBe(accepted);
  });

  test('rejects messages in both directions if one user has blocked the other', async () => {
    // Only Ben blocks Anna. His own message to her is refused as well, because the rule asks
    // whether either of them blocks the other.
    server.backend.relations.blocks.add(ben.id, anna.id);
    expect(await reasonFor(hello, ben.uid, anna)).toBe(refusedByReceiver);
    expect(await reasonFor(hello, anna.uid, ben)).toBe(refusedByReceiver);
  });

  test('rejects messages from a user who is banned from chatting', async () => {
    // This ban is checked before the receiver, so the code blames the policy and not Ben.
    server.backend.bans.set(anna.id, 'im', { reason: 'insults' });
    expect(await reasonFor(hello, ben.uid)).toBe(againstPolicy);
  });

  test('rejects messages from unverified users if the receiver accepts only verified users', async () => {
    const receiver = withPrivacy({ onlyAcceptVerifiedUserMsg: true });
    const verified = server.createUser({ faceStatus: FaceAuthStatus.FaceAuthStatus_Success });
    expect(await reasonFor(hello, receiver.uid, anna)).toBe(refusedByReceiver);
    expect(await reasonFor(hello, receiver.uid, verified)).toBe(accepted);
  });
});

describe('a user who accepts only one message from each stranger', () => {
  let receiver: ChatUser;
  beforeEach(async () => {
    receiver = withPrivacy({ onlyOneMsgFromStranger: true });
    // The first message passes because the room is still empty. For the second, the room holds one
    // message, and it is from Anna, so the limit applies. The tests below therefore start with
    // Anna locked out.
    expect(await reasonFor(hello, receiver.uid)).toBe(accepted);
    expect(await reasonFor(hello, receiver.uid)).toBe(strangerLimitReached);
  });

  test('receives further messages from a stranger after following them', async () => {
    // The follower comes first: what counts is that the receiver follows Anna, not the reverse.
    server.backend.relations.follows.add(receiver.id, anna.id);
    expect(await reasonFor(hello, receiver.uid)).toBe(accepted);
  });

  test('receives further messages from a stranger after answering', async () => {
    // The room now holds a message that isn't from Anna, so her earlier ones no longer count as
    // unanswered.
    expect(await reasonFor(hello, anna.uid, receiver)).toBe(accepted);
    expect(await reasonFor(hello, receiver.uid)).toBe(accepted);
  });
});
