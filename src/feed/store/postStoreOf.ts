import { choicesOf } from '@/app/choices/Choices';
import { inSession, ofSession } from '@/app/session/Session';
import { removeFootprint } from '@/app/stores/footprints';
import { peopleOf } from '@/people/People';
import { PostStore } from './PostStore';
import { WithheldPosts } from './WithheldPosts';

export const postStoreOf = ofSession((services) => {
  const { currentUser, store, reportError } = services;
  const key = currentUser.userKey('_withheld_posts');
  const withheld = new WithheldPosts({
    text: store.getString(key),
    keep: (text) => store.setString(key, text).catch(reportError),
    forget: (postId) => removeFootprint(services, 'post', postId).catch(reportError),
  });
  return new PostStore(peopleOf(services), choicesOf(services), withheld);
});

export const usePostStore = inSession(postStoreOf);
