import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Club, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { Post, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Relation, Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { imUidOf, userIdOf } from '../accounts/users';
import { minute } from '../clock';
import { TestBackend } from '../testBackend';

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
});
afterAll(() => server.end());

/** Stores a picture that waits for its review, and returns its path. */
function uploadPicture(owner: number, name: string): string {
  const path = `quon-audit-test/ui/2026-05/${owner}_${name}.jpg`;
  server.backend.media.objects.put(path, { owner, contentType: 'image/jpeg', size: 1, review: 'waiting' });
  return path;
}

const review = (kind: string, id: string | number, approved: boolean) =>
  server.control('review', { kind, id, approved });

/** The messages that a user has received from the reviewers, or from another sender. */
function messagesTo(userId: number, channel = 'quon-43'): string[] {
  const { chats } = server.backend.messenger;
  return chats.log.messagesIn(chats.roomOf(imUidOf(userId), channel)).map(({ content }) => content);
}

test('new users write to a user, the first of them last', async () => {
  const { id } = server.createUser();
  await server.control('more-chats', { to: id, count: 3, messages: 2 });
  const chats = server.backend.messenger.history.conversations(imUidOf(id), new Map(), 10);
  expect(chats.map(({ unread }) => unread)).toEqual([2, 2, 2]);
  const names = chats.map(
    ({ channelId }) => server.backend.users.get(userIdOf(channelId ?? '')!)!.profile.nickname,
  );
  expect(names).toEqual(['用户1', '用户2', '用户3']);
});

test('a rejected avatar is replaced by the last approved one, and its owner is notified', async () => {
  const { id, token } = server.createUser();
  const user = server.client(User, token);
  const [first, second] = [uploadPicture(id, 'first'), uploadPicture(id, 'second')];
  const profile = { nickname: 'Anna', birthday: '1990-01-01' };
  await user.updateInfo({ ...profile, avatar: first, isFace: true });
  await review('picture', first, true);
  await user.faceVerifyNew({ photo: first });
  await review('face', id, true);
  expect((await user.getProfile({})).isVerified).toBe(true);

  await user.updateInfo({ ...profile, avatar: second, isFace: true });
  expect((await user.getProfile({})).isVerified).toBe(false);
  await review('picture', second, false);
  const after = await user.getProfile({});
  expect(after.avatar).toMatch(/^https:\/\/cdn.*first\.jpg/);
  // The face check was done with the restored avatar.
  expect(after.isVerified).toBe(true);
  expect(messagesTo(id)).toEqual([expect.stringContaining('未通过')]);
  await expect(user.updateInfo({ ...profile, avatar: second })).rejects.toThrow();

  await review('face', id, false);
  expect(messagesTo(id)).toHaveLength(2);

  // An approved avatar can be rejected later, for example after a complaint.
  await review('picture', first, false);
  expect((await user.getProfile({})).avatar).toBe('');
});

test('users nearby are notified of a new user when the first avatar is approved, but not when a later one is', async () => {
  const [{ id, token }, neighbour] = [server.createUser(), server.createUser()];
  for (const person of [id, neighbour.id])
    server.backend.users.setPresence(person, Date.now(), { lat: 40, lng: 20 });
  const command = vi.spyOn(server.backend.messenger, 'command');
  for (const name of ['newcomer', 'again']) {
    const avatar = uploadPicture(id, name);
    await server
      .client(User, token)
      .updateInfo({ nickname: 'Ben', birthday: '1990-01-01', avatar, isFace: true });
    await review('picture', avatar, true);
  }
  const notices = command.mock.calls.filter(([to]) => to === neighbour.id);
  expect(notices.map(([, cmd]) => cmd)).toEqual([CmdType.NewUser]);
  command.mockRestore();
});

test('a rejected cover or private photo disappears from the profile, which can still be edited', async () => {
  const { id, token } = server.createUser();
  const user = server.client(User, token);
  const [cover, rejected, harmless] = ['cover', 'rejected', 'harmless'].map((name) =>
    uploadPicture(id, name),
  );
  await user.updateBackground({ backgroundImage: cover });
  await user.updateAlbum({ privateAlbum: [rejected!, harmless!] });
  for (const picture of [cover!, rejected!]) await review('picture', picture, false);

  const { $typeName, $unknown, ...info } = await user.getInfo({});
  await user.updateInfo({ ...info, nickname: 'Anna' });
  await user.updateAlbum({ privateAlbum: [...info.privateAlbum, uploadPicture(id, 'another')] });
  expect(info).toMatchObject({ backgroundImage: '', privateAlbum: [expect.stringContaining('harmless')] });
  expect(messagesTo(id)).toEqual([expect.stringContaining('未通过'), expect.stringContaining('未通过')]);
});

test('a rejected picture hides its post from others, even if the post was approved before', async () => {
  const { id, token } = server.createUser();
  const posts = server.client(Post, token);
  const guest = server.client(Post, server.createUser().token);
  for (const isOut of [false, true]) {
    const url = uploadPicture(id, `picture-${isOut}`);
    const { postId } = await posts.publish({ images: [{ url, width: 1, height: 1 }] });
    if (isOut) await review('post', postId, true);
    await review('picture', url, false);
    // Pending reviews are approved automatically after a while.
    server.clockOffset += minute;
    server.backend.reviews.approveDue();
    await expect(guest.getDetail({ postId })).rejects.toThrow();
    expect((await posts.getDetail({ postId })).status).toBe(PostStatus.SENSITIVE);
  }
  expect(messagesTo(id)).toEqual([expect.stringContaining('动态'), expect.stringContaining('动态')]);
});

test('a user who reports somebody gets a single answer after the review, even if they report twice', async () => {
  const [{ id, token }, reported] = [server.createUser(), server.createUser()];
  const report = { sourceId: reported.id, category: 'Spam' };
  for (let n = 0; n < 2; n++) await server.client(User, token).reportUser(report);
  expect(messagesTo(id)).toEqual([]);
  server.clockOffset += minute;
  server.backend.reviews.approveDue();
  expect(messagesTo(id)).toEqual([expect.stringContaining('举报')]);
  expect(messagesTo(reported.id)).toEqual([]);
});

test('followers are notified of a new post when it is approved, but not of a private one', async () => {
  const [author, follower] = [server.createUser(), server.createUser()];
  server.backend.relations.follows.add(follower.id, author.id);
  const posts = server.client(Post, author.token);
  for (const visible of [PostVisible.PUBLIC, PostVisible.PRIVATE]) {
    const { postId } = await posts.publish({ content: `Seen by ${visible}`, visible });
    expect(messagesTo(follower.id, 'QUON_ADMIN')).toHaveLength(visible === PostVisible.PUBLIC ? 0 : 1);
    await review('post', postId, true);
  }
  expect(messagesTo(follower.id, 'QUON_ADMIN')).toHaveLength(1);
});

test('a banned user stays in the lists of followed users, and only deleting the account marks them as invalid', async () => {
  const [ben, friend] = [server.createUser(), server.createUser()];
  const relations = server.client(Relation, friend.token);
  const seenByFriend = async () => {
    const [card] = (await relations.getFollowing({ last: 0, size: 9 })).list;
    const { users } = await relations.getMentionList({});
    return { isInvalid: card?.isInvalid, isFound: users.length === 1 };
  };
  await server.control('ban', { userId: ben.id, kind: 'account', minutes: 1 });
  await relations.follow({ sourceId: ben.id });
  expect(await seenByFriend()).toEqual({ isInvalid: false, isFound: false });
  await server.control('say', { from: friend.id, to: ben.id, text: 'See you soon' });
  expect(messagesTo(ben.id, imUidOf(friend.id))).toHaveLength(1);

  await server.control('unban', { userId: ben.id, kind: 'account' });
  expect(await seenByFriend()).toEqual({ isInvalid: false, isFound: true });
  await server.client(User, ben.token).deregister({});
  expect(await seenByFriend()).toEqual({ isInvalid: true, isFound: false });
});

test('the controls can create visits, follows, likes and messages, add Sparks and end a membership', async () => {
  const [host, guest] = [server.createUser(), server.createUser()];
  const [from, to, userId] = [guest.id, host.id, host.id];
  const { postId } = await server.client(Post, host.token).publish({ content: 'Hi' });
  await review('post', postId, true);
  await server.control('visit', { from, to, byPin: true });
  await server.control('follow', { from, to });
  await server.control('like', { from, post: postId });
  const [visit] = (await server.client(Visit, host.token).getVisitorList({})).list;
  expect(visit).toMatchObject({ userId: from, isByShadow: true, isUnread: true });
  expect(messagesTo(to, 'QUON_PUSH_FOLLOW')).toHaveLength(1);
  expect(messagesTo(to, 'QUON_PUSH_LIKE')).toHaveLength(1);
  const location = { lat: 1.5, lng: 2.5, name: 'Here', address: '' };
  await server.control('say', { from, to, content: { type: 16, location } });
  expect(messagesTo(to, imUidOf(from))).toEqual([JSON.stringify({ type: 16, location })]);

  server.backend.memberships.extend(userId, 1, 1, 'Quon_vip_auto_1');
  await server.control('sparks', { userId, amount: 5 });
  await server.control('end', { userId, what: 'membership' });
  const product = server.client(Product, host.token);
  expect((await product.getCoin({})).coin).toBe(5);
  expect((await product.getMemberInfo({})).valid).toBe(false);
  for (const control of ['visit', 'say'])
    await expect(server.control(control, { from, to: 999_999, text: 'Hi' })).rejects.toThrow(
      'There is no user',
    );
});

test('a place keeps its name and pictures when a change to it is rejected', async () => {
  const { id, token } = server.createUser();
  const club = server.client(Club, token);
  const place = {
    name: 'Harbour',
    placeCategory: PlaceCategory.BAR,
    lat: 31.2,
    lng: 121.4,
    logoUrl: uploadPicture(id, 'logo'),
    coverUrl: uploadPicture(id, 'cover'),
  };
  await club.applyClub(place);
  const clubId = [...server.backend.clubs.all.values()][0]!.id;
  await review('place', clubId, true);
  await club.updateClub({ ...place, clubId, name: 'Free money', logoUrl: '', coverUrl: '' });
  await review('place', clubId, false);
  expect(messagesTo(id).at(-1)).toContain('修改未通过审核');
  const guest = server.client(Club, server.createUser().token);
  const seen = {
    name: 'Harbour',
    logoUrl: expect.stringMatching(/^https:\/\/cdn/),
    coverUrl: expect.stringMatching(/^https:\/\/cdn/),
  };
  expect(await guest.getClubDetail({ clubId })).toMatchObject(seen);
  // A place that is on the map stays there when its creator deletes the account.
  await server.client(User, token).deregister({});
  expect(await guest.getClubDetail({ clubId })).toMatchObject(seen);

  await server.control('offline', { place: clubId });
  await expect(guest.getClubDetail({ clubId })).rejects.toThrow();
  expect(messagesTo(id).at(-1)).toContain('你创建的地点“Harbour”未通过审核');
});
