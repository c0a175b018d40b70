import { ImMessage } from '@/api/client/im';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { t } from '@/app/texts/texts';
import type { CmdRecord } from '@/im/client/messages/commands';
import { type JsonMap, readStringFromJson } from '@/im/contents/json';
import { type CommandContext, commands } from './commands';

/** Obeys the server: at once while connected, and what it kept for the account when it says so. */
export class CommandReceiver {
  /** One fetch at a time: two would race, and do everything twice. */
  private fetches: Promise<void> = Promise.resolve();

  constructor(private readonly context: CommandContext) {
    context.im.events.command.add('sys_im', (command) => void this.onSyncCmdOnline(command));
  }

  private async onSyncCmdOnline({ cmd, param }: CmdRecord): Promise<void> {
    if (cmd === 'SyncCmd') {
      this.fetches = this.fetches.then(() => this.fetchKept()).catch(this.context.services.reportError);
    } else if (cmd === 'Block') {
      const message = t('accountBannedFor', { x: readStringFromJson(param, 'reason') });
      await this.context.services.currentUser.logout({ message });
    } else {
      await this.obey(cmd, param);
    }
  }

  /** In the server's order, until there is nothing new. The next start goes on behind the last one obeyed. */
  private async fetchKept(): Promise<void> {
    const { store, currentUser } = this.context.services;
    const { token } = currentUser;
    const key = currentUser.userKey('_sync_cmd_version');
    let known: number;
    do {
      known = store.getInt(key);
      const reply = await ImMessage.syncCmd(known);
      for (const { cmd, param, version } of reply?.list ?? []) {
        if (currentUser.token !== token) return;
        await this.obey(CmdType[cmd], param ?? {});
        await store.setInt(key, version);
      }
    } while (store.getInt(key) > known);
  }

  /** One that fails holds up no other. */
  private async obey(cmd: string, param: JsonMap): Promise<void> {
    try {
      if (Object.hasOwn(commands, cmd)) await commands[cmd as keyof typeof commands](this.context, param);
    } catch (error) {
      this.context.services.reportError(error);
    }
  }
}
