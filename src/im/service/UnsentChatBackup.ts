import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import type { ImClient } from '@/im/client/ImClient';
import type { ImOptions } from '@/im/client/ImOptions';
import type { UnsentChats } from '@/im/client/store/records';
import type { OpenChats } from './OpenChats';

/** Keeps unsent messages and drafts after a logout, which deletes the message database. */
export class UnsentChatBackup {
  /**
   * Saves a first backup when the logout begins. If the app is closed during the logout, it deletes the
   * database at its next start, and only this backup remains.
   */
  private readonly earlyBackupOf = sessionScoped(() => ({ end: () => this.save(() => this.read()) }));

  constructor(
    private readonly services: Services,
    private readonly client: ImClient,
    private readonly openChats: OpenChats,
  ) {}

  /** Reads unsent messages and drafts from the open database. */
  read(): Promise<UnsentChats | undefined> {
    return this.client.database.call('getUnsentChats');
  }

  /** Opens the account's database, and adds the unsent messages and drafts from the backup. */
  async restore(options: ImOptions): Promise<boolean> {
    const { store } = this.services;
    const backup = store.readJson<UnsentChats | undefined>(this.key, undefined);
    const isOpen = await this.client.setup(options, backup);
    if (isOpen && backup) await store.remove(this.key);
    if (isOpen) this.earlyBackupOf(this.services);
    return isOpen;
  }

  /** Saves unsent messages and drafts when the user logs out. */
  async end(options: ImOptions): Promise<void> {
    const read = async () => (options.uid ? this.client.getUnsentChats(options) : undefined);
    await this.save(read).catch(this.services.reportError);
  }

  private async save(read: () => Promise<UnsentChats | undefined>): Promise<void> {
    await this.openChats.saveDrafts().catch(this.services.reportError);
    const unsent = await read();
    // If everything has been sent in the meantime, the earlier backup can stay, because the server ignores
    // messages that it already has.
    if (unsent?.messages.length || unsent?.drafts.length)
      await this.services.store.setString(this.key, JSON.stringify(unsent));
  }

  private get key() {
    return this.services.currentUser.unsentKey('unfinished_chats');
  }
}
