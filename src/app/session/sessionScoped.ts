import { type Services, useServices } from '../services';

export type { SessionScoped } from './SessionScope';

/**
 * Creates one instance for each login, as in `export const postStoreOf = sessionScoped((services) => new
 * PostStore(services))`. All callers get the same instance until the user logs out, which aborts the signal.
 */
export function sessionScoped<Instance extends object>(
  create: (services: Services, signal: AbortSignal) => Instance,
) {
  return (services: Services): Instance => {
    const { session } = services.currentUser;
    return session.get(create, () => create(services, session.signal));
  };
}

/**
 * Creates a React hook for a session-scoped object, as in `const usePostStore = sessionHook(postStoreOf)`.
 */
export function sessionHook<Instance>(instanceOf: (services: Services) => Instance) {
  return (): Instance => instanceOf(useServices());
}
