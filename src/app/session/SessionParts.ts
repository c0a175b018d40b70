/** What belongs to the signed-in account: made when somebody first asks for it, gone with the account. */
export interface SessionPart {
  /** The account leaves. Calls to the back end still work, and the logout waits for them. */
  end?(): unknown;
}

/** One login, from its beginning to its end. */
export class SessionParts {
  private readonly parts = new Map<unknown, SessionPart>();
  private readonly leaving = new AbortController();

  /** Aborted once the account has left: what comes after a wait may be for somebody else by then. */
  get signal(): AbortSignal {
    return this.leaving.signal;
  }

  /** The one that was made under this key, or the one that is made now. */
  part<Part extends object>(key: unknown, make: () => Part): Part {
    const part = (this.parts.get(key) as Part | undefined) ?? make();
    this.parts.set(key, part);
    return part;
  }

  /** Without a logout: somebody else has logged in. */
  leave(): void {
    this.leaving.abort();
  }

  /** One that fails holds up no other. */
  async end(reportError: (error: unknown) => void): Promise<void> {
    const endings = [...this.parts.values()].map(async (part) => part.end?.());
    // What they have just begun to say still goes out.
    this.leave();
    for (const ending of await Promise.allSettled(endings)) {
      if (ending.status === 'rejected') reportError(ending.reason);
    }
  }
}
