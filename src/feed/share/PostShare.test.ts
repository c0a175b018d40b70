/*
 * Checks sharing and forwarding against a simulated backend that is started for each test and
 * ended when it finishes. Both tests approve a post through the backend's reviews. The first then
 * follows its picture into the chat card, and the second compares the forward count in the app's
 * store with the one on the backend.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { FeedPost } from '@/api/client/feed';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { isUnderReview } from '@/app/addresses';
import { navigator } from '@/app/navigation/Navigator';
import { submissionsOf } from '@/app/sync/Submissions';
import type { SharePostContent } from '@/im/contents';
import { peopleOf } from '@/people/People';
import { AppWorld, eventually } from '@/test/testWorld';
import { postStoreOf } from '../store/postStoreOf';
import { forwardSubmission } from './forwardSubmission';
import { PostShare } from './PostShare';

it('sharing a post reloads the post first, to include a picture that has since been approved', async () => {
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  const [author, recipient] = [world.person('安'), world.person('本')];
  const { services } = await world.startApp(author);
  const { media, reviews } = world.backend;
  const url = 'quon-audit-test/ui/pear.jpg';
  media.objects.put(url, { owner: author.id, contentType: 'image/jpeg', size: 1, review: 'waiting' });
  const { postId } = (await FeedPost.publish({ images: [{ url, width: 9, height: 9 }] }))!;
  // Loads the post while its picture still waits for review, so that the store holds an outdated
  // copy that the reload in `ready` has to replace.
  await postStoreOf(services).loadDetail(postId);
  reviews.decide('post', String(postId), true);

  const sheet = new PostShare(services, postId);
  sheet.ready();
  await eventually(() => expect(sheet.canSendToChats).toBe(true));
  const send = vi.spyOn(sheet.share.chats, 'send').mockResolvedValue(true);
  // The promise stays pending until the confirmation dialog is closed, so awaiting it here would
  // block the test.
  const sent = sheet.share.sendTo(peopleOf(services).get(recipient.id));
  const confirmDialog = navigator.top;
  navigator.close(confirmDialog, true);
  await sent;

  // The second argument is the card, which is built from the reloaded post.
  const { image } = send.mock.lastCall![1] as SharePostContent;
  expect(image).toContain('pear.jpg');
  expect(isUnderReview(image)).toBe(false);
});

it('forwarding a post twice in a row counts as one forward, as on the server', async () => {
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  const [author, reader] = [world.person('安'), world.person('本')];
  const { postId } = await world.client(Post, author).publish({ content: '早上好' });
  world.backend.reviews.decide('post', postId, true);
  const { services } = await world.startApp(reader);
  const posts = postStoreOf(services);
  await posts.loadDetail(postId);

  const forward = () => submissionsOf(services).submit(forwardSubmission, postId);
  await forward();
  // The first forward has finished by now, so this is a new submission and not one that overlaps
  // with it.
  await forward();
  expect(posts.post(postId)!.forwardCount).toBe(1);
  expect(world.backend.posts.forwardCount(postId)).toBe(1);
});
