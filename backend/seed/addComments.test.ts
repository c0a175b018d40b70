/*
 * Checks that the comments and likes generated for an hour-old demo post aren't dated after the
 * current time.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { MINUTE } from '../clock';
import { emptyPost } from '../posts/posts';
import { TestBackend } from '../testBackend';
import { addComments } from './addComments';
import { Random } from './random';

let server: TestBackend;
beforeEach(async () => {
  server = await TestBackend.start();
});
afterEach(() => server.end());

test('the comments and likes on a recent demo post don’t have a time in the future', () => {
  const { posts, users, now } = server.backend;
  const people = Array.from({ length: 4 }, () => users.getExisting(server.createUser().id));
  const comments = ['One', 'Two', 'Three'];
  // Many seeds are tried because comments are up to 40 minutes apart: two gaps of 35 minutes would
  // already pass the hour.
  for (let seed = 0; seed < 50; seed++) {
    const post = posts.publish(
      { ...emptyPost, author: people[0]!.id, content: `Post ${seed}` },
      now() - 60 * MINUTE,
    );
    addComments(server.backend, post, people, { comments, language: 'en' }, new Random(seed));
  }
  const added = [...posts.comments.values()];
  const likes = added.flatMap(({ id }) => posts.commentLikes.to(id));
  // Makes sure that there are likes to check, as the next line would also pass without any.
  expect(likes).not.toEqual([]);
  expect([...added, ...likes].filter(({ at }) => at > now())).toEqual([]);
});
