import { type Services, useServices } from '../services';

/** What belongs to the signed-in account: made when somebody first asks for it, gone with the account. */
export interface SessionPart {
  /** The account leaves. Calls to the back end still work, and the logout waits for them. */
  end?(): unknown;
}

type Make<Part> = (services: Services) => Part;

/** One login, from its beginning to its end. */
export class Session {
  private readonly parts = new Map<Make<object>, SessionPart>();

  part<Part extends object>(make: Make<Part>, services: Services): Part {
    const part = (this.parts.get(make) as Part | undefined) ?? make(services);
    this.parts.set(make, part);
    return part;
  }

  /** One that fails holds up no other. */
  async end(reportError: (error: unknown) => void): Promise<void> {
    const endings = [...this.parts.values()].map(async (part) => part.end?.());
    for (const ending of await Promise.allSettled(endings)) {
      if (ending.status === 'rejected') reportError(ending.reason);
    }
  }
}

/**
 * `export const postStoreOf = ofSession((services) => new PostStore(services))`: the same store for everybody who
 * asks while an account is signed in, and an empty one for the next account.
 */
export function ofSession<Part extends object>(make: Make<Part>) {
  return (services: Services): Part => services.currentUser.session.part(make, services);
}

/** The same for views: `export const usePostStore = inSession(postStoreOf)`. */
export function inSession<Part>(partOf: (services: Services) => Part) {
  return (): Part => partOf(useServices());
}
