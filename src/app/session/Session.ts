import { type Services, useServices } from '../services';

export type { SessionPart } from './SessionParts';

/**
 * `export const postStoreOf = ofSession((services) => new PostStore(services))`: the same store for everybody who
 * asks while an account is signed in, and an empty one for the next account. Its signal is aborted once the account has
 * left.
 */
export function ofSession<Part extends object>(make: (services: Services, signal: AbortSignal) => Part) {
  return (services: Services): Part => {
    const { session } = services.currentUser;
    return session.part(make, () => make(services, session.signal));
  };
}

/** The same for views: `export const usePostStore = inSession(postStoreOf)`. */
export function inSession<Part>(partOf: (services: Services) => Part) {
  return (): Part => partOf(useServices());
}
