/** What belongs to the signed-in account: made when somebody first asks for it, gone with the account. */
export interface SessionScoped {
  /** The account leaves. Calls to the back end still work, and the logout waits for them. */
  end?(): unknown;
}

/** One login, from its beginning to its end. */
export class SessionScope {
  private readonly instances = new Map<unknown, SessionScoped>();
  private readonly abortController = new AbortController();

  /** Aborted once the account has left: what comes after a wait may be for somebody else by then. */
  get signal(): AbortSignal {
    return this.abortController.signal;
  }

  /** The one that was made under this key, or the one that is made now. */
  get<Instance extends object>(key: unknown, create: () => Instance): Instance {
    const instance = (this.instances.get(key) as Instance | undefined) ?? create();
    this.instances.set(key, instance);
    return instance;
  }

  /** Without a logout: somebody else has logged in. */
  abort(): void {
    this.abortController.abort();
  }

  /** One that fails holds up no other. */
  async end(reportError: (error: unknown) => void): Promise<void> {
    const endings = [...this.instances.values()].map(async (instance) => instance.end?.());
    // What they have just begun to say still goes out.
    this.abort();
    for (const result of await Promise.allSettled(endings)) {
      if (result.status === 'rejected') reportError(result.reason);
    }
  }
}
