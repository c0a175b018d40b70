import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import type { ImClient } from '@/im/client/ImClient';
import type { ImOptions } from '@/im/client/ImOptions';
import type { UnsentChats } from '@/im/client/store/records';
import type { OpenChats } from './OpenChats';

/**
 * What the user has written and nobody has yet. When he leaves, his message database does, too: it waits for him beside
 * that.
 */
export class UnsentChatBackup {
  /** The logout may wait for the server, and its user may close the app meanwhile: then the next start clears the phone. */
  private readonly precautionOf = sessionScoped(() => ({ end: () => this.save(() => this.read()) }));

  constructor(
    private readonly services: Services,
    private readonly client: ImClient,
    private readonly openChats: OpenChats,
  ) {}

  /** As it is in the open database. */
  read(): Promise<UnsentChats | undefined> {
    return this.client.database.call('getUnsentChats');
  }

  /** Opens the account's database with what has waited for it. */
  async restore(options: ImOptions): Promise<boolean> {
    const { store } = this.services;
    const backup = store.readJson<UnsentChats | undefined>(this.key, undefined);
    const isOpen = await this.client.setup(options, backup);
    if (isOpen && backup) await store.remove(this.key);
    if (isOpen) this.precautionOf(this.services);
    return isOpen;
  }

  /** The account leaves. */
  async end(options: ImOptions): Promise<void> {
    const read = async () => (options.uid ? this.client.getUnsentChats(options) : undefined);
    await this.save(read).catch(this.services.reportError);
  }

  private async save(read: () => Promise<UnsentChats | undefined>): Promise<void> {
    await this.openChats.saveDrafts().catch(this.services.reportError);
    const unsent = await read();
    // What has left since the precaution reaches nobody twice.
    if (unsent?.messages.length || unsent?.drafts.length)
      await this.services.store.setString(this.key, JSON.stringify(unsent));
  }

  private get key() {
    return this.services.currentUser.unsentKey('unfinished_chats');
  }
}
