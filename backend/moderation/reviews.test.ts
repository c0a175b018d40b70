/*
 * Tests what the decisions of reviewers do to profile pictures, posts, comments, reports and
 * places on the map, and which notices the users get. Each test has its own server, creates users,
 * acts through their clients and then approves or rejects on the server. The outcome is read as
 * the owner or as an outsider, since the two may see different things. Several tests reject a
 * picture first and approve the rest afterwards, to show that one refused picture outweighs the
 * approval of whatever contains it.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { Club, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { Comment, Post, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import type { TestUser } from '../testBackend';
import { TestReviews } from './testReviews';

let server: TestReviews;
beforeEach(async () => {
  server = await TestReviews.start();
});
afterEach(() => server.end());

describe('a rejected background or album picture', () => {
  test('disappears from the profile, and its owner is notified', async () => {
    const { id, token } = server.createUser();
    const account = server.client(User, token);
    // The names become part of the picture URLs, by which the expectations recognize them. The
    // cast is needed because `map` returns an array of unknown length.
    const [background, rejected, harmless] = ['background', 'rejected', 'harmless'].map((name) =>
      server.uploadPicture(id, name),
    ) as [string, string, string];
    await account.updateBackground({ backgroundImage: background });
    await account.updateAlbum({ privateAlbum: [rejected, harmless] });

    // The third picture stays undecided, and must remain in the album.
    server.reject('picture', background);
    server.reject('picture', rejected);

    expect(await account.getInfo({})).toMatchObject({
      backgroundImage: '',
      privateAlbum: [expect.stringContaining('harmless')],
    });
    // The owner gets one notice for each rejected picture, with the same text for a background and
    // an album picture.
    const notice = expect.stringContaining('A photo on your profile wasn’t approved');
    expect(server.resultsFor(id)).toEqual([notice, notice]);
  });

  test('doesn’t prevent its owner from saving other changes to the profile', async () => {
    const { id, token } = server.createUser();
    const account = server.client(User, token);
    const rejected = server.uploadPicture(id, 'rejected');
    await account.updateBackground({ backgroundImage: rejected });
    await account.updateAlbum({ privateAlbum: [rejected] });
    server.reject('picture', rejected);

    // The app sends all fields of the profile, as it has received them.
    const { $typeName, $unknown, ...info } = await account.getInfo({});
    // `$typeName` and `$unknown` belong to the protobuf message and not to the profile, so they
    // were split off above.
    await account.updateInfo({ ...info, nickname: 'Anna', birthday: '1990-01-01' });
    // The rejected picture is already missing from the received album, so only the new one is left
    // after this update.
    await account.updateAlbum({ privateAlbum: [...info.privateAlbum, server.uploadPicture(id, 'another')] });
    expect((await account.getInfo({})).privateAlbum).toEqual([expect.stringContaining('another')]);
  });
});

describe('a post', () => {
  test.each([
    ['still under review', false],
    ['already approved', true],
  ])('that is %s is hidden from others if its picture is rejected', async (_, isApproved) => {
    const { id, token } = server.createUser();
    const picture = server.uploadPicture(id, 'picture');
    const { postId } = await server
      .client(Post, token)
      .publish({ images: [{ url: picture, width: 1, height: 1 }] });
    // Without this step the post's own review is still waiting when its picture is rejected.
    if (isApproved) server.approve('post', postId);

    server.reject('picture', picture);
    // In the first case this reaches a post that was never approved. It must not bring the post
    // back after the rejection of its picture.
    server.approveRest();

    const reader = server.client(Post, server.createUser().token);
    await expect(reader.getDetail({ postId })).rejects.toMatchObject({ code: Code.NotFound });
    // The author can still open the post, and its status shows why others can't.
    expect((await server.client(Post, token).getDetail({ postId })).status).toBe(PostStatus.SENSITIVE);
    expect(server.resultsFor(id)).toEqual([expect.stringContaining('Your post wasn’t approved')]);
  });

  test('stays deleted if its author has deleted it before the approval', async () => {
    const { token } = server.createUser();
    const { postId } = await server.client(Post, token).publish({ content: 'Hi' });
    await server.client(Post, token).deletePost({ postId });
    // The approval arrives after the deletion, so it must not overwrite the author's status with
    // the normal one.
    server.approve('post', postId);
    expect((await server.client(Post, token).getDetail({ postId })).status).toBe(
      PostStatus.RECYCLED_BY_AUTHOR,
    );
  });

  // The columns are the end of the test's name, the visibility of the post and the number of
  // notices that the follower should get.
  test.each([
    ['announced to followers when it is approved', PostVisible.PUBLIC, 1],
    ['never announced if it is private', PostVisible.PRIVATE, 0],
  ])('is %s', async (_, visible, noticeCount) => {
    const author = server.createUser();
    const follower = server.createUser();
    server.backend.relations.follows.add(follower.id, author.id);
    const followersNotices = () => server.noticesTo(follower.id, systemAccounts.admin);

    const { postId } = await server.client(Post, author.token).publish({ content: 'Hi', visible });
    // Followers hear nothing before the decision, even about a public post.
    expect(followersNotices()).toEqual([]);
    server.approve('post', postId);
    expect(followersNotices()).toHaveLength(noticeCount);
  });
});

test('a comment is deleted if a reviewer rejects its picture', async () => {
  const { id, token } = server.createUser();
  const { postId } = await server.client(Post, token).publish({ content: 'Hi' });
  const image = server.uploadPicture(id, 'picture');
  await server.client(Comment, token).publish({ postId, content: 'Look', image });
  // Only the picture is rejected, but the whole comment goes, including its text.
  server.reject('picture', image);
  expect((await server.client(Comment, token).getCommentList({ postId, size: 20 })).list).toEqual([]);
  expect(server.resultsFor(id)).toEqual([expect.stringContaining('Your comment was deleted')]);
});

test('a user who reports the same person twice gets only one notice about the review', async () => {
  const reporter = server.createUser();
  const reported = server.createUser();
  const report = { sourceId: reported.id, category: 'Spam' };
  await server.client(User, reporter.token).reportUser(report);
  // The same report within a day isn't stored again, so it starts no second review and leads to no
  // second answer.
  await server.client(User, reporter.token).reportUser(report);
  expect(server.resultsFor(reporter.id)).toEqual([]);
  server.approveRest();
  expect(server.resultsFor(reporter.id)).toEqual([expect.stringContaining('reviewed your report')]);
  // The reported person isn't told about the report.
  expect(server.resultsFor(reported.id)).toEqual([]);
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
      logoUrl: server.uploadPicture(owner.id, 'logo'),
      coverUrl: server.uploadPicture(owner.id, 'cover'),
    });
    // Takes the first stored place, which is the new one as long as the server starts without
    // places.
    clubId = [...server.backend.places.all.values()][0]!.id;
    server.approve('place', clubId);
  });

  // Creates a new user for each call, so the place is seen by somebody who neither owns nor edited
  // it.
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
    // The approval in the setup has already sent a notice, so only the last one counts. It names
    // the place “Harbour”, not “Free money”, because the rejected name was never applied.
    expect(server.resultsFor(owner.id).at(-1)).toContain('Your changes to “Harbour” weren’t approved');
  });

  // The editors are functions because the table is built before `beforeEach` has created the
  // owner.
  test.each([
    ['its owner’s change', () => owner],
    ['another user’s correction', () => server.createUser()],
  ])('keeps its approved cover if a reviewer rejects the new cover in %s', async (_, getEditor) => {
    const { id, token } = getEditor();
    const rejected = server.uploadPicture(id, 'rejected');
    await server.client(Club, token).updateClub({ ...form, clubId, coverUrl: rejected });
    server.reject('picture', rejected);
    // Approves the rest of the change after its picture was refused. The place must then still
    // show the cover from the setup, whose URL contains `_cover.jpg`.
    server.approveRest();
    expect((await seenByOthers()).coverUrl).toContain('_cover.jpg');
  });

  // A place on the map outlives the account of its owner, and so do the pictures that the owner
  // uploaded for it.
  test('keeps its pictures when its owner deletes the account', async () => {
    await server.client(User, owner.token).deregister({});
    expect(await seenByOthers()).toMatchObject(original);
  });
});

test('a new place on the map isn’t published if a reviewer rejects its logo', async () => {
  const { id, token } = server.createUser();
  const logo = server.uploadPicture(id, 'logo');
  const form = { name: 'Harbour', placeCategory: PlaceCategory.BAR, lat: 31.2, lng: 121.4, logoUrl: logo };
  await server.client(Club, token).applyClub(form);
  server.reject('picture', logo);
  // The place may still be waiting here, and this approval must not publish it without regard to
  // the rejected logo.
  server.approveRest();
  expect(server.backend.places.open()).toEqual([]);
  expect(server.resultsFor(id)).toEqual([expect.stringContaining('Your place “Harbour” wasn’t approved')]);
});
