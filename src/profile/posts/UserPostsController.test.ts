/*
 * Checks when the list of all posts loads again, by comparing the names of the requests that reach
 * the test server.
 */
import { describe, expect, it, vi } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { openTestHome, owner } from '../home/openTestHome';
import { UserPostsController } from './UserPostsController';

const HOUR_MS = 60 * 60_000;

describe('the list of all posts of a user', () => {
  async function openAllPosts() {
    const { services, people, server, enterState } = await openTestHome();
    // Hiding the likes keeps their request out of the recorded calls.
    const props = { userId: owner.userId, hidesLikes: true };
    const { controller } = openController(() => new UserPostsController(services, props));
    await expect.poll(() => controller.posts.loaded).toBe(true);
    // Drops the requests made while opening, so that each test sees only those it causes.
    server.calls.length = 0;
    return { people, server, enterState };
  }

  /** One request by this page, and one by the user's page below it. */
  const twoRequests = ['posts', 'posts'];

  it('reloads when the visitor returns to the app after several hours', async () => {
    const { server, enterState } = await openAllPosts();
    enterState('hidden');
    // The clock is 8 hours ahead only while the app resumes, and real again before the polling
    // starts.
    const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * HOUR_MS);
    enterState('resumed');
    now.mockRestore();
    await expect.poll(() => server.calls).toEqual(twoRequests);
  });

  // The follow request must come first, and then both pages fetch their posts again.
  it('reloads after the visitor has followed the author', async () => {
    const { people, server } = await openAllPosts();
    await people.follow(owner.userId);
    await expect.poll(() => server.calls).toEqual(['follow', ...twoRequests]);
  });
});
