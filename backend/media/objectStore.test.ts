/*
 * Plays the phone's part against a running server: it signs PUT requests with temporary
 * credentials, asks the services for addresses, and downloads from them. `upload` and `get` send
 * their requests to the test server, with the host's name as the first segment of the path, for
 * example `cdn`. All tests share one server, so files, posts and the clock carry over from one
 * test to the next. The first test needs an empty object store and has to stay first, and a new
 * test needs file names that no other test has used.
 */
import { createHmac } from 'node:crypto';
import { crc32, deflateSync } from 'node:zlib';
import { Code } from '@connectrpc/connect';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Comment, Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { Oss, Sts } from '@/api/schema/gen/third/v1/third_pb';
import { AlbumPermission, User } from '@/api/schema/gen/user/v1/user_pb';
import { imUidOf } from '../accounts/users';
import { day, hour, minute } from '../clock';
import { TestBackend } from '../testBackend';

let server: TestBackend;
let anna: { id: number; token: string };
let ben: { id: number; token: string };
beforeAll(async () => {
  server = await TestBackend.start();
  // Without this delay, a picture waits until a test approves it through `server.control`.
  // Otherwise a slow test could find it already approved.
  server.backend.reviews.approveAfterMs = undefined;
  anna = server.createUser();
  ben = server.createUser();
});
afterAll(() => server.end());

const picture = () =>
  sharp({ create: { width: 900, height: 600, channels: 3, background: '#f7617c' } })
    .jpeg()
    .toBuffer();

/** Uploads a file like the app. `tamper` can change the signed request. */
async function upload(
  owner: { token: string },
  path: string,
  body: Buffer,
  tamper: (request: { url: string; headers: Record<string, string> }) => void = () => {},
): Promise<number> {
  const credential = await server.client(Sts, owner.token).getAliCredential({});
  // Splits at the first slash only, because the group captures the rest: `quon-im/media/a.jpg`
  // gives `quon-im`, `media/a.jpg` and an empty string, which is ignored.
  const [bucket = '', key = ''] = path.split(/\/(.*)/);
  // Keep the names in alphabetical order: the lines to sign follow the order of this object, and
  // OSS signs its headers sorted by name. The date includes `clockOffset`, since earlier tests may
  // have moved the server's clock far from the real time.
  const signed: Record<string, string> = {
    'x-oss-date': new Date(Date.now() + server.clockOffset).toUTCString(),
    'x-oss-forbid-overwrite': 'false',
    'x-oss-object-acl': 'default',
    'x-oss-security-token': credential.securityToken,
    'x-oss-storage-class': 'Standard',
  };
  const lines = Object.entries(signed).map(([name, value]) => `${name}:${value}`);
  // The layout of an OSS header signature: method, MD5 of the body (left empty), content type,
  // date, the `x-oss-` headers, and the resource. The resource is bucket and key, not the URL that
  // is requested.
  const text = ['PUT', '', 'image/jpeg', signed['x-oss-date'], ...lines, `/${bucket}/${key}`].join('\n');
  const signature = createHmac('sha1', credential.accessKeySecret).update(text).digest('base64');
  const authorization = `OSS ${credential.accessKeyId}:${signature}`;
  const request = {
    url: `${server.web}/${bucket}.oss/${key}`,
    headers: { ...signed, authorization, 'content-type': 'image/jpeg', 'content-encoding': 'utf-8' },
  };
  // Runs after signing, so the signature still belongs to the unchanged request. It has to modify
  // `request` in place, because its result is ignored.
  tamper(request);
  return (await fetch(request.url, { method: 'PUT', headers: request.headers, body: new Uint8Array(body) }))
    .status;
}

/** Requests one of the product's public addresses from the test server. */
const get = (address: string, headers = {}) =>
  fetch(address.replace(/^https:\/\/([\w.-]+)\.quon\.test/, `${server.web}/$1`), { headers });

test('an upload is rejected if the request was changed after it was signed', async () => {
  const path = 'quon-audit-test/ui/2026-05/1_2_3.jpg';
  const body = await picture();
  const changes: Parameters<typeof upload>[3][] = [
    (request) => {
      request.url = request.url.replace('1_2_3', '1_2_4');
    },
    ({ headers }) => {
      headers['content-type'] = 'text/html';
    },
    ({ headers }) => {
      headers['x-oss-object-acl'] = 'public-read';
    },
    ({ headers }) => {
      // The access key ID contains the user's ID. With Ben's ID in it, the request claims to be
      // his but is signed with Anna's secret.
      headers.authorization = headers.authorization!.replace(`STS.${anna.id}.`, `STS.${ben.id}.`);
    },
    ({ headers }) => {
      headers.authorization = '';
    },
  ];
  for (const tamper of changes) expect(await upload(anna, path, body, tamper)).toBe(403);
  // Counts the objects of the whole server, so no earlier test may upload anything.
  expect(server.backend.media.objects.size).toBe(0);
  // The same request succeeds unchanged, so the 403s above are due to the changes alone.
  expect(await upload(anna, path, body)).toBe(200);
  // A path belongs to the user who used it first.
  expect(await upload(ben, path, body)).toBe(409);
  // `fetch` resolves the `..` segments before it sends the request, so the server gets a path
  // outside the bucket that differs from the signed one. Any failure is accepted.
  expect(await upload(anna, 'quon-audit-test/../../journal.jsonl', body)).not.toBe(200);
});

test('a new avatar is visible only to its owner until it is approved, and to nobody after it is replaced', async () => {
  const path = 'quon-audit-test/ui/2026-05/avatar_of_anna.jpg';
  await upload(anna, path, await picture());
  await server
    .client(User, anna.token)
    .initProfile({ avatar: path, nickname: 'Anna', birthday: '1990-01-01' });
  const avatarFor = async (viewer: { token: string }) =>
    (await server.client(User, viewer.token).getHomepage({ sourceId: anna.id })).avatar;

  expect(await avatarFor(anna)).toMatch(/^https:\/\/oss/);
  expect(await avatarFor(ben)).toMatch(/^https:\/\/oss/);
  expect((await get(await avatarFor(anna))).status).toBe(200);
  expect((await get(await avatarFor(ben))).status).toBe(403);
  const objectKey = 'ui/2026-05/avatar_of_anna.jpg';
  await expect(server.client(Oss, ben.token).getSignedURL({ objectKey })).rejects.toThrow();

  await server.control('review', { kind: 'picture', id: path, approved: true });
  expect(await avatarFor(ben)).toBe(`https://cdn.quon.test/${objectKey}`);
  const shown = await avatarFor(ben);
  expect((await get(shown)).status).toBe(200);
  const next = 'quon-audit-test/ui/2026-05/next_avatar_of_anna.jpg';
  await upload(anna, next, await picture());
  const change = (nickname: string) =>
    server.client(User, anna.token).updateInfo({ avatar: next, nickname, birthday: '1990-01-01' });
  // The nickname is refused, and the new avatar with it. The next lines check that the old one is
  // still public and that `next` can be used again after the failure.
  await expect(change('Quon')).rejects.toThrow();
  expect((await get(shown)).status).toBe(200);
  await change('Anna');
  expect((await get(shown)).status).toBe(403);
});

test('an approved picture can’t be overwritten, and disappears with its post or comment', async () => {
  const name = 'pi/2026-05/post.jpg';
  const [path, body] = [`quon-audit-test/${name}`, await picture()];
  await upload(anna, path, body);
  const approve = (kind: string, id: string | number) =>
    server.control('review', { kind, id, approved: true });
  await approve('picture', path);
  // The app repeats an upload if the response got lost. Another file under the same path is rejected.
  const other = await sharp(body).negate().jpeg().toBuffer();
  expect([await upload(anna, path, body), await upload(anna, path, other)]).toEqual([200, 409]);
  const address = `https://cdn.quon.test/${name}`;
  expect(Buffer.from(await (await get(address)).arrayBuffer())).toEqual(body);

  const posts = server.client(Post, anna.token);
  const { postId } = await posts.publish({ images: [{ url: path, width: 900, height: 600 }] });
  await approve('post', postId);
  const comments = server.client(Comment, anna.token);
  await upload(anna, 'quon-audit-test/ci/2026-05/comment.jpg', body);
  await approve('picture', 'quon-audit-test/ci/2026-05/comment.jpg');
  const { commentId } = await comments.publish({ postId, image: 'quon-audit-test/ci/2026-05/comment.jpg' });
  const [comment] = (await server.client(Comment, ben.token).getCommentList({ postId, size: 20 })).list;
  // Gives the state of the post's picture first, then the comment's. The comment is deleted first
  // below, so that `[true, false]` shows the two pictures being withdrawn separately.
  const opens = async () => [(await get(address)).ok, (await get(comment!.image)).ok];
  expect(await opens()).toEqual([true, true]);
  await comments.deleteComment({ commentId });
  expect(await opens()).toEqual([true, false]);
  await posts.deletePost({ postId });
  expect(await opens()).toEqual([false, false]);
});

test('photos for face checks and reports can only be opened by the users who sent them', async () => {
  for (const name of ['ii/2026-05/face.jpg', 'ri/2026-05/chat.jpg']) {
    const path = `quon-audit-test/${name}`;
    await upload(anna, path, await picture());
    await server.control('review', { kind: 'picture', id: path, approved: true });
    expect((await get(`https://cdn.quon.test/${name}`)).status).toBe(403);
    const addressFor = (person: typeof anna) =>
      server.client(Oss, person.token).getSignedURL({ objectKey: name });
    await expect(addressFor(ben)).rejects.toThrow();
    expect((await get((await addressFor(anna)).signedUrl)).status).toBe(200);
  }
});

test('an album accepts only pictures of its owner or of the demo community', async () => {
  const path = 'quon-audit-test/ui/2026-05/from-anna.jpg';
  await upload(anna, path, await picture());
  const { updateAlbum } = server.client(User, ben.token);
  // Anna's file by path and by public address, then an address whose `%` can't be decoded, which
  // must give a normal error instead of a crash, and finally a path that starts like a seed file.
  // `isSeedFile` refuses the last one because its pattern allows no dots in the folder; `fileOf`
  // would otherwise follow them out of the seed folder.
  for (const reference of [
    path,
    'https://cdn.quon.test/ui/2026-05/from-anna.jpg',
    'https://cdn.quon.test/%',
    `seed/../../data/objects/${path}`,
  ]) {
    await expect(updateAlbum({ privateAlbum: [reference] })).rejects.toMatchObject({
      code: Code.InvalidArgument,
    });
  }
  await updateAlbum({ privateAlbum: ['https://cdn.quon.test/seed/photos/brook.jpg'] });
});

test('a signed address supports ranges and smaller sizes, and expires', async () => {
  const path = 'quon-im/media/20260514/1_2_3.jpg';
  const body = await picture();
  await upload(anna, path, body);
  const objectKey = path.replace('quon-im/', '');
  const oss = server.client(Oss, anna.token);
  const { signedUrl } = await oss.getSignedURL({ objectKey, bucketName: 'quon-im' });
  expect(signedUrl).toMatch(/^https:\/\/media\.quon\.test\/.*x-oss-signature=/);
  const part = await get(signedUrl, { range: 'bytes=10-19' });
  expect(part.status).toBe(206);
  expect(Buffer.from(await part.arrayBuffer())).toEqual(body.subarray(10, 20));

  const small = await oss.getSignedURL({ objectKey, bucketName: 'quon-im', width: 300 });
  const { width } = await sharp(Buffer.from(await (await get(small.signedUrl)).arrayBuffer())).metadata();
  expect(width).toBe(300);
  expect((await get(small.signedUrl.replace('w_300', 'w_301'))).status).toBe(403);
  expect((await get(signedUrl.split('?')[0]!)).status).toBe(403);
  // The clock isn't set back, so all tests below run at least eight days ahead.
  server.clockOffset += 8 * day;
  expect((await get(signedUrl)).status).toBe(403);
});

test('an upload is rejected if a small file contains a huge picture', async () => {
  // 16,000 × 16,000 are 256 million pixels. At one bit per pixel a row has 2,000 bytes plus the
  // filter byte of PNG, so `deflateSync` gets 2,001 × 16,000, about 32 million zeros, and shrinks
  // them to less than 40,000 bytes.
  const side = 16_000;
  // Builds a PNG chunk. The length counts only `data`, while the checksum covers name and data;
  // with a wrong value, a decoder could refuse the file as damaged before it looks at the
  // dimensions.
  const chunk = (name: string, data: Buffer) => {
    const [size, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
    size.writeUInt32BE(data.length);
    sum.writeUInt32BE(crc32(Buffer.concat([Buffer.from(name), data])));
    return Buffer.concat([size, Buffer.from(name), data, sum]);
  };
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0]);
  header.writeUInt32BE(side, 0);
  header.writeUInt32BE(side, 4);
  const bomb = Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.alloc((side / 8 + 1) * side))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
  // Makes sure that the 413 below is caused by the dimensions and not by the size of the file.
  expect(bomb.length).toBeLessThan(40_000);
  expect(await upload(anna, 'quon-im/media/20260514/bomb.jpg', bomb)).toBe(413);
});

test('a snap expires soon after its download, even if the app never reports that it was seen', async () => {
  const key = 'flame/20260514/kept.jpg';
  await upload(anna, `quon-im/${key}`, await picture());
  const content = { type: 17, flame: { url: `https://media.quon.test/${key}` } };
  server.backend.messenger.sendAs(imUidOf(anna.id), imUidOf(ben.id), content);
  const requestAddress = () =>
    server.client(Oss, ben.token).getSignedURL({ bucketName: 'quon-im', objectKey: key });
  const { signedUrl } = await requestAddress();
  // The phone may load the picture again if the first download failed.
  for (let n = 0; n < 2; n++) expect((await get(signedUrl)).status).toBe(200);
  // Three minutes are far less than the lifetime of a signed address, so the 403 below comes from
  // the finished download (`fetchedAt`).
  server.clockOffset += 3 * minute;
  expect((await get(signedUrl)).status).toBe(403);
  await expect(requestAddress()).rejects.toThrow();
});

test('a snap can be opened by its receiver only, and by nobody after it was seen', async () => {
  const path = 'quon-im/flame/20260514/snap.jpg';
  await upload(anna, path, await picture());
  const outsider = server.createUser();
  const { messenger } = server.backend;
  const content = { type: 17, flame: { url: 'https://media.quon.test/flame/20260514/snap.jpg' } };
  const open = ({ token }: { token: string }) =>
    server.client(Oss, token).getSignedURL({ bucketName: 'quon-im', objectKey: 'flame/20260514/snap.jpg' });
  // Naming somebody else's file in a message gives nobody access to it.
  messenger.sendAs(imUidOf(outsider.id), imUidOf(ben.id), content);
  await expect(open(ben)).rejects.toThrow();
  const { message } = messenger.sendAs(imUidOf(anna.id), imUidOf(ben.id), content);
  const { signedUrl } = await open(ben);
  expect((await get(signedUrl)).status).toBe(200);
  // The receiver can't forward a snap.
  messenger.sendAs(imUidOf(ben.id), imUidOf(outsider.id), content);
  await expect(open(outsider)).rejects.toThrow();
  messenger.actions.openSnap(imUidOf(ben.id), imUidOf(anna.id), String(message!.id));
  // The signature hasn't expired, but seeing the snap removed the file: hence 404 rather than 403.
  expect((await get(signedUrl)).status).toBe(404);
});

test('deleting an account also deletes its photos', async () => {
  const leaver = server.createUser();
  await upload(leaver, 'quon-audit-test/ui/2026-05/from-ben.jpg', await picture());
  await server.control('review', {
    kind: 'picture',
    id: 'quon-audit-test/ui/2026-05/from-ben.jpg',
    approved: true,
  });
  const address = 'https://cdn.quon.test/ui/2026-05/from-ben.jpg';
  expect((await get(address)).status).toBe(200);
  await server.client(User, leaver.token).deregister({});
  expect((await get(address)).status).toBe(404);
});

test('an SVG file can’t include another user’s picture', async () => {
  await upload(anna, 'quon-im/media/from-anna.jpg', await picture());
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><image href="from-anna.jpg"/></svg>';
  await upload(ben, 'quon-im/media/from-ben.jpg', Buffer.from(svg));
  const request = { bucketName: 'quon-im', objectKey: 'media/from-ben.jpg', width: 300 };
  const { signedUrl } = await server.client(Oss, ben.token).getSignedURL(request);
  expect((await get(signedUrl)).status).toBe(415);
});

test('a photo in a swap can be opened once the other photo has been sent', async () => {
  const { messenger } = server.backend;
  const [from, to] = [imUidOf(anna.id), imUidOf(ben.id)];
  const id = messenger.swaps.start(from, to);
  // Uploads a photo and sends it as this person's part of the swap. `channel` is the ID of the
  // other person, so Anna's call below passes `to` and Ben's passes `from`.
  const sendPhoto = async (person: typeof anna, channel: string, name: string) => {
    const objectKey = `flame/20260514/${name}.jpg`;
    await upload(person, `quon-im/${objectKey}`, await picture());
    const url = `https://media.quon.test/${objectKey}`;
    messenger.sendAs(imUidOf(person.id), channel, { type: 26, exchange: { id, url } });
    return objectKey;
  };
  const open = async (objectKey: string) =>
    (await server.client(Oss, ben.token).getSignedURL({ bucketName: 'quon-im', objectKey })).signedUrl;
  const offer = await sendPhoto(anna, to, 'offer');
  // Empty instead of an error: `isOffered` is true until Ben has sent his photo.
  expect(await open(offer)).toBe('');
  await sendPhoto(ben, from, 'answer');
  expect((await get(await open(offer))).status).toBe(200);
});

test('an upload with an expired credential is rejected', async () => {
  // Passed as `tamper`, so the time passes between signing and sending: the request is correctly
  // signed, but its credential is two hours old.
  const wait = () => {
    server.clockOffset += 2 * hour;
  };
  expect(await upload(anna, 'quon-im/media/20260514/late.jpg', await picture(), wait)).toBe(403);
});

test('a private album is blurred until its owner unlocks it for the viewer', async () => {
  const path = 'quon-audit-test/ui/2026-05/album_1.jpg';
  await upload(anna, path, await picture());
  await server.control('review', { kind: 'picture', id: path, approved: true });
  const annasAccount = server.client(User, anna.token);
  await annasAccount.updateAlbum({ privateAlbum: [path] });
  const albumFor = async (viewer: { token: string }) =>
    (await server.client(User, viewer.token).getHomepage({ sourceId: anna.id })).privateAlbum[0]!;

  const blurred = await albumFor(ben);
  expect(blurred).not.toContain('album_1');
  const { width } = await sharp(Buffer.from(await (await get(blurred)).arrayBuffer())).metadata();
  expect(width).toBeLessThan(200);
  expect((await get('https://cdn.quon.test/ui/2026-05/album_1.jpg')).status).toBe(403);

  // `pathOf` doesn't decrypt the address. It yields a path under `blurred/` that no object has, so
  // Ben can't claim the original with it.
  await expect(
    server.client(User, ben.token).updateBackground({ backgroundImage: blurred }),
  ).rejects.toThrow();
  // Tries all nine combinations. An empty bucket name selects the upload bucket, and `x/..` would
  // lead to the real file if the server resolved it.
  for (const bucketName of ['', 'https://cdn.quon.test', 'quon-audit-test/x/..']) {
    for (const objectKey of [path, 'ui/2026-05/album_1.jpg', new URL(blurred).pathname.slice(1)]) {
      await expect(server.client(Oss, ben.token).getSignedURL({ bucketName, objectKey })).rejects.toThrow();
    }
  }

  // A signed address works only while its viewer may see the picture.
  const permission = server.client(AlbumPermission, anna.token);
  const allow = () => permission.addAllowedUser({ allowedUserId: ben.id });
  await allow();
  const address = await albumFor(ben);
  expect((await get(address)).status).toBe(200);
  // The viewer's ID is covered by the signature, so the address can't be rewritten for Anna,
  // although she may see the picture.
  expect((await get(address.replace(`viewer=${ben.id}`, `viewer=${anna.id}`))).status).toBe(403);
  await permission.deleteAllowedUser({ allowedUserId: ben.id });
  // The address itself hasn't expired; the permission is checked again at download time.
  expect((await get(address)).status).toBe(403);
  await allow();
  const blacklist = server.client(Blacklist, anna.token);
  // Ben is allowed again at this point, so the block has to win over the permission.
  await blacklist.add({ sourceId: ben.id });
  expect((await get(address)).status).toBe(403);
  await blacklist.delete({ sourceId: ben.id });
  // Lifting the block doesn't bring the permission back: Ben sees the blurred picture again. The
  // equality also needs `encryptPath` to return the same text for the same path.
  expect(await albumFor(ben)).toBe(blurred);
  // The app saves an album with the addresses that it displays.
  await annasAccount.updateAlbum({ privateAlbum: [await albumFor(anna)] });
  // The album is saved under the plain path: host, signature and viewer of Anna's address must not
  // end up in the profile.
  expect(server.backend.users.get(anna.id)!.profile.privateAlbum).toEqual([path]);
});
