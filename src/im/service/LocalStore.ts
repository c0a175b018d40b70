import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import type { ImClient } from '@/im/client/ImClient';
import { ImOptions } from '@/im/client/ImOptions';
import type { ImLogin } from './ImLogin';
import type { OpenChats } from './OpenChats';
import { UnsentChatBackup } from './UnsentChatBackup';

/**
 * The message database of the signed-in account. A logout deletes it, except for unsent messages and drafts.
 */
export class LocalStore {
  private readonly backup: UnsentChatBackup;
  private readonly opening = new SingleFlight(() => this.openDatabase());

  constructor(
    private readonly services: Services,
    private readonly client: ImClient,
    private readonly login: ImLogin,
    openChats: OpenChats,
    private readonly onOpened: () => void,
  ) {
    this.backup = new UnsentChatBackup(services, client, openChats);
  }

  get isOpen(): boolean {
    return this.client.database.isOpenForCurrentUser;
  }

  /** Opens the database. Returns false until the phone has a token for the IM server, or if opening fails. */
  async open(): Promise<boolean> {
    return (this.isOpen && !this.opening.isRunning) || this.opening.run();
  }

  /** Returns unsent messages and drafts as JSON. */
  async unsentTexts(): Promise<string> {
    await this.open();
    return JSON.stringify((await this.backup.read()) ?? '');
  }

  /** Saves unsent messages and drafts when the user logs out. */
  async end(): Promise<void> {
    this.opening.forget();
    await this.backup.end(this.login.options);
  }

  private async openDatabase(): Promise<boolean> {
    const { options, hasUser } = this.login;
    if (!hasUser) return false;
    // Once the client has a uid, the user can send messages. The client keeps them in the phone's preferences
    // until the database is open.
    if (options.uid !== this.client.options.uid) this.client.options = new ImOptions(options.uid);
    if (!options.token) return false;
    try {
      // Pass neither the token nor the address. Otherwise, resending unsent messages would connect the client
      // before the login.
      const isOpen = await this.backup.restore(new ImOptions(options.uid));
      if (isOpen) this.onOpened();
      return isOpen;
    } catch (error) {
      this.services.reportError(error);
      return false;
    }
  }
}
