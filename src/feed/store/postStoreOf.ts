import { type Services, useServices } from '@/app/services';
import { PostStore } from './PostStore';

const sessions = new WeakMap<Services, { posts?: PostStore }>();

/** The store of the signed-in user's session. The next account begins with an empty one. */
export function postStoreOf(services: Services): PostStore {
  const session = sessions.get(services) ?? begin(services);
  session.posts ??= new PostStore(services.currentUser);
  return session.posts;
}

export const usePostStore = () => postStoreOf(useServices());

function begin(services: Services) {
  const session: { posts?: PostStore } = {};
  sessions.set(services, session);
  services.device.lifecycle.listen((state) => {
    if (state !== 'resumed' && state !== 'inactive') void session.posts?.likes.flushAll();
  });
  services.currentUser.onLogout(async () => {
    await session.posts?.likes.flushAll();
    session.posts = undefined;
  });
  return session;
}
