import { choicesOf } from '@/app/choices/Choices';
import { inSession, ofSession } from '@/app/session/Session';
import { removeFootprint } from '@/app/stores/footprints';
import { peopleOf } from '@/people/People';
import { PostStore } from './PostStore';

export const postStoreOf = ofSession((services) => {
  const choices = choicesOf(services);
  // The phone's list of what was opened holds a copy, and the next start can't tell that the post is gone.
  choices.follow(
    'postDeletion',
    (postId, isDeleted) => isDeleted && removeFootprint(services, 'post', postId),
  );
  return new PostStore(peopleOf(services), choices);
});

export const usePostStore = inSession(postStoreOf);
