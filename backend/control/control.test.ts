import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Club, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { Post, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Relation, Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { imUidOf } from '../accounts/users';
import { minute } from '../clock';
import { TestBackend } from '../testBackend';

let world: TestBackend;
beforeAll(async () => {
  world = await TestBackend.start();
});
afterAll(() => world.end());

/** A picture that somebody has just uploaded. */
function uploaded(owner: number, name: string): string {
  const path = `quon-audit-test/ui/2026-05/${owner}_${name}.jpg`;
  world.backend.media.objects.put(path, { owner, contentType: 'image/jpeg', size: 1, review: 'waiting' });
  return path;
}

const review = (kind: string, id: string | number, approved: boolean) =>
  world.control('review', { kind, id, approved });

/** What the reviewers, or another channel, have written to somebody. */
function toldBy(userId: number, channel = 'quon-43'): string[] {
  const { chats } = world.backend.messenger;
  return chats.log.in(chats.roomOf(imUidOf(userId), channel)).map(({ content }) => content);
}

test('a refused avatar makes room for the last good one, and its owner hears of it', async () => {
  const { id, token } = world.person();
  const user = world.call(User, token);
  const [first, second] = [uploaded(id, 'first'), uploaded(id, 'second')];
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
  // Whoever was checked is he again.
  expect(after.isVerified).toBe(true);
  expect(toldBy(id)).toEqual([expect.stringContaining('未通过')]);
  await expect(user.updateInfo({ ...profile, avatar: second })).rejects.toThrow();

  await review('face', id, false);
  expect(toldBy(id)).toHaveLength(2);

  // A complaint may come long after the approval.
  await review('picture', first, false);
  expect((await user.getProfile({})).avatar).toBe('');
});

test('a newcomer is announced with his first picture, not with his next one', async () => {
  const [{ id, token }, neighbour] = [world.person(), world.person()];
  for (const person of [id, neighbour.id]) world.backend.users.seen(person, Date.now(), { lat: 40, lng: 20 });
  const command = vi.spyOn(world.backend.messenger, 'command');
  for (const name of ['newcomer', 'again']) {
    const avatar = uploaded(id, name);
    await world
      .call(User, token)
      .updateInfo({ nickname: 'Ben', birthday: '1990-01-01', avatar, isFace: true });
    await review('picture', avatar, true);
  }
  const told = command.mock.calls.filter(([to]) => to === neighbour.id);
  expect(told.map(([, cmd]) => cmd)).toEqual([CmdType.NewUser]);
  command.mockRestore();
});

test('a refused cover or private photo leaves its owner’s page, which he can change as before', async () => {
  const { id, token } = world.person();
  const user = world.call(User, token);
  const [cover, bare, harmless] = ['cover', 'bare', 'harmless'].map((name) => uploaded(id, name));
  await user.updateBackground({ backgroundImage: cover });
  await user.updateAlbum({ privateAlbum: [bare!, harmless!] });
  for (const picture of [cover!, bare!]) await review('picture', picture, false);

  const { $typeName, $unknown, ...info } = await user.getInfo({});
  await user.updateInfo({ ...info, nickname: 'Anna' });
  await user.updateAlbum({ privateAlbum: [...info.privateAlbum, uploaded(id, 'another')] });
  expect(info).toMatchObject({ backgroundImage: '', privateAlbum: [expect.stringContaining('harmless')] });
  expect(toldBy(id)).toEqual([expect.stringContaining('未通过'), expect.stringContaining('未通过')]);
});

test('a refused picture takes its post out of sight, whatever is decided first', async () => {
  const { id, token } = world.person();
  const posts = world.call(Post, token);
  const guest = world.call(Post, world.person().token);
  for (const isOut of [false, true]) {
    const url = uploaded(id, `picture-${isOut}`);
    const { postId } = await posts.publish({ images: [{ url, width: 1, height: 1 }] });
    if (isOut) await review('post', postId, true);
    await review('picture', url, false);
    // What nobody has decided is approved in the end.
    world.ahead += minute;
    world.backend.reviews.work();
    await expect(guest.getDetail({ postId })).rejects.toThrow();
    expect((await posts.getDetail({ postId })).status).toBe(PostStatus.SENSITIVE);
  }
  expect(toldBy(id)).toEqual([expect.stringContaining('动态'), expect.stringContaining('动态')]);
});

test('whoever reports something hears of it, as the app promises', async () => {
  const [{ id, token }, pest] = [world.person(), world.person()];
  const report = { sourceId: pest.id, category: 'Spam' };
  for (let n = 0; n < 2; n++) await world.call(User, token).reportUser(report);
  expect(toldBy(id)).toEqual([]);
  world.ahead += minute;
  world.backend.reviews.work();
  expect(toldBy(id)).toEqual([expect.stringContaining('举报')]);
  expect(toldBy(pest.id)).toEqual([]);
});

test('followers hear of a new post once it is approved, unless they may not see it', async () => {
  const [author, follower] = [world.person(), world.person()];
  world.backend.relations.follows.add(follower.id, author.id);
  const posts = world.call(Post, author.token);
  for (const visible of [PostVisible.PUBLIC, PostVisible.PRIVATE]) {
    const { postId } = await posts.publish({ content: `Seen by ${visible}`, visible });
    expect(toldBy(follower.id, 'QUON_ADMIN')).toHaveLength(visible === PostVisible.PUBLIC ? 0 : 1);
    await review('post', postId, true);
  }
  expect(toldBy(follower.id, 'QUON_ADMIN')).toHaveLength(1);
});

test('a ban hides somebody for a while and takes nothing away; only the end of his account does', async () => {
  const [ben, friend] = [world.person(), world.person()];
  const relations = world.call(Relation, friend.token);
  const seenByFriend = async () => {
    const [card] = (await relations.getFollowing({ last: 0, size: 9 })).list;
    const { users } = await relations.getMentionList({});
    return { isInvalid: card?.isInvalid, isFound: users.length === 1 };
  };
  await world.control('ban', { userId: ben.id, kind: 'account', minutes: 1 });
  await relations.follow({ sourceId: ben.id });
  expect(await seenByFriend()).toEqual({ isInvalid: false, isFound: false });
  await world.control('say', { from: friend.id, to: ben.id, text: 'See you soon' });
  expect(toldBy(ben.id, imUidOf(friend.id))).toHaveLength(1);

  await world.control('unban', { userId: ben.id, kind: 'account' });
  expect(await seenByFriend()).toEqual({ isInvalid: false, isFound: true });
  await world.call(User, ben.token).deregister({});
  expect(await seenByFriend()).toEqual({ isInvalid: true, isFound: false });
});

test('the levers let people visit, follow, like and write anything, and end what was paid', async () => {
  const [host, guest] = [world.person(), world.person()];
  const [from, to, userId] = [guest.id, host.id, host.id];
  const { postId } = await world.call(Post, host.token).publish({ content: 'Hi' });
  await review('post', postId, true);
  await world.control('visit', { from, to, byPin: true });
  await world.control('follow', { from, to });
  await world.control('like', { from, post: postId });
  const [visit] = (await world.call(Visit, host.token).getVisitorList({})).list;
  expect(visit).toMatchObject({ userId: from, isByShadow: true, isUnread: true });
  expect(toldBy(to, 'QUON_PUSH_FOLLOW')).toHaveLength(1);
  expect(toldBy(to, 'QUON_PUSH_LIKE')).toHaveLength(1);
  const location = { lat: 1.5, lng: 2.5, name: 'Here', address: '' };
  await world.control('say', { from, to, content: { type: 16, location } });
  expect(toldBy(to, imUidOf(from))).toEqual([JSON.stringify({ type: 16, location })]);

  world.backend.memberships.extend(userId, 1, 1, 'Quon_vip_auto_1');
  await world.control('sparks', { userId, amount: 5 });
  await world.control('end', { userId, what: 'membership' });
  const product = world.call(Product, host.token);
  expect((await product.getCoin({})).coin).toBe(5);
  expect((await product.getMemberInfo({})).valid).toBe(false);
  for (const lever of ['visit', 'say'])
    await expect(world.control(lever, { from, to: 999_999, text: 'Hi' })).rejects.toThrow('Nobody');
});

test('a refused change leaves a place as it was, with its pictures', async () => {
  const { id, token } = world.person();
  const club = world.call(Club, token);
  const place = {
    ...{ name: 'Harbour', placeCategory: PlaceCategory.BAR, lat: 31.2, lng: 121.4 },
    ...{ logoUrl: uploaded(id, 'logo'), coverUrl: uploaded(id, 'cover') },
  };
  await club.applyClub(place);
  const clubId = [...world.backend.clubs.all.values()][0]!.id;
  await review('place', clubId, true);
  await club.updateClub({ ...place, clubId, name: 'Free money', logoUrl: '', coverUrl: '' });
  await review('place', clubId, false);
  expect(toldBy(id).at(-1)).toContain('修改未通过审核');
  const guest = world.call(Club, world.person().token);
  const seen = {
    name: 'Harbour',
    logoUrl: expect.stringMatching(/^https:\/\/cdn/),
    coverUrl: expect.stringMatching(/^https:\/\/cdn/),
  };
  expect(await guest.getClubDetail({ clubId })).toMatchObject(seen);
  // It is everybody's by then.
  await world.call(User, token).deregister({});
  expect(await guest.getClubDetail({ clubId })).toMatchObject(seen);

  await world.control('offline', { place: clubId });
  await expect(guest.getClubDetail({ clubId })).rejects.toThrow();
  expect(toldBy(id).at(-1)).toContain('你创建的地点“Harbour”未通过审核');
});
