import { Code, ConnectError } from '@connectrpc/connect';

/** An object that belongs to the signed-in account. It is created when it is first needed. */
export interface SessionScoped {
  /** Called when the user logs out. The logout waits for the returned promise. API calls still work. */
  end?(): unknown;
}

/** Holds the session-scoped objects of one login (see `sessionScoped`). */
export class SessionScope {
  private readonly instances = new Map<unknown, SessionScoped>();
  private readonly abortController = new AbortController();
  private readonly requests = new AbortController();

  /**
   * Aborted when the user logs out. After waiting for a timer, a file or another app, check this signal,
   * because another user may have logged in during the wait.
   */
  get signal(): AbortSignal {
    return this.abortController.signal;
  }

  /**
   * Aborting this signal cancels the session's API calls and uploads. A logout aborts it later than `signal`,
   * because the logout itself still sends requests.
   */
  get requestSignal(): AbortSignal {
    return this.requests.signal;
  }

  /** Returns the object with this key, and creates it the first time. */
  get<Instance extends object>(key: unknown, create: () => Instance): Instance {
    const instance = (this.instances.get(key) as Instance | undefined) ?? create();
    this.instances.set(key, instance);
    return instance;
  }

  /** Call this when another user logs in although the previous one hasn't logged out. */
  abort(): void {
    this.abortController.abort();
    this.cancelRequests();
  }

  /** Call this when the logout needs no more requests, so that no reply reaches the next user. */
  cancelRequests(): void {
    this.requests.abort(new ConnectError('The user has logged out', Code.Canceled));
  }

  /** Calls `end` on all objects, even if it fails for one of them. */
  async end(reportError: (error: unknown) => void): Promise<void> {
    const endings = [...this.instances.values()].map(async (instance) => instance.end?.());
    // Abort the signal only after all `end` calls have started, because they may send requests.
    this.abortController.abort();
    for (const result of await Promise.allSettled(endings)) {
      if (result.status === 'rejected') reportError(result.reason);
    }
  }
}
