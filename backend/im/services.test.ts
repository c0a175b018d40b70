/*
 * Tests the chat services as a phone calls them, against a server that is started anew for each
 * test with two connected users. Calls made as one user describe the chat from that user's side,
 * with the other's uid as the channel.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { type PhoneUser, TestPhones } from './testPhones';

let server: TestPhones;
let anna: PhoneUser;
let ben: PhoneUser;

beforeEach(async () => {
  server = await TestPhones.start();
  anna = await server.connectUser();
  ben = await server.connectUser();
});
afterEach(() => server.end());

describe('the info about a chat', () => {
  test('contains the user’s settings for the chat, and whether the other user is blocked', async () => {
    // Ben makes the settings and Ben asks for them. Anna's view of the same chat isn't looked at.
    await ben.user.setMute({ toUid: anna.uid, mute: true });
    await ben.user.setRemark({ toUid: anna.uid, remark: 'Annie' });
    await ben.user.addBlacklist({ toUid: anna.uid });
    expect(await ben.channel.getInfo({ channelId: anna.uid })).toMatchObject({
      mute: true,
      stick: false,
      remark: 'Annie',
      user: { userId: anna.id, isBlocking: true, isFollower: false, hasSentFirstMsg: false },
    });
  });

  test('contains the account’s name if the chat is with a system account', async () => {
    expect(await ben.channel.getInfo({ channelId: systemAccounts.likes })).toMatchObject({
      name: '赞过我的',
    });
  });

  test('can’t be loaded if the other user doesn’t exist', async () => {
    await expect(ben.channel.getInfo({ channelId: 'quon-999' })).rejects.toMatchObject({
      code: Code.NotFound,
    });
  });
});

test('a user whom the server has disconnected can’t reconnect with the old token', async () => {
  // Fetched while Anna is still logged in, so the token is a good one until `disconnect` ends her
  // sessions.
  const { token, tcpAddr } = await anna.user.getConnInfoNew({});
  expect(tcpAddr).toBe(server.address);
  server.backend.messenger.disconnect(anna.id);
  await anna.phone.closed();
  await expect(server.join({ ...anna, token })).rejects.toThrow('Login rejected');
});
