import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, type MockInstance, test, vi } from 'vitest';
import { Club, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { Post, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { User, UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { systemAccounts } from '@/im/client/systemAccounts';
import { imUidOf } from '../accounts/users';
import { MINUTE } from '../clock';
import type { Messenger } from '../im/messenger';
import { TestBackend, type TestUser } from '../testBackend';

let server: TestBackend;
beforeEach(async () => {
  server = await TestBackend.start();
});
afterEach(() => server.end());

/** Stores a picture that waits for its review, and returns its path. */
function uploadPicture(owner: number, name: string): string {
  const path = `quon-audit-test/ui/2026-05/${owner}_${name}.jpg`;
  server.backend.media.objects.put(path, { owner, contentType: 'image/jpeg', size: 1, review: 'waiting' });
  return path;
}

const noticesTo = (userId: number) => server.noticesTo(userId, systemAccounts.reviews);

/** Approves everything that still waits for a review, as the server does after a while. */
function approveRest(): void {
  server.clockOffset += MINUTE;
  server.backend.reviews.approveDue();
}

const setAvatar = (token: string, avatar: string) =>
  server.client(User, token).updateInfo({ nickname: 'Anna', birthday: '1990-01-01', avatar, isFace: true });

describe('an avatar', () => {
  let id: number;
  let token: string;
  let approvedAvatar: string;
  beforeEach(async () => {
    ({ id, token } = server.createUser());
    approvedAvatar = uploadPicture(id, 'approved');
    await setAvatar(token, approvedAvatar);
    server.approve('picture', approvedAvatar);
    await server.client(User, token).faceVerifyNew({ photo: approvedAvatar });
    server.approve('face', id);
  });

  const ownProfile = () => server.client(User, token).getProfile({});

  test('isn’t marked as verified if only the user’s previous avatar has passed a face check', async () => {
    expect((await ownProfile()).isVerified).toBe(true);
    await setAvatar(token, uploadPicture(id, 'next'));
    expect((await ownProfile()).isVerified).toBe(false);
  });

  test('is replaced by the last approved avatar if a reviewer rejects it', async () => {
    const rejected = uploadPicture(id, 'rejected');
    await setAvatar(token, rejected);
    server.reject('picture', rejected);
    expect(await ownProfile()).toMatchObject({
      avatar: expect.stringMatching(/^https:\/\/cdn.*approved\.jpg/),
      isVerified: true,
    });
    expect(noticesTo(id)).toEqual([expect.stringContaining('Your avatar wasn’t approved')]);
  });

  test('can’t be set again after a reviewer has rejected it', async () => {
    const rejected = uploadPicture(id, 'rejected');
    await setAvatar(token, rejected);
    server.reject('picture', rejected);
    await expect(setAvatar(token, rejected)).rejects.toMatchObject({ code: Code.InvalidArgument });
  });

  test('is removed if a reviewer withdraws the approval', async () => {
    server.reject('picture', approvedAvatar);
    expect((await ownProfile()).avatar).toBe('');
  });

  test('isn’t marked as verified after a failed face check', async () => {
    server.reject('face', id);
    expect((await ownProfile()).isVerified).toBe(false);
    expect(noticesTo(id)).toEqual([expect.stringContaining('Face verification failed')]);
  });
});

test('an account that is deleted during its face check isn’t marked as verified', async () => {
  const { id, token } = server.createUser();
  const photo = uploadPicture(id, 'face');
  await server.client(User, token).faceVerifyNew({ photo });
  await server.client(User, token).deregister({});
  approveRest();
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
    for (const { id } of [newcomer, neighbor])
      server.backend.users.setPresence(id, Date.now(), { lat: 40, lng: 20 });
    sendCommand = vi.spyOn(server.backend.messenger, 'command');
  });

  async function getAvatarApproved(name: string): Promise<void> {
    const avatar = uploadPicture(newcomer.id, name);
    await setAvatar(newcomer.token, avatar);
    server.approve('picture', avatar);
  }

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
      await server.client(UserSetting, newcomer.token).updateUserSetting({ [setting]: true });
      await getAvatarApproved('first');
      expect(commandsForNeighbor()).toEqual([]);
    },
  );
});

describe('a rejected background or album picture', () => {
  test('disappears from the profile, and its owner is notified', async () => {
    const { id, token } = server.createUser();
    const account = server.client(User, token);
    const [background, rejected, harmless] = ['background', 'rejected', 'harmless'].map((name) =>
      uploadPicture(id, name),
    ) as [string, string, string];
    await account.updateBackground({ backgroundImage: background });
    await account.updateAlbum({ privateAlbum: [rejected, harmless] });

    server.reject('picture', background);
    server.reject('picture', rejected);

    expect(await account.getInfo({})).toMatchObject({
      backgroundImage: '',
      privateAlbum: [expect.stringContaining('harmless')],
    });
    const notice = expect.stringContaining('A photo on your profile wasn’t approved');
    expect(noticesTo(id)).toEqual([notice, notice]);
  });

  test('doesn’t prevent its owner from saving other changes to the profile', async () => {
    const { id, token } = server.createUser();
    const account = server.client(User, token);
    const rejected = uploadPicture(id, 'rejected');
    await account.updateBackground({ backgroundImage: rejected });
    await account.updateAlbum({ privateAlbum: [rejected] });
    server.reject('picture', rejected);

    // The app sends all fields of the profile, as it has received them.
    const { $typeName, $unknown, ...info } = await account.getInfo({});
    await account.updateInfo({ ...info, nickname: 'Anna', birthday: '1990-01-01' });
    await account.updateAlbum({ privateAlbum: [...info.privateAlbum, uploadPicture(id, 'another')] });
    expect((await account.getInfo({})).privateAlbum).toEqual([expect.stringContaining('another')]);
  });
});

describe('a post', () => {
  test.each([
    ['still under review', false],
    ['already approved', true],
  ])('that is %s is hidden from others if its picture is rejected', async (_, isApproved) => {
    const { id, token } = server.createUser();
    const picture = uploadPicture(id, 'picture');
    const { postId } = await server
      .client(Post, token)
      .publish({ images: [{ url: picture, width: 1, height: 1 }] });
    if (isApproved) server.approve('post', postId);

    server.reject('picture', picture);
    approveRest();

    const reader = server.client(Post, server.createUser().token);
    await expect(reader.getDetail({ postId })).rejects.toMatchObject({ code: Code.NotFound });
    expect((await server.client(Post, token).getDetail({ postId })).status).toBe(PostStatus.SENSITIVE);
    expect(noticesTo(id)).toEqual([expect.stringContaining('Your post wasn’t approved')]);
  });

  test('stays deleted if its author has deleted it before the approval', async () => {
    const { token } = server.createUser();
    const { postId } = await server.client(Post, token).publish({ content: 'Hi' });
    await server.client(Post, token).deletePost({ postId });
    server.approve('post', postId);
    expect((await server.client(Post, token).getDetail({ postId })).status).toBe(
      PostStatus.RECYCLED_BY_AUTHOR,
    );
  });

  test.each([
    ['announced to followers when it is approved', PostVisible.PUBLIC, 1],
    ['never announced if it is private', PostVisible.PRIVATE, 0],
  ])('is %s', async (_, visible, noticeCount) => {
    const author = server.createUser();
    const follower = server.createUser();
    server.backend.relations.follows.add(follower.id, author.id);
    const followersNotices = () => server.noticesTo(follower.id, systemAccounts.admin);

    const { postId } = await server.client(Post, author.token).publish({ content: 'Hi', visible });
    expect(followersNotices()).toEqual([]);
    server.approve('post', postId);
    expect(followersNotices()).toHaveLength(noticeCount);
  });
});

test('a user who reports the same person twice gets only one notice about the review', async () => {
  const reporter = server.createUser();
  const reported = server.createUser();
  const report = { sourceId: reported.id, category: 'Spam' };
  await server.client(User, reporter.token).reportUser(report);
  await server.client(User, reporter.token).reportUser(report);
  expect(noticesTo(reporter.id)).toEqual([]);
  approveRest();
  expect(noticesTo(reporter.id)).toEqual([expect.stringContaining('reviewed your report')]);
  expect(noticesTo(reported.id)).toEqual([]);
});

describe('an approved place on the map', () => {
  let owner: TestUser;
  let clubId: number;
  let form: { name: string; placeCategory: PlaceCategory; lat: number; lng: number };
  beforeEach(async () => {
    owner = server.createUser();
    form = { name: 'Harbour', placeCategory: PlaceCategory.BAR, lat: 31.2, lng: 121.4 };
    await server.client(Club, owner.token).applyClub({
      ...form,
      logoUrl: uploadPicture(owner.id, 'logo'),
      coverUrl: uploadPicture(owner.id, 'cover'),
    });
    clubId = [...server.backend.places.all.values()][0]!.id;
    server.approve('place', clubId);
  });

  const seenByOthers = () => server.client(Club, server.createUser().token).getClubDetail({ clubId });
  const original = {
    name: 'Harbour',
    logoUrl: expect.stringMatching(/^https:\/\/cdn/),
    coverUrl: expect.stringMatching(/^https:\/\/cdn/),
  };

  test('keeps its approved name and pictures if a reviewer rejects a change', async () => {
    await server.client(Club, owner.token).updateClub({ ...form, clubId, name: 'Free money' });
    server.reject('place', clubId);
    expect(await seenByOthers()).toMatchObject(original);
    expect(noticesTo(owner.id).at(-1)).toContain('Your changes to “Harbour” weren’t approved');
  });

  test.each([
    ['its owner’s change', () => owner],
    ['another user’s correction', () => server.createUser()],
  ])('keeps its approved cover if a reviewer rejects the new cover in %s', async (_, getEditor) => {
    const { id, token } = getEditor();
    const rejected = uploadPicture(id, 'rejected');
    await server.client(Club, token).updateClub({ ...form, clubId, coverUrl: rejected });
    server.reject('picture', rejected);
    approveRest();
    expect((await seenByOthers()).coverUrl).toContain('_cover.jpg');
  });

  test('keeps its pictures when its owner deletes the account', async () => {
    await server.client(User, owner.token).deregister({});
    expect(await seenByOthers()).toMatchObject(original);
  });
});

test('a new place on the map isn’t published if a reviewer rejects its logo', async () => {
  const { id, token } = server.createUser();
  const logo = uploadPicture(id, 'logo');
  const form = { name: 'Harbour', placeCategory: PlaceCategory.BAR, lat: 31.2, lng: 121.4, logoUrl: logo };
  await server.client(Club, token).applyClub(form);
  server.reject('picture', logo);
  approveRest();
  expect(server.backend.places.open()).toEqual([]);
  expect(noticesTo(id)).toEqual([expect.stringContaining('Your place “Harbour” wasn’t approved')]);
});
