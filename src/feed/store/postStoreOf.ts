import { inSession, ofSession } from '@/app/session/Session';
import { removeFootprint } from '@/app/stores/footprints';
import { noteAt } from '@/app/stores/Note';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { peopleOf } from '@/people/People';
import { PostStore } from './PostStore';
import { WithheldPosts } from './WithheldPosts';

export const postStoreOf = ofSession((services) => {
  const { currentUser, reportError } = services;
  const withheld = new WithheldPosts({
    ...noteAt(services, currentUser.userKey('_withheld_posts'), []),
    forget: (postId) => removeFootprint(services, 'post', postId).catch(reportError),
  });
  return new PostStore(peopleOf(services), mutationQueueOf(services), withheld);
});

export const usePostStore = inSession(postStoreOf);
