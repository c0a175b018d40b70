/*
 * Checks which uploads the server accepts, by the status it returns and by what it has stored
 * afterwards. Requests are signed correctly by `TestMedia`; some tests then change the request or
 * the clock before it is sent. Others repeat a path, try to leave the upload folder, or send a
 * picture with too many pixels.
 */
import { crc32, deflateSync } from 'node:zlib';
import sharp from 'sharp';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { HOUR } from '../clock';
import type { TestUser } from '../testBackend';
import { chatBucket, uploadBucket } from './media';
import { picture, TestMedia, type UploadRequest } from './testMedia';

let server: TestMedia;
let anna: TestUser;
let ben: TestUser;
beforeEach(async () => {
  server = await TestMedia.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

describe('a file upload', () => {
  const path = `${uploadBucket}/ui/2026-05/1_2_3.jpg`;

  test.each<[string, (request: UploadRequest) => void]>([
    [
      'path',
      (request) => {
        // The new key is well-formed, so it passes the check of the path and fails only at the
        // signature.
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
        // Without the `OSS id:signature` pattern, the server continues with an empty key ID and
        // finds no credential.
        headers.authorization = '';
      },
    ],
  ])('is rejected if its %s was changed after signing', async (_, tamper) => {
    expect(await server.upload(anna, path, picture, tamper)).toBe(403);
    expect(server.backend.media.objects.size).toBe(0);
  });

  test('is rejected if its credential has expired', async () => {
    const letCredentialExpire = () => {
      // Time moves on between signing and sending. The signed date is then also older than the 15
      // minutes allowed.
      server.clockOffset += 2 * HOUR;
    };
    expect(await server.upload(anna, path, picture, letCredentialExpire)).toBe(403);
  });

  test('succeeds even if the same file was already uploaded', async () => {
    expect(await server.upload(anna, path)).toBe(200);
    expect(await server.upload(anna, path)).toBe(200);
  });

  test('can’t overwrite an existing file, not even the user’s own file', async () => {
    await server.upload(anna, path);
    const otherPicture = await sharp(picture).negate().jpeg().toBuffer();
    expect(await server.upload(anna, path, otherPicture)).toBe(409);
    // ben sends the same bytes as anna, but a repeated upload must also come from the same owner.
    expect(await server.upload(ben, path)).toBe(409);
    // The picture still waits for review, so it isn't public. anna can open it as its owner.
    const stored = await server.download(await server.signedUrl(anna, 'ui/2026-05/1_2_3.jpg'));
    expect(Buffer.from(await stored.arrayBuffer())).toEqual(picture);
  });

  test('can’t write a file outside the folder for uploads', async () => {
    // An encoded slash keeps `fetch` from resolving the `..` before the request is sent.
    expect(await server.upload(anna, `${uploadBucket}/..%2f..%2fjournal.jsonl`)).toBe(400);
  });

  // The limit is 64 million pixels. 16,000 squared is 256 million, which sharp reads by default;
  // 20,000 squared is 400 million, above sharp's own default limit, so it is caught only because
  // the server turns that limit off.
  test.each([16_000, 20_000])(
    'is rejected if a small file contains a picture %i pixels wide',
    async (side) => {
      const bomb = blackPng(side);
      expect(bomb.length).toBeLessThan(60_000);
      expect(await server.upload(anna, `${chatBucket}/media/20260514/bomb.jpg`, bomb)).toBe(413);
    },
  );
});

/** A square black picture with one bit for each pixel, which compresses well. */
function blackPng(side: number): Buffer {
  // In a PNG chunk, the length counts only the data, while the checksum covers the name and the
  // data.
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
  // Each row has a filter byte before its pixels, so `side` must be a multiple of 8. For 16,000
  // that is 2,001 bytes a row, about 32 million zeros in all.
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.alloc((side / 8 + 1) * side))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}
