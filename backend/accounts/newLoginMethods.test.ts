/*
 * Checks when a user is told about a newly linked way to log in, and when that notice comes again.
 * Before each test a WeChat account is linked to the owner, so one notice already stands in the
 * chat. The tests call resendNotices themselves and move clockOffset instead of waiting.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { Conversation, Message } from '@/api/schema/gen/im/v1/im_pb';
import { ConnectChannel, User, UserConnect } from '@/api/schema/gen/user/v1/user_pb';
import { DAY } from '../clock';
import type { TestUser } from '../testBackend';
import { phone, repeat, TestLogins } from './testLogins';

let server: TestLogins;
beforeEach(async () => {
  server = await TestLogins.start();
});
afterEach(() => server.end());

describe('the security notice about a new login method', () => {
  const channelId = systemAccounts.admin;
  let owner: TestUser;
  beforeEach(async () => {
    owner = server.createUser();
    const wechat = await server.callSdk('wechat', { account: 'a thief' });
    // The app repeats the request if the response got lost.
    await repeat(2, () => server.client(UserConnect, owner.token).bindWechat(wechat));
  });

  const notices = () => server.chatOf(owner.id, channelId);

  test('is sent only once, even if the app repeats the request', () => {
    expect(notices().map(({ content }) => content)).toEqual([expect.stringContaining('微信')]);
  });

  test('shows a new phone number without its middle digits', async () => {
    const code = await server.requestSmsCode(phone);
    await server.client(User, owner.token).updatePhone({ newPhone: phone, code });
    // The mask keeps three digits and hides the next four. This notice is the last one, after the
    // one about WeChat.
    expect(notices().at(-1)?.content).toContain('139****0001');
  });

  test.each([
    [
      'deletes the notice',
      () => {
        // Read only when the case runs, because the table is built before beforeEach has created
        // the owner.
        const messageIds = [String(notices()[0]!.id)];
        return server.client(Message, owner.token).delete({ channelId, messageIds });
      },
    ],
    [
      'clears the chat',
      () => server.client(Message, owner.token).offset({ channelId, messageSeq: BigInt(notices().length) }),
    ],
    ['removes the chat', () => server.client(Conversation, owner.token).delete({ channelId })],
  ])('is sent again if somebody %s', async (_, deleteNotice) => {
    // Must send nothing while the notice is visible and recent, so the second notice below can
    // only come from the deletion.
    server.backend.newLoginMethods.resendNotices();
    expect(notices()).toHaveLength(1);
    await deleteNotice();
    server.backend.newLoginMethods.resendNotices();
    expect(notices()).toHaveLength(2);
  });

  test('is repeated after two days, in case an intruder has hidden the first notice', () => {
    server.clockOffset += 2 * DAY;
    server.backend.newLoginMethods.resendNotices();
    // Adds no third notice, because the reminder has stored a new toldAt.
    server.backend.newLoginMethods.resendNotices();
    expect(notices()).toHaveLength(2);
  });

  test('isn’t sent again after its deletion if the user has also removed the login method', async () => {
    await server.client(UserConnect, owner.token).unbind({ channel: ConnectChannel.WECHAT });
    await server.client(Conversation, owner.token).delete({ channelId });
    server.backend.newLoginMethods.resendNotices();
    // Deleted notices still count here, so one means that no second was sent.
    expect(notices()).toHaveLength(1);
  });
});
