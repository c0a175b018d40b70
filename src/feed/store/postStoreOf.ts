/*
 * Builds the post store from the services of a session, joining people, the mutation queue and the
 * withheld posts.
 */
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { removeFootprint } from '@/app/stores/footprints';
import { persistedValueAt } from '@/app/stores/PersistedValue';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { peopleOf } from '@/people/People';
import { PostStore } from './PostStore';
import { WithheldPosts } from './WithheldPosts';

export const postStoreOf = sessionScoped((services) => {
  const { currentUser, reportError } = services;
  // The withheld posts are kept under a key of the current user and start as an empty list.
  const withheld = new WithheldPosts({
    ...persistedValueAt(services, currentUser.userKey('_withheld_posts'), []),
    // Reporting a failure here keeps it from rejecting the returned promise.
    removeCopies: (postId) => removeFootprint(services, 'post', postId).catch(reportError),
  });
  return new PostStore(peopleOf(services), mutationQueueOf(services), withheld);
});

export const usePostStore = sessionHook(postStoreOf);
