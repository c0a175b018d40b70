import type { JsonMap } from '@/im/contents/json';
import type { ChannelChange, ChannelKey, ChannelRecord } from '../store/records';
import type { ManagerContext } from './ManagerContext';

/** The names, settings and local data of the signed-in user's chats. */
export class ChannelManager {
  constructor(private readonly context: ManagerContext) {}

  getChannel(channel: ChannelKey): Promise<ChannelRecord | undefined> {
    return this.context.database.call('getChannel', channel);
  }

  /** Creates or updates a channel. Fields that are missing from `change` keep their values. */
  async saveChannel(change: ChannelChange): Promise<ChannelRecord | undefined> {
    return (await this.saveChannels([change]))[0];
  }

  async saveChannels(changes: readonly ChannelChange[]): Promise<readonly ChannelRecord[]> {
    const channels = (await this.context.database.call('saveChannels', changes)) ?? [];
    for (const channel of channels) this.context.events.channelRefreshed.notify(channel);
    return channels;
  }

  /**
   * Changes local data of a channel, such as its draft. A value of null deletes the entry. Returns undefined
   * if the channel isn't stored.
   */
  async updateChannelExtra(channel: ChannelKey, changes: JsonMap): Promise<ChannelRecord | undefined> {
    const saved = await this.context.database.call('updateChannelExtra', channel, changes);
    if (saved) this.context.events.channelRefreshed.notify(saved);
    return saved;
  }
}
