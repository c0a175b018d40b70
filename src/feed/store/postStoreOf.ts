import { inSession, ofSession } from '@/app/session/Session';
import { peopleOf } from '@/people/People';
import { PostStore } from './PostStore';

export const postStoreOf = ofSession(
  (services) => new PostStore(peopleOf(services), services.device.lifecycle),
);

export const usePostStore = inSession(postStoreOf);
