/*
 * Sends requests with a single out-of-range value to a test backend and expects the error code
 * InvalidArgument. The cases share one server and one user's token, both set up before the first
 * case.
 */
import { Code } from '@connectrpc/connect';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { TestBackend } from '../testBackend';

let server: TestBackend;
let token: string;
beforeAll(async () => {
  server = await TestBackend.start();
  ({ token } = server.createUser());
});
afterAll(() => server.end());

/**
 * The first case adds the duration inside `video`, so it passes only if the check descends into
 * nested messages.
 */
const video = { videoUrl: 'seed/videos/brook.mp4', coverUrl: 'seed/photos/brook-cover.jpg' };

test.each<[string, () => Promise<unknown>]>([
  [
    'a post whose video has a negative duration',
    () => server.client(Post, token).publish({ video: { ...video, videoDuration: -1 } }),
  ],
  ['a latitude beyond the North Pole', () => server.client(User, token).initComplete({ Lat: 91, Lng: 0 })],
  [
    'a nickname with more than 20 characters',
    () => server.client(User, token).initProfile({ nickname: 'a'.repeat(21), birthday: '1990-01-01' }),
  ],
])('the API rejects %s', async (_, sendRequest) => {
  await expect(sendRequest()).rejects.toMatchObject({ code: Code.InvalidArgument });
});
