/*
 * Checks over HTTP who can open an uploaded file, and until when. The tests upload files, ask the
 * services for their URLs as one of two users, and compare the status of a download: 403 while a
 * file exists but is closed to that request, 404 once it is gone. The hooks start a new server
 * with new users before each test, so approvals, deletions and clock changes in one test can't
 * affect the next.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Comment, Post, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { DAY } from '../clock';
import type { TestUser } from '../testBackend';
import { chatBucket, uploadBucket } from './media';
import { picture, TestMedia } from './testMedia';

let server: TestMedia;
let anna: TestUser;
let ben: TestUser;
beforeEach(async () => {
  server = await TestMedia.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

describe('an avatar', () => {
  const key = 'ui/2026-05/avatar.jpg';
  const path = `${uploadBucket}/${key}`;
  const profile = { nickname: 'Anna', birthday: '1990-01-01' };
  beforeEach(async () => {
    await server.upload(anna, path);
    await server.client(User, anna.token).initProfile({ ...profile, avatar: path });
  });

  // Asks again on each call, because `Media.urlOf` builds the URL for one viewer: before the
  // approval the owner's has a signature and the other user's doesn't.
  const avatarFor = async (viewer: TestUser) =>
    (await server.client(User, viewer.token).getHomepage({ sourceId: anna.id })).avatar;

  test('is visible only to its owner until it is approved', async () => {
    // Only the host name tells the app that the picture is under review.
    expect(await avatarFor(anna)).toMatch(/^https:\/\/oss\./);
    expect(await avatarFor(ben)).toMatch(/^https:\/\/oss\./);
    expect(await server.statusOf(await avatarFor(anna))).toBe(200);
    expect(await server.statusOf(await avatarFor(ben))).toBe(403);
    await expect(server.signedUrl(ben, key)).rejects.toMatchObject({ code: Code.NotFound });
  });

  test('is public once it is approved', async () => {
    server.approve('picture', path);
    // The exact match also shows that the URL of an approved avatar has no query, so neither a
    // signature nor a viewer is part of it.
    expect(await avatarFor(ben)).toBe(`https://cdn.quon.test/${key}`);
    expect(await server.statusOf(await avatarFor(ben))).toBe(200);
  });

  test('can’t be opened by other users after the owner has replaced it', async () => {
    server.approve('picture', path);
    // Taken before the replacement. This URL is unsigned and can't expire, so the 403 below has to
    // come from a check at download time.
    const oldUrl = await avatarFor(ben);
    const nextPath = `${uploadBucket}/ui/2026-05/next.jpg`;
    await server.upload(anna, nextPath);
    await server.client(User, anna.token).updateInfo({ ...profile, avatar: nextPath });
    expect(await server.statusOf(oldUrl)).toBe(403);
  });

  test('stays visible to other users if the server rejects the update that would replace it', async () => {
    server.approve('picture', path);
    const nextPath = `${uploadBucket}/ui/2026-05/next.jpg`;
    await server.upload(anna, nextPath);
    // The new avatar alone would be accepted, so the nickname causes the error. The old avatar
    // must not be withdrawn before the whole update has passed.
    const reservedName = { ...profile, avatar: nextPath, nickname: 'Quon' };
    await expect(server.client(User, anna.token).updateInfo(reservedName)).rejects.toMatchObject({
      code: Code.InvalidArgument,
    });
    expect(await server.statusOf(await avatarFor(ben))).toBe(200);
  });
});

describe('a picture', () => {
  // Posts need an approval of their own, so approving the pictures isn't enough. `fields` is
  // spread last and can override the defaults.
  async function publishPost(images: { url: string; width: number; height: number }[] = [], fields = {}) {
    const { postId } = await server.client(Post, anna.token).publish({ content: 'Hi', images, ...fields });
    server.approve('post', postId);
    return postId;
  }

  test('can’t be opened after its post was deleted', async () => {
    const { path, url } = await server.uploadApproved(anna, 'pi/2026-05/post.jpg');
    const postId = await publishPost([{ url: path, width: 900, height: 600 }]);
    expect(await server.statusOf(url)).toBe(200);
    await server.client(Post, anna.token).deletePost({ postId });
    expect(await server.statusOf(url)).toBe(403);
  });

  test('is public only while its post is public', async () => {
    const { path, url } = await server.uploadApproved(anna, 'pi/2026-05/post.jpg');
    const image = { url: path, width: 900, height: 600 };
    // Post and picture are both approved here, so the visibility alone decides. The same `url`
    // works after the change because the server decides at download time.
    const postId = await publishPost([image], { visible: PostVisible.PRIVATE });
    expect(await server.statusOf(url)).toBe(403);
    await server.client(Post, anna.token).modifyVisible({ postId, visible: PostVisible.PUBLIC });
    expect(await server.statusOf(url)).toBe(200);
  });

  test('can’t be opened after its comment was deleted', async () => {
    const { path } = await server.uploadApproved(anna, 'ci/2026-05/comment.jpg');
    const postId = await publishPost();
    const { commentId } = await server.client(Comment, anna.token).publish({ postId, image: path });
    const { list } = await server.client(Comment, ben.token).getCommentList({ postId, size: 20 });
    const url = list[0]!.image;
    expect(await server.statusOf(url)).toBe(200);
    await server.client(Comment, anna.token).deleteComment({ commentId });
    expect(await server.statusOf(url)).toBe(403);
  });

  test('can’t be opened after its owner has deleted their account', async () => {
    const { url } = await server.uploadApproved(anna, 'ui/2026-05/photo.jpg');
    expect(await server.statusOf(url)).toBe(200);
    await server.client(User, anna.token).deregister({});
    // 404 instead of 403, because the object itself is deleted with the account.
    expect(await server.statusOf(url)).toBe(404);
  });
});

test.each([
  ['a photo for a face check', 'ii/2026-05/face.jpg'],
  ['a screenshot in a report', 'ri/2026-05/chat.jpg'],
])('%s can be opened only by the user who sent it', async (_, key) => {
  const { url } = await server.uploadApproved(anna, key);
  // An approval doesn't make these files public: the unsigned URL is refused, and even the owner
  // needs a signed one.
  expect(await server.statusOf(url)).toBe(403);
  await expect(server.signedUrl(ben, key)).rejects.toMatchObject({ code: Code.NotFound });
  expect(await server.statusOf(await server.signedUrl(anna, key))).toBe(200);
});

describe('a signed URL', () => {
  const key = 'media/20260514/1_2_3.jpg';
  beforeEach(() => server.upload(anna, `${chatBucket}/${key}`));

  test('supports range requests', async () => {
    const url = await server.signedUrl(anna, key, chatBucket);
    // The end of an HTTP range is inclusive and that of `subarray` isn't: 10-19 and (10, 20) are
    // the same ten bytes.
    const part = await server.download(url, { range: 'bytes=10-19' });
    expect(part.status).toBe(206);
    expect(Buffer.from(await part.arrayBuffer())).toEqual(picture.subarray(10, 20));
  });

  test('can’t be changed to return the picture in another width', async () => {
    const url = await server.signedUrl(anna, key, chatBucket, 300);
    expect(await server.widthOf(url)).toBe(300);
    // The width is part of what is signed. If the URL didn't contain `w_300` literally, `replace`
    // would change nothing and the download would succeed with 200.
    expect(await server.statusOf(url.replace('w_300', 'w_301'))).toBe(403);
  });

  test('doesn’t work without its signature', async () => {
    const [urlWithoutQuery] = (await server.signedUrl(anna, key, chatBucket)).split('?');
    expect(await server.statusOf(urlWithoutQuery!)).toBe(403);
  });

  test('stops working within a day', async () => {
    const url = await server.signedUrl(anna, key, chatBucket);
    server.clockOffset += DAY;
    expect(await server.statusOf(url)).toBe(403);
  });
});

test('an SVG file can’t include another user’s picture', async () => {
  await server.upload(anna, `${chatBucket}/media/from-anna.jpg`);
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><image href="from-anna.jpg"/></svg>';
  await server.upload(ben, `${chatBucket}/media/from-ben.jpg`, Buffer.from(svg));
  // The relative `href` would resolve to Anna's file, which is in the same folder. Width 300
  // requests a scaled version, for which the server would have to render the SVG.
  expect(await server.statusOf(await server.signedUrl(ben, 'media/from-ben.jpg', chatBucket, 300))).toBe(415);
});
