import { inSession, ofSession } from '@/app/session/Session';
import { PostStore } from './PostStore';

export const postStoreOf = ofSession(
  ({ currentUser, device }) => new PostStore(currentUser, device.lifecycle),
);

export const usePostStore = inSession(postStoreOf);
