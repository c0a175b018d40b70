import { expect, it, vi } from 'vitest';
import { FeedPost } from '@/api/client/feed';
import { isUnderReview } from '@/app/addresses';
import { navigator } from '@/app/navigation/Navigator';
import type { SharePostContent } from '@/im/contents';
import { AppWorld, eventually } from '@/im/service/testWorld';
import { peopleOf } from '@/people/People';
import { postStoreOf } from '../store/postStoreOf';
import { PostShare } from './PostShare';

it('a post sent to a chat has the approved picture, even if that was still under review when the post loaded', async () => {
  const world = await AppWorld.start();
  const [ann, ben] = [world.person('安'), world.person('本')];
  const { services } = await world.startApp(ann);
  const { media, reviews } = world.backend;
  const url = 'quon-audit-test/ui/pear.jpg';
  media.objects.put(url, { owner: ann.id, contentType: 'image/jpeg', size: 1, review: 'waiting' });
  const { postId } = (await FeedPost.publish({ images: [{ url, width: 9, height: 9 }] }))!;
  await postStoreOf(services).loadDetail(postId);
  reviews.decide('post', String(postId), true);

  const post = new PostShare(services, postId);
  post.ready();
  await eventually(() => expect(post.isShareable).toBe(true));
  const send = vi.spyOn(post.share.chats, 'send').mockResolvedValue(true);
  const sent = post.share.sendTo(peopleOf(services).get(ben.id));
  navigator.close(undefined, true);
  await sent;
  const { image } = send.mock.lastCall![1] as SharePostContent;
  expect(image).toContain('pear.jpg');
  expect(isUnderReview(image)).toBe(false);
  await world.end();
});
