import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { MINUTE } from '../clock';
import { emptyComment, type Post } from '../posts/posts';
import type { Draft } from './drafts';
import type { Random } from './random';
import { answers } from './topics';

/** Adds a few comments, and sometimes a reply by the author. */
export function addComments(
  { posts, now }: Backend,
  post: Post,
  people: User[],
  { comments, language }: Pick<Draft, 'comments' | 'language'>,
  random: Random,
): void {
  const count = Math.floor(random.next() ** 1.5 * (comments.length + 1));
  const texts = random.sample(comments, count);
  const guests = random.sample(
    people.filter(({ id }) => id !== post.author),
    texts.length,
  );
  let at = post.at;
  /** Adds a comment some minutes after the last one. Returns undefined if that would be in the future. */
  const addNext = (author: number, content: string, threadId: number) => {
    at += (1 + random.below(40)) * MINUTE;
    if (at >= now()) return undefined;
    return posts.addComment(
      { ...emptyComment, postId: post.id, author, content, threadId, replyId: threadId },
      at,
    );
  };
  for (const [n, guest] of guests.entries()) {
    const comment = addNext(guest.id, texts[n]!, 0);
    if (!comment) continue;
    if (random.chance(0.35)) addNext(post.author, random.pick(answers[language]), comment.id);
    if (random.chance(0.5)) posts.commentLikes.add(post.author, comment.id, comment.at);
  }
}
