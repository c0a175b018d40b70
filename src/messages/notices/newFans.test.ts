/*
 * Tests when new fans count as read and how long they stay highlighted. The unread count of the
 * followers channel and the `isUnread` mark of a row are separate: the count drops once the list
 * has loaded in view, the mark stays. The other tests keep the list from loading or from being
 * seen, and check that the count stays too.
 */
import { describe, expect, it } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { ann, eventually, type Person, waitForUnwantedEffects, world } from '@/test/testWorld';
import { follow } from '../../../backend/people/follow';
import { newFans } from './newFans';
import { app, openPage, startAppForEachTest, unreadIn, untilUnreadIs } from './testNotices';

startAppForEachTest();

/**
 * Calls the backend directly, since the follower is somebody else and the app under test belongs
 * to `ann`.
 */
const receiveFollowFrom = (person: Person) => follow(world.backend, person.id, ann.id);

describe('the list of new fans', () => {
  const { followers } = systemAccounts;
  const shownFans = ({ list, isUnread }: ReturnType<typeof newFans>) =>
    list.items.map((fan) => ({ name: fan.nickname, isUnread: isUnread(fan) }));

  it('keeps highlighting new fans after marking them as read', async () => {
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    const fans = openPage(() => newFans(app.services)).controller;
    await eventually(() => expect(shownFans(fans)).toEqual([{ name: '本', isUnread: true }]));
    // The count falls to 0 although the row above is still highlighted.
    await untilUnreadIs(followers, 0);

    receiveFollowFrom(world.person('晨'));
    const both = [
      { name: '晨', isUnread: true },
      { name: '本', isUnread: true },
    ];
    // The first fan was marked as read before the second came, yet both are highlighted, newest
    // first.
    await eventually(() => expect(shownFans(fans)).toEqual(both));
    await untilUnreadIs(followers, 0);
  });

  it('hides fans whose accounts were deleted, and tells the server to remove them', async () => {
    const [ben, deleted] = [world.person('本'), world.person('走了')];
    for (const person of [ben, deleted]) receiveFollowFrom(person);
    await untilUnreadIs(followers, 2);
    // Deleted after following, so the follow is still there for the app to find and have removed.
    world.backend.users.patch(deleted.id, { deletedAt: Date.now() });
    const fans = openPage(() => newFans(app.services)).controller;
    // `toMatchObject` also compares the length of arrays, so a second fan would fail the test.
    await eventually(() => expect(shownFans(fans)).toMatchObject([{ name: '本' }]));
    await eventually(() => expect(world.backend.relations.follows.has(deleted.id, ann.id)).toBe(false));
  });

  it('doesn’t mark new fans as read if it fails to load', async () => {
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    // Set before the page opens, so that the very first load fails.
    app.network.fault = 'offline';
    const { list } = openPage(() => newFans(app.services)).controller;
    await eventually(() => expect(list.failed).toBe(true));
    expect(await unreadIn(followers)).toBe(1);
    app.network.repair();
    // Opening the page wasn't enough: the count drops after a load that succeeds.
    await list.refresh();
    await untilUnreadIs(followers, 0);
  });

  it('doesn’t mark new fans as read while another page covers the list', async () => {
    const { controller: fans, cover, uncover } = openPage(() => newFans(app.services));
    // The first load has to be over before the page is covered, so that the fan below arrives at a
    // list that is loaded but hidden.
    await eventually(() => expect(fans.list.loaded).toBe(true));
    cover();
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    // Gives a wrong update time to happen, as the count is already 1.
    await waitForUnwantedEffects();
    expect(await unreadIn(followers)).toBe(1);

    uncover();
    await untilUnreadIs(followers, 0);
    // The fan who came while the list was covered is in it after the return, with no refresh by
    // the user.
    expect(fans.list.items).toHaveLength(1);
  });

  it('doesn’t mark new fans as read if the user leaves before they are shown', async () => {
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    const { controller: fans, end } = openPage(() => newFans(app.services));
    end();
    // Closing the page doesn't stop the load, so the items arrive with nobody there to see them.
    await eventually(() => expect(fans.list.items).toHaveLength(1));
    await waitForUnwantedEffects();
    expect(await unreadIn(followers)).toBe(1);
  });
});
