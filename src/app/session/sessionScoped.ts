import { type Services, useServices } from '../services';

export type { SessionScoped } from './SessionScope';

/**
 * `export const postStoreOf = sessionScoped((services) => new PostStore(services))`: the same store for everybody who
 * asks while an account is signed in, and an empty one for the next account. Its signal is aborted once the account has
 * left.
 */
export function sessionScoped<Instance extends object>(
  create: (services: Services, signal: AbortSignal) => Instance,
) {
  return (services: Services): Instance => {
    const { session } = services.currentUser;
    return session.get(create, () => create(services, session.signal));
  };
}

/** The same for views: `export const usePostStore = sessionHook(postStoreOf)`. */
export function sessionHook<Instance>(instanceOf: (services: Services) => Instance) {
  return (): Instance => instanceOf(useServices());
}
