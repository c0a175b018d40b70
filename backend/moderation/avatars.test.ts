/*
 * Tests how decisions on pictures and face checks change a user's avatar, the verified mark and
 * the messages that follow. Each test gets its own server, acts through clients that carry a
 * user's token, settles the waiting reviews directly on the server and then reads the profile, the
 * notices or the recorded commands. The order of steps matters: a picture is uploaded, then set as
 * avatar, and only then decided, because a decision acts on the profile as it is at that moment.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, type MockInstance, test, vi } from 'vitest';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { User, UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { imUidOf } from '../accounts/users';
import type { Messenger } from '../im/messenger';
import type { TestUser } from '../testBackend';
import { TestReviews } from './testReviews';

let server: TestReviews;
beforeEach(async () => {
  server = await TestReviews.start();
});
afterEach(() => server.end());

/**
 * Nickname and birthday are the same in every call, so only the avatar differs between two
 * updates.
 */
const setAvatar = (token: string, avatar: string) =>
  server.client(User, token).updateInfo({ nickname: 'Anna', birthday: '1990-01-01', avatar, isFace: true });

describe('an avatar', () => {
  let id: number;
  let token: string;
  let approvedAvatar: string;
  // Each test in this group starts with an avatar that has passed both the picture review and the
  // face check, so the profile is verified at first.
  beforeEach(async () => {
    ({ id, token } = server.createUser());
    approvedAvatar = server.uploadPicture(id, 'approved');
    await setAvatar(token, approvedAvatar);
    server.approve('picture', approvedAvatar);
    await server.client(User, token).faceVerifyNew({ photo: approvedAvatar });
    server.approve('face', id);
  });

  const ownProfile = () => server.client(User, token).getProfile({});

  test('isn’t marked as verified if only the user’s previous avatar has passed a face check', async () => {
    expect((await ownProfile()).isVerified).toBe(true);
    // Nobody decides about this picture, so the mark has to go as soon as the avatar changes.
    await setAvatar(token, server.uploadPicture(id, 'next'));
    expect((await ownProfile()).isVerified).toBe(false);
  });

  test('is replaced by the last approved avatar if a reviewer rejects it', async () => {
    const rejected = server.uploadPicture(id, 'rejected');
    await setAvatar(token, rejected);
    server.reject('picture', rejected);
    // The face check was passed with the restored picture, so the mark returns without a new
    // check.
    expect(await ownProfile()).toMatchObject({
      avatar: expect.stringMatching(/^https:\/\/cdn.*approved\.jpg/),
      isVerified: true,
    });
    expect(server.resultsFor(id)).toEqual([expect.stringContaining('Your avatar wasn’t approved')]);
  });

  // The pattern allows no question mark and ends at `.jpg`, so a URL with a signed query, which
  // carries the expiry, would fail.
  test('is public again after a reviewer has rejected the avatar that replaced it', async () => {
    const rejected = server.uploadPicture(id, 'rejected');
    await setAvatar(token, rejected);
    server.reject('picture', rejected);
    // Shared profiles in chats contain this URL permanently, so it must not expire.
    expect((await ownProfile()).avatar).toMatch(/^https:\/\/cdn[^?]*approved\.jpg$/);
  });

  test('can’t be set again after a reviewer has rejected it', async () => {
    const rejected = server.uploadPicture(id, 'rejected');
    await setAvatar(token, rejected);
    server.reject('picture', rejected);
    await expect(setAvatar(token, rejected)).rejects.toMatchObject({ code: Code.InvalidArgument });
  });

  test('is removed if a reviewer withdraws the approval', async () => {
    // This overrides the approval from the setup. There is no earlier approved avatar to return
    // to, so the field becomes empty.
    server.reject('picture', approvedAvatar);
    expect((await ownProfile()).avatar).toBe('');
  });

  test('isn’t marked as verified after a failed face check', async () => {
    // The face check had already succeeded in the setup, so a later rejection must replace that
    // result.
    server.reject('face', id);
    expect((await ownProfile()).isVerified).toBe(false);
    expect(server.resultsFor(id)).toEqual([expect.stringContaining('Face verification failed')]);
  });
});

test('an account that is deleted during its face check isn’t marked as verified', async () => {
  const { id, token } = server.createUser();
  const photo = server.uploadPicture(id, 'face');
  await server.client(User, token).faceVerifyNew({ photo });
  await server.client(User, token).deregister({});
  // The face check is still waiting when the account is deleted, and is approved only now.
  server.approveRest();
  const { userMetaMap } = await server
    .client(User, server.createUser().token)
    .getMetaByImUids({ imUids: [imUidOf(id)] });
  expect(userMetaMap[imUidOf(id)]).toMatchObject({ isInvalid: true, isVerified: false });
});

describe('users near a new user', () => {
  let newcomer: TestUser;
  let sendCommand: MockInstance<Messenger['command']>;
  let neighbor: { id: number };
  beforeEach(() => {
    newcomer = server.createUser();
    neighbor = server.createUser();
    // Both users stand at the same point, so they count as near each other.
    for (const { id } of [newcomer, neighbor])
      server.backend.users.setPresence(id, Date.now(), { lat: 40, lng: 20 });
    sendCommand = vi.spyOn(server.backend.messenger, 'command');
  });

  async function getAvatarApproved(name: string): Promise<void> {
    const avatar = server.uploadPicture(newcomer.id, name);
    await setAvatar(newcomer.token, avatar);
    server.approve('picture', avatar);
  }

  // Keeps only what the neighbor receives, because the newcomer also gets a command whenever a
  // decision concerns the current avatar.
  const commandsForNeighbor = () =>
    sendCommand.mock.calls.filter(([userId]) => userId === neighbor.id).map(([, command]) => command);

  test('are notified about the newcomer once, when the newcomer’s first avatar is approved', async () => {
    await getAvatarApproved('first');
    await getAvatarApproved('second');
    expect(commandsForNeighbor()).toEqual([CmdType.NewUser]);
  });

  const hidingSettings = ['hiddenMap', 'hiddenNearby'];
  test.each(hidingSettings)(
    'aren’t notified if the new user has turned on the privacy setting "%s"',
    async (setting) => {
      // The setting must be on before the approval, since that is when neighbors are notified.
      // Either setting is enough on its own.
      await server.client(UserSetting, newcomer.token).updateUserSetting({ [setting]: true });
      await getAvatarApproved('first');
      expect(commandsForNeighbor()).toEqual([]);
    },
  );
});
