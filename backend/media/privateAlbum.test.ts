/*
 * Checks who can open the pictures in a private album, and at which URLs. Before the tests, a new
 * back end starts with two users: anna, whose album holds one approved picture, and ben, who looks
 * at it. URLs are read from anna's homepage as a given viewer receives it, then fetched over HTTP,
 * so both the choice of URL and the check on opening it are covered.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { AlbumPermission, User } from '@/api/schema/gen/user/v1/user_pb';
import type { TestUser } from '../testBackend';
import { uploadBucket } from './media';
import { TestMedia } from './testMedia';

let server: TestMedia;
let anna: TestUser;
let ben: TestUser;
beforeEach(async () => {
  server = await TestMedia.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

describe('a private album', () => {
  const key = 'ui/2026-05/album_1.jpg';
  const path = `${uploadBucket}/${key}`;
  // Runs after the outer hook, which creates the server and anna. The approval matters: `mayOpen`
  // refuses an unapproved picture to everyone but its owner.
  beforeEach(async () => {
    await server.uploadApproved(anna, key);
    await server.client(User, anna.token).updateAlbum({ privateAlbum: [path] });
  });

  const albumUrlFor = async (viewer: TestUser) =>
    (await server.client(User, viewer.token).getHomepage({ sourceId: anna.id })).privateAlbum[0]!;
  const unlockForBen = () =>
    server.client(AlbumPermission, anna.token).addAllowedUser({ allowedUserId: ben.id });

  test('shows others only blurred pictures', async () => {
    const url = await albumUrlFor(ben);
    expect(url).not.toContain('album_1');
    // The upload is 600 pixels wide and blurred pictures are 120, so a limit of 200 tells them
    // apart.
    expect(await server.widthOf(url)).toBeLessThan(200);
    // An approved file is public on the CDN unless it is restricted, so this 403 shows that being
    // in the album restricts the picture.
    expect(await server.statusOf(`https://cdn.quon.test/${key}`)).toBe(403);
  });

  test('doesn’t reveal the original of a picture through the URL of its blurred version', async () => {
    const blurredUrl = await albumUrlFor(ben);
    await expect(
      server.client(User, ben.token).updateBackground({ backgroundImage: blurredUrl }),
    ).rejects.toMatchObject({ code: Code.InvalidArgument });
    // `x/..` would lead back to the same bucket if the server normalized the path.
    for (const bucketName of ['', 'https://cdn.quon.test', `${uploadBucket}/x/..`]) {
      for (const objectKey of [path, key, new URL(blurredUrl).pathname.slice(1)])
        await expect(server.signedUrl(ben, objectKey, bucketName)).rejects.toMatchObject({
          code: Code.NotFound,
        });
    }
  });

  test('is shown only to users whom the owner has allowed to see it', async () => {
    await unlockForBen();
    const url = await albumUrlFor(ben);
    expect(await server.statusOf(url)).toBe(200);
    // anna owns the picture and could open it, so the refusal shows that the signature covers the
    // viewer's ID.
    expect(await server.statusOf(url.replace(`viewer=${ben.id}`, `viewer=${anna.id}`))).toBe(403);
  });

  test('is blurred again when the owner withdraws the permission', async () => {
    await unlockForBen();
    const url = await albumUrlFor(ben);
    await server.client(AlbumPermission, anna.token).deleteAllowedUser({ allowedUserId: ben.id });
    // The URL is unchanged and was valid a moment ago. Permission is checked again on each
    // request.
    expect(await server.statusOf(url)).toBe(403);
  });

  test('doesn’t become visible again to a viewer whom the owner blocks and then unblocks', async () => {
    const blurredUrl = await albumUrlFor(ben);
    await unlockForBen();
    const url = await albumUrlFor(ben);
    const blacklist = server.client(Blacklist, anna.token);
    await blacklist.add({ sourceId: ben.id });
    expect(await server.statusOf(url)).toBe(403);
    await blacklist.delete({ sourceId: ben.id });
    // Blocking must delete the permission, not just suspend it, or ben would get the original
    // again here.
    expect(await albumUrlFor(ben)).toBe(blurredUrl);
  });

  test('stores a picture’s permanent path, even if the app saves the picture’s temporary URL', async () => {
    // Album access is decided by comparing stored paths, so a saved temporary URL would never
    // match.
    const displayedUrl = await albumUrlFor(anna);
    await server.client(User, anna.token).updateAlbum({ privateAlbum: [displayedUrl] });
    expect(server.backend.users.getExisting(anna.id).profile.privateAlbum).toEqual([path]);
  });

  // The lone `%` can't be decoded, and the last path starts in the demo folder but climbs out to
  // anna's file.
  test.each([
    ['the path of another user’s picture', path],
    ['the URL of another user’s picture', `https://cdn.quon.test/${key}`],
    ['a malformed URL', 'https://cdn.quon.test/%'],
    ['a path outside the demo files', `seed/../../data/objects/${path}`],
  ])('can’t be saved with %s', async (_, reference) => {
    await expect(
      server.client(User, ben.token).updateAlbum({ privateAlbum: [reference] }),
    ).rejects.toMatchObject({ code: Code.InvalidArgument });
  });

  test('can contain the server’s built-in demo photos', async () => {
    const privateAlbum = ['https://cdn.quon.test/seed/photos/brook.jpg'];
    await expect(server.client(User, ben.token).updateAlbum({ privateAlbum })).resolves.toBeDefined();
  });
});
