import { createHmac } from 'node:crypto';
import { crc32, deflateSync } from 'node:zlib';
import { Code } from '@connectrpc/connect';
import sharp from 'sharp';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Comment, Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { Oss, Sts } from '@/api/schema/gen/third/v1/third_pb';
import { AlbumPermission, User } from '@/api/schema/gen/user/v1/user_pb';
import { ExchangeContent, FlameContent } from '@/im/contents';
import { imUidOf } from '../accounts/users';
import { DAY, HOUR, MINUTE } from '../clock';
import { TestBackend, type TestUser } from '../testBackend';
import { chatBucket, uploadBucket } from './media';

let server: TestBackend;
let anna: TestUser;
let ben: TestUser;
let picture: Buffer;
beforeEach(async () => {
  server = await TestBackend.start();
  anna = server.createUser();
  ben = server.createUser();
  picture = await sharp({ create: { width: 900, height: 600, channels: 3, background: '#f7617c' } })
    .jpeg()
    .toBuffer();
});
afterEach(() => server.end());

interface UploadRequest {
  url: string;
  headers: Record<string, string>;
}

/** Uploads a file like the app, and returns the HTTP status. `tamper` can change the signed request. */
async function upload(
  owner: TestUser,
  path: string,
  body = picture,
  tamper: (request: UploadRequest) => void = () => {},
): Promise<number> {
  const credential = await server.client(Sts, owner.token).getAliCredential({});
  const [bucket = '', key = ''] = path.split(/\/(.*)/);
  const signedHeaders: Record<string, string> = {
    'x-oss-date': new Date(server.backend.now()).toUTCString(),
    'x-oss-forbid-overwrite': 'false',
    'x-oss-object-acl': 'default',
    'x-oss-security-token': credential.securityToken,
    'x-oss-storage-class': 'Standard',
  };
  const headerLines = Object.entries(signedHeaders).map(([name, value]) => `${name}:${value}`);
  const signedText = ['PUT', '', 'image/jpeg', signedHeaders['x-oss-date'], ...headerLines, `/${path}`].join(
    '\n',
  );
  const signature = createHmac('sha1', credential.accessKeySecret).update(signedText).digest('base64');
  const request = {
    url: `${server.web}/${bucket}.oss/${key}`,
    headers: {
      ...signedHeaders,
      authorization: `OSS ${credential.accessKeyId}:${signature}`,
      'content-type': 'image/jpeg',
      'content-encoding': 'utf-8',
    },
  };
  tamper(request);
  const response = await fetch(request.url, {
    method: 'PUT',
    headers: request.headers,
    body: new Uint8Array(body),
  });
  return response.status;
}

/** Uploads a picture and approves it. Returns its path, and the URL at which it is public. */
async function uploadApproved(owner: TestUser, key: string): Promise<{ path: string; url: string }> {
  const path = `${uploadBucket}/${key}`;
  await upload(owner, path);
  server.approve('picture', path);
  return { path, url: `https://cdn.quon.test/${key}` };
}

/** Requests one of the product's public URLs from the test server. */
const download = (url: string, headers = {}) =>
  fetch(url.replace(/^https:\/\/([\w.-]+)\.quon\.test/, `${server.web}/$1`), { headers });

const statusOf = async (url: string) => (await download(url)).status;

async function widthOf(url: string): Promise<number | undefined> {
  const response = await download(url);
  return (await sharp(Buffer.from(await response.arrayBuffer())).metadata()).width;
}

const signedUrl = async (user: TestUser, objectKey: string, bucketName = '', width = 0): Promise<string> =>
  (await server.client(Oss, user.token).getSignedURL({ objectKey, bucketName, width })).signedUrl;

describe('a file upload', () => {
  const path = `${uploadBucket}/ui/2026-05/1_2_3.jpg`;

  test.each<[string, (request: UploadRequest) => void]>([
    [
      'path',
      (request) => {
        request.url = request.url.replace('1_2_3', '1_2_4');
      },
    ],
    [
      'content type',
      ({ headers }) => {
        headers['content-type'] = 'text/html';
      },
    ],
    [
      'access rule',
      ({ headers }) => {
        headers['x-oss-object-acl'] = 'public-read';
      },
    ],
    [
      'owner',
      ({ headers }) => {
        headers.authorization = headers.authorization!.replace(`STS.${anna.id}.`, `STS.${ben.id}.`);
      },
    ],
    [
      'signature',
      ({ headers }) => {
        headers.authorization = '';
      },
    ],
  ])('is rejected if its %s was changed after signing', async (_, tamper) => {
    expect(await upload(anna, path, picture, tamper)).toBe(403);
    expect(server.backend.media.objects.size).toBe(0);
  });

  test('is rejected if its credential has expired', async () => {
    const letCredentialExpire = () => {
      server.clockOffset += 2 * HOUR;
    };
    expect(await upload(anna, path, picture, letCredentialExpire)).toBe(403);
  });

  test('can be repeated by the app with the same result', async () => {
    expect(await upload(anna, path)).toBe(200);
    expect(await upload(anna, path)).toBe(200);
  });

  test('can’t replace another file of the same user or of others', async () => {
    await upload(anna, path);
    const otherPicture = await sharp(picture).negate().jpeg().toBuffer();
    expect(await upload(anna, path, otherPicture)).toBe(409);
    expect(await upload(ben, path)).toBe(409);
    const stored = await download(await signedUrl(anna, 'ui/2026-05/1_2_3.jpg'));
    expect(Buffer.from(await stored.arrayBuffer())).toEqual(picture);
  });

  test('can’t write a file outside the folder for uploads', async () => {
    expect(await upload(anna, `${uploadBucket}/..%2f..%2fjournal.jsonl`)).toBe(400);
  });

  test('is rejected if a small file decompresses to a huge picture', async () => {
    const bomb = blackPng(16_000);
    expect(bomb.length).toBeLessThan(40_000);
    expect(await upload(anna, `${chatBucket}/media/20260514/bomb.jpg`, bomb)).toBe(413);
  });
});

/** A square black picture with one bit for each pixel, which compresses well. */
function blackPng(side: number): Buffer {
  const chunk = (name: string, data: Buffer) => {
    const length = Buffer.alloc(4);
    length.writeUInt32BE(data.length);
    const checksum = Buffer.alloc(4);
    checksum.writeUInt32BE(crc32(Buffer.concat([Buffer.from(name), data])));
    return Buffer.concat([length, Buffer.from(name), data, checksum]);
  };
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0]);
  header.writeUInt32BE(side, 0);
  header.writeUInt32BE(side, 4);
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.alloc((side / 8 + 1) * side))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

describe('an avatar', () => {
  const key = 'ui/2026-05/avatar.jpg';
  const path = `${uploadBucket}/${key}`;
  const profile = { nickname: 'Anna', birthday: '1990-01-01' };
  beforeEach(async () => {
    await upload(anna, path);
    await server.client(User, anna.token).initProfile({ ...profile, avatar: path });
  });

  const avatarFor = async (viewer: TestUser) =>
    (await server.client(User, viewer.token).getHomepage({ sourceId: anna.id })).avatar;

  test('can be opened only by its owner until it is approved', async () => {
    // The app recognises by the host name that the picture is under review.
    expect(await avatarFor(anna)).toMatch(/^https:\/\/oss\./);
    expect(await avatarFor(ben)).toMatch(/^https:\/\/oss\./);
    expect(await statusOf(await avatarFor(anna))).toBe(200);
    expect(await statusOf(await avatarFor(ben))).toBe(403);
    await expect(signedUrl(ben, key)).rejects.toMatchObject({ code: Code.NotFound });
  });

  test('is public once it is approved', async () => {
    server.approve('picture', path);
    expect(await avatarFor(ben)).toBe(`https://cdn.quon.test/${key}`);
    expect(await statusOf(await avatarFor(ben))).toBe(200);
  });

  test('can’t be opened by others after it was replaced', async () => {
    server.approve('picture', path);
    const oldUrl = await avatarFor(ben);
    const nextPath = `${uploadBucket}/ui/2026-05/next.jpg`;
    await upload(anna, nextPath);
    await server.client(User, anna.token).updateInfo({ ...profile, avatar: nextPath });
    expect(await statusOf(oldUrl)).toBe(403);
  });

  test('stays public if another change of the profile is rejected', async () => {
    server.approve('picture', path);
    const nextPath = `${uploadBucket}/ui/2026-05/next.jpg`;
    await upload(anna, nextPath);
    const reservedName = { ...profile, avatar: nextPath, nickname: 'Quon' };
    await expect(server.client(User, anna.token).updateInfo(reservedName)).rejects.toMatchObject({
      code: Code.InvalidArgument,
    });
    expect(await statusOf(await avatarFor(ben))).toBe(200);
  });
});

describe('a picture can no longer be opened', () => {
  async function publishPost(images: { url: string; width: number; height: number }[] = []) {
    const { postId } = await server.client(Post, anna.token).publish({ content: 'Hi', images });
    server.approve('post', postId);
    return postId;
  }

  test('after its post was deleted', async () => {
    const { path, url } = await uploadApproved(anna, 'pi/2026-05/post.jpg');
    const postId = await publishPost([{ url: path, width: 900, height: 600 }]);
    expect(await statusOf(url)).toBe(200);
    await server.client(Post, anna.token).deletePost({ postId });
    expect(await statusOf(url)).toBe(403);
  });

  test('after its comment was deleted', async () => {
    const { path } = await uploadApproved(anna, 'ci/2026-05/comment.jpg');
    const postId = await publishPost();
    const { commentId } = await server.client(Comment, anna.token).publish({ postId, image: path });
    const { list } = await server.client(Comment, ben.token).getCommentList({ postId, size: 20 });
    const url = list[0]!.image;
    expect(await statusOf(url)).toBe(200);
    await server.client(Comment, anna.token).deleteComment({ commentId });
    expect(await statusOf(url)).toBe(403);
  });

  test('after its owner has deleted the account', async () => {
    const { url } = await uploadApproved(anna, 'ui/2026-05/photo.jpg');
    expect(await statusOf(url)).toBe(200);
    await server.client(User, anna.token).deregister({});
    expect(await statusOf(url)).toBe(404);
  });
});

test.each([
  ['a photo for a face check', 'ii/2026-05/face.jpg'],
  ['a screenshot in a report', 'ri/2026-05/chat.jpg'],
])('%s can be opened only by the user who sent it', async (_, key) => {
  const { url } = await uploadApproved(anna, key);
  expect(await statusOf(url)).toBe(403);
  await expect(signedUrl(ben, key)).rejects.toMatchObject({ code: Code.NotFound });
  expect(await statusOf(await signedUrl(anna, key))).toBe(200);
});

describe('a signed URL', () => {
  const key = 'media/20260514/1_2_3.jpg';
  beforeEach(() => upload(anna, `${chatBucket}/${key}`));

  test('supports range requests', async () => {
    const url = await signedUrl(anna, key, chatBucket);
    const part = await download(url, { range: 'bytes=10-19' });
    expect(part.status).toBe(206);
    expect(Buffer.from(await part.arrayBuffer())).toEqual(picture.subarray(10, 20));
  });

  test('returns a smaller version of the picture, in the signed width only', async () => {
    const url = await signedUrl(anna, key, chatBucket, 300);
    expect(await widthOf(url)).toBe(300);
    expect(await statusOf(url.replace('w_300', 'w_301'))).toBe(403);
  });

  test('doesn’t work without its signature', async () => {
    const [urlWithoutQuery] = (await signedUrl(anna, key, chatBucket)).split('?');
    expect(await statusOf(urlWithoutQuery!)).toBe(403);
  });

  test('stops working within a day', async () => {
    const url = await signedUrl(anna, key, chatBucket);
    server.clockOffset += DAY;
    expect(await statusOf(url)).toBe(403);
  });
});

test('an SVG file can’t include another user’s picture', async () => {
  await upload(anna, `${chatBucket}/media/from-anna.jpg`);
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><image href="from-anna.jpg"/></svg>';
  await upload(ben, `${chatBucket}/media/from-ben.jpg`, Buffer.from(svg));
  expect(await statusOf(await signedUrl(ben, 'media/from-ben.jpg', chatBucket, 300))).toBe(415);
});

describe('a snap', () => {
  const key = 'flame/20260514/snap.jpg';
  const content = { type: FlameContent.type, flame: { url: `https://media.quon.test/${key}` } };
  beforeEach(() => upload(anna, `${chatBucket}/${key}`));

  const send = (from: TestUser, to: TestUser) =>
    server.backend.messenger.sendAs(imUidOf(from.id), imUidOf(to.id), content);
  const requestUrl = (user: TestUser) => signedUrl(user, key, chatBucket);
  const cannotOpen = (user: TestUser) =>
    expect(requestUrl(user)).rejects.toMatchObject({ code: Code.NotFound });

  test('can be opened by its receiver', async () => {
    send(anna, ben);
    expect(await statusOf(await requestUrl(ben))).toBe(200);
  });

  test('can’t be opened after it was seen', async () => {
    const { message } = send(anna, ben);
    const url = await requestUrl(ben);
    server.backend.messenger.actions.openSnap(imUidOf(ben.id), imUidOf(anna.id), String(message!.id));
    expect(await statusOf(url)).toBe(404);
  });

  test('expires two minutes after its download, even if the app doesn’t report that it was seen', async () => {
    send(anna, ben);
    const url = await requestUrl(ben);
    expect(await statusOf(url)).toBe(200);
    // The phone may load the picture again if it failed to show it.
    expect(await statusOf(url)).toBe(200);
    server.clockOffset += 3 * MINUTE;
    expect(await statusOf(url)).toBe(403);
    await cannotOpen(ben);
  });

  test('can’t be forwarded by its receiver', async () => {
    send(anna, ben);
    const outsider = server.createUser();
    send(ben, outsider);
    await cannotOpen(outsider);
  });

  test('can’t be sent by a user who only knows its URL', async () => {
    const outsider = server.createUser();
    send(outsider, ben);
    await cannotOpen(ben);
  });
});

test('a photo in a photo swap can be opened once the other user has sent theirs', async () => {
  const { messenger } = server.backend;
  const swapId = messenger.swaps.start(imUidOf(anna.id), imUidOf(ben.id));
  const sendPhoto = async (from: TestUser, to: TestUser, key: string) => {
    await upload(from, `${chatBucket}/${key}`);
    const exchange = { id: swapId, url: `https://media.quon.test/${key}` };
    messenger.sendAs(imUidOf(from.id), imUidOf(to.id), { type: ExchangeContent.type, exchange });
  };

  await sendPhoto(anna, ben, 'flame/20260514/offer.jpg');
  expect(await signedUrl(ben, 'flame/20260514/offer.jpg', chatBucket)).toBe('');
  await sendPhoto(ben, anna, 'flame/20260514/answer.jpg');
  expect(await statusOf(await signedUrl(ben, 'flame/20260514/offer.jpg', chatBucket))).toBe(200);
});

describe('a private album', () => {
  const key = 'ui/2026-05/album_1.jpg';
  const path = `${uploadBucket}/${key}`;
  beforeEach(async () => {
    await uploadApproved(anna, key);
    await server.client(User, anna.token).updateAlbum({ privateAlbum: [path] });
  });

  const albumUrlFor = async (viewer: TestUser) =>
    (await server.client(User, viewer.token).getHomepage({ sourceId: anna.id })).privateAlbum[0]!;
  const unlockForBen = () =>
    server.client(AlbumPermission, anna.token).addAllowedUser({ allowedUserId: ben.id });

  test('shows others only blurred pictures', async () => {
    const url = await albumUrlFor(ben);
    expect(url).not.toContain('album_1');
    expect(await widthOf(url)).toBeLessThan(200);
    expect(await statusOf(`https://cdn.quon.test/${key}`)).toBe(403);
  });

  test('doesn’t reveal the original of a picture through the URL of its blurred version', async () => {
    const blurredUrl = await albumUrlFor(ben);
    await expect(
      server.client(User, ben.token).updateBackground({ backgroundImage: blurredUrl }),
    ).rejects.toMatchObject({ code: Code.InvalidArgument });
    for (const bucketName of ['', 'https://cdn.quon.test', `${uploadBucket}/x/..`]) {
      for (const objectKey of [path, key, new URL(blurredUrl).pathname.slice(1)])
        await expect(signedUrl(ben, objectKey, bucketName)).rejects.toMatchObject({ code: Code.NotFound });
    }
  });

  test('is shown to a user whom the owner has allowed to see it, and to nobody else', async () => {
    await unlockForBen();
    const url = await albumUrlFor(ben);
    expect(await statusOf(url)).toBe(200);
    expect(await statusOf(url.replace(`viewer=${ben.id}`, `viewer=${anna.id}`))).toBe(403);
  });

  test('is blurred again when the owner withdraws the permission', async () => {
    await unlockForBen();
    const url = await albumUrlFor(ben);
    await server.client(AlbumPermission, anna.token).deleteAllowedUser({ allowedUserId: ben.id });
    expect(await statusOf(url)).toBe(403);
  });

  test('stays blurred for a blocked user even after the block ends', async () => {
    const blurredUrl = await albumUrlFor(ben);
    await unlockForBen();
    const url = await albumUrlFor(ben);
    const blacklist = server.client(Blacklist, anna.token);
    await blacklist.add({ sourceId: ben.id });
    expect(await statusOf(url)).toBe(403);
    await blacklist.delete({ sourceId: ben.id });
    expect(await albumUrlFor(ben)).toBe(blurredUrl);
  });

  test('can be saved with the signed picture URLs that the app has received', async () => {
    const displayedUrl = await albumUrlFor(anna);
    await server.client(User, anna.token).updateAlbum({ privateAlbum: [displayedUrl] });
    expect(server.backend.users.getExisting(anna.id).profile.privateAlbum).toEqual([path]);
  });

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

  test('can contain pictures of the demo community', async () => {
    const privateAlbum = ['https://cdn.quon.test/seed/photos/brook.jpg'];
    await expect(server.client(User, ben.token).updateAlbum({ privateAlbum })).resolves.toBeDefined();
  });
});
