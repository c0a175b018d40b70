import type { JsonMap } from '@/im/contents/json';
import type { ChannelChange, ChannelKey, ChannelRecord } from '../store/records';
import type { ManagerContext } from './ManagerContext';

/** What the phone knows of the people and groups that the user writes with. */
export class ChannelManager {
  constructor(private readonly context: ManagerContext) {}

  getChannel(channel: ChannelKey): Promise<ChannelRecord | undefined> {
    return this.context.database.call('getChannel', channel);
  }

  /** Writes the fields given and leaves the others. */
  async saveChannel(change: ChannelChange): Promise<ChannelRecord | undefined> {
    return (await this.saveChannels([change]))[0];
  }

  async saveChannels(changes: readonly ChannelChange[]): Promise<readonly ChannelRecord[]> {
    const channels = (await this.context.database.call('saveChannels', changes)) ?? [];
    for (const channel of channels) this.context.events.channelRefreshed.notify(channel);
    return channels;
  }

  /** Writes some of the values that this phone keeps with a known channel; null takes one away. */
  async updateChannelExtra(channel: ChannelKey, changes: JsonMap): Promise<ChannelRecord | undefined> {
    const saved = await this.context.database.call('updateChannelExtra', channel, changes);
    if (saved) this.context.events.channelRefreshed.notify(saved);
    return saved;
  }
}
