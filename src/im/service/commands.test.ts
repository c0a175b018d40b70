/*
 * Checks how the running app reacts to changes that the server reports. Each test starts the app
 * for Ann, triggers a command or a change on the test backend, and then polls until the effect
 * shows in the app's state or in a cached API reply. Polling is needed because commands arrive and
 * are handled asynchronously. The banners outlive a single test, so the one that a command may
 * show is dismissed after each test.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { cachedReply } from '@/api/client/cachedReply';
import { User } from '@/api/client/user';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { peopleOf } from '@/people/People';
import { ann, ben, eventually, startWorldForEachTest, world } from '@/test/testWorld';
import { banners } from '@/ui_kit/feedback/banners';

startWorldForEachTest();
afterEach(() => banners.dismiss('fresher'));

/** Sends a command to Ann's phone. */
const command = (cmd: CmdType, param = {}) => world.backend.messenger.command(ann.id, cmd, param);

it('the app immediately shows who starts or stops following the user', async () => {
  const { services } = await world.startApp(ann);
  const people = peopleOf(services);
  const userId = ben.id;
  people.merge({ userId, nickname: '本', isFollower: false });
  // `SyncFollow` names Ben only by his IM uid, but posts refer to him by user id. Both lookups
  // must therefore change together.
  const isFollower = () => ({
    byUserId: people.get(userId).isFollower,
    byImUid: people.getByImUid(ben.uid).isFollower,
  });
  command(CmdType.SyncFollow, { imUid: ben.uid });
  await eventually(() => expect(isFollower()).toEqual({ byUserId: true, byImUid: true }));
  command(CmdType.SyncUnFollow, { imUid: ben.uid });
  await eventually(() => expect(isFollower()).toEqual({ byUserId: false, byImUid: false }));
});

it('a user becomes verified when the moderators approve the user’s profile picture', async () => {
  const { services } = await world.startApp(ann);
  world.approveFace(ann);
  await eventually(async () =>
    expect(await cachedReply(User.getProfile)).toMatchObject({ isVerified: true }),
  );
  expect(services.currentUser.profile.isVerified).toBe(true);
});

it('a newly paid membership immediately appears in the user’s profile', async () => {
  const { services } = await world.startApp(ann);
  world.backend.memberships.extend(ann.id, { months: 1, level: 1, product: 'gift' });
  command(CmdType.PayMember);
  await eventually(async () => expect(await cachedReply(User.getProfile)).toMatchObject({ vipLevel: 1 }));
  expect(services.currentUser.membership.vipLevel).toBe(1);
});

it('the count of new profile visitors starts at 0 when another user logs in', async () => {
  const { im, services, logIn } = await world.startApp(ann);
  await eventually(() => expect(im.syncCount).toBe(1));
  command(CmdType.NewVisitor);
  await eventually(() => expect(im.visits.count).toBe(1));
  await services.currentUser.logout({ isAccountDeleted: true });
  await logIn(ben);
  // Checked before the chat client starts for Ben, so the 0 can't come from a sync.
  expect(im.visits.count).toBe(0);
  await im.ensureStarted();
  await eventually(() => expect(im.syncCount).toBe(2));
  // The `command` helper always addresses Ann, so Ben's command is sent directly. A count of 2
  // would mean that Ann's visitor was carried over.
  world.backend.messenger.command(ben.id, CmdType.NewVisitor);
  await eventually(() => expect(im.visits.count).toBe(1));
});

it('a banner about a new user isn’t replaced when a new place is announced', async () => {
  const { im } = await world.startApp(ann);
  const onCommand = vi.fn();
  im.events.command.add('test', onCommand);
  command(CmdType.NewUser, { id: 5, avatar: '', nickname: '林' });
  command(CmdType.NewClub, { quonId: 6, logo: '', name: '湖边' });
  const title = () => (banners.fresher?.content as { props: { title: string } } | undefined)?.props.title;
  // Wait until the second command has arrived. Otherwise the title could match while only the
  // first banner had been shown, and the test would prove nothing.
  await eventually(() => expect(onCommand).toHaveBeenCalledWith(expect.objectContaining({ cmd: 'NewClub' })));
  await eventually(() => expect(title()).toBe('林'));
});
